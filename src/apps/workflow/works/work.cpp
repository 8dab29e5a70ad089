#include "apps/workflow/works/work.h"

#include <algorithm>

#include "apps/workflow/errors.h"
#include "apps/workflow/rights.h"
#include "apps/workflow/store.h"
#include "foundation/error_codes.h"
#include "foundation/values/flag.h"
#include "objectdb/model/record.h"
#include "server/named_objects.h"
#include "server/server.h"
#include "server/stored.h"
#include "server/system.h"
#include "system/login_user.h"

using namespace workflow;

namespace {

constexpr char kCurrentTypes[] = "CurrentTypes";

HRecord& GetCurrentTypes(HObject& work) {
  HRecord* types = AsRecord(GetOrCreateObject(&work, kCurrentTypes, kAnyView, HRecord::kClassName));
  if (!types) throw HServerException(kErrorCannotMakeObject);
  return *types;
}

}  // namespace

HValue HWorkFlowWork::GetProperty(const char* name) {
  static constexpr Named<HValue (*)(HWorkFlowWork&)> kProperties[] = {
      {"Readable", [](HWorkFlowWork& work) { return TrueOrEmpty(MayRead(work)); }},
      {"CurrentType",
       [](HWorkFlowWork& work) {
         const HObject* user = GetCurrentLoginUser();
         return HValue(
             static_cast<int32_t>(WorkFlowGetCurrentType(work, user ? user->GetOID() : 0)));
       }},
      {"StatusLabel", [](HWorkFlowWork& work) { return HValue(WorkFlowGetStatusLabel(work)); }},
  };
  const auto* getter = FindNamed(kProperties, name);
  return getter ? (*getter)(*this) : HTarget::GetProperty(name);
}

void HWorkFlowWorkCollection::SetProperty(const char* name, const HValue& value) {
  if (!name || !IsSameName(name, "Authorize")) return HBTreeCollection::SetProperty(name, value);
  authorize_ = value.GetLong() != 0;
  last_ = Mark();
  DropPage();
}

bool HWorkFlowWorkCollection::Accepts(HObject* work) {
  return MayBeHead(work) && HBTreeCollection::Accepts(work);
}

bool HWorkFlowWorkCollection::MayBeHead(HObject* work) { return !authorize_ || ManagesWork(*work); }

void workflow::NameDecider(HObject& work, HObject& member) {
  work.SetProperty("DecisionUser", member.GetProperty("User"));
  work.SetProperty("LastUser", member.GetProperty("User"));
}

Handling WorkFlowGetCurrentType(HObject& work, uint32_t user_id) {
  HRecord* types = AsRecord(work.GetObject(kCurrentTypes));
  const HValue type = types ? types->GetValueAt(user_id) : HValue();
  return type.IsEmpty() ? Handling::kNone : static_cast<Handling>(type.GetLong());
}

void WorkFlowSetCurrentType(HObject& work, uint32_t user_id, Handling handling) {
  GetCurrentTypes(work).SetValueAt(user_id, static_cast<int32_t>(handling));
}

void WorkFlowClearCurrentType(HObject& work, uint32_t user_id) {
  GetCurrentTypes(work).RemoveValueAt(user_id);
}

void WorkFlowSetAllCurrentTypes(HObject& work, Handling handling) {
  const std::vector<HValueItem> holders = GetCurrentTypes(work).GetValues();
  for (const HValueItem& holder : holders) WorkFlowSetCurrentType(work, holder.index, handling);
}

HString WorkFlowGetStatusLabel(HObject& work) {
  static constexpr Named<const char*> kLabels[] = {
      {kRunning, "進行中"}, {kCompleted, "完了"}, {kRejected, "却下"},
      {kDecided, "決裁"},   {kWithdrawn, "取消"},
  };
  const auto* label = FindNamed(kLabels, work.GetProperty(kStatus).GetString().View());
  return label ? HString(*label) : HString();
}

void WorkFlowCheckWorkLimit() {
  if (WorkFlowGetCollection().GetCount() >= GetCurrentGeneralServer().GetLimit("WorkFlowCount")) {
    throw HWorkFlowException(kErrorTooManyWorks);
  }
}

WorkFlowPages WorkFlowGetWorkPages(int32_t start, int32_t page_size) {
  RequireLoginUser();
  RequireManager();
  if (page_size <= 0) return {};
  const int64_t end = int64_t{start} + page_size;
  int32_t count = 0;
  VisitWorks(WorkFlowGetRoot().GetObject("Collection"), Order::kNewestFirst, [&](HObject& work) {
    count += HasValue(work, kStatus);
    return count <= end;
  });
  if (count == 0) return {};

  WorkFlowPages pages;
  if (start > 0) {
    const int32_t before = start - page_size;
    pages.previous = std::max(before < count ? before : count - page_size, 0);
  }
  if (count > end) pages.next = static_cast<int32_t>(end);
  return pages;
}
