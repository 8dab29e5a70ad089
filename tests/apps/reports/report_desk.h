// Reports written through the command, one request for each step, as the pages write them.
#pragma once

#include <gmock/gmock.h>

#include <map>
#include <set>
#include <vector>

#include "apps/address/cards.h"
#include "apps/address/editing/companies.h"
#include "objectdb/model/container_list.h"
#include "server/arguments.h"
#include "server/system.h"
#include "support/installation.h"

// The steps build on one another: Write clears and begins a draft, fills it with three picks and
// the plain fields, and enters it, each as a request of its own. What one step leaves for the next
// must therefore outlast a request. A test can also call the steps singly, with Begin before Fill.
class ReportDesk : public testing::Test {
 protected:
  using IdSet = std::set<uint32_t>;
  using IdList = std::vector<uint32_t>;

  // With only `members` given, a report has no readers or companies, is open, and bears the day to
  // which the constructor sets the clock.
  struct Text {
    IdSet members;
    IdSet readers = {};
    IdSet companies = {};
    bool is_private = false;
    HDate day = {2024, 5, 10};
  };

  // The members are initialised before this body runs, so the users and cards are made before the
  // clock is set.
  ReportDesk() { site.SetTime({2024, 5, 10, 18, 0}); }

  // `report` is the one that is being changed or worked on; 0 for a new one.
  HValue Call(uint32_t user, uint32_t report, const char* method,
              std::initializer_list<RequestArgument> arguments = {}) const {
    return site.Post(user, [&] {
      AddArguments(arguments);
      return CallForReport(report, method);
    });
  }

  static HValue CallForReport(uint32_t report, const char* method) {
    // For report 12 this sends DRKey=12 and RID=12; for 0 it sends DRKey=new and no RID at all.
    AddArguments({{"SSID", "report"}, {"DRKey", report ? HValue(report) : HValue("new")}});
    if (report) AddArguments({{"RID", report}});
    return CallCommand("Report", method, {report});
  }

  // Into a draft that has been begun.
  void Fill(uint32_t user, uint32_t report, const Text& text) const {
    // An id that is outside `everybody` or `cards` is silently not sent, since a pick goes over
    // the whole pool and not over the chosen ids.
    Pick(user, report, "SetDraftMember", "SUID", everybody, text.members);
    Pick(user, report, "SetDraftNotify", "SUID", everybody, text.readers);
    Pick(user, report, "SetDraftCompany", "SCID", cards, text.companies);
    Call(user, report, "SetDraft",
         {{"Subject", "Visit"}, {"SetDate", text.day}, {"Private", PrivacyOf(text)}});
  }

  void Begin(uint32_t user, uint32_t report,
             std::initializer_list<RequestArgument> origin = {}) const {
    // The new reports of one user share the key "new", so what an earlier draft left is cleared
    // before the next begins.
    Call(user, report, "ClearDraft");
    Call(user, report, "InitDraft", origin);
  }

  uint32_t Write(uint32_t user, const Text& text) const {
    Begin(user, 0);
    Fill(user, 0, text);
    return Call(user, 0, "Entry", {{"Private", PrivacyOf(text)}}).GetDWord();
  }

  static HObject& GetRoot() { return *GetCurrentSystem().GetObject("Report"); }

  static HObject* FindReport(uint32_t id) {
    HCollection* reports = AsCollection(GetRoot().GetObject("Reports"));
    return reports ? reports->GetByOID(id) : nullptr;
  }

  static IdList ListIds(HObject* list) {
    IdList ids;
    // The order of the walk and any doubled ids are kept, so a test can compare both.
    for (HListWalk walk(AsCollection(list)); HObject* object = walk.Next();) {
      ids.push_back(object->GetOID());
    }
    return ids;
  }

  // The reports that a card is linked with, and their days.
  static std::multimap<uint32_t, HDate> ListLinks(uint32_t card) {
    // The card must exist. A multimap keeps a second entry for the same report, so a doubled link
    // shows.
    std::multimap<uint32_t, HDate> links;
    HObject* entries = AddressLogic::GetCards().GetByOID(card)->GetObject("Reports");
    for (HListWalk walk(AsCollection(entries)); HObject* entry = walk.Next();) {
      links.emplace(entry->GetProperty("RID").GetDWord(), entry->GetProperty("SetDate").GetDate());
    }
    return links;
  }

  // Declared first because the ids and cards below are made through it.
  Installation site{ListUsers({"taro", "hanako", "jiro", "misaki", "ken"})};
  const uint32_t taro = site.GetUserId("taro");
  const uint32_t hanako = site.GetUserId("hanako");
  const uint32_t jiro = site.GetUserId("jiro");
  const uint32_t misaki = site.GetUserId("misaki");
  const uint32_t ken = site.GetUserId("ken");
  const IdSet everybody = {taro, hanako, jiro, misaki, ken};
  const IdSet cards = {MakeCard("Asahi"), MakeCard("Hokuto"), MakeCard("Minato")};

 private:
  // An open report sends an empty value, not 0.
  static HValue PrivacyOf(const Text& text) { return text.is_private ? HValue(1) : HValue(); }

  uint32_t MakeCard(const char* name) const {
    return site.Post(taro, [&] {
      AddArguments({{"CompanyName", name}, {"CompanyYomi", name}});
      return AddressLogic::CreateCompanyFromArguments(0, {HCGIArgs::GetInstance()});
    });
  }

  void Pick(uint32_t user, uint32_t report, const char* method, const char* name, const IdSet& all,
            const IdSet& chosen) const {
    site.Post(user, [&] {
      // With `all` {1, 2, 3} and `chosen` {2}, 1 and 3 go as OUT and 2 goes under `name`.
      for (const uint32_t id : all) AddArguments({{chosen.contains(id) ? name : "OUT", id}});
      CallForReport(report, method);
    });
  }
};
