// The subject and the body of the mail that a library's rule sends about an event.
#pragma once

#include <cstdint>
#include <vector>

#include "dbapp/schema/notices/notification_condition.h"
#include "foundation/text/string.h"

class HDBField;

// The numbers travel in the unique ids of mails.
enum class HDBMailEventKind : int32_t {
  kAdded = 0,
  kEdited = 1,
  kDeleted = 2,
  kBulkDeleted = 3,
  kBulkEdited = 4,
  kRelookup = 5,
  kCsvImport = 6,
  kCopied = 7,
  kMailImport = 8,
  kComment = 9,
  kWorkerAssigned = 10,
  kEnd,
};

// What a mail is about. What does not belong to its kind stays 0.
struct LibraryMailEvent {
  HDBMailEventKind kind = HDBMailEventKind::kAdded;
  uint32_t library = 0;
  uint32_t record = 0;
  uint32_t comment = 0;  // its key
  uint32_t worker = 0;
  uint32_t relation = 0;        // of a re-lookup
  uint32_t source_library = 0;  // of a copy
  int32_t count = 0;            // of a bulk edit, an import or a copy

  // Of a bulk edit. Field 0 stands for all fields. One field can be set to the new text as a whole.
  uint32_t field = 0;
  HString find_text = {};
  HString replace_text = {};
  bool is_set_value = false;
};

// Writes in Japanese what the visitor has just done, for a user to read; 0 is the visitor himself.
// kErrorObjectMissing for an unknown library.
class HDBMailWriter {
 public:
  virtual ~HDBMailWriter() = default;

  enum class ReadBy { kDesk, kPhone };

  const LibraryMailEvent& GetEvent() const { return event_; }

  // The pattern with "%L" as the library's name, "%R" as the record's number, "%E" as the word for
  // the event, and "%12F" as the value of field 12.
  HString WriteSubject(uint32_t reader = 0) const;
  // The event, the link, the values and the comment, as far as they are wanted, and the footer.
  HString WriteBody(uint32_t reader = 0, ReadBy place = ReadBy::kDesk) const;

  // Who did what and when; empty when the field, the relation or the comment is gone.
  HString EventText() const;
  // With a user's id, the link is the one that his phone logs in at.
  HString UrlText(uint32_t phone_user) const;
  // Both are empty without the record.
  HString FieldValuesText(uint32_t reader = 0) const;
  HString CommentText() const;

 protected:
  // What the mail is to say.
  struct Form {
    HString subject;
    bool includes_event = false;
    bool includes_url = false;
    bool includes_record = false;
    bool includes_comment = false;
    std::vector<uint32_t> fields;
    HString footer;
    NotificationRuleType condition_type = NotificationRuleType::kAdded;
    HDBSearchOperator condition_operator = HDBSearchOperator::kEquals;
  };

  HDBMailWriter(LibraryMailEvent event, Form form)
      : event_(std::move(event)), form_(std::move(form)) {}

  HTarget& GetRoot() const;
  // The field that the event text names.
  virtual uint32_t GetFieldId() const { return event_.field; }
  // What a rule on a value compares that field with.
  virtual HString GetConditionValueText(HDBField& field) const = 0;

 private:
  bool IsValueCondition() const;
  bool IsFieldUpdate() const;
  const char* GetEventWord() const;
  HString GetDatabaseName() const;
  HString GetUnitName() const;

  // The sentence of the event text, and those of some events.
  HString Sentence() const;
  HString RecordEventText(const char* format, const HString& last = {}) const;
  HString ValueConditionText() const;
  HString FieldUpdateText() const;
  HString BulkEditText() const;
  HString ReLookupText() const;
  HString CommentAddedText() const;
  HString WorkerAssignedText() const;

  LibraryMailEvent event_;
  Form form_;
};

// The mail as a rule describes it. The rule must stay in memory while the writer is used.
class HDBNotificationMailWriter : public HDBMailWriter {
 public:
  HDBNotificationMailWriter(const LibraryMailEvent& event, HDBNotificationCondition& condition);

  HDBNotificationCondition& GetCondition() const { return condition_; }

 protected:
  uint32_t GetFieldId() const override;
  HString GetConditionValueText(HDBField& field) const override;

 private:
  static Form ReadForm(HDBMailEventKind kind, HDBNotificationCondition& condition);

  HDBNotificationCondition& condition_;
};

namespace dbapp {

// The "Name" of the user who is logged in, or the words for nobody.
HString GetMailingUserName();

}  // namespace dbapp
