#pragma once

#include <cstdint>
#include <optional>

#include "objectdb/model/target.h"

// A personal message, or an entry of the board. keys.h names what it stores.
class HMessage : public HTarget {
 public:
  static constexpr char kClassName[] = "Message";

  using HTarget::HTarget;
  const char* GetClassName() const override { return kClassName; }

  // Pages also read:
  //   "FileAttached"       1 with older attachments, else nothing
  //   "IsConfirmMessage"   whether the sender wants to know who has read it
  //   "ReadTime"           when the login user has; kErrorNobodyLoggedIn without one
  //   "GetReaderCount"     how many have
  //   "UserCount"          the number of receivers, counted once
  //   "IsWaiting", "IsMyWaiting", "IsPublishing", "IsFinished"   where now lies in its term
  HValue GetProperty(const char* name) override;
  // "GID" and "FID" are a page's own notes, and not stored.
  void SetProperty(const char* name, const HValue& value) override;
  void PutProperty(const char* name, const HValue& value) override;
  // Also "LastFollow", the newest follow.
  HObject* GetObject(const char* name) override;

 private:
  uint32_t* FindNote(const char* name);
  HValue GetUserCount();

  uint32_t group_id_ = 0;
  uint32_t folder_id_ = 0;
  std::optional<int32_t> user_count_;
};

namespace messages {

// Sets "TimeStamp" and "Version": something has changed.
void Touch(HObject& message);
// Notes the login user as the one who has edited the text just now.
void StampEdit(HObject& message, const HString& group);
// Whether the latest change of a message, or of its folder element, was an edit and no follow.
bool WasLastEdited(HObject& message);
// The same of a message whose "MTime" may tell of something else: whether its edit is later than
// its newest follow.
bool WasEditedAfterFollows(HObject& message);

}  // namespace messages
