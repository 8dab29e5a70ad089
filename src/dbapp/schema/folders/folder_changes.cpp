#include "dbapp/schema/folders/folder_changes.h"

#include "dbapp/core/access/access_list.h"
#include "dbapp/core/access/access_settings.h"
#include "dbapp/core/errors.h"
#include "dbapp/core/names.h"
#include "dbapp/schema/folders/folder.h"
#include "dbapp/schema/folders/open_folders.h"
#include "foundation/values/properties.h"
#include "objectdb/model/relation.h"
#include "server/input.h"
#include "server/stored.h"

using namespace dbapp;

namespace {

void SetMemos(HDBFolder& folder, const DBFolderTexts& texts) {
  folder.SetPropertyString("Memo", texts.memo);
  folder.SetProperty("MemoHtml", texts.memo_html);
}

void PutBelow(HDBFolder& folder, HDBFolder& parent) {
  GetOrCreateRelation(&parent, HDBFolder::kFolders, kOneToMany, HDBFolder::kParent,
                      HRelationList::kClassName);
  if (!folder.CreateRelation(HDBFolder::kParent, &parent, HDBFolder::kFolders, kMemberOfList)) {
    throw HServerException(kErrorCannotMakeObject);
  }
}

}  // namespace

HDBFolder& CreateDBFolder(uint32_t parent_id, const DBFolderTexts& texts) {
  HDBFolder& parent = GetFolderOrRoot(parent_id);
  CheckUtf8Text(texts.name);
  CheckNameInFolder(parent, texts.name, kErrorNameTakenInFolder);
  auto& folder = AddMember<HDBFolder>(GetAllFolders());
  folder.SetPropertyString("Name", texts.name);
  SetMemos(folder, texts);
  PutBelow(folder, parent);
  if (HDBAccess* list = GetDBAccess(parent)) ApplyFolderAccess(folder, *list);
  return folder;
}

void UpdateDBFolder(uint32_t id, uint32_t parent, const DBFolderTexts& texts) {
  HDBFolder& folder = GetFolderOrRoot(id);
  if (folder.GetParent()) {
    CheckUtf8Text(texts.name);
    folder.SetPropertyString("Name", texts.name);
    if (MoveDBFolder(folder, parent)) {
      OpenFolderPath(GetOpenFolders(), folder);
    } else {
      CheckNameInFolder(*folder.GetParent(), texts.name, kErrorNameTakenInFolder, id);
    }
  }
  SetMemos(folder, texts);
}

bool MoveDBFolder(HDBFolder& folder, uint32_t parent_id) {
  const HDBFolder* present = folder.GetParent();
  if (!present || present->GetOID() == parent_id || IsInFolderTree(parent_id, folder)) return false;

  HDBFolder& parent = GetFolder(parent_id);
  if (!IsFolderFullyOpen(parent)) throw HQXException(kErrorTargetFolderDenied);
  CheckNameInFolder(parent, folder.GetProperty("Name").GetString(), kErrorNameTakenInFolder);
  if (HDBAccess* list = GetDBAccess(parent)) {
    ApplyFolderAccess(folder, *list);
  } else {
    RemoveFolderAccess(folder);
  }
  PutBelow(folder, parent);
  return true;
}

void DeleteDBFolder(uint32_t id) {
  HDBFolder& folder = GetFolder(id);
  if (!folder.ListSubfolders().empty() || HasLiveLibrary(folder)) {
    throw HServerException(kErrorNoRight);
  }
  AsCollection(&GetAllFolders())->RemoveByOID(id);
}

void ApplyFolderAccess(HDBFolder& folder, HDBAccess& list) {
  HProperties values;
  for (const char* subject : {HDBAccess::kAll, HDBAccess::kUser, HDBAccess::kGuest}) {
    values.SetValue(subject, list.GetProperty(subject));
  }
  for (const uint32_t id : ListIds(list.GetObject("IDs"))) {
    values.SetValue(HValue(id).GetString(), list.GetValueAt(id));
  }
  SetFolderAccess(folder, values);
}

void SetFolderAccess(HDBFolder& folder, const HProperties& values) {
  SetAccessFromValues(GetOrCreateDBAccess(folder), values);
  for (HDBFolder* child : folder.ListSubfolders()) SetFolderAccess(*child, values);
}

void RemoveFolderAccess(HDBFolder& folder) {
  folder.RemoveObject(HDBAccess::kKey);
  for (HDBFolder* child : folder.ListSubfolders()) RemoveFolderAccess(*child);
}
