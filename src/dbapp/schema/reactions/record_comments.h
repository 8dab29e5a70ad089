// The comments on a record, and the replies with one touch to them. Numbering a comment, its files
// and its notices are the business of the comment editor in dbapp/values.
#pragma once

#include <cstdint>

#include "apps/comments/simple_replies.h"
#include "dbapp/core/design_part.h"

class HDWordRelation;

// Besides the keys below it keeps "Reply", "CTime", and the writer as "UID" and "Creator".
class HDBRecordComment : public HTarget {
 public:
  static constexpr char kClassName[] = "HDBRecordComment";
  static constexpr char kNumber[] = "Number";  // within its record
  static constexpr char kText[] = "Comment";
  static constexpr char kWriterId[] = "UID";

  using HTarget::HTarget;
  const char* GetClassName() const override { return kClassName; }

  uint32_t GetNumber() { return GetProperty(kNumber).GetDWord(); }
};

// The latest first.
class HDBRecordComments : public dbapp::PartList<HDBRecordComment> {
 public:
  static constexpr char kClassName[] = "HDBRecordComments";

  using PartList::PartList;
  const char* GetClassName() const override { return kClassName; }
  // Pages reach "LatestComment".
  HObject* GetObject(const char* name) override;

  // A comment by the visitor, written now. Answers its key, which is its object id.
  uint32_t AddComment(uint32_t number, const HString& text, int32_t reply);
  bool RemoveComment(uint32_t key) { return RemoveByOID(key); }
  HDBRecordComment* GetLatestComment() { return dynamic_cast<HDBRecordComment*>(GetHead()); }
};

HDBRecordComments* GetRecordComments(HTarget& record);
HDBRecordComments& GetOrCreateRecordComments(HTarget& record);
// Null for an unknown record too.
HDBRecordComments* GetRecordCommentsById(uint32_t library, uint32_t record);

// The record's comments by their numbers. One that is removed leaves the map by itself.
HDWordRelation* GetCommentNumbers(HTarget& record);
HDWordRelation& GetOrCreateCommentNumbers(HTarget& record);
// Makes the map and enters all of them.
HDWordRelation& BuildCommentNumbers(HTarget& record, HDBRecordComments& comments);

// Stores the visitor's reply to a comment or takes it back, and tells the comment's writer; false
// when there is no such comment. kErrorCommentsOff when the library takes no comments,
// kErrorMayNotComment when the visitor may write none; kErrorNoRight when it takes no replies,
// kErrorBadValue for an unknown kind. The right to the record is the caller's to ask.
bool SetSimpleReply(uint32_t library, uint32_t record, uint32_t comment, const HString& kind,
                    ReplyAction action);
