#include "dbapp/search/logs/log_writers.h"

#include <initializer_list>

#include "dbapp/core/fields/field.h"
#include "dbapp/core/fields/field_relation.h"
#include "dbapp/core/indexes/sort_definitions.h"
#include "dbapp/core/library.h"
#include "dbapp/core/records/records.h"
#include "dbapp/schema/catalogue/log_settings.h"
#include "dbapp/schema/forms/form_view.h"
#include "dbapp/schema/queries/query.h"
#include "dbapp/schema/unreached/totals/graph.h"
#include "dbapp/schema/unreached/totals/totaling.h"
#include "dbapp/schema/views/view.h"
#include "dbapp/search/logs/log_files.h"
#include "dbapp/search/mail/placeholders.h"
#include "dbapp/values/record_events.h"
#include "foundation/request_context.h"
#include "foundation/text/one_line.h"
#include "foundation/text/text_checks.h"
#include "server/system.h"

using namespace dbapp;

namespace {

constexpr char kViewLabel[] = "ビュー";
constexpr char kSortLabel[] = "ソート";

HString Labelled(const char* label, const HString& value) {
  return HString::Formatted("%s=%s", label, value);
}

HString LabelledUnlessZero(const char* label, int64_t number) {
  return number ? HString::Formatted("%s=%d", label, number) : HString();
}

HString GetName(HObject& object) { return object.GetProperty(kPartName).GetString(); }

// The parts that are not empty, with commas between them.
HString Join(std::initializer_list<HString> parts) {
  HString joined;
  for (const HString& part : parts) {
    if (!joined.IsEmpty() && !part.IsEmpty()) joined += ",";
    joined += part;
  }
  return joined;
}

// No text can end its field or its line.
HString Quote(const HString& text) {
  HString field = ToOneLine(text);
  field.Replace("\"", "\"\"");
  return "\"" + field + "\"";
}

// What the record editors tell.
class EditorLog : public RecordLog {
 public:
  void OnAdded(uint32_t library, uint32_t record, uint32_t form_view) override {
    HDBAddRecordLogWriter(library, record, form_view).Write();
  }
  void OnEdited(uint32_t library, uint32_t record, uint32_t form_view) override {
    HDBEditRecordLogWriter(library, record, form_view).Write();
  }
  void OnDeleted(uint32_t library, uint32_t record) override {
    HDBDeleteRecordLogWriter(library, record).Write();
  }
  void OnCommentAdded(uint32_t library, uint32_t record, int32_t number) override {
    HDBAddRecordCommentLogWriter(library, record, number).Write();
  }
  void OnCommentDeleted(uint32_t library, uint32_t record, int32_t number) override {
    HDBDeleteRecordCommentLogWriter(library, record, number).Write();
  }
};

}  // namespace

void dbapp::RegisterLibraryLogs() {
  static EditorLog editor_log;
  RecordLog::Register(&editor_log);
  RegisterLogQueue();
}

void HDBLibraryLogWriter::Write() const {
  if (IsSkipped()) return;
  const HDateTime now = GetCurrentSystem().GetRequestDateTime();
  HTarget* user = GetCurrentLoginUser();
  const HString line = Join({
      Quote(HString::Formatted("%04ld/%02ld/%02ld", now.date.year, now.date.month, now.date.day)),
      Quote(
          HString::Formatted("%02ld:%02ld:%02ld", now.time.hour, now.time.minute, now.time.second)),
      Quote(GetRequestContext().GetRemoteAddress()),
      Quote(user ? HString::Formatted("%lu", user->GetOID()) : HString()),
      Quote(user ? GetName(*user) : HString()),
      Quote(GetAction()),
      Quote(GetDetail()),
      Quote(GetExtra()),
  });
  QueueLogLine(library_, now.date, line);
}

bool HDBLibraryLogWriter::IsSkipped() const {
  HDBLibraryLogConf* settings = GetLibraryLogConfOf(GetRoot());
  return !settings || !HasFlag(*settings, action_.setting);
}

HTarget& HDBLibraryLogWriter::GetRoot() const {
  return GetLibraryRoot(library_, LibraryMode::kAsOpen);
}

HString HDBLibraryLogWriter::FilterText(uint32_t query) const {
  auto* found = FindMember<HDBQuery>(GetLibraryQueriesOf(GetRoot()), query);
  return Labelled("絞り込み", found ? found->GetName() : AllText());
}

