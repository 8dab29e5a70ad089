// A library whose records are changed by sending forms. Only "boss" may edit its design.
#pragma once

#include <gmock/gmock.h>

#include <string>
#include <vector>

#include "dbapp/schema/library_design.h"
#include "dbapp/values/editing/form_record_editor.h"
#include "server/uploads.h"
#include "system/personal_logic.h"

// Writes down, while it lives, what the log and the notices would be told.
class EventRecorder : RecordLog, RecordNotifier {
 public:
  // Takes the place of the registered log and notifier. Clearing the list here means that it holds
  // the events of one recorder, not of the whole test.
  explicit EventRecorder(std::vector<std::string>& events) : events_(events) {
    events_.clear();
    RecordLog::Register(this);
    RecordNotifier::Register(this);
  }
  // Puts the former receivers back, also when the recorded work ends with an exception.
  ~EventRecorder() override {
    RecordLog::Register(&log_);
    RecordNotifier::Register(&notifier_);
  }

  // The reference ends with the recorder, so a caller has to copy the list before that. It holds
  // the fields of the last addition or edit alone.
  const std::vector<uint32_t>& GetChangedFields() const { return changed_fields_; }

 private:
  template <class... Arguments>
  void Note(const char* format, const Arguments&... arguments) {
    events_.emplace_back(HString::Formatted(format, arguments...).View());
  }
  // Writes, for example, "notify edit 1 assigned commented"; the two additions keep this order.
  void NoteChange(const char* what, const RecordChange& change) {
    Note("notify %s %lu%s%s", what, change.record, change.is_worker_assigned ? " assigned" : "",
         change.comment != 0 ? " commented" : "");
    changed_fields_.assign(change.changed_fields.begin(), change.changed_fields.end());
  }

  // The log and the notifier both have an OnAdded, told apart by their parameters. The words "log"
  // and "notify" keep them apart in the list.
  void OnAdded(uint32_t, uint32_t record, uint32_t view) override {
    Note("log add %lu%s", record, view != 0 ? " in view" : "");
  }
  void OnEdited(uint32_t, uint32_t record, uint32_t) override { Note("log edit %lu", record); }
  void OnDeleted(uint32_t, uint32_t record) override { Note("log delete %lu", record); }
  void OnCommentAdded(uint32_t, uint32_t, int32_t number) override {
    Note("log comment %ld", number);
  }
  void OnCommentDeleted(uint32_t, uint32_t, int32_t number) override {
    Note("log uncomment %ld", number);
  }
  void OnAdded(const RecordChange& change) override { NoteChange("add", change); }
  void OnEdited(const RecordChange& change) override { NoteChange("edit", change); }
  void OnDeleted(const RecordDeletion& deletion) override {
    Note("notify delete %lu of %s", deletion.record, deletion.creator_name);
  }
  // Leaves the number out: a deletion with comment 0 becomes "notify uncomment last".
  void OnCommentChanged(const RecordCommentChange& change) override {
    Note("notify %s%s", change.is_deletion ? "uncomment" : "comment",
         change.comment == 0 ? " last" : "");
  }
  // Notes how many users are mentioned, not which.
  void OnMentioned(uint32_t, uint32_t, uint32_t, std::span<const uint32_t> users) override {
    Note("mention %lu", users.size());
  }
  void OnMentionsWithdrawn(uint32_t, uint32_t, uint32_t, uint32_t number,
                           std::span<const uint32_t>) override {
    Note("withdraw mentions of %lu", number);
  }

  std::vector<std::string>& events_;
  std::vector<uint32_t> changed_fields_;
  // Both references are fetched before the constructor's body registers this object, so they still
  // mean the former receivers.
  RecordLog& log_ = RecordLog::Get();
  RecordNotifier& notifier_ = RecordNotifier::Get();
};

class RecordForms : public LibraryDesign {
 protected:
  using Numbers = test_library::Numbers;

  template <class... Arguments>
  static std::string Format(const char* format, const Arguments&... arguments) {
    return std::string(HString::Formatted(format, arguments...).View());
  }
  // The form with the field's id in the place of every "#".
  static std::string For(uint32_t field, const char* form) {
    // For field 7, "#_Day=1&#_Hour=2" becomes "7_Day=1&7_Hour=2". A form can therefore carry no
    // "#" of its own.
    HString text = form;
    text.Replace("#", std::to_string(field).c_str());
    return std::string(text.View());
  }

  uint32_t MakeField(const std::string& settings) {
    // The counter gives each field a name of its own: Field1, Field2 and so on.
    const std::string form = Format("%s&Name=Field%d", settings, ++field_count_);
    return Edit([&] { return CreateField(library_, test_library::Form(form)); });
  }

  // A POST with the arguments of the form. What it has told others is in `events_` afterwards.
  void Send(const char* user, const std::string& form, const std::function<void()>& work) {
    // If the work throws, `events_` has already been cleared, but `changed_fields_` keeps the list
    // of an earlier request. Work that reports no change to a record leaves `changed_fields_`
    // empty.
    site_.Post(user, [&] {
      AddArguments({{"DID", library_}});
      AddArguments(form);
      const EventRecorder recorder(events_);
      work();
      changed_fields_ = recorder.GetChangedFields();
    });
  }
  uint32_t Add(const std::string& form, const char* user = "taro") {
    uint32_t number = 0;
    Send(user, form, [&] { number = Editor().AddRecord(); });
    return number;
  }
  void Change(uint32_t number, const std::string& form, const RecordEdit& edit = {},
              const char* user = "taro") {
    Send(user, form, [&] {
      // An edit without a lock is refused, and a successful one uses the lock up, so it is taken
      // anew for each change.
      Record(number).AcquireEditLock("");
      Editor().EditRecord(number, edit);
    });
  }
  // Runs as a request of its own and returns the id that a later form passes on, as in
  // "File<field>=<id>".
  uint32_t UploadDraft(const char* name, std::string_view bytes) {
    return site_.Post("taro", [&] {
      AddUpload("File", name, bytes);
      return HPersonalLogic::StoreUploadedFile(HMultiPart::GetInstance().Require("File").file, "",
                                               name);
    });
  }

  template <class Work>
  auto Read(Work work) {
    // Reads as boss, whoever sent the change, and does not pass through Send, so the recorded
    // events stay.
    return site_.Get("boss", work);
  }
  HValue Value(uint32_t number, uint32_t field) {
    return Read([&] { return Record(number).GetValueAt(field); });
  }
  // Fetches what is kept beside the visible value, such as the text of a link, the markup of a
  // text or the bare number of a numbering.
  HValue Hidden(uint32_t number, uint32_t field) {
    return Read([&] { return GetHiddenFieldValue(Record(number), field); });
  }
  // The contents of all files that the library keeps.
  std::multiset<std::string> ListStoredFiles() const {
    const std::string folder = Format("xn5/file/DB/%lu/", library_);
    // A multiset keeps equal contents apart and sorts them, so expected lists are alphabetical,
    // not in the order of uploading.
    std::multiset<std::string> contents;
    for (const std::string& name : site_.ListFiles(folder)) {
      contents.insert(site_.Read(folder + name));
    }
    return contents;
  }

  // These serve the work of a request.
  HDBZeltoRecordEditor Editor() const { return HDBZeltoRecordEditor(library_); }
  HDBRecord& Record(uint32_t number) const { return dbapp::GetRecord(Root(), number); }

  std::vector<std::string> events_;
  Numbers changed_fields_;

 private:
  int field_count_ = 0;
};
