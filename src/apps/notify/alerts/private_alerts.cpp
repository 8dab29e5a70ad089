/*
 * Keeps alerts as objects in the current user's personal data. The application's name leads to a
 * map and the alert's key to one object in it, which a later alert with that key overwrites in
 * place. Storing looks for the object first and obtains one only when there is none. Removing
 * takes it out of its map, empties it and moves it from the live relation to the free one, where
 * the next new alert finds it. An object's id therefore outlives the alert it stood for and may
 * later belong to another.
 */
#include "apps/notify/alerts/private_alerts.h"

#include <algorithm>

#include "apps/notify/storage.h"
#include "objectdb/trees/string_maps.h"
#include "server/relations.h"
#include "server/stored.h"
#include "system/personal_logic.h"

using namespace notify;

namespace {

constexpr char kRoot[] = "PrivateAlert";
constexpr char kApplications[] = "Applications";
constexpr char kAlertsOfApplication[] = "AppAlerts";
constexpr char kApplicationOfAlert[] = "Application";

HCollection& GetLiveAlerts() {
  return GetOrCreateListRelation(GetPrivateAlertRoot(), "NewAlerts", kRoot);
}

HCollection& GetFreeAlerts() {
  return GetOrCreateListRelation(GetPrivateAlertRoot(), "OldAlerts", kRoot);
}

// Only looks: an unknown application gives null and is not created, unlike in FileNewAlert.
HObject* FindAlertMap(const HString& name) {
  HTarget* application = FindEntry(AsMap(FindPersonal({kRoot, kApplications})), name);
  return application ? application->GetRelation(kAlertsOfApplication) : nullptr;
}

// A new object under the alert's key, or null.
HObject* FileNewAlert(const HAlertData& alert) {
  HTarget& application = GetOrCreateEntry(GetPrivateAlertApplications(), alert.app_name);
  if (!HasValue(application, "Name")) application.SetProperty("Name", alert.app_name);
  HObject* object = NewPrivateAlertObject(GetPrivateAlertList());
  return GetApplicationAlertMap(application).Add(alert.GetKey(), object) ? object : nullptr;
}

// The creator is written for a new object only, so that an update changes the modifier and keeps
// who began the item.
void Fill(HObject& object, const HInternalAlertData& alert, bool is_new) {
  if (is_new) {
    object.SetProperty("Creator", alert.creator.name);
    object.SetProperty("CreateorID", alert.creator.id);  // so the stored format spells it
  }
  object.SetProperty("AlertDataType", "Internal");
  object.SetProperty("DBType", alert.db_type);
  object.SetProperty("DBKey", alert.db_key);
  object.SetProperty("OID", alert.GetItemID());
  object.SetProperty("FileCount", alert.file_count);
  object.SetProperty("Delay", alert.delay);
  object.SetProperty("Subject", alert.subject);
  object.SetProperty("Data", MakeExcerpt(alert.data));
  object.SetProperty("Modifier", alert.modifier.name);
  object.SetProperty("ModifierID", alert.modifier.id);
  object.SetPropertyTimeStamp("MTime", alert.modification_time);
}

// An external alert carries one name, which serves as creator and as modifier. Its creation time
// becomes "MTime", the value that RemovePrivateAlert compares.
void Fill(HObject& object, const HExternalAddAlertData& alert, bool is_new) {
  if (is_new) object.SetProperty("Creator", alert.name);
  object.SetProperty("AlertDataType", "External");
  object.SetProperty("UniqueID", alert.item_id);
  object.SetProperty("Type", alert.type);
  object.SetProperty("Delay", alert.delay);
  object.SetProperty("Subject", alert.subject);
  object.SetProperty("Data", MakeExcerpt(alert.data));
  object.SetProperty("Modifier", alert.name);
  object.SetPropertyTimeStamp("MTime", alert.creation_time);
  object.SetPropertyTimeStamp("RTime", alert.read_time);
}

template <class Alert>
uint32_t Store(const Alert& alert) {
  // The lookup comes before anything is made, because is_new decides whether creator and "CTime"
  // are written. The call of Fill at the end picks the overload for the alert's own type, which is
  // why this is a template.
  HObject* object = FindPrivateAlertOf(alert);
  const bool is_new = !object;
  if (is_new) object = FileNewAlert(alert);
  if (!object) return 0;
  if (is_new) object->SetPropertyTimeStamp("CTime", alert.creation_time);
  object->SetProperty("AppName", alert.app_name);
  object->SetProperty("URL", alert.url);
  Fill(*object, alert, is_new);
  return object->GetOID();
}

}  // namespace

