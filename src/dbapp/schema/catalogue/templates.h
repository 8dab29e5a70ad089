// A template is a library that was put aside to make new ones from: a store of its own, named by
// the template's id, with the design and without the records.
#pragma once

#include <cstdint>

#include "dbapp/core/library.h"
#include "objectdb/model/container_list.h"

// What a library or a template is called, and what is said about it.
struct LibraryDescription {
  HString name;
  HString memo = {};
  HString memo_html = {};
};

// An entry of the catalogue with "Name" and "Memo". GetLibrary does not know its id.
class HDBTemplate : public HTarget {
 public:
  static constexpr char kClassName[] = "DBTemplate";

  using HTarget::HTarget;
  const char* GetClassName() const override { return kClassName; }
  // Pages reach the root as "Inner" and "InnerRead".
  HObject* GetObject(const char* name) override;

  // The root; kErrorCannotOpenStore when the store does not open.
  HTarget& OpenInner(LibraryMode mode) { return dbapp::OpenRoot(GetOID(), mode); }
  HTarget& GetInner() { return OpenInner(LibraryMode::kDefault); }
  // Saves the store if it is open, as CommitDatabaseAndClearTemplate does.
  void CommitInner() { CommitDatabaseAndClearTemplate(GetOID()); }

  // On the entry and on the root.
  void SetName(const HString& name);
  void SetMemo(const HString& memo, const HString& memo_html = {});

  // Makes a library in that folder (0: the root) and answers its id. A name that is taken there
  // throws kErrorNameTakenInFolder; kErrorCannotCreateStore when the file cannot be made, which
  // goes again if the request fails. Outside hosted mode the library has no reminders.
  uint32_t CreateLibrary(uint32_t folder, const LibraryDescription& description);
};

// "Templates" of the store "DB".
class HDBTemplates : public HContainerList {
 public:
  static constexpr char kClassName[] = "DBTemplates";

  using HContainerList::HContainerList;
  const char* GetClassName() const override { return kClassName; }

  HDBTemplate* FindTemplate(uint32_t id);
  // Whether it is UTF-8 and no other template has it. The second raises kErrorBlankText, or throws
  // kErrorTemplateNameTaken.
  bool IsUsableName(const HString& name, uint32_t id_to_skip = 0);
  void CheckTemplateName(const HString& name, uint32_t id_to_skip = 0);

  // The library stays as it is. kErrorCannotMakeObject when the file cannot be made; it goes again
  // if the request fails.
  HDBTemplate& CreateFromLibrary(uint32_t library, const LibraryDescription& description);
};

HDBTemplates* GetTemplates();
HDBTemplates& GetOrCreateTemplates();

namespace dbapp {

// In the root of the store "DB".
inline constexpr char kTemplatesKey[] = "Templates";
// Of a root: it is a template's.
inline constexpr char kIsTemplateKey[] = "Template";

}  // namespace dbapp
