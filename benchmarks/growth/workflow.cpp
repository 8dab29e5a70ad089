#include <algorithm>

#include "apps/workflow/drafts/draft.h"
#include "apps/workflow/drafts/sending.h"
#include "apps/workflow/forms/steps.h"
#include "apps/workflow/rights.h"
#include "apps/workflow/store.h"
#include "apps/workflow/works/boxes.h"
#include "apps/workflow/works/work.h"
#include "growth.h"
#include "server/commit_queues.h"

namespace {

constexpr int32_t kBatch = 2000;

enum class Works { kDealtWith, kWaiting };

// Works that taro has sent to hanako, without the alerts that they would leave.
void FileWorks(uint32_t form, uint32_t approver, int32_t count, Works works) {
  AddArguments({{"SSID", "fill"}, {"ID", form}});
  for (int32_t i = 0; i < count; ++i) {
    WorkFlowCreateWork();
    HObject& work = WorkFlowGetWork(WorkFlowSendWork());
    if (works == Works::kWaiting) continue;
    work.SetProperty(workflow::kStatus, workflow::kCompleted);
    workflow::GetBox(WorkFlowGetWorkBox(approver), workflow::Box::kHandle).Remove(&work);
  }
  DropCommitQueues();
}

// Answers the form, which lies in a folder that nobody manages.
uint32_t Fill(Installation& site, int32_t count, Works works) {
  const uint32_t approver = site.GetUserId("hanako");
  const uint32_t form = site.Post("taro", [&] {
    WorkFlowGetTitleNames().Add("Decision");
    const uint32_t id = WorkFlowCreateForm({"Purchase", WorkFlowCreateFolder({"Folder"})});
    WorkFlowAddFormStep(id, "Decision", {.user_ids = {approver}});
    return id;
  });
  for (int32_t done = 0; done < count; done += kBatch) {
    site.Post("taro", [&] { FileWorks(form, approver, std::min(kBatch, count - done), works); });
  }
  return form;
}

std::vector<Figure> PrepareLists(Installation& site, int32_t count) {
  Fill(site, count, Works::kWaiting);
  const uint32_t manager = site.GetUserId("jiro");
  site.Post("taro", [&] { WorkFlowSetManagers(WorkFlowManagement::kRestricted, {&manager, 1}); });
  std::vector<Figure> figures = {
      GetPage(site, "hanako", "all wait for one user", "p=workflow/index", "Purchase"),
      GetPage(site, "jiro", "a manager of none of them", "p=workflow/all", "申請はありません")};
  for (Figure& figure : figures) figure.is_linear = true;
  return figures;
}

std::vector<Figure> Prepare(Installation& site, int32_t count) {
  const uint32_t form = Fill(site, count, Works::kDealtWith);
  site.WritePage("approve", R"(% System.Access("Login")
% Command.Alert.Read()
% for Work in WorkFlow.WorkBoxes[Login.OID].Handle
%   System.AddParameter("WID", Work.OID)
%   Command.WorkFlow.WorkHandle()
%   stop
% end
% System.Refuse(501)
)");
  const std::string id = std::to_string(form);
  const Figure compose = PostForm(site, "taro", "", "p=workflow/compose&Next=1&ID=" + id);
  const Figure send = PostForm(site, "taro", "", "p=workflow/send&Send=1&DRKey=" + id + "-");
  return {{"composing and sending", [=] { compose.run(), send.run(); }},
          PostForm(site, "hanako", "approving", "p=approve&Approve=1"),
          GetPage(site, "taro", "first page of Sent", "p=workflow/box&Box=Sent", "Purchase")};
}

const bool kAdded = AddGrowth({"workflow", 200, 200000, Prepare}) &&
                    AddGrowth({"workflow-lists", 200, 20000, PrepareLists});

}  // namespace
