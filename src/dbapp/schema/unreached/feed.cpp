/*
 * Keeps the settings of the feeds held under a root, each feed a design part whose values are
 * stored as properties. A feed gets its key when the list adds it, and copying passes on the
 * settings and the access list but not the key. The item count goes through its limits on both
 * paths.
 */
#include "dbapp/schema/unreached/feed.h"

#include <algorithm>
#include <string_view>

#include "dbapp/core/access/access_settings.h"
#include "dbapp/core/access/rights.h"
#include "dbapp/core/errors.h"
#include "dbapp/core/library.h"
#include "dbapp/core/names.h"
#include "platform/random.h"

using namespace dbapp;

namespace {

constexpr char kFeeds[] = "Feeds";
constexpr int32_t kFewestItems = 5;
constexpr int32_t kMostItems = 100;
constexpr int32_t kRandomKeyLength = 33;
constexpr std::string_view kKeyAlphabet = "0123456789abcdefghijklmnopqrstuvwxyz";

}  // namespace

void HDBFeed::SetUniqueName(HDBFeeds& feeds, const HString& name) {
  CheckPartName(feeds, name, kErrorFeedNameTaken, GetOID());
  SetName(name);
}

void HDBFeed::SetMaxViewItem(int32_t count) {
  // A count of 3 is stored as 5 and one of 250 as 100; nothing is thrown.
  SetPropertyLong(kItemCount, std::clamp(count, kFewestItems, kMostItems));
}

// A key that exists is left alone, so a repeated call changes nothing. Feed 42 gets 33 random
// characters and then "42", 35 in all; the id keeps two feeds apart even if their random parts
// were equal.
void HDBFeed::EnsureKey() {
  if (!GetKey().IsEmpty()) return;
  HString key;
  while (key.GetLength() < kRandomKeyLength) {
    key += kKeyAlphabet[platform::RandomNumber() % kKeyAlphabet.size()];
  }
  key.AppendFormat("%lu", GetOID());
  SetPropertyString(kKey, key);
}

bool HDBFeed::IsAccessDenied() { return !IsPartFullyPermitted(*this); }

void HDBFeed::CopyTo(HDBFeeds& feeds, HDBFeed& other) {
  other.SetName(MakeUniqueName(*this, feeds));
  CopyProperties(other, *this,
                 {kType, kHomepage, kDescription, kQuery, kItemTitle, kItemLink, kItemTime,
                  kItemDescription, kItemDescriptionLimit});
  // Set through the limits, so a source whose stored count is below 5 gives the copy 5.
  other.SetMaxViewItem(GetMaxViewItem());
  CopyAccessList(other, *this);
}

HDBFeed& HDBFeeds::AddNew() {
  HDBFeed& feed = PartList::AddNew();
  feed.EnsureKey();
  return feed;
}

HDBFeeds* GetFeeds(HTarget& root) { return FindChild<HDBFeeds>(root, kFeeds); }

HDBFeeds* GetFeedsById(uint32_t library) {
  return GetFeeds(GetLibraryRoot(library, LibraryMode::kAsOpen));
}

HDBFeeds& GetOrCreateFeeds(HTarget& root) { return GetOrCreateChild<HDBFeeds>(root, kFeeds); }

HDBFeeds& GetOrCreateFeedsById(uint32_t library) {
  return GetOrCreateFeeds(GetLibraryRoot(library));
}
