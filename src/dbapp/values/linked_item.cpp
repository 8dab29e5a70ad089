#include "dbapp/values/linked_item.h"

#include "apps/files/shared_file.h"
#include "dbapp/schema/records/record_links.h"

namespace dbapp {
namespace {

HString GetCompanyLabel(const AppLinkTarget& company) {
  if (!company.is_readable) return "※この会社情報を閲覧する権限はありません。";
  return company.object->GetProperty("LongName").GetString();
}

HString GetFileLabel(const AppLinkTarget& file) {
  if (!file.is_readable) return "※このファイルを閲覧する権限はありません。";
  return cabinet::GetDisplayName(*file.object);
}

}  // namespace

std::optional<LinkedItem> FindLinkedItem(HDBFieldType type, uint32_t id, uint32_t user) {
  const AppLinkTarget target = GetAppLinkTarget(type, id, user);
  if (!target.object) return std::nullopt;
  const bool is_company = type == HDBFieldType::kAppAddress;
  return LinkedItem{.is_readable = target.is_readable,
                    .label = is_company ? GetCompanyLabel(target) : GetFileLabel(target),
                    .container = target.container};
}

}  // namespace dbapp
