#include "dbapp/search/tasks/task_search.h"

#include <vector>

#include "dbapp/core/fields/field.h"
#include "dbapp/core/library.h"
#include "dbapp/core/records/record.h"
#include "dbapp/core/text/date_text.h"
#include "dbapp/schema/tasks/task_root.h"
#include "dbapp/search/drafts/search_draft.h"
#include "foundation/text/text_functions.h"
#include "script/script.h"
#include "server/arguments.h"
#include "server/stored.h"

using namespace dbapp;

namespace {

constexpr char kNone[] = "no";
constexpr char kNotDone[] = "a";
constexpr char kDone[] = "d";
constexpr int32_t kGroupsInUse = 2;

// Writes conditions into one group of a draft after the other.
class ConditionWriter {
 public:
  explicit ConditionWriter(HDBSearchDraft& draft) : draft_(draft) {
    for (int32_t group = 1; group <= kGroupsInUse; ++group) {
      draft_.SetOR(group, false);
      draft_.ClearGroup(group);
    }
  }

  void Add(HDBField& field, const HString& text, const char* operator_name) {
    draft_.AddTextCondition(group_, HValue(field.GetOID()).GetString(), text, operator_name);
  }

  // Every record, or none.
  void AddForAll(bool holds) {
    draft_.AddTextCondition(group_, HDBRecord::kNumber, "0", holds ? "GR" : "EQ");
  }

  // Of the conditions that follow, one is enough. False when no group is left for them.
  bool BeginAlternatives() {
    if (!draft_.GetGroup(group_)->IsEmpty()) {
      if (group_ == kGroupsInUse) return false;
      ++group_;
    }
    draft_.SetOR(group_, true);
    return true;
  }

 private:
  HDBSearchDraft& draft_;
  int32_t group_ = 1;
};

void AddWorker(ConditionWriter& conditions, HDBField& field, const TaskSearch& search) {
  if (search.worker.IsEmpty()) {
    if (!search.worker_name.IsEmpty()) conditions.Add(field, search.worker_name, "EQ");
  } else if (search.worker == kNone) {
    conditions.Add(field, "", "EQ");
  } else if (HTarget* user = FindUser(HValue(search.worker).GetDWord())) {
    conditions.Add(field, user->GetProperty("Name").GetString(), "EQ");
  }
}

void AddDeadline(ConditionWriter& conditions, HDBField& field, const TaskSearch& search) {
  if (search.first_deadline.IsValid()) {
    conditions.Add(field, DBFormatDateText(search.first_deadline), "AE");
  }
  if (search.last_deadline.IsValid()) {
    conditions.Add(field, DBFormatDateText(search.last_deadline), "BE");
  }
}

std::vector<HString> ListDoneStatuses(HTarget& task_root) {
  std::vector<HString> names;
  for (HObject* status : ListTaskStatuses(task_root)) {
    if (!HasFlag(*status, kStatusIsWorking))
      names.push_back(status->GetProperty("Name").GetString());
  }
  return names;
}

void AddStatus(ConditionWriter& conditions, HTarget& task_root, const TaskSearch& search) {
  HDBField& field = GetTaskStatusField(task_root);
  if (search.status == kNotDone || search.status == kDone) {
    const bool is_done = search.status == kDone;
    const std::vector<HString> names = ListDoneStatuses(task_root);
    // Without conditions a draft would find what its other conditions do, or nothing at all.
    if (names.empty()) return conditions.AddForAll(!is_done);
    if (is_done && names.size() > 1) conditions.BeginAlternatives();
    for (const HString& name : names) conditions.Add(field, name, is_done ? "EQ" : "NE");
  } else if (search.status == kNone) {
    conditions.Add(field, "", "EQ");
  } else if (search.status.IsEmpty() && !search.status_name.IsEmpty()) {
    conditions.Add(field, search.status_name, "EQ");
  }
}

HString GetDecodedArgument(const char* name) {
  HString text = HCGIArgs::GetInstance().GetValue(name).GetString();
  UrlDecodeText(text);
  return text;
}

}  // namespace

void BuildTaskSearchDraft(uint32_t library, HDBSearchDraft& draft, const TaskSearch& search) {
  HTarget* task_root = FindTaskRoot(GetLibraryRoot(library, LibraryMode::kAsOpen));
  if (!task_root) return;
  ConditionWriter conditions(draft);
  AddWorker(conditions, GetTaskWorkerField(*task_root), search);
  if (HDBField* field = GetTaskDeadlineField(*task_root)) AddDeadline(conditions, *field, search);
  AddStatus(conditions, *task_root, search);

  HDBField* starting = search.started_only ? GetTaskStartingField(*task_root) : nullptr;
  if (starting && conditions.BeginAlternatives()) {
    conditions.Add(*starting, "Today", "BE");
    conditions.Add(*starting, "", "EQ");
  }
}

void BuildTaskSearchDraftFromRequest(uint32_t library, HDBSearchDraft& draft) {
  const HCGIArgs& arguments = HCGIArgs::GetInstance();
  BuildTaskSearchDraft(library, draft,
                       {.worker = arguments.GetValue("UID").GetString(),
                        .worker_name = GetDecodedArgument("UText"),
                        .status = arguments.GetValue("Status").GetString(),
                        .status_name = GetDecodedArgument("SText"),
                        .first_deadline = HScript::GetValue("SDate").GetDate(),
                        .last_deadline = HScript::GetValue("EDate").GetDate(),
                        .started_only = arguments.GetValue("Starting").GetLong() != 0});
}

bool IsTaskSearchRequest() {
  const HCGIArgs& arguments = HCGIArgs::GetInstance();
  const uint32_t library = arguments.GetValue("DID").GetDWord();
  const HValue query = arguments.GetValue("QID");
  return library != 0 && query.GetType() == HValue::kString && !query.IsEmpty() &&
         !IsSameName(query.View(), "all") &&
         FindTaskRoot(GetLibraryRoot(library, LibraryMode::kAsOpen));
}
