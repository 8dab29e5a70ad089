/*
 * Finds the company or shared file that a field value links to, with its container, a label to
 * show and whether the visitor may read it. FindLinkedItem chooses the lookup by field type.
 */
#include "dbapp/values/viewers/linked_item.h"

#include "apps/address/cards.h"
#include "apps/files/shared_file.h"
#include "objectdb/model/record.h"
#include "objectdb/model/target.h"

namespace dbapp {
namespace {

constexpr char kCompanyRefused[] = "※この会社情報を閲覧する権限はありません。";
constexpr char kFileRefused[] = "※このファイルを閲覧する権限はありません。";

std::optional<LinkedItem> FindCompany(uint32_t id) {
  LinkedItem item;
  HRecord* card = AddressLogic::FindCard(id, &item.container, &item.is_readable);
  // An unknown card gives no item at all, whereas a card that may not be read gives one whose
  // label is the refusal.
  if (!card) return std::nullopt;
  item.label = item.is_readable ? card->GetProperty("LongName").GetString() : kCompanyRefused;
  return item;
}

HString GetTitle(HTarget& file) {
  const HValue subject = file.GetProperty("Subject");
  // The file's name stands in for a blank subject.
  return (subject.IsEmpty() ? file.GetProperty("FileName") : subject).GetString();
}

std::optional<LinkedItem> FindSharedFile(uint32_t id) {
  LinkedItem item;
  HTarget* file = CabinetGetFileFolder(id, item.container, item.is_readable);
  if (!file) return std::nullopt;
  item.label = item.is_readable ? GetTitle(*file) : kFileRefused;
  return item;
}

}  // namespace

std::optional<LinkedItem> FindLinkedItem(HDBFieldType type, uint32_t id) {
  if (type == HDBFieldType::kAppAddress) return FindCompany(id);
  if (type == HDBFieldType::kAppFile) return FindSharedFile(id);
  // Other field types link to nothing.
  return std::nullopt;
}

}  // namespace dbapp
