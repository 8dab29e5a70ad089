#pragma once

#include <cstdint>
#include <vector>

#include "objectdb/model/collection.h"
#include "objectdb/model/object.h"

// The visitor's notices about one library, the latest first, for a page to walk.
class HDBNotifyList : public HObject, public HCollection, public HIterator {
 public:
  void SetLibrary(uint32_t library) { library_ = library; }
  // Reads them anew, as every walk does at its start.
  void Load();

  HView GetInterface(HInterfaceKind kind) override;
  HIterator* GetIterator() override;
  bool HasNext() override { return position_ < notices_.size(); }
  // kErrorObjectMissing past the end.
  HObject* Next() override;

 private:
  uint32_t library_ = 0;
  std::vector<HObjectPointer> notices_;
  size_t position_ = 0;
};

// The page's one such list, which is about this library from now on.
HDBNotifyList& GetNotifyList(uint32_t library);
inline HDBNotifyList& GetRecordNoticeList(uint32_t library) { return GetNotifyList(library); }

// Below 0 when the first is the later one, by "MTime" or else "CTime".
int CompareNoticeTimes(HObject& a, HObject& b);
