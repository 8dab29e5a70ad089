#pragma once

#include <cstdint>
#include <vector>

#include "foundation/text/string.h"

class HInternalAlertData;
class HProperties;

// The owner of an item learns who has reacted to it. Below his "PrivateAlert", "SimpleReply" keeps
// one notification for each item:
//
//   Notifications   the latest first; the relation "KeyMap" finds them by item key and id
//   NumOfNew        how many are new since "ConfirmTime"
//
// A notification tells "Key", "FID", "Subject", "Data", "URL", "Count", the latest three users
// ("UID1" to "UID3"), the label ("SimpleReplyName"), who reacted first and last and when, and the
// item: "Application" with "BID"; "DID", "RID", "FNUM"; "DBID", "DID"; "pPID", "pBID"; "rRID"; or
// "sEID", "FNUM".

struct SimpleReplyAlert {
  // "b-ENTRY", "c-LIBRARY-RECORD-NUMBER", "m-STORE-MESSAGE", "p-PROJECT-DOCUMENT", "r-REPORT" or
  // "s-EVENT", and the comment that was reacted to.
  HString item_key{};
  uint32_t item_id = 0;
  // All who have reacted, the earliest first.
  std::vector<uint32_t> users{};
  HString subject{};
  HString text{};
  HString url{};
  uint32_t owner = 0;
  HString label{};
};

// Tells the owner that the user of this moment has reacted, unless that is he himself.
void PostSimpleReplyAlert(const SimpleReplyAlert& reply);
// Tells him that the item's last reaction was taken back.
void PostSimpleReplyDeleteAlert(const HString& item_key, uint32_t item_id, uint32_t owner);

// The user has seen them all.
void ConfirmSimpleReplyNotifications();

// The spool's handlers, which deal with every alert.
bool OnSimpleReplyAdded(const HInternalAlertData& alert, HProperties& properties);
bool OnSimpleReplyRemoved(const HInternalAlertData& alert, HProperties& properties);
// Keeps all of the last day, and of older ones as many as fit into 99.
void TrimSimpleReplyNotifications();
