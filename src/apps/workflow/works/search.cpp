#include "apps/workflow/works/search.h"

#include "apps/workflow/errors.h"
#include "apps/workflow/forms/items.h"
#include "apps/workflow/store.h"
#include "apps/workflow/works/boxes.h"
#include "apps/workflow/works/work.h"
#include "foundation/page_state.h"
#include "system/login_user.h"

using namespace workflow;

HValue HWorkFlowValue::GetSearchValue(HObject* work, const HString& name) {
  return work->GetProperty(IsSameName(name.View(), "Date") ? "TimeStamp" : name.GetText());
}

bool HWorkFlowValue::HasStatus(HObject& work, const HString& label) {
  const HString own = WorkFlowGetStatusLabel(work);
  return !own.IsEmpty() && own.CompareNoCase(label) == 0;
}

bool HWorkFlowValue::HasItemValue(HObject& work,
                                  const std::function<bool(const HValue&)>& matches) {
  for (HListWalk items(AsCollection(work.GetObject(kItems))); HObject* item = items.Next();) {
    const ItemType type = GetType(*item);
    const bool holds_text =
        type == ItemType::kString || type == ItemType::kText || type == ItemType::kSelect;
    if (holds_text && matches(item->GetProperty(kValue))) return true;
    AsPersist(item)->Unload();
  }
  return false;
}

HObject* WorkFlowGetBoxSearch(std::string_view box_name) {
  auto& map_search = GetPageState<HWorkFlowMapSearch>();
  auto& list_search = GetPageState<HWorkFlowListSearch>();
  map_search.Reset();
  list_search.Reset();
  HObject& boxes = WorkFlowGetWorkBox(RequireLoginUserId());
  const std::optional<Box> box = FindBoxByName(box_name);
  HObject* works = box ? FindBox(boxes, *box) : nullptr;
  if (map_search.SetTargetMap(dynamic_cast<HTreeSet*>(works))) return &map_search;
  auto* list = dynamic_cast<HContainerList*>(works);
  return list && list_search.SetTargetList(list) ? &list_search : nullptr;
}

void WorkFlowCheckDateRange(const HDate& start, const HDate& end) {
  if (start != HDate() && !start.IsValid()) throw HServerException(kErrorBadStartDate);
  if (end != HDate() && !end.IsValid()) throw HServerException(kErrorBadEndDate);
  if (start.IsValid() && end.IsValid() && start > end) throw HServerException(kErrorEndBeforeStart);
}
