#pragma once

#include <cstdint>

#include "objectdb/model/record.h"

// A record of a library: its values under the ids of the fields, and what the keys below tell.
//
// Whoever edits a record locks it first. The lock is stored with the record and lasts as many
// minutes as the root's "LockTime" says, 1 to 30, else five. When it has run out the record is free
// for others, but its holder may still save until one of them takes it. A user holds a lock by his
// id, a guest by the session text that his page passes on.
class HDBRecord : public HRecord {
 public:
  static constexpr char kClassName[] = "DBRecord";
  static constexpr char kNumber[] = "RNumber";
  static constexpr char kCreationTime[] = "CTime";
  static constexpr char kCreatorId[] = "UID";  // absent for a creator known by his name alone
  static constexpr char kCreatorName[] = "Creater";
  static constexpr char kChangeTime[] = "MTime";
  static constexpr char kModifierId[] = "MID";
  static constexpr char kModifierName[] = "Modifier";
  static constexpr char kCommentTime[] = "LatestCommentTime";
  static constexpr char kComments[] = "Comments";  // child

  using HRecord::HRecord;
  const char* GetClassName() const override { return kClassName; }
  // Pages also read "EditSession" and "LastSession",
  HValue GetProperty(const char* name) override;
  // and the children "Editor" and "LastLocker".
  HObject* GetObject(const char* name) override;

  uint32_t GetNumber() { return HRecord::GetProperty(kNumber).GetDWord(); }
  uint32_t GetCreatorId() { return HRecord::GetProperty(kCreatorId).GetDWord(); }

  // When the lock was taken, or 0; and whether that is not too long ago.
  int32_t GetEditTime();
  bool IsEditLockValid();
  // The user who took it, or null: whatever became of it, while it is valid, and while it is noted.
  HTarget* GetEditUser();
  HTarget* GetEditor() { return IsEditLockValid() ? GetEditUser() : nullptr; }
  HTarget* GetLastLocker() { return GetEditTime() != 0 ? GetEditUser() : nullptr; }
  // The same two for a guest's session text.
  HValue GetEditSession() { return IsEditLockValid() ? GetLastSession() : HValue(); }
  HValue GetLastSession();

  // Whether anybody holds a valid lock; whether the visitor does; whether he took the last one.
  bool IsEditLocked() { return GetEditor() || !GetEditSession().IsEmpty(); }
  bool IsLockedBy(const HString& session) { return IsEditLockValid() && WasLastLockedBy(session); }
  bool WasLastLockedBy(const HString& session);

  // Does nothing while the record is locked, be it by the visitor himself.
  void AcquireEditLock(const HString& session);
  // Before a change: kErrorLockedByAnother when another holds the lock, kErrorLockNotHeld when
  // nobody does and the last one was not the visitor's.
  void CheckEditLock(const HString& session);
  // The visitor's own lock; and, if he may edit the library, anybody's.
  void ReleaseEditLock(const HString& session);
  void ForceReleaseEditLock(uint32_t library);

 private:
  void RemoveEditLock();
};

// A field may keep a second value beside the first: the markup of a formatted text, the text of a
// link, the bare running number.
HValue GetHiddenFieldValue(HObject& record, uint32_t field);
void SetHiddenFieldValue(HObject& record, uint32_t field, const HValue& value);
void RemoveHiddenFieldValue(HObject& record, uint32_t field);
