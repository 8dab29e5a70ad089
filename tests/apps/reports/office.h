/*
 * Gives the report tests a site with a fixed clock and short ways to act on it. Forms are built as
 * text, sent under one account and passed to the report command, and all of them use the same
 * SSID, so successive calls work on the same draft of that person. Other helpers add form items
 * and companies and read back stored values.
 */
#pragma once

#include <gmock/gmock.h>

#include <string>
#include <vector>

#include "apps/address/editing/companies.h"
#include "apps/reports/form.h"
#include "apps/reports/store.h"
#include "server/arguments.h"
#include "support/installation.h"

// Five people who write reports through the command, on the 20th of May 2024.
class ReportOffice : public testing::Test {
 protected:
  using Ids = std::vector<uint32_t>;

  // Drafts without a date of their own take this day, so tests use other dates to tell the two
  // apart.
  ReportOffice() { site.SetTime({2024, 5, 20, 9, 0}); }

  static HCGIArgs& Form() { return HCGIArgs::GetInstance(); }
  // "&NAME=ID".
  static std::string Field(const std::string& name, uint32_t id) {
    return "&" + name + "=" + std::to_string(id);
  }
  std::string User(const std::string& name, const std::string& account) const {
    return Field(name, site.GetUserId(account));
  }

  // One form, whose methods are called in their order. Answers what the last one answers.
  HValue Send(const std::string& account, const std::string& form,
              std::initializer_list<const char*> methods) const {
    // All methods run within one request and see the same arguments. With no methods the answer is
    // an empty value.
    return site.Post(account, [&] {
      AddArguments("SSID=report&" + form);
      HValue answer;
      for (const char* method : methods) answer = CallCommand("Report", method);
      return answer;
    });
  }
  // Answers 0 if the methods go through, which lets tests assert success in the same way.
  int32_t Refusal(const std::string& account, const std::string& form,
                  std::initializer_list<const char*> methods) const {
    return ErrorOf([&] { Send(account, form, methods); });
  }

  // The form's own subject and date come first, and so count.
  static std::string Completed(const std::string& form) {
    return form + "&Subject=Visit&SetDate=da.2024.5.20";
  }
  uint32_t Write(const std::string& account, const std::string& form = "") const {
    // Clearing first keeps values of an earlier draft out of this report, since both would use the
    // same SSID.
    return Send(account, Completed(form), {"ClearDraft", "InitDraft", "SetDraft", "Entry"})
        .GetDWord();
  }

  uint32_t AddItem(const std::string& fields) const {
    return site.Post("taro", [&] {
      AddArguments(fields + "&Name=Item");
      return HReportLogic::AddFormItem(Form());
    });
  }
  // The extra fields are appended as they are, so they must begin with "&".
  uint32_t AddCompany(const std::string& name, const std::string& more = "",
                      uint32_t book_id = 0) const {
    return site.Post("taro", [&] {
      AddArguments("CompanyYomi=a&CompanyName=" + name + more);
      return AddressLogic::CreateCompanyFromArguments(book_id, {Form()});
    });
  }

  HValue Tell(uint32_t report_id, const char* key) const {
    return site.Get("taro", [&] { return reports::GetReport(report_id).GetProperty(key); });
  }

  // Keeps the order of the rows, on which the comparisons of received and sent reports depend.
  static Ids ListRows(HObject* rows) {
    Ids ids;
    for (HListWalk walk(AsCollection(rows)); HObject* row = walk.Next();) {
      ids.push_back(row->GetOID());
    }
    return ids;
  }

  // Belongs to the base class, so it is ready when derived fixtures add items and companies in the
  // initialisers of their own fields.
  Installation site{ListUsers({"taro", "hanako", "jiro", "ken", "yuko"})};
};
