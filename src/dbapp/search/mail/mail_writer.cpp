#include "dbapp/search/mail/mail_writer.h"

#include <algorithm>

#include "dbapp/core/fields/field.h"
#include "dbapp/core/fields/field_relation.h"
#include "dbapp/core/library.h"
#include "dbapp/core/records/records.h"
#include "dbapp/core/text/date_text.h"
#include "dbapp/schema/records/record_links.h"
#include "dbapp/search/mail/placeholders.h"
#include "dbapp/search/mail/record_value_text.h"
#include "foundation/values/by_enum.h"
#include "server/system.h"

using namespace dbapp;

namespace {

using Kind = HDBMailEventKind;

constexpr ByEnum<HDBMailEventKind, const char*> kEventWords({
    {HDBMailEventKind::kAdded, "レコード追加"},
    {HDBMailEventKind::kEdited, "レコード編集"},
    {HDBMailEventKind::kDeleted, "レコード削除"},
    {HDBMailEventKind::kBulkDeleted, "レコード一括削除"},
    {HDBMailEventKind::kBulkEdited, "レコード一括編集"},
    {HDBMailEventKind::kRelookup, "再ルックアップ"},
    {HDBMailEventKind::kCsvImport, "CSV読み込み"},
    {HDBMailEventKind::kCopied, "レコードコピー"},
    {HDBMailEventKind::kMailImport, "メール読み込み"},
    {HDBMailEventKind::kComment, "コメント書き込み"},
    {HDBMailEventKind::kWorkerAssigned, "レコード処理者割り当て"},
});

// How the sentence of a rule on a value goes on behind the field's name. Other operators have none.
struct OperatorWords {
  HDBSearchOperator code;
  const char* format;
};
constexpr OperatorWords kOperatorWords[] = {
    {HDBSearchOperator::kContains, "に「%s」を含む値を設定しました"},
    {HDBSearchOperator::kContainsNot, "に「%s」を含まない値を設定しました"},
    {HDBSearchOperator::kEquals, "に「%s」と同じ値を設定しました"},
    {HDBSearchOperator::kDiffers, "に「%s」と異なる値を設定しました"},
    {HDBSearchOperator::kOnOrAfter, "に「%s」以降の値を設定しました"},
    {HDBSearchOperator::kOnOrBefore, "に「%s」以前の値を設定しました"},
    {HDBSearchOperator::kGreater, "に「%s」より大きい値を設定しました"},
    {HDBSearchOperator::kAtLeast, "に「%s」以上の値を設定しました"},
    {HDBSearchOperator::kLess, "に「%s」より小さい値を設定しました"},
    {HDBSearchOperator::kAtMost, "に「%s」以下の値を設定しました"},
    {HDBSearchOperator::kOn, "をチェック済みにしました"},
    {HDBSearchOperator::kOff, "を未チェックにしました"},
    {HDBSearchOperator::kIncludes, "に「%s」のいずれかを含む値を設定しました"},
    {HDBSearchOperator::kIncludesNot, "に「%s」のいずれも含まない値を設定しました"},
    {HDBSearchOperator::kContainsAll, "に「%s」のすべてを含む値を設定しました"},
};

// Whether there is one record to show.
bool LeavesRecord(Kind kind) {
  return kind == Kind::kAdded || kind == Kind::kEdited || kind == Kind::kComment ||
         kind == Kind::kWorkerAssigned;
}

HString GetName(HObject& object) { return object.GetProperty(kPartName).GetString(); }

HString WhoText() {
  return HString::Formatted("%s に %s さんが", DBFormatNowText(false), GetMailingUserName());
}

}  // namespace

HString dbapp::GetMailingUserName() {
  HTarget* user = GetCurrentLoginUser();
  return user ? GetName(*user) : "ログイン前ユーザー";
}

HString HDBMailWriter::WriteSubject(uint32_t reader) const {
  const bool has_number = event_.record >= 1 && event_.record <= kHighestNumber;
  const Placeholder letters[] = {
      {'L', GetDatabaseName()},
      {'R', has_number ? HString::Formatted("%lu", event_.record) : HString()},
      {'E', GetEventWord()},
  };
  return FillPlaceholders(form_.subject, GetRoot(), event_.record, letters, reader);
}

