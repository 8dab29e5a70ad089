#pragma once

#include <cstdint>
#include <vector>

#include "apps/notify/alerts/alert_data.h"
#include "objectdb/model/container_list.h"
#include "objectdb/model/target.h"

// The alerts of the user of this moment that no application took: one object for each item, which
// later alerts update and the item's end frees. Below "PrivateAlert":
//
//   Applications           by name; each has "Name" and the relation "AppAlerts", its alerts by key
//   Alerts                 every object ever made
//   NewAlerts, OldAlerts   relations to those in use and to those that wait to be used again

// These are made when they are missing.
HTarget& GetPrivateAlertRoot();
HContainerList& GetPrivateAlertList();
HMap& GetPrivateAlertApplications();
HMap& GetApplicationAlertMap(HObject& application);

// Keeps an internal alert or an added external one, and answers the id of its object; 0 when it
// cannot. Creator and creation time stay those of the item's first alert.
uint32_t StorePrivateAlert(const HAlertData& alert);

// Null when there is none.
HObject* FindPrivateAlert(const HString& application, const HValue& db_key, uint32_t item_id);
HObject* FindPrivateAlertByKey(const HString& application, const HString& key);
HObject* FindPrivateAlertOf(const HAlertData& alert);

// Frees an alert, unless it was changed after `time`; 0 frees it in any case. False when it stays
// or is missing.
bool RemovePrivateAlert(const HString& application, const HString& key, int32_t time);
enum class AlertRemoval { kUnlessChangedSince, kForced };
bool RemovePrivateAlertOf(const HAlertData& alert,
                          AlertRemoval removal = AlertRemoval::kUnlessChangedSince);
// Frees all alerts of an application; false when one could not be freed.
bool RemoveApplicationAlerts(const HString& application);

struct PrivateAlertValue {
  int32_t value;
  int32_t modification_time;
};
// One property of each alert of an application, as a number.
std::vector<PrivateAlertValue> CollectPrivateAlertValues(const HString& application,
                                                         const char* property);

// An empty object of the list, now in use: a freed one, or else a new one.
HObject* NewPrivateAlertObject(HContainerList& alerts);
// Empties the object and keeps it for later. False when the list does not have it.
bool FreePrivateAlertObject(HContainerList& alerts, uint32_t id);
HObject* GetPrivateAlertByOID(HContainerList& alerts, uint32_t id);

namespace notify {

// The alerts of an application, in the order of their keys.
std::vector<HObject*> ListPrivateAlerts(const HString& application);

}  // namespace notify
