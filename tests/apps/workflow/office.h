#pragma once

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "apps/workflow/drafts/draft.h"
#include "apps/workflow/drafts/sending.h"
#include "apps/workflow/forms/items.h"
#include "apps/workflow/forms/steps.h"
#include "apps/workflow/rights.h"
#include "apps/workflow/store.h"
#include "apps/workflow/works/actions.h"
#include "objectdb/model/container_list.h"
#include "server/arguments.h"
#include "server/stored.h"
#include "support/phone.h"

// An installation in which ann applies, and the others approve.
class WorkFlowTest : public testing::Test {
 protected:
  using Action = workflow::Action;
  using Kind = workflow::StepKind;
  using Arguments = std::initializer_list<RequestArgument>;

  struct Step {
    Kind kind;
    // The empty account is a place without a user.
    std::vector<std::string> accounts;
    bool decides = false;
  };

  explicit WorkFlowTest(const std::vector<std::string>& users = {"ann", "bob", "cay", "dan", "eve",
                                                                 "fay"})
      : site_(ListUsers(users)) {
    site_.Post("", [] {
      WorkFlowSetManagers(WorkFlowManagement::kOpen);
      WorkFlowGetTitleNames().Add("Step");
      WorkFlowAllowRouteChange();
    });
  }

  uint32_t Id(const std::string& account) const { return site_.GetUserId(account); }

  uint32_t MakeForm(const std::vector<Step>& steps = {{Kind::kSerial, {"bob"}, true}}) {
    return site_.Post("ann", [&] {
      const uint32_t form = WorkFlowCreateForm({"Form"});
      for (const Step& step : steps) {
        WorkFlowStepFields fields{.kind = step.kind};
        for (const std::string& account : step.accounts) fields.user_ids.push_back(Id(account));
        WorkFlowAddFormStep(form,
                            step.decides                  ? "Decision"
                            : step.kind == Kind::kConfirm ? "Confirm"
                                                          : "",
                            fields);
      }
      return form;
    });
  }

  uint32_t AddItem(uint32_t form, const char* type, Arguments settings = {}) {
    return site_.Post("ann", [&] {
      AddArguments(settings);
      AddArguments({{"Name", type}, {"Necessary", 0}});
      return WorkFlowAddFormItem(form, type);
    });
  }

  // A form of the user's one draft.
  template <class Work>
  auto Compose(const std::string& account, const std::string& query, Work work) {
    return site_.Post(account, [&] {
      AddArguments("SSID=test&" + query);
      return work();
    });
  }

  uint32_t Send(uint32_t form, const std::string& query = "", const std::string& account = "ann") {
    Compose(account, query + "&ID=" + std::to_string(form), WorkFlowCreateWork);
    return Compose(account, "", WorkFlowSendWork);
  }

  void Correct(uint32_t form, uint32_t work, const std::string& query = "") {
    Compose("ann", query + "&ReSend=1&ID=" + std::to_string(form) + "&WID=" + std::to_string(work),
            WorkFlowCreateWork);
  }

  void Handle(const std::string& account, uint32_t work, Action action) {
    site_.Post(account, [&] { WorkFlowHandleWork(work, action, "comment"); });
  }

  std::string Read(uint32_t work, const char* key) {
    return site_.Get("ann", [&]() -> std::string {
      return WorkFlowGetWork(work).GetProperty(key).GetString().GetText();
    });
  }

  static HObject& GetStep(HObject& holder, size_t nth) {
    return *ListMembers(holder.GetObject(workflow::kRoute)).at(nth);
  }

  Installation site_;
};

inline std::string Text(uint32_t number) { return std::to_string(number); }
