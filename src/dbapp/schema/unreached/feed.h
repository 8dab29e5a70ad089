// The settings by which the records of a query are published as a feed. Nothing in this system
// writes the feed itself.
#pragma once

#include <cstdint>

#include "dbapp/core/design_part.h"

class HDBFeeds;

class HDBFeed : public dbapp::DesignPart {
 public:
  static constexpr char kClassName[] = "DBFeed";

  using DesignPart::DesignPart;
  const char* GetClassName() const override { return kClassName; }

  void SetName(const HString& name) { SetPropertyString(dbapp::kPartName, name); }
  // kErrorBlankText for a name that is not UTF-8; one that another feed has throws
  // kErrorFeedNameTaken.
  void SetUniqueName(HDBFeeds& feeds, const HString& name);
  HString GetType() { return ReadText(kType); }
  void SetType(const HString& type) { SetPropertyString(kType, type); }
  HString GetHomepageURL() { return ReadText(kHomepage); }
  void SetHomepageURL(const HString& address) { SetPropertyString(kHomepage, address); }
  HString GetDesc() { return ReadText(kDescription); }
  void SetDesc(const HString& text) { SetPropertyString(kDescription, text); }
  uint32_t GetQID() { return ReadId(kQuery); }
  void SetQID(uint32_t query) { SetPropertyDWord(kQuery, query); }
  // How many items it has: 5 to 100, or the nearer of the two.
  int32_t GetMaxViewItem() { return ReadNumber(kItemCount); }
  void SetMaxViewItem(int32_t count);

  // The field, or the word of HDBRecordInfo, that gives an item its title, link, date and
  // description, and how long that may be.
  HValue GetItemTitleFID() { return Read(kItemTitle); }
  void SetItemTitleFID(const HValue& field) { SetProperty(kItemTitle, field); }
  HValue GetItemURLFID() { return Read(kItemLink); }
  void SetItemURLFID(const HValue& field) { SetProperty(kItemLink, field); }
  HValue GetItemMTimeFID() { return Read(kItemTime); }
  void SetItemMTimeFID(const HValue& field) { SetProperty(kItemTime, field); }
  HValue GetItemDescFID() { return Read(kItemDescription); }
  void SetItemDescFID(const HValue& field) { SetProperty(kItemDescription, field); }
  int32_t GetItemDescLimit() { return ReadNumber(kItemDescriptionLimit); }
  void SetItemDescLimit(int32_t length) { SetPropertyLong(kItemDescriptionLimit, length); }

  // What a reader must know: 33 random letters and digits, then the feed's id. It never changes.
  HString GetKey() { return ReadText(kKey); }
  void EnsureKey();
  // Unless its list grants the visitor all four rights.
  bool IsAccessDenied();

  // All but the key, under a name that no member of the list has.
  void CopyTo(HDBFeeds& feeds, HDBFeed& other);

 private:
  static constexpr char kType[] = "Type";
  static constexpr char kHomepage[] = "HomepageURL";
  static constexpr char kDescription[] = "Desc";
  static constexpr char kQuery[] = "QID";
  static constexpr char kItemCount[] = "MaxViewItem";
  static constexpr char kItemTitle[] = "ItemTitleFID";
  static constexpr char kItemLink[] = "ItemURLFID";
  static constexpr char kItemTime[] = "ItemMTimeFID";
  static constexpr char kItemDescription[] = "ItemDescFID";
  static constexpr char kItemDescriptionLimit[] = "ItemDescLimit";
  static constexpr char kKey[] = "Key";
};

class HDBFeeds : public dbapp::PartList<HDBFeed> {
 public:
  static constexpr char kClassName[] = "DBFeeds";

  using PartList::PartList;
  const char* GetClassName() const override { return kClassName; }
  // It has its key already.
  HDBFeed& AddNew();
};

// "Feeds" of the root.
HDBFeeds* GetFeeds(HTarget& root);
HDBFeeds* GetFeedsById(uint32_t library);
HDBFeeds& GetOrCreateFeeds(HTarget& root);
HDBFeeds& GetOrCreateFeedsById(uint32_t library);
