#pragma once

#include <cstdint>

class HTarget;

// Brings the three kinds of object that older releases stored differently up to one version: the
// root of a library or template, its entry in the catalogue, and the catalogue's own root. A
// converter keeps no state; converter_chain.h has the ones that exist.
class HDBConverter {
 public:
  virtual ~HDBConverter() = default;

  // Converts every library, then every template, then the catalogue, and answers 0. Each is
  // committed by itself, and one that fails is noted as broken (results.h); every stored object
  // dies. Once the time is up the answer is the id of the next library or template, at which a
  // later call goes on; kErrorObjectMissing when that is gone by then.
  virtual uint32_t ConvertAll(uint32_t start_id = 0, int32_t start_time = 0,
                              int32_t limit_seconds = 0);

  virtual void ConvertLibraryRoot(HTarget& root) = 0;
  // Once, before the first library.
  virtual void Prepare(HTarget& /*catalogue*/) {}
  // The entry, then the root.
  virtual void ConvertLibrary(HTarget& entry, HTarget& root);
  // This may commit and close all stores.
  virtual void ConvertCatalogueRoot(HTarget& catalogue) = 0;
  // An entry has no version and goes by the catalogue's, which is therefore converted last.
  virtual void ConvertCatalogueEntry(HTarget& entry) = 0;

  // kErrorNewerFormat for a version that is newer than this program's.
  static void CheckDataVersion(double version);

 private:
  void ConvertLibraryById(uint32_t library);
  void ConvertTemplateById(uint32_t id);
};
