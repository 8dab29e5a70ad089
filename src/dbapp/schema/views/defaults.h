// What a library opens with: its view, form view, query, order, totaling and first tab.
#pragma once

#include <cstdint>

#include "objectdb/model/target.h"

class HDWordMap;

struct LibraryDefaults {
  HValue sort_key = {};
  int32_t reverse = 0;
  uint32_t view = 0;
  uint32_t form_view = 0;
  uint32_t query = 0;
  HValue totaling = {};
  HString first_tab = {};
};

// "Default" of the root holds the defaults for everybody, and has entries with the same keys for
// some: "User" for those who are logged in, "Guest", and in "Map" one for each user or group. An
// entry is named by those two words or by the id. The empty name, and that of an entry which is not
// there, mean the defaults for everybody.
//
// After a conversion has given ids a new meaning, "Map" does not count, and goes with the next
// change of an entry.
class HDBDefault : public HTarget {
 public:
  static constexpr char kClassName[] = "DBDefault";

  using HTarget::HTarget;
  const char* GetClassName() const override { return kClassName; }
  // Pages also read "IsUserValid",
  HValue GetProperty(const char* name) override;
  // and reach every entry by its name.
  HObject* GetObject(const char* name) override;

  // Whether "Map" counts.
  bool IsUserValid();

  HValue GetSortKey(const HString& entry);
  int32_t GetReverse(const HString& entry);
  uint32_t GetViewID(const HString& entry);
  uint32_t GetFormViewID(const HString& entry);
  uint32_t GetQueryID(const HString& entry);

  void SetSortKey(const HString& entry, const HValue& key);
  void SetReverse(const HString& entry, int32_t reverse);
  void SetViewID(const HString& entry, uint32_t view);
  void SetFormViewID(const HString& entry, uint32_t form_view);
  void SetQueryID(const HString& entry, uint32_t query);
  void SetTotalingID(const HString& entry, const HValue& totaling);
  // "Totaling", or else it is "View".
  void SetFirstTab(const HString& entry, const HString& tab);
  // All seven.
  void SetEntry(const HString& entry, const LibraryDefaults& defaults);

  // kErrorInternal for a text that names no entry.
  HTarget& GetOrCreateEntry(const HString& entry);
  void RemoveEntry(const HString& entry);
  HDWordMap& GetMap();
  HTarget& GetOrCreateMapEntry(uint32_t id);
  void RemoveMapEntry(uint32_t id);
  // Leaves only the defaults for everybody.
  void ResetEntries();

  // The visitor's own entry, else that of the first of his groups that has one, else "User" or
  // "Guest", else this.
  HObject& GetVisitorEntry();

 private:
  HObject* FindMapEntry(uint32_t id);
  HObject* FindEntryOfUser(HTarget& user);
  HObject& GetEntryOrSelf(const HString& entry);
  void DropStaleMap();
};

HDBDefault* GetDefaultOf(HTarget& root);
HDBDefault* GetLibraryDefault(uint32_t library);
// A new one takes over the defaults that older libraries keep on their root.
HDBDefault& GetOrCreateDefaultOf(HTarget& root);
HDBDefault& GetOrCreateLibraryDefault(uint32_t library);

// What holds for the visitor; the root itself in a library without "Default".
HObject& GetEffectiveDefault(uint32_t library);
HString GetDefaultFirstTab(uint32_t library);
HValue GetDefaultSortKey(uint32_t library);
int32_t GetDefaultReverse(uint32_t library);
// 0 for what is gone, and for a view whose access list keeps the visitor out.
uint32_t GetDefaultViewID(uint32_t library);
uint32_t GetDefaultFormViewID(uint32_t library);
uint32_t GetDefaultQueryID(uint32_t library);
// A graph or a totaling.
uint32_t GetDefaultTotalingID(uint32_t library);