HString HDBMailWriter::WriteBody(uint32_t reader, ReadBy place) const {
  HString body;
  if (form_.includes_event) body += EventText();
  if (form_.includes_url) body += UrlText(place == ReadBy::kPhone ? reader : 0) + "\n";
  if (form_.includes_record) body += FieldValuesText(reader);
  if (form_.includes_comment) body += CommentText();
  return body + "\n" + form_.footer;
}

HString HDBMailWriter::EventText() const {
  const HString sentence = Sentence();
  return sentence.IsEmpty() ? sentence : WhoText() + "\n" + sentence + "\n";
}

HString HDBMailWriter::UrlText(uint32_t phone_user) const {
  const auto build = [&](mailer::Access access) {
    return LeavesRecord(event_.kind)
               ? BuildRecordPageURL(event_.library, event_.record, access, phone_user)
               : BuildViewPageURL(event_.library, access, phone_user);
  };
  const HString inside = build(mailer::Access::kInside);
  const HString outside = phone_user ? HString() : build(mailer::Access::kOutside);
  if (inside.IsEmpty() || outside.IsEmpty()) return inside + outside;
  return "アクセスURL\r\n" + inside + "\r\nアクセスURL（外部）\r\n" + outside + "\r\n";
}

HString HDBMailWriter::FieldValuesText(uint32_t reader) const {
  HTarget& root = GetRoot();
  HDBRecord* record = FindLibraryRecord(root, event_.record);
  if (!record) return {};
  HString text = HString::Formatted("\n%s内容:\n", GetUnitName());
  const HDBMailRecordValueGenerator values(root, reader);
  for (const uint32_t id : form_.fields) {
    if (HDBField* field = FindLibraryField(root, id)) {
      text.AppendFormat("[%s]\n%s\n\n", GetName(*field), values.FormatFieldValue(*record, *field));
    }
  }
  return text;
}

HString HDBMailWriter::CommentText() const {
  HTarget* comment = FindRecordComment(GetRoot(), event_.record, event_.comment);
  return comment ? "\nコメント内容:\n" + comment->GetProperty("Comment").GetString() : HString();
}

HTarget& HDBMailWriter::GetRoot() const {
  return GetLibraryRoot(event_.library, LibraryMode::kAsOpen);
}

bool HDBMailWriter::IsValueCondition() const {
  return form_.condition_type == NotificationRuleType::kValue &&
         (event_.kind == Kind::kAdded || event_.kind == Kind::kEdited);
}

bool HDBMailWriter::IsFieldUpdate() const {
  return form_.condition_type == NotificationRuleType::kFieldChanged &&
         event_.kind == Kind::kEdited;
}

const char* HDBMailWriter::GetEventWord() const {
  if (IsValueCondition()) return "指定レコード値";
  if (IsFieldUpdate()) return "指定フィールド更新";
  const char* const* word = kEventWords.Find(event_.kind);
  return word ? *word : "";
}

HString HDBMailWriter::GetDatabaseName() const { return GetName(GetLibrary(event_.library)); }
HString HDBMailWriter::GetUnitName() const { return GetLibrary(event_.library).GetUnitName(); }

HString HDBMailWriter::Sentence() const {
  if (IsValueCondition()) return ValueConditionText();
  if (IsFieldUpdate()) return FieldUpdateText();
  const HString library = GetDatabaseName();
  const HString unit = GetUnitName();
  switch (event_.kind) {
    case Kind::kAdded:
      return RecordEventText("「%s」に%s(No.%d)を追加しました");
    case Kind::kEdited:
      return RecordEventText("「%s」の%s(No.%d)を編集しました");
    case Kind::kDeleted:
      return RecordEventText("「%s」の%s(No.%d)を削除しました");
    case Kind::kBulkDeleted:
      return HString::Formatted("「%s」の%sを一括削除しました", library, unit);
    case Kind::kBulkEdited:
      return BulkEditText();
    case Kind::kRelookup:
      return ReLookupText();
    case Kind::kCsvImport:
      return HString::Formatted("「%s」へ CSV ファイルを読み込みました(%d %s)", library,
                                event_.count, unit);
    case Kind::kCopied:
      return HString::Formatted("「%s」から「%s」へ%sをコピーしました(%d %s)",
                                GetName(GetLibrary(event_.source_library)), library, unit,
                                event_.count, unit);
    case Kind::kMailImport:
      return HString::Formatted("「%s」へメールを読み込みました(%d %s)", library, event_.count,
                                unit);
    case Kind::kComment:
      return CommentAddedText();
    case Kind::kWorkerAssigned:
      return WorkerAssignedText();
    case Kind::kEnd:
      break;
  }
  return {};
}

