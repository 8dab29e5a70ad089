#pragma once

#include "apps/notify/lists/row_list.h"
#include "foundation/text/string.h"

// The private alerts of one application, for pages. Empty when nobody is logged in.
//
// "Sort" is "Creator", "Modifier", "Subject" or "Data", the greatest text first whatever its case,
// or "CTime" or "MTime" (as at the start), the newest first. Alerts without that value come last.
// Any other name leaves them in the order of their keys.
class HPrivateAlerts : public HRowList {
 public:
  void SetProperty(const char* name, const HValue& value) override;
  void SetApplication(const HString& name);

 protected:
  std::vector<HObject*> Load() override;
  void SetSort(const HString& key);

  HString application_;
  HString sort_ = "MTime";
};

// The unread notifications from outside, of one application or, without a name, of all. They are
// the newest "Rows" of them: at most 100, and unless set the "NotifyRows" of the user's "TopPage",
// or 5. Each is told its place among them as "Index".
//
// "Sort" is "Name" or "AppName"; by anything else they stand as they arrived, the newest first.
class HPrivateExternalAlerts : public HPrivateAlerts {
 public:
  // The values "RTime", "Name" and "AppName" choose the order under any property's name.
  void SetProperty(const char* name, const HValue& value) override;

 protected:
  std::vector<HObject*> Load() override;
};

// The page's one list of each kind, set to that application.
HPrivateAlerts& GetPrivateAlerts(const HString& application);
HPrivateExternalAlerts& GetPrivateExternalAlerts(const HString& application = {});
