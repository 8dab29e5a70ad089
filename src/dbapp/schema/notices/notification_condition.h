// The rules by which a library tells people of changes and reminds them of dates: when a rule
// applies, and whom it names. Telling them is the business of dbapp/search.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "dbapp/core/records/library_row_set.h"
#include "dbapp/schema/notices/recipients.h"
#include "dbapp/schema/queries/value_test.h"

class HRecord;

// The numbers are stored. 4 to 7 are accepted and never apply.
enum class NotificationRuleType : uint32_t {
  kAdded = 1,
  kEdited = 2,
  kDeleted = 3,
  kValue = 8,         // a record is added with a certain value in a field, or is given it
  kFieldChanged = 9,  // to whatever value
  kComment = 10,
  kWorker = 11,  // a task is handed to somebody
  kReminder = 12,
};

// What a form says about a rule.
struct NotificationRuleSettings {
  HString name = {};
  NotificationRuleType type = NotificationRuleType::kAdded;
  HString field = {};
  HValue value = {};
  HString operator_name = {};
  uint32_t day_span = 0;
  uint32_t reminder_days = 0;  // takes the place of the day span in a reminder
  HString day_span_unit = {};
  int32_t day = 0;

  std::vector<HValue> notice_recipients = {};
  std::vector<HValue> mention_recipients = {};
  HString notice_subject = {};
  HString reminder_text = {};

  struct Mail {
    bool to_creator = false;
    bool to_worker = false;
    std::vector<uint32_t> users = {};
    std::vector<HString> addresses = {};
    HString subject = {};
    HString footer = {};
    bool tells_event = false;
    bool has_link = false;
    bool has_record = false;
    bool has_comment = false;
    std::vector<uint32_t> fields = {};
  };
  // Without it the rule's mail stays as it is.
  std::optional<Mail> mail = {};
};

// The first value of a day and the first after it: dates, moments or time stamps, as the field has.
struct ReminderRange {
  HValue start;
  HValue end;
};

enum class NoticeKind { kNotice, kMention };

class HDBNotificationCondition : public dbapp::ValueTest<dbapp::FilteredPart> {
 public:
  using Type = NotificationRuleType;
  static constexpr char kClassName[] = "DBNotificationCondition";

  using ValueTest::ValueTest;
  const char* GetClassName() const override { return kClassName; }
  // Pages also read "IsValid", "CheckAlive" and "CheckCondition".
  HValue GetProperty(const char* name) override;

  // kErrorBlankText for a name that is not UTF-8.
  void SetName(const HString& name);
  // A stored number that is no type reads as kAdded.
  Type GetType();
  void SetType(Type type) { SetPropertyDWord(kType, static_cast<uint32_t>(type)); }
  // The field that it watches, as an id in decimal. A reminder may have "CTime" or "MTime" instead,
  // which are field 0.
  uint32_t GetFieldId() { return ReadId(HDBQuery::kField); }
  HString GetFieldIdText() { return ReadText(HDBQuery::kField); }
  void SetFieldId(const HString& text) { SetPropertyString(HDBQuery::kField, text); }
  // Notes the time of a change.
  void Touch();

  // Who gets a notice, and who a mention: ids of users and groups, "All", "Worker" (everybody whom
  // the worker field offers), "Creator", "Modifier", and "F12" for the user whom field 12 names.
  HValues& GetInternalUIDs() { return GetValueList(kNoticeRecipients); }
  void AddInternalUID(const HValue& entry) { AddOnce(GetInternalUIDs(), entry); }
  void RemoveInternalUID(const HValue& entry) { GetInternalUIDs().Remove(entry); }
  HValues& GetMentionUIDs() { return GetValueList(kMentionRecipients); }
  void AddMentionUID(const HValue& entry) { AddOnce(GetMentionUIDs(), entry); }
  // How older rules name the creator and the worker for a notice.
  bool GetInternalCreator() { return ReadFlag(kNoticeToCreator); }
  bool GetInternalWorker() { return ReadFlag(kNoticeToWorker); }
  // The subject of both, and the text of a reminder, if it has its own.
  HString GetInternalSubject() { return ReadText(kNoticeSubject); }
  void SetInternalSubject(const HString& text) { SetPropertyString(kNoticeSubject, text); }
  HString GetInternalData() { return ReadText(kReminderText); }
  void SetInternalData(const HString& text) { SetPropertyString(kReminderText, text); }

  // Who gets a mail: the record's creator and worker, users and groups, and further addresses. One
  // more than 100 of these together is kErrorTooManyRecipients.
  bool GetCreator() { return ReadFlag(kMailToCreator); }
  void SetCreator(bool on) { WriteFlag(kMailToCreator, on); }
  bool GetWorker() { return ReadFlag(kMailToWorker); }
  void SetWorker(bool on) { WriteFlag(kMailToWorker, on); }
  HValues& GetUIDs() { return GetValueList(kMailUsers); }
  void AddUID(uint32_t id) { AddMailRecipient(GetUIDs(), id); }
  void RemoveUID(uint32_t id) { GetUIDs().Remove(id); }
  HValues& GetAddresses() { return GetValueList(kMailAddresses); }
  void AddAddress(const HString& address) { AddMailRecipient(GetAddresses(), address); }
  void RemoveAddress(const HString& address) { GetAddresses().Remove(address); }
  bool IsRecipientLimitReached();