// The format takes the library's name, its unit, the record's number, and perhaps one more text.
HString HDBMailWriter::RecordEventText(const char* format, const HString& last) const {
  return HString::Formatted(format, GetDatabaseName(), GetUnitName(), event_.record, last);
}

HString HDBMailWriter::ValueConditionText() const {
  HDBField* field = FindLibraryField(GetRoot(), GetFieldId());
  const auto* words =
      std::ranges::find(kOperatorWords, form_.condition_operator, &OperatorWords::code);
  if (!field || words == std::end(kOperatorWords)) return {};
  return RecordEventText("「%s」:%s(No.%d)の\nフィールド「%s」", GetName(*field)) +
         HString::Formatted(words->format, GetConditionValueText(*field));
}

HString HDBMailWriter::FieldUpdateText() const {
  HDBField* field = FindLibraryField(GetRoot(), GetFieldId());
  if (!field) return {};
  return RecordEventText("「%s」:%s(No.%d)の\nフィールド「%s」を更新しました", GetName(*field));
}

HString HDBMailWriter::BulkEditText() const {
  const HString library = GetDatabaseName();
  if (GetFieldId() == 0) {
    return HString::Formatted("「%s」の全フィールドで「%s」を「%s」に %d 個置換しました", library,
                              event_.find_text, event_.replace_text, event_.count);
  }
  HDBField* field = FindLibraryField(GetRoot(), GetFieldId());
  if (!field) return {};
  if (event_.is_set_value) {
    return HString::Formatted("「%s」の「%s」フィールドで「%s」に %d 個変更しました", library,
                              GetName(*field), event_.replace_text, event_.count);
  }
  return HString::Formatted("「%s」の「%s」フィールドで「%s」を「%s」に %d 個置換しました", library,
                            GetName(*field), event_.find_text, event_.replace_text, event_.count);
}

HString HDBMailWriter::ReLookupText() const {
  HDBFieldRelation* relation = FindFieldRelation(GetRoot(), event_.relation);
  if (!relation) return {};
  return HString::Formatted("「%s」で再ルックアップ「%s」を実行しました", GetDatabaseName(),
                            GetName(*relation));
}

HString HDBMailWriter::CommentAddedText() const {
  HTarget* comment = FindRecordComment(GetRoot(), event_.record, event_.comment);
  if (!comment) return {};
  return RecordEventText("「%s」の%s(No.%d)にコメント(No.%s)を追加しました",
                         comment->GetProperty("Number").GetString());
}

HString HDBMailWriter::WorkerAssignedText() const {
  HTarget* worker = FindUser(event_.worker);
  return RecordEventText("「%s」:%s(No.%d)の処理者を\n%s さんに割り当てました",
                         worker ? GetName(*worker) : HString());
}

HDBNotificationMailWriter::HDBNotificationMailWriter(const LibraryMailEvent& event,
                                                     HDBNotificationCondition& condition)
    : HDBMailWriter(event, ReadForm(event.kind, condition)), condition_(condition) {}

HDBMailWriter::Form HDBNotificationMailWriter::ReadForm(HDBMailEventKind kind,
                                                        HDBNotificationCondition& condition) {
  std::vector<uint32_t> fields;
  for (const HValue& id : ListValues(condition.GetObject(kFieldIdsKey)))
    fields.push_back(id.GetDWord());
  return {.subject = condition.GetSubject(),
          .includes_event = condition.GetEvent(),
          .includes_url = condition.GetURL(),
          .includes_record = LeavesRecord(kind) && condition.GetRecord(),
          .includes_comment = kind == Kind::kComment && condition.GetRecordComment(),
          .fields = std::move(fields),
          .footer = condition.GetFooter(),
          .condition_type = condition.GetType(),
          .condition_operator = condition.GetOperator()};
}

uint32_t HDBNotificationMailWriter::GetFieldId() const {
  const NotificationRuleType type = condition_.GetType();
  const bool watches_field =
      type == NotificationRuleType::kValue || type == NotificationRuleType::kFieldChanged;
  return watches_field ? condition_.GetFieldId() : HDBMailWriter::GetFieldId();
}

HString HDBNotificationMailWriter::GetConditionValueText(HDBField& field) const {
  return HDBNotificationMailRecordValueGenerator(GetRoot(), condition_)
      .FormatValue(condition_.GetValue(), field);
}
