// Writing and deleting the comments on a record. They are numbered from 1 within their record, and
// no number comes again until all of them are gone. Callers name a comment by its key, which is its
// object id. The right to the library and the record is theirs to ask.
#pragma once

#include <cstdint>
#include <vector>

#include "foundation/values/value.h"

class HDBIndexMap;
class HDBRecord;
class HTarget;

// Its files are those of the request: see comment_files.h.
struct NewRecordComment {
  HString text = {};
  std::vector<uint32_t> mentioned = {};
  // Whether it has a notice of its own, and whether it stays out of the task's history.
  bool notify = true;
  bool skip_activity = false;
  // The comment that it replies to, or 0.
  int32_t reply = 0;
};

// Answers the key. kErrorBlankText without files and with nothing but blanks; kErrorCommentsOff
// when the library takes no comments, kErrorMayNotComment when the visitor may write none,
// kErrorMentionOfNobody for the mention of an unknown user, and kErrorMentionRefused, with the
// arguments "ErrorUID", for those who could not read it.
uint32_t AddRecordComment(uint32_t library, uint32_t record, const NewRecordComment& comment);
// kErrorCommentsOff as above. Whoever may not edit the library deletes only his own comments
// (kErrorNotOwnComment) and only while he may write some (kErrorMayNotComment).
void DeleteRecordComment(uint32_t library, uint32_t record, uint32_t key);

namespace dbapp {

// The comment that comes with a change, which then tells of it. It mentions the users of the
// request's arguments "TUID". Answers its key, or 0 when there is neither a text nor a file.
uint32_t AddCommentOfChange(uint32_t library, uint32_t record, const HString& text);

}  // namespace dbapp

// What the first two do once their checks are passed. kErrorObjectMissing for an unknown record or
// comment.
class HDBRecordCommentEditor {
 public:
  HDBRecordCommentEditor(uint32_t library, uint32_t record) : library_(library), record_(record) {}

  uint32_t AddComment(const NewRecordComment& comment);
  void DeleteComment(uint32_t key);

 private:
  void RecordCommentMentions(HTarget& comment, const std::vector<uint32_t>& users);

  uint32_t library_;
  uint32_t record_;
};

// The records that have comments, by the time of their latest one. The second makes it when
// missing.
bool HasCommentTimeIndex(HTarget& root);
HDBIndexMap& GetCommentTimeIndex(HTarget& root);
// Gives the record that "LatestCommentTime", or none for the empty value; all indexes follow.
void UpdateCommentTimeIndex(HTarget& root, HDBRecord& record, const HValue& time);
