#pragma once

#include <cstdint>

#include "apps/messages/message_form.h"
#include "objectdb/trees/number_maps.h"

// A category is a box of the board with a "Name" and members. It is in force while the board's
// "CategoryList" holds it; one that was deleted stays with its entries, but takes no new ones.

// The board's child that keeps all categories.
inline constexpr char kAllCategories[] = "Categories";

// Objects under their own ids, as a set and as a map.
class HMessageCategoryMap : public HTreeSet {
 public:
  static constexpr char kClassName[] = "MessageCategoryMap";

  using HTreeSet::HTreeSet;
  const char* GetClassName() const override { return kClassName; }
  HView GetInterface(HInterfaceKind kind) override;
};

// The categories in force, in the order in which they are shown; null before the first.
HCollection* GetBulletinCategoryList();
bool IsListedBulletinCategory(uint32_t category_id);
// kErrorNoBoxChosen for id 0, kErrorUnknownBox for a category that is not in force.
HTarget& GetBulletinCategory(uint32_t category_id);

// The one in force that has this name and exactly the members of the form; null for none.
HTarget* FindBulletinCategory(const HString& name, const MessageForm& form);

// The members are every "UID" of the form: the ids of groups and users, and 0 for everybody.
HTarget& CreateBulletinCategory(const HString& name, const MessageForm& form);
void SetBulletinCategoryMembers(HTarget& category, const MessageForm& form);
// Takes "Name" and the members anew. kErrorBlankText for an empty name.
void UpdateBulletinCategory(uint32_t category_id, const MessageForm& form);
// Takes it out of force. kErrorUnknownBox for an unknown one.
void DeleteBulletinCategory(uint32_t category_id);

// Whether the user is a member of a category in force, himself or through a group.
bool BulletinCanAccessCategory(uint32_t category_id, uint32_t user_id);
