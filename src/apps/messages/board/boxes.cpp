#include "apps/messages/board/boxes.h"

#include "apps/files/cabinet.h"
#include "apps/messages/board/categories.h"
#include "apps/messages/board/terms.h"
#include "objectdb/trees/number_maps.h"
#include "server/relations.h"
#include "server/stored.h"
#include "system/general_system.h"
#include "system/login_user.h"
#include "system/stamps.h"

using namespace messages;

namespace {

constexpr char kGroupBoxes[] = "Groups";
constexpr char kBroadcast[] = "BroadCast";

void CopyReadAccess(HObject& box, HObject& folder) {
  HProperties settings;
  LoadAccessSettings(&box, settings);
  for (HProperty& setting : settings) {
    setting.value = std::min<int32_t>(setting.value.GetLong(), kReads);
  }
  StoreAccessSettings(&folder, settings);
}

void StoreBoxAccess(HObject& box, const HProperties& settings) {
  StoreAccessSettings(&box, settings);
  if (HObject* folder = CabinetFindHiddenFolder(cabinet::kBoardFolder, box.GetOID())) {
    CopyReadAccess(box, *folder);
  }
}

bool HasOrphansIn(const char* map) {
  HMapWalk boxes(dynamic_cast<HDWordMap*>(GetBoard().GetObject(map)));
  while (HObject* box = boxes.Next()) {
    HTimeStampMap* entries = kBoxEntries.Find(*box);
    if (entries && entries->GetEntryCount() > 0 && IsOrphanedBox(*box)) return true;
  }
  return false;
}

}  // namespace

HTarget& GetOrCreateBulletinBox(uint32_t group_id, uint32_t category_id) {
  if (group_id == 0) {
    return category_id == 0 ? GetOrCreateChild(GetBoard(), kBroadcast)
                            : GetBulletinCategory(category_id);
  }
  if (HTarget* box = FindBulletinBox(group_id, 0)) return *box;
  HTarget& box =
      GetOrCreateEntry(GetOrCreateMap(GetBoard(), kGroupBoxes, HDWordMap::kClassName), group_id);
  box.SetProperty(key::kGroupId, group_id);
  return box;
}

HTarget* FindBulletinBox(uint32_t group_id, uint32_t category_id) {
  if (group_id != 0) return FindEntry(AsMap(GetBoard().GetObject(kGroupBoxes)), group_id);
  if (category_id != 0) return FindEntry(AsMap(GetBoard().GetObject(kAllCategories)), category_id);
  return AsTarget(GetBoard().GetObject(kBroadcast));
}

bool IsExistingGroup(uint32_t group_id) {
  return group_id != 0 && AsCollection(GetGroupsObject())->ContainsOID(group_id);
}

bool IsBulletinBoxReadDenied(HObject& entry) { return IsBoxDenied(GetEntryBox(entry), kReads); }

bool HasOrphanedBulletinBoxes() {
  return HasOrphansIn(kGroupBoxes) || HasOrphansIn(kAllCategories);
}

HTarget& GetBulletinBoxFileFolder(HObject& box) {
  HTarget& folder = CabinetGetHiddenFolder(cabinet::kBoardFolder, box.GetOID());
  CopyReadAccess(box, folder);
  return folder;
}

void StoreBulletinBoxAccess(uint32_t group_id, const HProperties& settings) {
  StoreBoxAccess(GetOrCreateBulletinBox(group_id, 0), settings);
}

void StoreBulletinBoxOrCategoryAccess(uint32_t group_id, uint32_t category_id,
                                      const HProperties& settings) {
  if (category_id == 0) return StoreBulletinBoxAccess(group_id, settings);
  StoreBoxAccess(GetBulletinCategory(category_id), settings);
}

namespace messages {

HTarget& GetBoard() { return GetMessageStoreRoot(MessageKind::kBulletin); }

HTarget& GetEntryBox(HObject& entry) {
  if (HTarget* box = FindRelated(&entry, key::kBox)) return *box;
  throw HServerException(kErrorObjectMissing);
}

bool IsBoxDenied(HObject& box, AccessLevel level, uint32_t user_id) {
  HObject* record = box.GetObject(key::kAccess);
  if (!record) return false;
  if (auto* access = dynamic_cast<HAccess*>(record)) return access->IsDenied(level, user_id);
  throw HServerException(kErrorWrongClass);
}

bool IsOrphanedBox(HObject& box) {
  if (const uint32_t group_id = GetId(box, key::kGroupId)) return !IsExistingGroup(group_id);
  const uint32_t category_id = GetId(box, key::kCategoryId);
  return category_id != 0 && !IsListedBulletinCategory(category_id);
}

FileTarget GetBoxFileTarget(HObject& box) { return {GetBulletinBoxFileFolder(box).GetOID()}; }

bool CanReadEntry(HObject& entry) {
  if (!FindRelated(&entry, key::kBox) || IsBulletinBoxReadDenied(entry)) return false;
  return IsPublishing(entry) || GetId(entry, key::kCreatorId) == RequireLoginUserId();
}

}  // namespace messages
