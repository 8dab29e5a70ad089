/*
 * Drives a conversion of the whole installation, store by store. ConvertAll lists the ids of
 * libraries and templates and hands them one at a time to ConvertPiece, inside which the virtual
 * methods do the work on entry and root. Ids rather than objects are carried from one piece to the
 * next, because a commit ends the life of stored objects; the private methods look them up again.
 */
#include "dbapp/search/conversion/converter.h"

#include <algorithm>

#include "dbapp/core/errors.h"
#include "dbapp/schema/catalogue/library_files.h"
#include "dbapp/schema/catalogue/templates.h"
#include "dbapp/schema/catalogue/upkeep.h"
#include "dbapp/search/conversion/results.h"
#include "server/stored.h"

using namespace dbapp;

namespace {

// The libraries and then the templates, from the one with that id on.
std::vector<ConversionPiece> ListStoresFrom(uint32_t start_id) {
  std::vector<ConversionPiece> stores;
  for (const uint32_t id : ListLibraryIds()) stores.push_back({ConversionPiece::kLibrary, id});
  for (const HObject* entry : ListMembers<HObject>(GetDBStore().GetObject(kTemplatesKey))) {
    stores.push_back({ConversionPiece::kTemplate, entry->GetOID()});
  }
  // From libraries 3 and 5 and template 9, a start of 5 leaves 5 and 9. An id that is gone has no
  // place in the order, so going on from it is refused.
  if (start_id == 0) return stores;
  const auto start = std::ranges::find(stores, start_id, &ConversionPiece::id);
  if (start == stores.end()) throw HServerException(kErrorObjectMissing);
  return {start, stores.end()};
}

}  // namespace

uint32_t HDBConverter::ConvertAll(uint32_t start_id, int32_t start_time, int32_t limit_seconds) {
  ReopenStoresForWriting();
  // A call that goes on skips this, so what Prepare finds out has to be stored.
  if (start_id == 0) Prepare(GetDBStore());
  for (const ConversionPiece& store : ListStoresFrom(start_id)) {
    // Asked before a store is begun, so the id answered is one still to be done. The catalogue is
    // converted whatever the time.
    if (HasTimeRunOut(start_time, limit_seconds)) return store.id;
    if (store.kind == ConversionPiece::kTemplate) {
      ConvertPiece(store, [&] { ConvertTemplateById(store.id); });
    } else if (!ConvertPiece(store, [&] { ConvertLibraryById(store.id); })) {
      // The entry goes by the catalogue's version and gets no second chance. With its older ids and
      // codes it would let the wrong people read and edit the library.
      ConvertPiece(store, [&] { ConvertCatalogueEntry(GetLibrary(store.id)); });
    }
  }
  SetFlag(GetDBStore(), "RepairedAllCreateTimeIndex", true);
  ConvertPiece({ConversionPiece::kCatalogue}, [this] { ConvertCatalogueRoot(GetDBStore()); });
  return 0;
}

void HDBConverter::ConvertLibrary(HTarget& entry, HTarget& root) {
  ConvertCatalogueEntry(entry);
  ConvertLibraryRoot(root);
}

void HDBConverter::CheckDataVersion(double version) {
  if (version > kPresentVersion) throw HQXException(kErrorNewerFormat);
}

void HDBConverter::ConvertLibraryById(uint32_t library) {
  RepairCreateTimeIndex(library, Repair::kOnlyOnce);
  ConvertLibrary(GetLibrary(library), GetLibraryRoot(library));
}

void HDBConverter::ConvertTemplateById(uint32_t id) {
  HTarget& entry = Require(FindMember<HTarget>(GetDBStore().GetObject(kTemplatesKey), id));
  HTarget& root = OpenRoot(id, LibraryMode::kDefault);
  RepairTemplateCreateTimeIndex(root, Repair::kOnlyOnce);
  ConvertLibrary(entry, root);
}
