#include "apps/todos/todo.h"

#include "apps/todos/finished_list.h"
#include "apps/todos/open_list.h"
#include "foundation/error_codes.h"
#include "foundation/exception.h"
#include "objectdb/model/value_list.h"
#include "objectdb/trees/map_walk.h"
#include "objectdb/trees/number_maps.h"
#include "server/input.h"
#include "server/named_objects.h"
#include "server/system.h"

namespace {

// What a to-do calls the list that holds it.
constexpr char kInCurrent[] = "ToDoCurrent";
constexpr char kInHistories[] = "ToDoHistories";
constexpr char kInOlderHistory[] = "ToDoHistory";

HValue TagIf(bool condition, const char* tag) { return condition ? HValue(tag) : HValue(); }

// Turns a refused change into an exception, so that the steps after it do not run.
void Require(bool accepted) {
  if (!accepted) throw HServerException(kErrorInternal);
}

void StampChange(HToDoItem& item) {
  item.SetPropertyTimeStamp("TimeStamp", GetCurrentSystem().GetRequestTime());
}

void Finish(HToDoItem& item, const HDate& day) {
  item.SetPropertyLong(HToDoItem::kFinish, 1);
  item.SetPropertyDate(HToDoItem::kEndDate, day);
  Require(ToDoGetCurrentRelation().RemoveByOID(item.GetOID()));
  // Leaves both lists of finished to-dos before it is added, so that it stands in the history
  // under one day only.
  item.RemoveRelation(kInOlderHistory);
  item.RemoveRelation(kInHistories);
  // The key is the same day as the stored end date, on which the filter and the sorting rely.
  Require(ToDoGetHistoryRelation().Add(day, &item));
}

void Reopen(HToDoItem& item) {
  item.RemoveProperty(HToDoItem::kFinish);
  item.RemoveProperty(HToDoItem::kEndDate);
  item.RemoveRelation(kInOlderHistory);
  item.RemoveRelation(kInHistories);
  ToDoGetCurrentRelation().Add(&item);
}

}  // namespace

HValue HToDoItem::GetProperty(const char* name) {
  static constexpr Named<HValue (*)(HToDoItem&)> kComputed[] = {
      {"Late", [](HToDoItem& item) { return item.GetLate(); }},
      {"SSet", [](HToDoItem& item) { return TagIf(item.IsFinished(), "<s>"); }},
      {"SEnd", [](HToDoItem& item) { return TagIf(item.IsFinished(), "</s>"); }},
      {"BSet", [](HToDoItem& item) { return TagIf(item.GetLate().GetLong() != 0, "<b>"); }},
      {"BEnd", [](HToDoItem& item) { return TagIf(item.GetLate().GetLong() != 0, "</b>"); }},
  };
  // Computed names win over stored properties of the same name.
  const auto* compute = FindNamed(kComputed, name);
  return compute ? (*compute)(*this) : HTarget::GetProperty(name);
}

// Late begins on the day after the limit: with a limit of 5 May, it is false on 5 May and true on
// 6 May. Without a limit the value is empty. Whether the to-do is finished plays no part.
HValue HToDoItem::GetLate() {
  const HDate limit = GetProperty(kLimitDate).GetDate();
  return limit.IsValid() ? HValue(GetCurrentSystem().GetRequestDate() > limit) : HValue();
}

HTarget& ToDoGetRoot() {
  HObject* personal = GetCurrentSystem().GetObject("Personal");
  if (!personal && !IsCurrentUserLoggedIn()) throw HServerException(kErrorNobodyLoggedIn);
  return *AsTarget(
      GetOrCreateObject(personal, "ToDo", HInterfaceKind::kTarget, HTarget::kClassName));
}

HTreeSet& ToDoGetElements() {
  return RequireClass<HTreeSet>(
      GetOrCreateObject(&ToDoGetRoot(), "Elements", kAnyView, HTreeSet::kClassName));
}

HToDoRelation& ToDoGetCurrentRelation() {
  return RequireClass<HToDoRelation>(GetOrCreateRelation(&ToDoGetRoot(), "Current", kOneToMany,
                                                         kInCurrent, HToDoRelation::kClassName));
}

HToDoHistoryRelation& ToDoGetHistoryRelation() {
  return RequireClass<HToDoHistoryRelation>(GetOrCreateRelation(
      &ToDoGetRoot(), "Histories", kKeyed, kInHistories, HToDoHistoryRelation::kClassName));
}

HToDoItem& ToDoGetItem(uint32_t id) {
  return RequireClass<HToDoItem>(ToDoGetElements().GetByOID(id));
}

