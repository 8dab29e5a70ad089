#include "apps/reports/report.h"

#include <algorithm>

#include "foundation/values/flag.h"
#include "foundation/values/named_table.h"
#include "foundation/values/vector.h"
#include "objectdb/model/container_list.h"
#include "server/stored.h"
#include "server/system.h"

using namespace reports;

HValue HReport::GetProperty(const char* name) {
  constexpr Named<HValue (*)(HReport&)> kComputed[] = {
      {"Company", [](HReport& report) { return HValue(report.GetFirstCompany()); }},
      {"Readable", [](HReport& report) { return TrueOrEmpty(report.IsReadable()); }},
  };
  const auto* compute = FindNamed(kComputed, name);
  return compute ? (*compute)(*this) : HRecord::GetProperty(name);
}

bool HReport::IsParticipant(uint32_t user_id) {
  if (GetProperty(kUserId).GetDWord() == user_id) return true;
  const HVector* notified = AsVector(GetObject(kNotify));
  if (notified && notified->Contains(user_id)) return true;
  return std::ranges::count(ListEntryIds(*this, kMembers, kUserId), user_id) > 0;
}

bool HReport::IsPrivate() { return !GetProperty(kPrivate).IsEmpty(); }

bool HReport::IsOpenTo(uint32_t user_id) { return !IsPrivate() || IsParticipant(user_id); }

bool HReport::IsReadable() {
  const HTarget* user = GetCurrentLoginUser();
  return user && IsOpenTo(user->GetOID());
}

HString HReport::GetFirstCompany() {
  HCollection* companies = AsCollection(GetObject(kCompanies));
  HObject* first = companies ? companies->GetHead() : nullptr;
  if (!first) return {};
  return HString::Formatted("%s%s", first->GetProperty(kName).GetString(),
                            companies->GetCount() > 1 ? "+" : "");
}

namespace reports {

std::vector<uint32_t> ListEntryIds(HObject& owner, const char* list, const char* key) {
  std::vector<uint32_t> ids;
  for (HObject* entry : ListMembers(owner.GetObject(list))) ids.push_back(GetId(*entry, key));
  return ids;
}

}  // namespace reports
