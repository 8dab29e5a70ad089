#pragma once

#include <cstdint>
#include <vector>

#include "objectdb/model/record.h"

// A report, or the draft of one. Its numbered values answer the form's items, under their ids.
class HReport : public HRecord {
 public:
  static constexpr char kClassName[] = "Report";

  using HRecord::HRecord;
  const char* GetClassName() const override { return kClassName; }

  // Also "Company", the name of the first one with "+" when there are more, and "Readable".
  HValue GetProperty(const char* name) override;

  // Its author, its members, and those whom it is to notify.
  bool IsParticipant(uint32_t user_id);
  bool IsPrivate();
  // Everybody may read a report, unless it is private: then only its participants.
  bool IsOpenTo(uint32_t user_id);
  // The same for the login user; false without one.
  bool IsReadable();

 private:
  HString GetFirstCompany();
};

namespace reports {

inline constexpr char kSubject[] = "Subject";
inline constexpr char kDate[] = "SetDate";
inline constexpr char kStartTime[] = "SetTime";
inline constexpr char kEndTime[] = "EndTime";
inline constexpr char kPartner[] = "Partner";
inline constexpr char kGroup[] = "Group";
inline constexpr char kPrivate[] = "Private";

// In a draft these two are lists of ids. In a report they are lists of objects, each with its "CID"
// or "UID" and the "Name" of that day; an import may leave the id 0.
inline constexpr char kCompanies[] = "Companies";
inline constexpr char kMembers[] = "Members";
inline constexpr char kCompanyId[] = "CID";
inline constexpr char kUserId[] = "UID";
inline constexpr char kName[] = "Name";

// Lists of user ids: whom the author wants told, and who is told of every change.
inline constexpr char kNotify[] = "Notify";
inline constexpr char kSubscribers[] = "Subscribes";

// The event of a report or of a saved draft, and the mark that it was found gone.
inline constexpr char kEventId[] = "SID";
inline constexpr char kNoEvent[] = "NoEvent";

// The time of the creation, of the last edit, or of the last new list of those to notify.
inline constexpr char kVersion[] = "Version";

// The keys under which it is noted who did something, and when.
struct StampKeys {
  const char* id;
  const char* name;
  const char* time;
};
inline constexpr StampKeys kCreation{"UID", "Creator", "CTime"};
// An edit or a comment, whichever came last.
inline constexpr StampKeys kLastChange{"MID", "Modifier", "MTime"};
inline constexpr StampKeys kLastEdit{"EID", "Editor", "ETime"};
// On a comment.
inline constexpr StampKeys kCommentStamp{"UID", "User", "TimeStamp"};

// The ids that the objects of a list, such as the members of a report, tell under a key.
std::vector<uint32_t> ListEntryIds(HObject& owner, const char* list, const char* key);

}  // namespace reports
