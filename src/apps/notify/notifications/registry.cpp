#include "apps/notify/notifications/registry.h"

#include <algorithm>

#include "apps/notify/notifications/kinds.h"
#include "apps/notify/stamps.h"
#include "apps/notify/storage.h"
#include "foundation/error_codes.h"
#include "foundation/exception.h"
#include "objectdb/trees/number_maps.h"
#include "objectdb/trees/string_maps.h"
#include "objectdb/trees/time_maps.h"
#include "server/relations.h"
#include "server/stored.h"
#include "system/personal_logic.h"

using namespace notify;

namespace {

constexpr char kRoot[] = "Mention";
constexpr char kNotifications[] = "Notifications";
constexpr char kApplications[] = "Applications";
constexpr char kLibraries[] = "Libraries";
constexpr char kUseMap[] = "UseMap";
// An entry's side of its relations; the third is kRoot, of the key map.
constexpr char kApplicationOfEntry[] = "Application";
constexpr char kLibraryOfEntry[] = "Library";

bool StandsByTime(const HString& name) {
  return std::ranges::none_of(GetKinds(), [&](const Kind& kind) {
    return !kind.stands_by_time && IsSameName(kind.registry_name, name);
  });
}

HObject& GetLibraryRelation(HObject& library) {
  return *GetOrCreateRelation(&library, "LibraryToNotification", kOneToMany, kLibraryOfEntry,
                              HRelationList::kClassName);
}

}  // namespace

HTarget& GetMentionObject() { return GetOrCreateChild(HPersonalLogic::GetPersonalRoot(), kRoot); }

HContainerList& GetNotificationList() {
  return GetOrCreateChild<HContainerList>(GetMentionObject(), kNotifications);
}

HContainerList& GetOldNotificationList() {
  return GetOrCreateChild<HContainerList>(GetMentionObject(), "OldNotifications");
}

HMap& GetNotificationKeyMap(HObject& root) {
  return GetOrCreateMapRelation(root, "KeyMap", kRoot, HUniqueStringRelation::kClassName);
}

HMap& GetNotificationApplications() {
  return GetOrCreateMap(GetMentionObject(), kApplications, HUniqueStringMap::kClassName);
}

HMap& GetNotificationLibraries() {
  return GetOrCreateMap(GetMentionObject(), kLibraries, HDWordMap::kClassName);
}

HTarget* FindNotificationApplication(const HString& name) {
  return FindEntry(AsMap(FindPersonal({kRoot, kApplications})), name);
}

HTarget* CreateNotificationApplication(const HString& name) {
  if (FindNotificationApplication(name)) return nullptr;
  HTarget& application = GetOrCreateEntry(GetNotificationApplications(), name);
  application.SetProperty("Name", name);
  SetFlag(application, kUseMap, StandsByTime(name));
  return &application;
}

HObject& GetApplicationNotificationRelation(HObject& application) {
  if (HasFlag(application, kUseMap)) {
    return *GetOrCreateRelation(&application, "NotificationMap", kKeyed, kApplicationOfEntry,
                                HTimeStampRelation::kClassName);
  }
  return *GetOrCreateRelation(&application, "ApplicationToNotification", kOneToMany,
                              kApplicationOfEntry, HRelationList::kClassName);
}

HObject* GetNotificationsOfApplication(const HString& name) {
  HTarget* application = FindNotificationApplication(name);
  return application ? &GetApplicationNotificationRelation(*application) : nullptr;
}

bool RegisterNotificationWithApplication(const HString& name, HObject& entry) {
  HTarget* application = FindNotificationApplication(name);
  if (!application) application = CreateNotificationApplication(name);
  if (!application) return false;
  HObject& relation = GetApplicationNotificationRelation(*application);
  if (HMap* by_time = AsMap(&relation)) {
    return by_time->Add(HValue::TimeStamp(GetSeconds(entry, "MTime")), &entry);
  }
  return AsCollection(&relation)->Add(&entry);
}

HTarget* FindNotificationLibrary(uint32_t library) {
  return FindEntry(AsMap(FindPersonal({kRoot, kLibraries})), library);
}

HTarget* CreateNotificationLibrary(uint32_t library) {
  if (FindNotificationLibrary(library)) return nullptr;
  HTarget& object = GetOrCreateEntry(GetNotificationLibraries(), library);
  object.SetProperty("DID", library);
  return &object;
}

HObject* GetNotificationsOfLibrary(uint32_t library) {
  HTarget* object = FindNotificationLibrary(library);
  return object ? &GetLibraryRelation(*object) : nullptr;
}

bool RegisterNotificationWithLibrary(uint32_t library, HObject& entry) {
  HTarget* object = FindNotificationLibrary(library);
  if (!object) object = CreateNotificationLibrary(library);
  return object && AsCollection(&GetLibraryRelation(*object))->Add(&entry);
}

HTarget& TakeNotificationEntry(HContainerList& list) {
  HContainerList& old = GetOldNotificationList();
  const bool is_new = old.IsEmpty();
  HTarget* entry = AsTarget(is_new ? NewObjectLike(HTarget::kClassName, &list) : old.GetTail());
  if (!entry || !(is_new ? list.Add(entry) : MoveToList(*entry, old, list))) {
    throw HServerException(kErrorCannotMakeObject);
  }
  return *entry;
}

void RemoveNotification(HContainerList& list, uint32_t id) {
  HTarget* entry = AsTarget(list.GetByOID(id));
  if (!entry || !MoveToList(*entry, list, GetOldNotificationList())) {
    throw HServerException(kErrorObjectMissing);
  }
  entry->RemoveAllProperties();
  for (const char* relation : {kRoot, kApplicationOfEntry, kLibraryOfEntry}) {
    entry->RemoveRelation(relation);
  }
}

void RemoveWorkflowNotifications(uint32_t workflow) {
  for (HObject* entry : ListNotifications(Application::kWorkFlow)) {
    if (entry->GetProperty("WID").GetDWord() != workflow) continue;
    RemoveNotification(GetNotificationList(), entry->GetOID());
  }
}

int32_t TrimNotificationList() {
  auto* list = dynamic_cast<HContainerList*>(FindPersonal({kRoot, kNotifications}));
  const int32_t excess = list ? list->GetCount() - kMostNotifications : 0;
  if (excess <= 0) return 0;
  for (HObject* entry : ListEntries(list, static_cast<size_t>(excess))) {
    RemoveNotification(*list, entry->GetOID());
  }
  return excess;
}

char GetNotificationAppCode(const HString& name) {
  const Kind* kind = FindKind(name.View());
  return kind ? kind->letter : '\0';
}

std::vector<HObject*> notify::ListNotifications(Application application, size_t limit) {
  const Kind* kind = FindKind(application);
  return ListEntriesBackward(kind ? GetNotificationsOfApplication(kind->registry_name) : nullptr,
                             limit);
}