HString HDBLibraryLogWriter::ViewText(uint32_t form_view) const {
  auto* found = FindMember<HDBFormView>(GetLibraryFormViews(library_), form_view);
  return Labelled(kViewLabel, found ? found->GetName() : AllText());
}

HString HDBLibraryLogWriter::QuickSearchText(const HString& text) {
  return text.IsEmpty() ? text : Labelled("簡易検索", text);
}

HString HDBLibraryLogWriter::RecordIdText(uint32_t record) {
  return LabelledUnlessZero("レコードID", record);
}

HString HDBLibraryLogWriter::FieldIdText(uint32_t field) {
  return LabelledUnlessZero("項目ID", field);
}

HString HDBLibraryLogWriter::RecordCountText(int32_t count) {
  return LabelledUnlessZero("レコード数", count);
}

HString HDBLibraryLogWriter::FileNameText(const HString& name) {
  return name.IsEmpty() ? name : Labelled("ファイル名", name);
}

HString HDBLibraryLogWriter::TotalingText(uint32_t id) const {
  if (auto* graph = FindMember<HDBGraph>(GetLibraryGraphs(library_), id)) {
    return HString::Formatted("集計=%s(GRID:%lu)", graph->GetName(), id);
  }
  if (auto* totaling = FindMember<HDBTotaling>(GetLibraryTotalings(library_), id)) {
    return HString::Formatted("集計=%s(TID:%lu)", totaling->GetName(), id);
  }
  return {};
}

HString HDBLibraryLogWriter::CommentNumberText(int32_t number) {
  return HString::Formatted("コメント番号=%ld", number);
}

HString HDBLibraryLogWriter::FieldValuesText(uint32_t record) const {
  HTarget& root = GetRoot();
  HDBLibraryLogConf* settings = GetLibraryLogConfOf(root);
  return settings ? FillPlaceholders(settings->GetProperty("Extend").GetString(), root, record)
                  : HString();
}

HString FoundRecordsLogWriter::SearchText() const {
  return Join({query ? FilterText(query) : HString(), QuickSearchText(quick_search)});
}

HString RecordLogWriter::GetDetail() const {
  return form_view_ ? RecordIdText(record_) + "," + ViewText(form_view_) : RecordIdText(record_);
}

HString CommentLogWriter::GetDetail() const {
  return number_ ? RecordIdText(record_) + "," + CommentNumberText(number_) : RecordIdText(record_);
}

HString HDBEditRecordLogWriter::GetDetail() const {
  return Join({RecordIdText(record_), form_view_ ? ViewText(form_view_) : HString()});
}

HString HDBRecordListLogWriter::GetDetail() const {
  return Join({view_ ? ViewNameText() : HString(), SearchText(), SortText()});
}

HDBView* HDBRecordListLogWriter::GetView() const {
  return FindMember<HDBView>(GetLibraryViewsOf(GetRoot()), view_);
}

HString HDBRecordListLogWriter::ViewNameText() const {
  HDBView* view = GetView();
  return Labelled(kViewLabel, view ? view->GetName() : AllText());
}

HString HDBRecordListLogWriter::SortText() const {
  HDBView* view = GetView();
  if (!view || view->GetKind() == HDBView::Kind::kCalendar) return {};
  const auto in_order = [&](const HString& name) {
    return Labelled(kSortLabel, name + (ascending ? "/昇順" : "/降順"));
  };
  const std::string_view key = sort_key;
  if (!IsDigits(key)) {
    return in_order(key == "m" || key == "M" ? "更新日時" : "レコード番号");
  }
  const uint32_t id = HValue(sort_key).GetDWord();
  if (HDBField* field = FindLibraryField(GetRoot(), id)) return in_order(GetName(*field));
  HTarget* definition = FindSortDefinition(GetRoot(), id);
  return definition ? Labelled(kSortLabel, GetName(*definition)) : HString();
}

HString HDBReLookupLogWriter::GetDetail() const { return Join({RelationText(), SearchText()}); }

HString HDBReLookupLogWriter::RelationText() const {
  HDBFieldRelation* relation = FindFieldRelation(GetRoot(), relation_);
  return relation ? Labelled("リレーション", GetName(*relation)) : HString();
}
