// The links that a library shows to its users, below its "Customize". Every change stamps the root
// and drops the links to libraries that no longer exist.
#pragma once

#include <cstdint>

#include "dbapp/core/design_part.h"

// To another library, or to an address under another name.
class HDBMyLink : public HTarget {
 public:
  static constexpr char kClassName[] = "DBMyLink";
  static constexpr char kLibrary[] = "DID";
  static constexpr char kAddress[] = "URL";
  static constexpr char kAlias[] = "Alias";

  using HTarget::HTarget;
  const char* GetClassName() const override { return kClassName; }
};

class HDBMyLinks : public dbapp::PartList<HDBMyLink> {
 public:
  static constexpr char kClassName[] = "DBMyLinks";

  using PartList::PartList;
  const char* GetClassName() const override { return kClassName; }
};

// Made when it is missing.
HDBMyLinks& GetLibraryLinks(uint32_t library);
inline HDBMyLink& NewLibraryLink(HDBMyLinks& links) { return links.AddNew(); }

// These answer the link's id. A library is linked only once.
uint32_t AddLibraryLink(uint32_t library, uint32_t other_library);
// kErrorBlankText for a text that is not UTF-8 and for a bare "http://", kErrorLinkScheme for an
// address that no link may have.
uint32_t AddURLLink(uint32_t library, HString address, const HString& alias);
void RemoveLibraryLink(uint32_t library, uint32_t link);

void PruneLibraryLinks(HDBMyLinks& links);
// For a library from elsewhere: drops the addresses that no link may have here.
void RemoveDisallowedLinks(HTarget& root);