uint32_t ToDoEntry(const ToDoFields& fields, ToDoState state,
                   const std::optional<ToDoOrigin>& origin) {
  HTreeSet& elements = ToDoGetElements();
  auto& item = RequireClass<HToDoItem>(NewObjectLike(HToDoItem::kClassName, &elements));
  // The fields come before the lists, so a blank name throws while the to-do is still in neither
  // of them.
  ToDoSetFields(item, fields, origin);
  Require(elements.Add(&item) && ToDoGetCurrentRelation().Add(&item));
  // Must follow the adding, as finishing takes the to-do out of the current list.
  ToDoItemSetFinish(item, state);
  return item.GetOID();
}

void ToDoModify(uint32_t id, const ToDoFields& fields, ToDoState state) {
  HToDoItem& item = ToDoGetItem(id);
  ToDoSetFields(item, fields);
  ToDoItemSetFinish(item, state);
}

void ToDoSetFields(HToDoItem& item, const ToDoFields& fields,
                   const std::optional<ToDoOrigin>& origin) {
  // No list would ever show a to-do without a name.
  if (fields.name.IsEmpty()) throw HServerException(kErrorBlankText);
  CheckUtf8Text(fields.name);
  item.SetPropertyString(HToDoItem::kName, fields.name);
  item.SetPropertyString(HToDoItem::kCategory, fields.category);
  item.SetPropertyLong(HToDoItem::kPriority, fields.priority);
  item.SetPropertyString("Memo", fields.memo);
  // An invalid date is stored as an empty value, which GetLate and the orders read as no limit.
  item.SetProperty(HToDoItem::kLimitDate, fields.limit.IsValid() ? HValue(fields.limit) : HValue());
  if (origin) {
    item.SetPropertyString("FromApp", origin->application);
    item.SetPropertyDWord("EID", origin->event_id);
    item.SetPropertyDWord("MID", origin->message_id);
    item.SetPropertyDWord("DBID", origin->store_id);
  }
  StampChange(item);
}

void ToDoItemSetFinishOn(HToDoItem& item, ToDoState state, const HDate& day) {
  const bool finishes = state == ToDoState::kFinished;
  // Finishing a finished to-do again keeps its first day and its time stamp. It also keeps Finish
  // from looking for it in the current list, where it no longer is.
  if (item.IsFinished() == finishes) return;
  if (finishes) {
    // An invalid day falls back to the day of the request.
    Finish(item, day.IsValid() ? day : GetCurrentSystem().GetRequestDate());
  } else {
    Reopen(item);
  }
  StampChange(item);
}

void ToDoItemSetFinish(HToDoItem& item, ToDoState state) {
  ToDoItemSetFinishOn(item, state, GetCurrentSystem().GetRequestDate());
}

void ToDoSetFinish(uint32_t id, ToDoState state) { ToDoItemSetFinish(ToDoGetItem(id), state); }

void ToDoSetFinishList(std::span<const uint32_t> ids, ToDoState state) {
  HTreeSet& elements = ToDoGetElements();
  for (const uint32_t id : ids) {
    // Ids that are no longer stored are passed over, so one deleted to-do does not stop the rest.
    if (elements.ContainsOID(id)) ToDoSetFinish(id, state);
  }
}

bool ToDoDelete(uint32_t id) { return ToDoGetElements().RemoveByOID(id); }

void ToDoDeleteList(std::span<const uint32_t> ids) {
  HTreeSet& elements = ToDoGetElements();
  for (const uint32_t id : ids) elements.RemoveByOID(id);
}

void ToDoDeleteFinished() {
  std::vector<uint32_t> ids;
  for (HMapWalk finished(&ToDoGetHistoryRelation()); HObject* item = finished.Next();) {
    ids.push_back(item->GetOID());
  }
  ToDoDeleteList(ids);
}

int32_t ToDoSetDraftIDs(std::span<const uint32_t> ids) {
  // An empty selection leaves the ids of an earlier draft in place.
  if (ids.empty()) return 0;
  HObject* draft =
      GetOrCreateObject(&ToDoGetRoot(), "Draft", HInterfaceKind::kTarget, HTarget::kClassName);
  HVector& chosen =
      *AsVector(GetOrCreateObject(draft, "TIDs", HInterfaceKind::kVector, HValues::kClassName));
  // A new selection replaces the former one instead of adding to it.
  chosen.RemoveAll();
  for (const uint32_t id : ids) chosen.Add(id);
  return chosen.GetCount();
}

// Moves the to-dos of the older relation "History" into "Histories", each under its stored end
// date. A second run finds the older one empty and changes nothing.
void ToDoConvertHistory() {
  auto& older = RequireClass<HDateRelation>(GetOrCreateRelation(
      &ToDoGetRoot(), "History", kKeyed, kInOlderHistory, HDateRelation::kClassName));
  HToDoHistoryRelation& finished = ToDoGetHistoryRelation();
  for (HMapWalk walk(&older, HWalkOrder::kOldestFirst); HObject* item = walk.Next();) {
    Require(finished.Add(item->GetProperty(HToDoItem::kEndDate), item));
  }
  // Emptied only after the walk, and only when every to-do was added; a refused one throws before
  // this.
  older.RemoveAll();
}
