// A script is a view, a query and an order under one name, so that a list can be asked for by a
// single id.
#pragma once

#include <cstdint>

#include "dbapp/core/design_part.h"

class HDBScript : public dbapp::DesignPart {
 public:
  static constexpr char kClassName[] = "DBScript";

  using DesignPart::DesignPart;
  const char* GetClassName() const override { return kClassName; }
  // Pages also read "Deny" and "CheckAlive".
  HValue GetProperty(const char* name) override;

  void SetName(const HString& name) { SetPropertyString(dbapp::kPartName, name); }
  // 0 for none.
  uint32_t GetViewID() { return ReadId(kView); }
  void SetViewID(uint32_t view) { SetPropertyDWord(kView, view); }
  uint32_t GetQueryID() { return ReadId(kQuery); }
  void SetQueryID(uint32_t query) { SetPropertyDWord(kQuery, query); }
  // The id of a field or of a sort definition, a word, or nothing.
  HValue GetSortField() { return Read(kSortField); }
  void SetSortFieldID(uint32_t id) { SetPropertyDWord(kSortField, id); }
  void SetSortFieldName(const HString& word) { SetPropertyString(kSortField, word); }
  void RemoveSortField() { RemoveProperty(kSortField); }
  bool GetOrder() { return ReadFlag(kOrder); }
  void SetOrder(bool on) { WriteFlag(kOrder, on); }

  // Unless the visitor may use its view and its query, or do without what it lacks, and may read
  // what it sorts by.
  bool IsDenied();
  // Whether its view and its query still exist.
  bool IsAlive();

 private:
  static constexpr char kView[] = "View";
  static constexpr char kQuery[] = "Query";
  static constexpr char kSortField[] = "SortField";
  static constexpr char kOrder[] = "Order";

  bool MayUseView();
  bool MayUseQuery();
  bool MaySort();
};

class HDBScripts : public dbapp::PartList<HDBScript> {
 public:
  static constexpr char kClassName[] = "DBScripts";

  using PartList::PartList;
  const char* GetClassName() const override { return kClassName; }
  HDBScript* FindScript(uint32_t id) { return FindPart(id); }
};

// "Scripts" of the root.
HDBScripts* GetScriptsOf(HTarget& root);
HDBScripts* GetLibraryScripts(uint32_t library);

struct ScriptSettings {
  HString name = {};
  uint32_t query = 0;
  uint32_t view = 0;
  HString sort_field = {};  // digits are an id
  bool order = false;
};

// kErrorBlankText for a name that is not UTF-8; one that another script has throws
// kErrorScriptNameTaken.
void SetScriptSettings(HDBScripts& scripts, HDBScript& script, const ScriptSettings& settings);
// These stamp the root. Changing an unknown script is kErrorObjectMissing.
HDBScript& AddLibraryScript(uint32_t library, const ScriptSettings& settings);
void UpdateLibraryScript(uint32_t library, uint32_t script, const ScriptSettings& settings);
void RemoveLibraryScript(uint32_t library, uint32_t script);
