#pragma once

#include "commands/command.h"

// "Message" on pages. The request names a personal message by "DBID" and "MID", an entry of the
// board by "BC" and "MID", and the user's own copy of a message by "EID".
//
//   Draft(clear)                  keeps the message that is being written: see personal/draft.h
//   Send                          to the draft's receivers, or with "BC" into the box "GID", "CID";
//                                 answers the new id
//   ModifyMessage                 "Subject", "Data", "Group", "EditableByReceivers", attachments
//   AddReceiver                   every "UID", through the copy "EID"
//   Delete                        for everybody; only its writer may (kErrorNoRight)
//   Follow                        "Data", "Reply", "Group", attachments
//   DeleteFollow                  "FRID"
//   Confirm                       the message of the copy "EID"
//   Subscribe, Unsubscribe        the copy "EID", or an entry
//   UpdateAccessTime              the user has seen the entry "MID"
//   Read(id, database, created)   he has seen the message
//   Receive, ClearUserProfile     apply and forget the change notices of the store "Message"
//
// These only read. The page asks first whether the user may see the message.
//
//   GetMessageTop(database)                the root that holds "PrivateMessages"
//   GetBulletinList(map)                   the entries of a list that he may see: an HBulletinList
//   GetSearch                              an HMessageSearch
//   GetFirstReceiver(id, type, database)   a name
//   ReadStatus(id, database)               the list of readers: an HMessageStatusFileManager
//   IsOutReceiver(database, id, user)      whether that user was dropped
//   SeekFollow(follows, id)                the id of the first follow that is not newer
//   IsCategoryMember(category)             1 or nothing
class HMessageCommand : public HCommandBase {
 public:
  HMessageCommand();
};
