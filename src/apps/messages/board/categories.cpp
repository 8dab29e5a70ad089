#include "apps/messages/board/categories.h"

#include <algorithm>

#include "apps/messages/board/boxes.h"
#include "objectdb/model/relation.h"
#include "server/relations.h"
#include "server/stored.h"
#include "server/system.h"
#include "system/stamps.h"

using namespace messages;

namespace {

constexpr char kInForce[] = "CategoryList";
// Of a category: all members as they were given, the groups among them, and the users' entries,
// which know it among their "Categories".
constexpr char kMembers[] = "Members";
constexpr char kGroups[] = "Groups";
constexpr char kUsers[] = "Users";
constexpr char kCategoriesOfUser[] = "Categories";
constexpr uint32_t kEverybody = 0;

HTarget* FindListed(uint32_t category_id) {
  HCollection* list = GetBulletinCategoryList();
  return list ? AsTarget(list->GetByOID(category_id)) : nullptr;
}

// Everybody comes first.
std::vector<uint32_t> ReadMembers(const MessageForm& form) {
  std::vector<uint32_t> members = form.GetIds("UID");
  std::ranges::stable_partition(members, [](uint32_t id) { return id == kEverybody; });
  return members;
}

void ClearMembers(HTarget& category) {
  SetIds(GetOrCreateValues(category, kMembers), {});
  SetIds(GetOrCreateValues(category, kGroups), {});
  GetOrCreateListRelation(category, kUsers, kCategoriesOfUser, kManyToMany).RemoveAll();
}

void StampChange(HTarget& category) {
  if (GetCurrentLoginUser()) StampModifier(category);
  category.SetProperty(key::kModified, GetNow());
}

}  // namespace

HView HMessageCategoryMap::GetInterface(HInterfaceKind kind) {
  return kind == HInterfaceKind::kMap ? HDWordMap::GetInterface(kind)
                                      : HTreeSet::GetInterface(kind);
}

HCollection* GetBulletinCategoryList() { return FindRelated<HCollection>(&GetBoard(), kInForce); }

bool IsListedBulletinCategory(uint32_t category_id) { return FindListed(category_id) != nullptr; }

HTarget& GetBulletinCategory(uint32_t category_id) {
  if (category_id == 0) throw HQXException(kErrorNoBoxChosen);
  if (HTarget* category = FindListed(category_id)) return *category;
  throw HQXException(kErrorUnknownBox);
}

HTarget* FindBulletinCategory(const HString& name, const MessageForm& form) {
  const std::vector<uint32_t> members = ReadMembers(form);
  for (HTarget* category : ListMembers<HTarget>(GetBulletinCategoryList())) {
    if (GetText(*category, key::kName) == name &&
        ListIds(category->GetObject(kMembers)) == members) {
      return category;
    }
  }
  return nullptr;
}

HTarget& CreateBulletinCategory(const HString& name, const MessageForm& form) {
  HObject* all = GetOrCreateObject(&GetBoard(), kAllCategories, HInterfaceKind::kCollection,
                                   HMessageCategoryMap::kClassName);
  HTarget& category = *AsTarget(NewObjectLike(HTarget::kClassName, all));
  if (!AsCollection(all)->Add(&category) ||
      !GetOrCreateListRelation(GetBoard(), kInForce, kInForce, kOneToMany).Add(&category)) {
    throw HServerException(kErrorCannotMakeObject);
  }
  category.SetProperty(key::kCategoryId, category.GetOID());
  category.SetProperty(key::kName, name);
  SetBulletinCategoryMembers(category, form);
  if (GetCurrentLoginUser()) StampCreator(category);
  category.SetProperty(key::kCreated, GetNow());
  StampChange(category);
  return category;
}

void SetBulletinCategoryMembers(HTarget& category, const MessageForm& form) {
  ClearMembers(category);
  const std::vector<uint32_t> members = ReadMembers(form);
  SetIds(GetOrCreateValues(category, kMembers), members);
  for (const uint32_t id : members) {
    if (id == kEverybody || IsExistingGroup(id)) {
      AddOnce(GetOrCreateValues(category, kGroups), id);
    } else {
      HTarget& entry = GetMessageUserEntry(id, MessageKind::kBulletin);
      GetOrCreateListRelation(entry, kCategoriesOfUser, kUsers, kManyToMany).Add(&category);
    }
  }
}

void UpdateBulletinCategory(uint32_t category_id, const MessageForm& form) {
  if (category_id == 0) throw HQXException(kErrorNoBoxChosen);
  if (form.Get(key::kName).IsEmpty()) throw HServerException(kErrorBlankText);
  HTarget& category = GetBulletinCategory(category_id);
  form.CopyTextsTo(category, {key::kName});
  SetBulletinCategoryMembers(category, form);
  StampChange(category);
}

void DeleteBulletinCategory(uint32_t category_id) {
  HTarget* category = FindEntry(AsMap(GetBoard().GetObject(kAllCategories)), category_id);
  if (!category) throw HQXException(kErrorUnknownBox);
  ClearMembers(*category);
  category->RemoveRelation(kInForce);
}

bool BulletinCanAccessCategory(uint32_t category_id, uint32_t user_id) {
  HTarget* category = FindListed(category_id);
  if (!category) return false;
  if (ListHolds(*category, kGroups, kEverybody)) return true;
  HTarget* user = FindUser(user_id);
  if (!user) return false;
  const auto is_his = [user](uint32_t group_id) { return BelongsToGroup(*user, group_id); };
  if (std::ranges::any_of(ListIds(category->GetObject(kGroups)), is_his)) return true;
  HTarget* entry = FindMessageUserEntry(user_id, MessageKind::kBulletin);
  HCollection* categories = entry ? FindRelated<HCollection>(entry, kCategoriesOfUser) : nullptr;
  return categories && categories->ContainsOID(category_id);
}
