#include "dbapp/core/access/access_settings.h"

#include <algorithm>

#include "dbapp/core/access/access_list.h"
#include "dbapp/core/indexes/creator_index.h"
#include "dbapp/core/library.h"
#include "foundation/text/text_checks.h"
#include "foundation/values/properties.h"
#include "server/stored.h"

using namespace dbapp;

namespace {

constexpr const char* kCommonSubjects[] = {HDBBaseAccess::kAll, HDBBaseAccess::kUser,
                                           HDBBaseAccess::kGuest};

bool IsId(const HValue& subject) { return subject.GetType() == HValue::kLong; }
bool IsNobody(const HValue& subject) { return IsId(subject) && subject.GetDWord() == 0; }
HValue RightsOrNothing(int32_t rights) { return rights != 0 ? HValue(rights) : HValue(); }

void SetEntry(HDBBaseAccess& list, const HValue& subject, int32_t rights) {
  // The stamp would give the ids of a stale list their rights back.
  if (!list.IsCurrent()) list.RemoveAllValues();
  if (IsId(subject) && !IsNobody(subject)) {
    list.SetValueAt(subject.GetDWord(), RightsOrNothing(rights));
  }
  for (const char* name : kCommonSubjects) {
    if (IsSameName(subject.View(), name)) list.SetProperty(name, RightsOrNothing(rights));
  }
  SetDBTimeStamp(list);
}

HDBAccess& GetOrCreateOpenAccess(HObject& part, int32_t rights) {
  if (HDBAccess* list = GetDBAccess(part)) return *list;
  HDBAccess& list = GetOrCreateDBAccess(part);
  list.ResetTo(rights);
  return list;
}

}  // namespace

void SetAccessEntry(HObject& part, const HValue& subject, int32_t rights) {
  HTarget* root = GetLibraryRootOf(part);
  if (!root || IsNobody(subject)) return;
  SetAccessEntryOf(*root, GetOrCreateOpenAccess(part, HDBRights::kReadWrite), subject, rights);
}

void SetAccessEntryOf(HObject& owner, HDBBaseAccess& list, const HValue& subject, int32_t rights) {
  if (IsNobody(subject)) return;
  const bool writes = rights & HDBRights::kWrite;
  SetEntry(list, subject, writes ? HDBRights::kReadWrite : rights & HDBRights::kRead);
  SetDBTimeStamp(owner);
}

void SetLibraryAccessEntry(uint32_t library, const HValue& subject, int32_t rights) {
  HTarget& root = GetLibraryRoot(library);
  HDBAccess& list = GetOrCreateOpenAccess(root, HDBRights::kFull);
  const bool is_creator = IsSameName(subject.View(), HDBAccess::kCreator);
  if (!list.IsCurrent() || (is_creator && rights == 0)) {
    list.RemoveProperty(HDBAccess::kCreator);
    DropCreatorIndex(root);
  }
  SetEntry(list, subject, rights);
  SetDBTimeStamp(root);
  if (!is_creator || rights == 0) return;
  list.SetProperty(HDBAccess::kCreator, rights);
  if (!HasCreatorIndex(root)) RebuildCreatorIndex(library);
}

void SetAdvancedAccessEntry(uint32_t library, const HValue& subject, int32_t rights) {
  HTarget& root = GetLibraryRoot(library);
  SetEntry(GetOrCreateAdvancedAccess(root), subject, rights);
  SetDBTimeStamp(root);
}

void SetCreationAccessEntry(const HValue& subject, int32_t rights) {
  HTarget& settings = GetCatalogueSettings();
  if (!GetCreateAccess(settings)) {
    const bool keeps_guests_out = HasFlag(settings, "CreateAccess");
    GetOrCreateCreateAccess(settings).SetProperty(
        keeps_guests_out ? HDBAccess::kUser : HDBAccess::kAll,
        HDBRights::kCreateFolders | HDBRights::kCreateLibraries);
  }
  SetEntry(GetOrCreateCreateAccess(settings), subject, rights);
}

void SetAccessFromValues(HDBBaseAccess& list, const HProperties& values) {
  list.RemoveAllValues();
  for (const char* subject : kCommonSubjects) list.SetProperty(subject, values.GetValue(subject));
  for (const auto& [name, rights] : values) {
    const uint32_t id = IsDigits(name.View()) ? HValue(name).GetDWord() : 0;
    if (id != 0 && !rights.IsEmpty()) list.SetValueAt(id, rights);
  }
  SetDBTimeStamp(list);
}

void SetDesigners(HDBDatabase& entry, std::span<const uint32_t> ids) {
  HProperties designers;
  for (const uint32_t id : ids) designers.SetValue(HValue(id).GetString(), HDBRights::kFull);
  SetAccessFromValues(GetOrCreateAccessChild(entry, HDBDatabase::kEditAccess), designers);
}

void CopyAccessList(HObject& target, HObject& source) {
  HDBAccess* from = GetDBAccess(source);
  if (!from || &target == &source) return;
  HDBAccess& to = GetOrCreateDBAccess(target);
  to.RemoveAllValues();
  for (const uint32_t id : ListIds(from->GetObject("IDs"))) to.SetValueAt(id, from->GetValueAt(id));
  for (const char* key : {to.kAll, to.kUser, to.kGuest, to.kCreator, "MTime"}) {
    to.SetProperty(key, from->GetProperty(key));
  }
}

void ResetAccessChild(HObject& owner, const char* name, int32_t rights) {
  auto* list = FindChild<HDBBaseAccess>(owner, name);
  if (!list) return;
  list->ResetTo(rights);
  SetDBTimeStamp(*list);
}

void ResetAllLibraryAccess(HTarget& root) {
  constexpr struct {
    const char* list;
    int32_t rights;
  } kParts[] = {
      {"Fields", HDBRights::kReadWrite}, {"Queries", HDBRights::kFull}, {"Views", HDBRights::kFull},
      {"FormViews", HDBRights::kFull},   {"Feeds", HDBRights::kFull},
  };
  ResetAccessChild(root, HDBAccess::kKey, HDBRights::kFull);
  DropCreatorIndex(root);
  HDBAdvancedAccess& advanced = GetOrCreateAdvancedAccess(root);
  advanced.ResetTo(HDBRights::kAllAdvanced);
  SetDBTimeStamp(advanced);
  for (const auto& [list, rights] : kParts) {
    for (HObject* part : ListMembers<HObject>(root.GetObject(list))) {
      ResetAccessChild(*part, HDBAccess::kKey, rights);
    }
  }
  if (HDBAllAccess* lists = GetAllAccess(root)) {
    for (const char* name : {lists->kQuery, lists->kView, lists->kFieldLayout}) {
      ResetAccessChild(*lists, name, HDBRights::kFull);
    }
  }
  if (HObject* comments = root.GetObject("RecordCommentConfig")) {
    ResetAccessChild(*comments, HDBAccess::kKey, HDBRights::kFull);
  }
}
