/*
 * Keeps the list of links below a library's "Customize", to other libraries or to web addresses.
 * Adding and removing go through GetLinksToChange, which stamps the root and drops dead links
 * before it hands out the list. Addresses have to pass the check of their scheme when they are
 * entered, and again when a library comes from elsewhere.
 */
#include "dbapp/schema/display/links.h"

#include "apps/users/errors.h"
#include "dbapp/core/errors.h"
#include "dbapp/core/library.h"
#include "dbapp/schema/display/customize.h"
#include "server/input.h"
#include "system/system_logic.h"

using namespace dbapp;

namespace {

constexpr char kLinks[] = "Links";

bool IsAllowed(const HString& address) {
  return HSystemLogic::IsAllowedURLScheme(address, /*use_extra_list=*/true);
}

HDBMyLinks& GetLinksToChange(uint32_t library) {
  StampLibraryRoot(library);
  HDBMyLinks& links = GetLibraryLinks(library);
  PruneLibraryLinks(links);
  return links;
}

}  // namespace

HDBMyLinks& GetLibraryLinks(uint32_t library) {
  return GetOrCreateChild<HDBMyLinks>(GetOrCreateCustomizeById(library), kLinks);
}

uint32_t AddLibraryLink(uint32_t library, uint32_t other_library) {
  // The search comes before GetLinksToChange, so a link that exists already is answered without a
  // stamp or a pruning.
  for (HDBMyLink* link : GetLibraryLinks(library).ListParts()) {
    if (link->GetProperty(HDBMyLink::kLibrary) == HValue(other_library)) return link->GetOID();
  }
  HDBMyLink& link = NewLibraryLink(GetLinksToChange(library));
  link.SetPropertyDWord(HDBMyLink::kLibrary, other_library);
  return link.GetOID();
}

uint32_t AddURLLink(uint32_t library, HString address, const HString& alias) {
  CheckUtf8Text(address);
  address.Trim();
  if (!IsAllowed(address)) throw HQXException(kErrorLinkScheme);
  if (IsSameName(address, "http://")) throw HServerException(kErrorBlankText);
  CheckUtf8Text(alias);
  HDBMyLink& link = NewLibraryLink(GetLinksToChange(library));
  link.SetPropertyString(HDBMyLink::kAddress, address);
  link.SetPropertyString(HDBMyLink::kAlias, alias);
  return link.GetOID();
}

void RemoveLibraryLink(uint32_t library, uint32_t link) {
  GetLinksToChange(library).RemoveByOID(link);
}

void PruneLibraryLinks(HDBMyLinks& links) {
  // Without the catalogue's list no library could be found, and every link to one would be dropped
  // as dead.
  if (!GetDBStore().GetObject(kLibrariesKey)) return;
  for (HDBMyLink* link : links.ListParts()) {
    const HValue library = link->GetProperty(HDBMyLink::kLibrary);
    // A link to an address has no library id and stays.
    if (!library.IsEmpty() && !FindLibrary(library.GetDWord())) links.RemoveByOID(link->GetOID());
  }
}

void RemoveDisallowedLinks(HTarget& root) {
  // The objects are looked up without being made, so a library that has no "Customize" or no links
  // does not get them here.
  HObject* customize = root.GetObject(kCustomizeKey);
  HDBMyLinks* links = customize ? FindChild<HDBMyLinks>(*customize, kLinks) : nullptr;
  for (auto* link : ListMembers<HDBMyLink>(links)) {
    if (!IsAllowed(link->GetProperty(HDBMyLink::kAddress).GetString())) {
      links->RemoveByOID(link->GetOID());
    }
  }
}