HTarget& GetPrivateAlertRoot() {
  return GetOrCreateChild(HPersonalLogic::GetPersonalRoot(), kRoot);
}

HContainerList& GetPrivateAlertList() {
  return GetOrCreateChild<HContainerList>(GetPrivateAlertRoot(), "Alerts");
}

HMap& GetPrivateAlertApplications() {
  return GetOrCreateMap(GetPrivateAlertRoot(), kApplications, HUniqueStringMap::kClassName);
}

HMap& GetApplicationAlertMap(HObject& application) {
  return GetOrCreateMapRelation(application, kAlertsOfApplication, kApplicationOfAlert,
                                HUniqueStringRelation::kClassName);
}

// The two kinds store different fields, so the concrete type is recovered here. An alert of
// neither type stores nothing and gives 0.
uint32_t StorePrivateAlert(const HAlertData& alert) {
  if (auto* internal = dynamic_cast<const HInternalAlertData*>(&alert)) return Store(*internal);
  if (auto* external = dynamic_cast<const HExternalAddAlertData*>(&alert)) return Store(*external);
  return 0;
}

// Lets GetKey build the key from a throwaway record, so that it has the same form as the keys
// under which alerts were filed.
HObject* FindPrivateAlert(const HString& application, const HValue& db_key, uint32_t item_id) {
  HInternalAlertData alert;
  alert.db_key = db_key;
  alert.SetItemID(item_id);
  return FindPrivateAlertByKey(application, alert.GetKey());
}

HObject* FindPrivateAlertByKey(const HString& application, const HString& key) {
  return FindEntry<HObject>(AsMap(FindAlertMap(application)), key);
}

HObject* FindPrivateAlertOf(const HAlertData& alert) {
  return FindPrivateAlertByKey(alert.app_name, alert.GetKey());
}

bool RemovePrivateAlert(const HString& application, const HString& key, int32_t time) {
  HObject* alert = FindPrivateAlertByKey(application, key);
  // With "MTime" 500 an alert stays for the time 400 and goes for 500 or 600. A time of 0 skips
  // the comparison.
  if (!alert || (time > 0 && time < GetSeconds(*alert, "MTime"))) return false;
  return FreePrivateAlertObject(GetPrivateAlertList(), alert->GetOID());
}

bool RemovePrivateAlertOf(const HAlertData& alert, AlertRemoval removal) {
  const int32_t time = removal == AlertRemoval::kForced ? 0 : alert.creation_time;
  return RemovePrivateAlert(alert.app_name, alert.GetKey(), time);
}

bool RemoveApplicationAlerts(const HString& application) {
  // The list is a vector of its own, so freeing alerts does not disturb the walk. The first
  // failure ends it, and the alerts behind that one stay.
  return std::ranges::all_of(ListPrivateAlerts(application), [](HObject* alert) {
    return FreePrivateAlertObject(GetPrivateAlertList(), alert->GetOID());
  });
}

std::vector<PrivateAlertValue> CollectPrivateAlertValues(const HString& application,
                                                         const char* property) {
  std::vector<PrivateAlertValue> values;
  for (HObject* alert : ListPrivateAlerts(application)) {
    values.push_back({alert->GetProperty(property).GetLong(), GetSeconds(*alert, "MTime")});
  }
  return values;
}

HObject* NewPrivateAlertObject(HContainerList& alerts) {
  // A freed object leaves "OldAlerts" before it joins "NewAlerts", so that it is in use or free,
  // not both. The list grows only when none is free.
  HObject* object = GetFreeAlerts().GetHead();
  if (object) {
    GetFreeAlerts().Remove(object);
  } else {
    object = &AddMember(alerts);
  }
  return GetLiveAlerts().Add(object) ? object : nullptr;
}

bool FreePrivateAlertObject(HContainerList& alerts, uint32_t id) {
  HTarget* object = AsTarget(GetPrivateAlertByOID(alerts, id));
  if (!object) return false;
  // This is the other end of the "AppAlerts" relation: once it is cut, the key no longer leads to
  // the object, and a new alert can take the key.
  object->RemoveRelation(kApplicationOfAlert);
  // Each Fill writes only the fields of its own kind, so an object reused for the other kind would
  // still show the old ones.
  object->RemoveAllProperties();
  GetLiveAlerts().Remove(object);
  GetFreeAlerts().Add(object);
  return true;
}

HObject* GetPrivateAlertByOID(HContainerList& alerts, uint32_t id) { return alerts.GetByOID(id); }

std::vector<HObject*> notify::ListPrivateAlerts(const HString& application) {
  return ListEntries(FindAlertMap(application));
}
