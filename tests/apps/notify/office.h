#pragma once

#include <gmock/gmock.h>

#include <string>
#include <utility>
#include <vector>

#include "apps/notify/alerts/mention_alerts.h"
#include "apps/notify/application_table.h"
#include "apps/notify/notifications/registry.h"
#include "apps/notify/stamps.h"
#include "apps/notify/storage.h"
#include "support/installation.h"

using Texts = std::vector<std::string>;

inline std::string TextOf(HObject* object, const char* key) {
  return object->GetProperty(key).GetString().GetText();
}

// One property of each object, in the order in which a page walks them.
inline Texts Walk(HObject* list, const char* key) {
  Texts texts;
  if (!list) return texts;
  for (HIterator* walk = AsCollection(list)->GetIterator(); walk->HasNext();) {
    texts.push_back(TextOf(walk->Next(), key));
  }
  return texts;
}

// Taro, to whom things happen, and his colleagues, with every module. The applications' rows of the
// table are empty until the test fills them.
class Office : public testing::Test {
 protected:
  Office() {
    site.SetTime({2024, 5, 1, 9, 0});
    for (const std::string module : {"Library", "Bulletin", "MyFolder", "Mail", "Report", "Project",
                                     "Schedule", "Where", "WorkFlow"}) {
      site.Write("xn5/module/" + module, "");
    }
    site.Get("taro", [] {});  // the first request fills the table
    for (int row = 0; row < static_cast<int>(notify::Application::kMention); ++row) {
      real_rows_.push_back(std::exchange(notify::GetRow(notify::Application{row}), {}));
    }
  }
  ~Office() override {
    int row = 0;
    for (const notify::Row& real : real_rows_) notify::GetRow(notify::Application{row++}) = real;
  }

  // Within a request: mentions taro.
  void Mention(const HString& key, uint32_t comment = 0, const HString& text = "text",
               std::vector<HString> lines = {}) const {
    HInternalAlertData alert;
    InitMentionAlert(alert, key, comment);
    alert.subject = "about " + key;
    alert.data = text;
    alert.lines = std::move(lines);
    PostMentionAlerts(alert, std::vector{taro});
  }

  void ReadSpool(const char* application = "") const {
    site.Get("taro", [&] { ReadNotifySpool(application); });
  }

  std::string GetSpoolFolder() const { return "xn5/data/notify/" + std::to_string(taro) + "/"; }
  std::set<std::string> ListSpool() const { return site.ListFiles(GetSpoolFolder()); }
  // The oldest first.
  Texts ListNotified(const char* key) const {
    return site.Get("taro", [key] { return Walk(&GetNotificationList(), key); });
  }

  Installation site{ListUsers({"taro", "hanako", "jiro", "ken", "yuko"})};
  const uint32_t taro = site.GetUserId("taro");

 private:
  std::vector<notify::Row> real_rows_;
};
