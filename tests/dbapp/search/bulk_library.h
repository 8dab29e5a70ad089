// A library that logs its bulk operations, and tells hanako about every change.
#pragma once

#include <algorithm>

#include "dbapp/core/records/record_walk.h"
#include "dbapp/schema/catalogue/log_settings.h"
#include "dbapp/schema/library_design.h"
#include "dbapp/schema/notices/notification_condition.h"
#include "dbapp/schema/notices/notification_settings.h"
#include "dbapp/search/drafts/search_draft.h"

// Derived tests run a bulk operation and then count its effects from outside, as lines in the log
// file and files of notices. StoreQuery and SaveDraft give the two ways to select records, by the
// same kind of "EQ" condition.
class BulkLibrary : public LibraryDesign {
 protected:
  static constexpr char kDraftKey[] = "1-20-300-g7";

  BulkLibrary() {
    Edit([&] { Watch(library_); });
  }

  // Call it within a request, as the constructor does. A test with a second library has to watch
  // that one too, or its changes leave nothing to count.
  void Watch(uint32_t library) const {
    using enum NotificationRuleType;
    for (const char* action : {"AddRecord", "DeleteRecord", "ReLookup"}) {
      GetOrCreateLibraryLogConf(library).SetProperty(action, 1);
    }
    for (const NotificationRuleType type : {kAdded, kEdited, kDeleted}) {
      GetOrCreateLibraryNotificationConditionsById(library).AddNew().CopyFrom(
          {.name = "Rule", .type = type, .notice_recipients = {hanako_}});
    }
  }

  int64_t CountLogLines(uint32_t library) const {
    // The date is part of the file name, so only lines logged on 10 May 2024 are found.
    return std::ranges::count(
        site_.Read("xn5/file/DB/logs/" + std::to_string(library) + "/log20240510.csv"), '\n');
  }
  size_t CountAlerts() const { return site_.ListFiles("xn5/data/notify").size(); }

  // Needs a request opened by the caller, unlike SaveDraft, which opens its own as boss.
  uint32_t StoreQuery(uint32_t field, const char* text) const {
    HDBSearchDraft draft;
    draft.AddTextCondition(1, field, text, "EQ");
    HDBQuery& query = GetOrCreateLibraryQueries(library_).AddNew();
    SetConditionsFromDraft(query, draft);
    return query.GetOID();
  }
  void SaveDraft(uint32_t field, const char* text) const {
    site_.Get("boss", [&] {
      HDBSearchDraft draft;
      draft.AddTextCondition(1, field, text, "EQ");
      draft.Save(kDraftKey);
    });
  }

  // Of all records, from the lowest number up.
  std::vector<HValue> ListFieldValues(uint32_t library, uint32_t field) const {
    // Returns copies, which can be compared after the request has ended.
    return site_.Get("boss", [&] {
      std::vector<HValue> values;
      dbapp::VisitAllRecords(GetLibraryRoot(library), [&](HDBRecord& record) {
        values.push_back(record.GetValueAt(field));
      });
      return values;
    });
  }
};
