// What a library is told once its records have changed. Each event looks for the rules that apply
// to it, and posts notices, mentions and mail to those whom they name.
//
// Events save nothing, so the caller's objects stay alive. All that they post waits for the
// request's commit. The user who acts gets no notice and no mention, and nobody gets two of a kind.
// An event about a record or a comment that is missing does nothing.
#pragma once

#include <cstdint>
#include <span>

#include "apps/notify/alerts/spool.h"
#include "dbapp/values/record_events.h"
#include "foundation/text/string.h"

class HDBNotificationCondition;

// With the rules for a new worker and for a comment, if the change has brought them.
void NotifyRecordAdded(const RecordChange& change);
void NotifyRecordEdited(const RecordChange& change);
// Every rule that applies also tells the record's creator and its worker.
void NotifyRecordDeleted(const RecordDeletion& deletion);
// The rules tell only those who may read the record and its comments. Whom the comment mentions
// gets a notice whatever they say. No mail goes out for a deletion.
void NotifyCommentWritten(const RecordCommentChange& change);

// What a replacement in many records has done.
struct BulkEditFigures {
  // 0 for all fields.
  uint32_t field = 0;
  HString find_text{};
  HString replace_text{};
  // Whether the field was given the new text as a whole.
  bool sets_value = false;
  int32_t count = 0;
};

// Many records at once. The notice is about the library, and the rules' queries are not asked.
void NotifyRecordsDeleted(uint32_t library);
void NotifyRecordsEdited(uint32_t library, const BulkEditFigures& figures);
void NotifyRelookup(uint32_t library, uint32_t relation);
void NotifyCsvImport(uint32_t library, int32_t count);
void NotifyMailImport(uint32_t library, int32_t count);
void NotifyRecordsCopied(uint32_t library, uint32_t source_library, int32_t count);

// The alerts of these events. The subtype is kAdd or kModify; any other tells of a deletion.
void PostBulkAlerts(uint32_t library, std::span<HDBNotificationCondition* const> rules,
                    AlertSubtype subtype);
