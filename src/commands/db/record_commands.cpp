#include "commands/db/record_commands.h"

#include "commands/db/library_request.h"
#include "dbapp/core/access/access_list.h"
#include "dbapp/core/access/rights.h"
#include "dbapp/core/errors.h"
#include "dbapp/core/fields/field.h"
#include "dbapp/core/fields/field_relation.h"
#include "dbapp/core/records/library_row_set.h"
#include "dbapp/core/records/records.h"
#include "dbapp/schema/records/record_list.h"
#include "dbapp/search/drafts/search_draft.h"
#include "dbapp/values/comments/comment_editor.h"
#include "dbapp/values/editing/form_record_editor.h"
#include "dbapp/values/editing/number_editors.h"
#include "dbapp/values/getters/value_getter.h"
#include "dbapp/values/relations/lookup.h"
#include "dbapp/values/relations/relation_links.h"
#include "dbapp/values/tasks/task_steps.h"
#include "server/stored.h"
#include "system/personal_logic.h"

using namespace dbapp;

namespace {

HValue ObjectOrEmpty(HObject* object) { return object ? HValue(object) : HValue(); }

void RequireRightsToSentRecord(int32_t rights) {
  RequireRecordRights(GetSentLibrary(), GetSentRecord(), rights);
}

HValue GetRowSet(const HArgs& arguments) {
  const HValue search = arguments[5];
  const int32_t rights = arguments[6].GetLong();
  return ObjectOrEmpty(BuildRecordRowSet(
      arguments[0].GetDWord(),
      {.order = {.key = arguments[1].GetString(), .ascending = arguments[2].GetLong() != 0},
       .head = arguments[3].GetDWord(),
       .head_id = arguments[4],
       .query = search.GetObject(),
       .search_text = search.GetType() == HValue::kObject ? HString() : search.GetString(),
       .rights = rights != 0 ? rights : HDBRights::kRead,
       .is_whole_walk = arguments[7].GetLong() != 0,
       .numbering =
           arguments[8].GetString() == "1" ? NumberingSearch::kUseIndex : NumberingSearch::kWalk}));
}

bool IsFoundByQuery(uint32_t library, HObject* query, HDBRecord& record) {
  const auto condition =
      query ? HDBLibraryRules::Get()->CreateFromQuery(library, query, /*check_rights=*/true)
            : nullptr;
  return condition && condition->Evaluate(&record);
}

bool IsFoundByWords(uint32_t library, const HString& text, HDBRecord& record) {
  HSearch search;
  search.SetSearchText(text);
  search.ParseSearchText();
  HDBLibraryRules& rules = *HDBLibraryRules::Get();
  const auto condition =
      search.GetWords().empty()
          ? rules.CreateFromText(library, text, /*check_rights=*/true)
          : rules.CreateFromTextList(library, search.GetWords(), /*check_rights=*/true);
  return condition && condition->Evaluate(&record);
}

bool IsFoundByDraft(uint32_t library, const HString& key, HDBRecord& record) {
  HDBSearchDraft draft;
  draft.LoadFromKey(key);
  return IsFoundByQuery(library, &draft, record);
}

HValue MatchCondition(const HArgs& arguments) {
  const uint32_t library = GetSentLibrary();
  HDBRecord* record = FindLibraryRecord(GetRootToRead(library), arguments[0].GetDWord());
  if (!record) throw HQXException(kErrorRecordMissing);
  if (!arguments[1].IsEmpty()) {
    return TrueOrEmpty(IsFoundByQuery(library, arguments[1].GetObject(), *record));
  }
  if (!arguments[2].IsEmpty()) {
    return TrueOrEmpty(IsFoundByWords(library, arguments[2].GetString(), *record));
  }
  return TrueOrEmpty(arguments[3].IsEmpty() ||
                     IsFoundByDraft(library, arguments[3].GetString(), *record));
}

HValue UpdateAccessTime(const HArgs& arguments) {
  if (arguments.GetCount() >= 2) {
    HPersonalLogic::SetRecordAccessTime(arguments[0].GetDWord(), arguments[1].GetDWord());
  }
  return HValue();
}

HValue Modify(const HArgs&) {
  RequireRightsToSentRecord(HDBRights::kReadWrite);
  RecordEdit edit;
  HCGIArgs& form = HCGIArgs::GetInstance();
  for (form.BeginFind("IFID"); form.FindNext();) {
    if (!edit.fields) edit.fields.emplace();
    edit.fields->push_back(form.GetNext().GetDWord());
  }
  HDBZeltoRecordEditor(GetSentLibrary()).EditRecord(GetSentRecord(), edit);
  return HValue();
}

HValue Press(const HArgs&) {
  RequireRightsToSentRecord(HDBRights::kReadWrite);
  const uint32_t button = GetSent("IFID").GetDWord();
  const HString input = HCGIArgs::GetInstance().GetValueByNumber(button).GetString();
  PressCountButton(GetSentLibrary(), GetSentRecord(), button,
                   IsSameName(input, HDBRecordCountButtonValueEditor::kRelease)
                       ? ButtonAction::kRelease
                       : ButtonAction::kPress);
  return HValue();
}

HValue Lock(const HArgs& arguments) {
  if (auto* record = GetArgument<HDBRecord>(arguments, 0)) {
    RequireRecordRights(GetLibraryIdOf(*record), record->GetNumber(), HDBRights::kReadWrite);
    record->AcquireEditLock(GetSent("SSID").GetString());
  }
  return HValue();
}

HValue Unlock(const HArgs& arguments) {
  if (auto* record = GetArgument<HDBRecord>(arguments, 0)) {
    record->ReleaseEditLock(GetSent("SSID").GetString());
  }
  return HValue();
}

// The right to edit one library must not open the locks of another.
HValue ForcedUnlock(const HArgs& arguments) {
  auto* record = GetArgument<HDBRecord>(arguments, 0);
  if (record && GetLibraryIdOf(*record) == GetSentLibrary()) {
    record->ForceReleaseEditLock(GetSentLibrary());
  }
  return HValue();
}

HValue GetCurTimeCalcRecordValue(const HArgs& arguments) {
  return GetCurTimeCalcValue(arguments[0].GetDWord(), arguments[1].GetDWord(),
                             arguments[2].GetDWord())
      .value_or(HValue());
}

HValue AddComment(const HArgs&) {
  RequireRightsToSentRecord(HDBRights::kRead);
  return AddRecordComment(GetSentLibrary(), GetSentRecord(),
                          {.text = GetSent("NewComment").GetString()});
}

HValue DeleteComment(const HArgs&) {
  RequireRightsToSentRecord(HDBRights::kRead);
  DeleteRecordComment(GetSentLibrary(), GetSentRecord(), GetSent("RCID").GetDWord());
  return HValue();
}

HValue RelationRecord(const HArgs& arguments) {
  HTarget& root = GetRootToRead(arguments[0].GetDWord());
  HDBField* field = FindLibraryField(root, arguments[1].GetDWord());
  // There is one only where the visitor may follow the relation.
  HDBField* shown = field ? field->GetLookupSourceField() : nullptr;
  HDBRecord* record = FindLibraryRecord(root, arguments[2].GetDWord());
  if (!shown || !IsPartReadable(*shown) || !record) return HValue();
  return ObjectOrEmpty(FindRelatedRecords(root, *field->GetLookupRelation(), *record));
}

HValue EnableAccess(const HArgs& arguments) {
  return TrueOrEmpty(CanFollowFieldRelation(GetSentLibrary(), arguments[0].GetDWord()));
}

HValue Handle(const HArgs&) {
  RequireRightsToSentRecord(HDBRights::kReadWrite);
  ProcessTaskRecord(GetSentLibrary(), GetSentRecord(), GetSent("NewComment").GetString());
  return HValue();
}

HValue GetTaskDatabases(const HArgs& arguments) {
  return &GetUserTaskDatabases(arguments[0].GetDWord());
}

HValue GetTaskCount(const HArgs& arguments) {
  if (arguments.GetCount() < 2) return HValue();
  const bool started_only = arguments.GetCount() == 2 || arguments[2].GetLong() != 0;
  using enum HDBTaskCounter::Which;
  return GetUserTaskCount(arguments[0].GetDWord(), arguments[1].GetDWord(),
                          started_only ? kStarted : kAll);
}

HValue GetTaskCountByDate(const HArgs& arguments) {
  if (arguments.GetCount() < 3) return HValue();
  return GetUserTaskCountByDate(arguments[0].GetDWord(), arguments[1].GetDWord(),
                                arguments[2].GetDate());
}

constexpr Named<HCommandBase::Method> kRecordMethods[] = {
    {"GetRowSet", GetRowSet},
    {"MatchCondition", MatchCondition},
    {"UpdateAccessTime", UpdateAccessTime},
    {"Modify", Modify},
    {"Press", Press},
    {"Lock", Lock},
    {"Unlock", Unlock},
    {"ForcedUnlock", ForcedUnlock},
    {"GetCurTimeCalcValue", GetCurTimeCalcRecordValue},
};

constexpr Named<HCommandBase::Method> kCommentMethods[] = {
    {"AddComment", AddComment},
    {"DeleteComment", DeleteComment},
};

constexpr Named<HCommandBase::Method> kRelationMethods[] = {
    {"RelationRecord", RelationRecord},
    {"EnableAccess", EnableAccess},
};

constexpr Named<HCommandBase::Method> kTaskMethods[] = {
    {"Handle", Handle},
    {"GetTaskDatabases", GetTaskDatabases},
    {"GetTaskCount", GetTaskCount},
    {"GetTaskCountByDate", GetTaskCountByDate},
};

}  // namespace

HDBRecordCommand::HDBRecordCommand() : HCommandBase(kRecordMethods) {}
HDBRecordCommentCommand::HDBRecordCommentCommand() : HCommandBase(kCommentMethods) {}
HDBRelationCommand::HDBRelationCommand() : HCommandBase(kRelationMethods) {}
HDBTaskCommand::HDBTaskCommand() : HCommandBase(kTaskMethods) {}