  // What the mail says. An empty subject is kErrorNoMailSubject.
  HString GetSubject() { return ReadText(kSubject); }
  void SetSubject(const HString& subject);
  HString GetFooter() { return ReadText(kFooter); }
  void SetFooter(const HString& text) { SetPropertyString(kFooter, text); }
  // Whether it tells the event, and has the link, the values of some fields, and the comment.
  bool GetEvent() { return ReadFlag(kTellsEvent); }
  void SetEvent(bool on) { SetPropertyLong(kTellsEvent, on); }
  bool GetURL() { return ReadFlag(kHasLink); }
  void SetURL(bool on) { SetPropertyLong(kHasLink, on); }
  bool GetRecord() { return ReadFlag(kHasRecord); }
  void SetRecord(bool on) { SetPropertyLong(kHasRecord, on); }
  HValues& GetFIDs() { return GetValueList(dbapp::kFieldIdsKey); }
  void AddFID(uint32_t field) { AddOnce(GetFIDs(), field); }
  bool GetRecordComment() { return ReadFlag(kHasComment); }
  void SetRecordComment(bool on) { SetPropertyLong(kHasComment, on); }

  // Whether its ids of users still mean what they did when it was last changed.
  bool IsValid();
  // Whether the fields that its mail shows still exist.
  bool CheckAlive();
  // Whether the library has what its type needs: the field, a date field, process management.
  bool CheckCondition();

  // Whether it applies to an event. Its query is the caller's to ask.
  bool MatchesRecordAdded(HTarget& root, HObject& record);
  bool MatchesRecordEdited(HTarget& root, HObject& record,
                           std::span<const uint32_t> changed_fields);
  bool MatchesRecordDeleted() { return GetType() == Type::kDeleted; }
  bool MatchesBulkDelete() { return MatchesRecordDeleted(); }
  bool MatchesBulkEdit() { return GetType() == Type::kEdited; }
  bool MatchesRelookup() { return MatchesBulkEdit(); }
  bool MatchesCsvImport() { return GetType() == Type::kAdded; }
  bool MatchesRecordCopy() { return MatchesCsvImport(); }
  bool MatchesMailImport() { return MatchesCsvImport(); }
  bool IsCommentCondition() { return GetType() == Type::kComment; }
  bool IsWorkerCondition() { return GetType() == Type::kWorker; }
  // Lets HDBLibraryRules build the test of a value, which is kept while the rule stays in memory.
  void PrepareSearchCondition(HTarget& root);

  // The day whose records are due today: so many days ahead for "DB", so many back for "DA".
  // Nothing when the field is gone or holds no dates.
  std::optional<ReminderRange> GetReminderRange();

  // Appends the users whom it names. Without a record, those are left out whom a record would tell.
  void CollectRecipients(HTarget& root, HRecord* record, std::vector<uint32_t>& recipients,
                         SeenRecipients& seen, NoticeKind kind);
  // The users who get its mail, groups as their members. A worker who is the visitor gets none as
  // such; the creator does.
  std::vector<uint32_t> ListMailUsers(uint32_t creator, uint32_t worker);
  // Appends the addresses of these users and the rule's own.
  void CollectMailAddresses(std::span<const uint32_t> users, MailRecipients& recipients,
                            HDBStringBinarySearchTree& seen);
  // For a library from elsewhere: ids and addresses go, the words stay.
  void ClearUserRecipients();

  // All but the name and a reminder's text. Both stamp the rule that they fill.
  void CopyTo(HDBNotificationCondition& other);
  void CopyFrom(const NotificationRuleSettings& settings);

 private:
  static constexpr char kType[] = "Type";
  static constexpr char kNoticeRecipients[] = "InternalUIDs";
  static constexpr char kMentionRecipients[] = "MentionUIDs";
  static constexpr char kNoticeToCreator[] = "InternalCreator";
  static constexpr char kNoticeToWorker[] = "InternalWorker";
  static constexpr char kNoticeSubject[] = "InternalSubject";
  static constexpr char kReminderText[] = "InternalData";
  static constexpr char kMailToCreator[] = "Creator";
  static constexpr char kMailToWorker[] = "Worker";
  static constexpr char kMailUsers[] = "UIDs";
  static constexpr char kMailAddresses[] = "Addresses";
  static constexpr char kSubject[] = "Subject";
  static constexpr char kFooter[] = "Footer";
  static constexpr char kTellsEvent[] = "Event";
  static constexpr char kHasLink[] = "URL";
  static constexpr char kHasRecord[] = "Record";
  static constexpr char kHasComment[] = "RecordComment";

  void AddMailRecipient(HValues& list, const HValue& entry);
  bool HasValue(HTarget& root, HObject& record);
  void SetMail(const NotificationRuleSettings::Mail& mail);

  std::unique_ptr<HDBSearchCondition> condition_;
};

class HDBNotificationConditionList : public dbapp::PartList<HDBNotificationCondition> {
 public:
  static constexpr char kClassName[] = "DBNotificationConditionList";

  using PartList::PartList;
  const char* GetClassName() const override { return kClassName; }
  void ClearUserRecipients();
};

// kErrorBlankText for a name that is not UTF-8; one that another rule of the list than `self` has
// throws kErrorRuleNameTaken.
void CheckNotificationConditionName(HDBNotificationConditionList& list, const HString& name,
                                    uint32_t self = 0);
