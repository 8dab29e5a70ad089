/*
 * Stores alerts and received notifications straight into taro's own data, without the spool, and
 * checks what is kept, listed and removed. Both kinds hold one object for an item: storing the
 * item again returns the same number, and the time decides whether a notification is replaced or
 * an alert may be removed. Objects that are freed stay behind and are used for later items. The
 * last test covers the settings of the company and of the user.
 */
#include "apps/notify/alerts/private_alerts.h"
#include "apps/notify/history/histories.h"
#include "apps/notify/lists/alert_lists.h"
#include "apps/notify/notifications/external.h"
#include "apps/notify/notifications/external_settings.h"
#include "apps/notify/office.h"
#include "server/stored.h"
#include "server/system.h"
#include "system/personal_logic.h"

namespace {

using notify::kSecondsPerDay;
using testing::ElementsAre;
using testing::IsEmpty;

using PrivateAlerts = Office;
using ExternalNotifications = Office;

// Creator and modifier start out equal, as do both times, so a second store shows which of each
// pair it overwrites.
HInternalAlertData MakeAlert(uint32_t id, const char* subject, const char* person, int32_t time) {
  HInternalAlertData alert;
  alert.app_name = "Message";
  alert.SetItemID(id);
  alert.subject = subject;
  alert.creator.name = alert.modifier.name = person;
  alert.creation_time = alert.modification_time = time;
  return alert;
}

TEST_F(PrivateAlerts, KeepOneObjectForAnItemAndUseFreedOnesAgain) {
  site.Post("taro", [] {
    const uint32_t id = StorePrivateAlert(MakeAlert(1, "first", "hanako", 10));
    // The same item keeps its number, creator and creation time; subject, modifier and
    // modification time are replaced.
    EXPECT_EQ(StorePrivateAlert(MakeAlert(1, "second", "jiro", 20)), id);
    HObject* alert = FindPrivateAlert("Message", {}, 1);
    EXPECT_EQ(TextOf(alert, "Creator") + TextOf(alert, "CTime"), "hanakots.10");
    EXPECT_EQ(TextOf(alert, "Modifier") + TextOf(alert, "Subject"), "jirosecond");
    EXPECT_EQ(CollectPrivateAlertValues("Message", "OID").at(0).modification_time, 20);

    // The alert was changed at 20, so a removal dated 19 comes too late to apply, unless it is
    // forced.
    EXPECT_FALSE(RemovePrivateAlertOf(MakeAlert(1, "", "", 19)));
    EXPECT_TRUE(RemovePrivateAlertOf(MakeAlert(1, "", "", 19), AlertRemoval::kForced));
    EXPECT_FALSE(FindPrivateAlert("Message", {}, 1));

    HExternalAddAlertData outside;
    outside.ReadBytes(
        "notify_add\nu1\nShop\n2\n0\nOrder\nText\nClerk\n30\nhttps://shop.example/\n");
    // The freed object is taken again, even though the new alert belongs to another application
    // and is found by a key instead of a number.
    EXPECT_EQ(StorePrivateAlert(outside), id);
    alert = FindPrivateAlertByKey("Shop", "u1");
    EXPECT_EQ(TextOf(alert, "Creator") + TextOf(alert, "Type") + TextOf(alert, "OID"), "Clerk2");

    EXPECT_TRUE(RemoveApplicationAlerts("Shop"));
    // The application has no alerts left, but the freed object still counts in the whole list.
    EXPECT_EQ(GetPrivateAlerts("Shop").GetCount(), 0);
    EXPECT_EQ(GetPrivateAlertList().GetCount(), 1);
  });
}

TEST_F(PrivateAlerts, AreListedGreatestFirstAndEmptyLast) {
  site.Post("taro", [] {
    for (const auto& alert : {MakeAlert(1, "b", "ken", 20), MakeAlert(2, "", "Yuko", 40),
                              MakeAlert(3, "B2", "", 10), MakeAlert(4, "B", "ann", 30)}) {
      StorePrivateAlert(alert);
    }
    HObject* list = CallCommand("Alert", "GetPrivateAlerts", {"Message"}).GetObject();
    EXPECT_THAT(Walk(list, "OID"), ElementsAre("2", "4", "1", "3"));
    // Case is ignored and equal values keep the order in which they were stored: B2 comes first,
    // then b and B as 1 and 4, then the empty subject. An unknown property makes all equal, which
    // gives 1 to 4.
    const std::pair<const char*, Texts> cases[] = {{"Subject", {"3", "1", "4", "2"}},
                                                   {"modifier", {"2", "1", "4", "3"}},
                                                   {"Unknown", {"1", "2", "3", "4"}}};
    for (const auto& [sort, order] : cases) {
      list->SetProperty("Sort", sort);
      EXPECT_EQ(Walk(list, "OID"), order) << sort;
    }
    list->SetPropertyDWord("Reverse", 1);
    EXPECT_THAT(Walk(list, "OID"), ElementsAre("4", "3", "2", "1"));
    EXPECT_EQ(TextOf(&GetPrivateAlerts("Calendar"), "Count"), "0");
  });
}

uint32_t Receive(const char* system, int item, int32_t time, const char* sender = "") {
  const HString text = HValue(item).GetString();
  return StoreExternalNotify({.app_name = system,
                              .unique_id = text,
                              .sender = sender,
                              .subject = text,
                              .time = time,
                              .receive_time = time});
}

TEST_F(ExternalNotifications, ALaterOneAboutAnItemReplacesTheEarlier) {
  site.Post("taro", [] {
    // Without a unique_id the address up to its # identifies the item, so the three addresses
    // below mean one notification.
    const auto store = [](const char* url, const char* subject, int32_t time) {
      return StoreExternalNotify(
          {.app_name = "Shop", .url = url, .subject = subject, .time = time, .receive_time = time});
    };
    const uint32_t id = store("https://shop.example/1#a", "first", 20);
    AddNoticeHistory("Notify", {.id = id});
    FindExternalNotify(id)->SetProperty("Read", 1);
    // An equal time is not later: the number comes back, but the text and the read mark stay, and
    // the unread list is empty. At 21 the text is replaced and the notification is unread again.
    EXPECT_EQ(store("https://shop.example/1#b", "not later", 20), id);
    EXPECT_THAT(Walk(&GetPrivateExternalAlerts("Shop"), "Subject"), IsEmpty());
    EXPECT_EQ(store("https://shop.example/1", "later", 21), id);
    EXPECT_THAT(Walk(&GetPrivateExternalAlerts("Shop"), "Subject"), ElementsAre("later"));
    EXPECT_EQ(FindNewNotify(21, 0), FindNamedNotify("Shop-https://shop.example/1"));
    EXPECT_FALSE(FindNewNotify(20, 0));

    AddNoticeHistory("Notify", {.id = id});
    EXPECT_THAT(Walk(&GetHistoryList("Notice"), "HistorySubject"), ElementsAre("later"));
    EXPECT_EQ(TextOf(AddNoticeHistory("Notify", {.id = Receive("Shop", 7, 1)}), "UniqueID"), "7");
    EXPECT_EQ(ErrorOf([&] { store("", "no key", 1); }), 502);
  });
}

TEST_F(ExternalNotifications, TheNewestUnreadAreListedAndSorted) {
  site.Post("taro", [] {
    for (int item = 1; item <= 7; ++item) {
      Receive(item % 2 ? "Shop" : "bank", item, item, item == 5 ? "" : item == 3 ? "Zoe" : "ann");
    }
    FindNamedNotify("bank-6")->SetProperty("Read", 1);
    HObject* list = CallCommand("Alert", "GetPrivateAlerts").GetObject();
    // Five rows are the default. 6 has been read, so 7, 5, 4, 3 and 2 fill them and 1 drops out.
    EXPECT_THAT(Walk(list, "Subject"), ElementsAre("7", "5", "4", "3", "2"));
    list->SetProperty("Sort", "Name");
    EXPECT_THAT(Walk(list, "Subject"), ElementsAre("3", "7", "4", "2", "5"));
    // Setting a property of this name sorts as well, by the property that its value names. Index
    // is the place before sorting: Shop has 7, 5 and 3 at 0, 1 and 3, then bank has 4 and 2 at 2
    // and 4.
    list->SetProperty("Anything", "AppName");
    EXPECT_THAT(Walk(list, "Index"), ElementsAre("0", "1", "3", "2", "4"));
    EXPECT_THAT(Walk(&GetPrivateExternalAlerts("bank"), "Subject"), ElementsAre("4", "2"));

    for (int item = 8; item <= 200; ++item) Receive("Shop", item, item);
    GetOrCreateChild(HPersonalLogic::GetPersonalRoot(), "TopPage").SetProperty("NotifyRows", 250);
    // 199 are unread and 250 rows are asked for, but the list stops at 100.
    EXPECT_EQ(GetPrivateExternalAlerts().GetCount(), 100);
    list->SetProperty("Rows", 0);
    EXPECT_EQ(TextOf(list, "Count"), "0");
  });
}

TEST_F(ExternalNotifications, OldOnesGoTenAtATimeWhileThereAreAThousand) {
  // On 1 May, five days back reach to midnight of 26 April. This is the second before it, so
  // thirteen items are too old and those at old + 1 are not.
  const int32_t old = HDateTime(2024, 4, 25, 23, 59, 59).GetTime();
  site.Post("taro", [&] {
    for (int item = 1; item <= 1020; ++item) Receive("Shop", item, item <= 13 ? old : old + 1);
  });
  // Nothing goes before 300 seconds have passed. Then ten of the thirteen go, the other three
  // after another 300, and 1007 are left.
  for (const auto& [seconds, removed] : {std::pair{299, 0}, {1, 10}, {300, 3}, {300, 0}}) {
    site.PassTime(seconds);
    EXPECT_EQ(site.Post("taro", CleanUpExternalNotifys), removed);
  }
  site.PassTime(kSecondsPerDay);
  site.Post("taro", [] {
    const uint32_t first_freed =
        notify::ListEntries(notify::FindPersonal({"ExternalNotify", "OldNotifys"})).at(0)->GetOID();
    // A day later the rest are old too. 1007 and the new one would make 1008, but removal stops at
    // a thousand, so only eight go although ten could.
    EXPECT_EQ(Receive("Shop", 2000, 1), first_freed);
    EXPECT_EQ(notify::ListExternalNotifys("Shop", 2000).size(), 1000u);
  });
}

TEST_F(ExternalNotifications, HaveSettingsOfTheCompanyAndOfTheUser) {
  site.Post("taro", [] {
    EXPECT_TRUE(IsExternalNotifyAllowed());
    const uint32_t first = AddAllowDomain("https://", "a.example");
    const uint32_t second = AddAllowDomain("http://", "a.example");
    EXPECT_EQ(ErrorOf([] { AddAllowDomain("https://", ""); }), 10204);
    EXPECT_EQ(ErrorOf([] { AddAllowDomain("https://", "A.example"); }), 15201);
    EXPECT_EQ(ErrorOf([&] { ModifyAllowDomain(second, "https://", "a.example"); }), 15201);
    EXPECT_EQ(ErrorOf([] { ModifyAllowDomain(99999, "https://", "b.example"); }), 501);
    // An entry is not a duplicate of itself, so the case of its own letters can be changed.
    ModifyAllowDomain(second, "http://", "A.example");
    RemoveAllowDomain(first);
    EXPECT_THAT(notify::ListAllowDomainTexts(), ElementsAre("http://A.example"));
    GetCurrentSystem().GetObject("Config")->GetObject("Notify")->SetProperty("DenyUse", 1);
    EXPECT_FALSE(IsExternalNotifyAllowed());

    EXPECT_TRUE(IsNotifyUsed());
    SetUseNotify(false);
    EXPECT_FALSE(IsNotifyUsed());
    // Zero days are not accepted, and the setting reads 5.
    SetNotifySaveDays(0);
    EXPECT_EQ(TextOf(&HPersonalLogic::GetPersonalConfig(), "NotifySaveDays"), "5");
    EXPECT_EQ(GetNotifySaveMaxNum(), 1000);
  });
}

}  // namespace
