/*
 * Overwrites an entry's values with those of the latest alert, so it can be called again for each
 * repeat.
 */
#include "apps/notify/notifications/item_key.h"

#include "apps/notify/alerts/alert_data.h"
#include "objectdb/model/object.h"

void notify::CopyLatestAlert(const HInternalAlertData& alert, HObject& entry) {
  entry.SetProperty("Modifier", alert.modifier.name);
  entry.SetProperty("ModifierID", alert.modifier.id);
  entry.SetPropertyTimeStamp("MTime", alert.modification_time);
  entry.SetProperty("DBType", alert.db_type);
  entry.SetProperty("Key", alert.db_key);
  entry.SetProperty("Subject", alert.subject);
  entry.SetProperty("Data", alert.data);
  entry.SetProperty("URL", alert.url);
  // For "r-12-3" this is "r", which a kind's details may replace afterwards.
  entry.SetProperty("Type", ItemKey(alert.db_key).GetText(0));
}
