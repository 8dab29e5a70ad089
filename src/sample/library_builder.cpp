/*
 * Creates a library, designs it and fills it with records, each step in the name of an account and
 * at a chosen time. The constructor makes the catalogue entry and the library's root, and Design
 * then runs the owner's work one day later. AddField notes the id of each field under its plain
 * name, and views, conditions and record values find it there, so a field has to be added before
 * anything names it. Records are filled the way a submitted form would do it: the values become
 * request arguments, and a command or the record editor picks them up within the same request.
 */
#include "sample/library_builder.h"

#include <array>
#include <stdexcept>

#include "dbapp/core/access/access_list.h"
#include "dbapp/core/access/access_settings.h"
#include "dbapp/core/fields/field.h"
#include "dbapp/core/records/records.h"
#include "dbapp/schema/catalogue/library_files.h"
#include "dbapp/schema/fields/field_changes.h"
#include "dbapp/schema/folders/folder.h"
#include "dbapp/schema/notices/notification_settings.h"
#include "dbapp/schema/queries/query.h"
#include "dbapp/schema/views/view_changes.h"
#include "dbapp/values/editing/form_record_editor.h"

namespace sample {

HProperties MakeForm(const Arguments& arguments) {
  HProperties form;
  for (const auto& [name, value] : arguments) form.Add(name)->value = value;
  return form;
}

// Subjects become the names of the form's values, so a numeric id is turned into text: a user with
// the id 12 stands under "12", beside words such as "All".
HProperties MakeAccessForm(const Grants& grants) {
  HProperties form;
  for (const auto& [subject, rights] : grants) form.SetValue(subject.GetString(), rights);
  return form;
}

// The company is kept as a reference and the owner as a bare pointer, so both must outlive the
// builder. The entry is created on day -59, ahead of the work in Design on day -58, and its id is
// what all other methods start from.
LibraryBuilder::LibraryBuilder(const Company& company, const char* owner, uint32_t folder,
                               const HString& name, const char* memo)
    : company_(company), owner_(owner) {
  company.Act(owner, {-59}, [&] {
    HDBDatabase& entry = AddCatalogueEntry(dbapp::GetFolderOrRoot(folder));
    id_ = entry.GetOID();
    SetDesigners(entry, std::array{company.User(owner)});
    // Entry and root each hold a name and a memo of their own, so both are written. The cast gives
    // the two pointers one type, without which the braced list would not compile.
    for (HTarget* described : {static_cast<HTarget*>(&entry), &CreateLibraryRoot(entry)}) {
      described->SetPropertyString("Name", name);
      described->SetPropertyString("Memo", company.Text(memo));
    }
  });
}

// Throws for an unknown name, where the map's own operator[] would quietly insert the id 0. A
// misspelt field thus stops the run instead of reaching the database.
uint32_t LibraryBuilder::operator[](std::string_view field) const {
  const auto found = fields_.find(field);
  if (found == fields_.end()) throw std::runtime_error("no field " + std::string(field));
  return found->second;
}

void LibraryBuilder::Design(const std::function<void()>& work) const {
  company_.Act(owner_, {-58}, work);
}

HTarget& LibraryBuilder::GetRoot() const { return GetLibraryRoot(id_); }

// The id is noted under the plain name, while the field itself is called what company_.Text makes
// of it. Adding the same name again creates another field, and later lookups find the newer one.
void LibraryBuilder::AddField(const char* name, const char* type, Arguments settings) {
  settings.insert(settings.end(), {{"Name", company_.Text(name)}, {"Type", type}});
  fields_[name] = CreateField(id_, MakeForm(settings));
}

// The last choice ends with a line break too: "受付" and "調査中" give "受付\n調査中\n".
HString LibraryBuilder::JoinLines(std::initializer_list<const char*> choices) const {
  HString lines;
  for (const char* choice : choices) lines += company_.Text(choice) + "\n";
  return lines;
}

HDBView& LibraryBuilder::AddView(const char* name, HDBView::Kind kind,
                                 std::initializer_list<const char*> fields) const {
  HDBView& view = GetLibraryView(GetRoot(), CreateLibraryView(id_, company_.Text(name)));
  view.SetKind(kind);
  for (const char* field : fields) AddViewColumn(GetRoot(), view, (*this)[field]);
  return view;
}

HDBQuery& LibraryBuilder::AddQuery(const char* name) const {
  HDBQuery& query = GetOrCreateLibraryQueries(id_).AddNew();
  query.SetPropertyString(dbapp::kPartName, company_.Text(name));
  return query;
}

HTarget& LibraryBuilder::AddCondition(HDBQuery& query, const char* field, const char* operation,
                                      const HValue& text) const {
  HTarget& condition = query.AddCondition(1);
  condition.SetProperty(HDBQuery::kField, (*this)[field]);
  condition.SetProperty(HDBQuery::kOperator, operation);
  condition.SetProperty(HDBQuery::kText, text);
  return condition;
}

// Reminders are kept in a list of their own; rules of any other type share the second list.
void LibraryBuilder::AddRule(const NotificationRuleSettings& settings) const {
  HDBNotificationConditionList& rules = settings.type == NotificationRuleType::kReminder
                                            ? GetOrCreateLibraryReminderConditions(GetRoot())
                                            : GetOrCreateLibraryNotificationConditions(GetRoot());
  rules.AddNew().CopyFrom(settings);
}

// A record of 0 stands for one that does not exist yet, as AddRecord sends it. Must run inside
// Act, before the command that reads the arguments.
void LibraryBuilder::SendValues(uint32_t record, const Arguments& values) const {
  AddArguments({{"DID", id_}, {"RID", record}});
  for (const auto& [name, value] : values) {
    // Splits a name at its first blank: "作業時間 _Hour" gives the field 作業時間 and the part _Hour, and
    // with the field id 12 the key "12_Hour". Without a blank the whole name is the field and the
    // part is empty. For a File field the key becomes "File12".
    const std::string_view field_name = name.View().substr(0, name.View().find(' '));
    const HString part = name.MidFrom(static_cast<int32_t>(field_name.size()) + 1);
    const uint32_t field = (*this)[field_name];
    const bool is_file = dbapp::GetField(GetRoot(), field).GetTypeCode() == HDBFieldType::kFile;
    const HString key = HString::Formatted("%s%lu%s", is_file ? "File" : "", field, part);
    AddArguments({{"IFID", field}});
    // A date with a time counts as both and is sent as five arguments, from .Year to .Minute. A
    // mere date sends three, a mere time two, and any other value goes whole under the key itself.
    const bool has_date = value.GetType() == HValue::kDate || value.GetType() == HValue::kDateTime;
    const bool has_time = value.GetType() == HValue::kTime || value.GetType() == HValue::kDateTime;
    if (const HDate date = value.GetDate(); has_date) {
      AddArguments(
          {{key + ".Year", date.year}, {key + ".Month", date.month}, {key + ".Day", date.day}});
    }
    if (const HTime time = value.GetTime(); has_time) {
      AddArguments({{key + ".Hour", time.hour}, {key + ".Minute", time.minute}});
    }
    if (!has_date && !has_time) AddArguments({{key, value}});
  }
}

// EditRecord and HandleTask take the lock in the same request as their command, and before it.
void LibraryBuilder::LockRecord(uint32_t record) const {
  CallCommand("Record", "Lock", {&dbapp::GetRecord(GetRoot(), record)});
}

uint32_t LibraryBuilder::AddRecord(const char* account, const When& when,
                                   const Arguments& values) const {
  uint32_t record = 0;
  company_.Act(account, when, [&] {
    SendValues(0, values);
    record = HDBZeltoRecordEditor(id_).AddRecord();
  });
  return record;
}

void LibraryBuilder::EditRecord(const char* account, const When& when, uint32_t record,
                                const Arguments& values) const {
  company_.Act(account, when, [&] {
    SendValues(record, values);
    LockRecord(record);
    CallCommand("Record", "Modify");
  });
}

void LibraryBuilder::HandleTask(const char* account, const When& when, uint32_t record,
                                const Arguments& values, const HString& comment) const {
  company_.Act(account, when, [&] {
    SendValues(record, values);
    AddArguments({{"NewComment", comment}});
    LockRecord(record);
    CallCommand("Task", "Handle");
  });
}

void LibraryBuilder::Comment(const char* account, const When& when, uint32_t record,
                             const HString& text, const HString& file_name) const {
  company_.Act(account, when, [&] {
    AddArguments({{"DID", id_}, {"RID", record}, {"NewComment", text}});
    if (!file_name.IsEmpty()) AddUpload("File", file_name, text.View());
    CallCommand("RecordComment", "AddComment");
  });
}

// The id returned can serve as the value of a File field in a later request, where SendValues puts
// it under "File" and the field's id.
uint32_t LibraryBuilder::Upload(const char* account, const When& when, const HString& name,
                                std::string_view bytes) const {
  uint32_t draft = 0;
  company_.Act(account, when, [&] {
    AddUpload("File", name, bytes);
    draft = CallCommand("Util", "Upload").GetDWord();
  });
  return draft;
}

}  // namespace sample
