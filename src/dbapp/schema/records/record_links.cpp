#include "dbapp/schema/records/record_links.h"

#include "apps/address/cards.h"
#include "apps/files/shared_file.h"
#include "objectdb/model/record.h"
#include "server/server.h"

namespace {

struct PageNames {
  const char* full;
  const char* for_phones;
};

HString BuildPageURL(const PageNames& page, const HString& arguments, mailer::Access access,
                     uint32_t phone_user) {
  const bool is_for_phone = phone_user != 0;
  const HString query = HString::Formatted("%s?%s=%s&%s", GetCurrentServer().GetProgramName(),
                                           is_for_phone ? "p" : "page",
                                           is_for_phone ? page.for_phones : page.full, arguments);
  return HMailLogic::BuildAccessUrl(query, access, phone_user);
}

}  // namespace

HString BuildRecordPageURL(uint32_t library, uint32_t record, mailer::Access access,
                           uint32_t phone_user) {
  return BuildPageURL({"DBRecord", "dbRC"}, HString::Formatted("did=%lu&rid=%lu", library, record),
                      access, phone_user);
}

HString BuildViewPageURL(uint32_t library, mailer::Access access, uint32_t phone_user) {
  return BuildPageURL({"DBView", "dbVW"}, HString::Formatted("did=%lu", library), access,
                      phone_user);
}

AppLinkTarget GetAppLinkTarget(HDBFieldType type, uint32_t id, uint32_t user) {
  AppLinkTarget target;
  if (type == HDBFieldType::kAppAddress) {
    target.object = AddressLogic::FindCard(id, &target.container, &target.is_readable, user);
  } else if (type == HDBFieldType::kAppFile) {
    target.object = CabinetGetFileFolder(id, target.container, target.is_readable, user);
  }
  return target;
}
