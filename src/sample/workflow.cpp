/*
 * Builds a sample workflow history: four forms, then works that are approved, rejected, sent back,
 * withdrawn or left waiting. Office keeps the form ids that the design step stores, and the filing
 * methods use them, so the forms must come first. Item settings and field values travel as request
 * arguments, added just before the WorkFlow call that needs them. Actions run inside Company::Act
 * under the account that performs them, mostly with a day counted from today.
 */
#include <stdexcept>
#include <vector>

#include "apps/workflow/drafts/draft.h"
#include "apps/workflow/drafts/sending.h"
#include "apps/workflow/forms/import.h"
#include "apps/workflow/forms/items.h"
#include "apps/workflow/forms/steps.h"
#include "apps/workflow/rights.h"
#include "apps/workflow/store.h"
#include "apps/workflow/works/actions.h"
#include "apps/workflow/works/boxes.h"
#include "apps/workflow/works/members.h"
#include "apps/workflow/works/notices.h"
#include "sample/sample.h"
#include "server/arguments.h"
#include "server/stored.h"

namespace sample {

namespace {

using workflow::Action;
using workflow::StepKind;
using Arguments = std::initializer_list<RequestArgument>;

// The places of the steps' names.
enum StepName : int32_t { kLeader, kConsultation, kAffairs, kDecision, kAccounts };
// Indexed by StepName, so both lists must keep the same order. DesignForms adds the titles in this
// order, and AddStep passes only the index.
constexpr const char* kStepNames[] = {"上長", "合議", "総務", "決裁", "経理"};

// DesignForms must run before either filing method, since the form ids are 0 until then.
// FileOlderWorks deletes one of the forms, so a second run would send to a form that is gone.
class Office {
 public:
  explicit Office(const Company& company) : company_(company) {}

  void DesignForms();
  void FileOlderWorks() const;
  void FileRunningWorks() const;

 private:
  void DesignTravelForm(uint32_t folder);
  void DesignPurchaseForm(uint32_t folder);
  void DesignOlderForm();
  void ImportLeaveForm();
  uint32_t AddItem(uint32_t form, const char* type, const char* name,
                   Arguments settings = {}) const;
  void AddStep(uint32_t form, const char* placement, StepName name, StepKind kind,
               std::initializer_list<const char*> accounts) const;

  // The work of a form whose fields `fill` has sent. Answers its id.
  uint32_t Send(const char* account, const When& when, uint32_t form, const char* subject,
                const std::function<void()>& fill) const;
  uint32_t SendTravel(const char* account, int32_t days, const char* place, const char* way,
                      int32_t fare) const;
  uint32_t SendPurchase(const char* account, int32_t days, const char* goods, int32_t price) const;
  uint32_t SendLeave(const char* account, int32_t days) const;
  void Handle(const char* account, const When& when, uint32_t work, Action action,
              const char* comment = nullptr) const;

  const Company& company_;
  uint32_t travel_ = 0, purchase_ = 0, leave_ = 0, older_ = 0;
};

// The name of the field of the form's nth item.
HString NameField(uint32_t form, size_t nth, const char* pattern = "%lu") {
  // Callers count items from 0 in the order they were added, calculated ones included; at() throws
  // past the end. The pattern must take one unsigned long, as "Fare_%lu" does.
  return HString::Formatted(
      pattern, ListMembers(WorkFlowGetForm(form).GetObject(workflow::kItems)).at(nth)->GetOID());
}

void AddDate(const HString& field, const HDate& date) {
  AddArguments(
      {{field + ".Year", date.year}, {field + ".Month", date.month}, {field + ".Day", date.day}});
}

uint32_t Office::AddItem(uint32_t form, const char* type, const char* name,
                         Arguments settings) const {
  // Drops the previous item's arguments, so that its "Necessary" or "Unit" does not carry over to
  // this one.
  HCGIArgs::GetInstance().RemoveAll();
  AddArguments({{"Name", company_.Text(name)}});
  AddArguments(settings);
  return WorkFlowAddFormItem(form, type);
}

void Office::AddStep(uint32_t form, const char* placement, StepName name, StepKind kind,
                     std::initializer_list<const char*> accounts) const {
  WorkFlowStepFields step{.name_index = name, .kind = kind};
  for (const char* account : accounts) step.user_ids.push_back(company_.User(account));
  WorkFlowAddFormStep(form, placement, step);
}

void Office::DesignTravelForm(uint32_t folder) {
  travel_ = WorkFlowCreateForm(
      {company_.Text("出張申請"), folder, company_.Text("出発の3日前までに申請してください。")});
  WorkFlowSetFormSubject(travel_, HValue(), company_.Text("行き先がわかるように"), 1);
  AddItem(travel_, "Date", "出発日", {{"Current", 1}, {"Necessary", 1}});
  AddItem(travel_, "Text", "目的", {{"Necessary", 1}});
  // The ids of the route and the hotel are kept because the sum below names them as its terms.
  const uint32_t way = AddItem(travel_, "RouteSearch", "往復", {{"Unit", "円"}});
  const uint32_t hotel = AddItem(travel_, "Number", "宿泊費", {{"Unit", "円"}, {"Default", 0}});
  // "Term" is given once for each addend: a fare of 22820 and a hotel of 9800 make 32620.
  AddItem(travel_, "Calculation", "合計",
          {{"CalcType", "Sum"}, {"Term", way}, {"Term", hotel}, {"Unit", "円"}});
  AddItem(travel_, "Boolean", "仮払いを希望する");
  AddStep(travel_, "", kLeader, StepKind::kSerial, {"taro"});
  AddStep(travel_, "Decision", kDecision, StepKind::kSerial, {"jiro"});
  AddStep(travel_, "Confirm", kAccounts, StepKind::kConfirm, {"hanako"});
}

void Office::DesignPurchaseForm(uint32_t folder) {
  purchase_ = WorkFlowCreateForm(
      {company_.Text("物品購入申請"), folder, company_.Text("見積書を添付してください。")});
  WorkFlowGetForm(purchase_).SetPropertyLong("Files", 1);
  AddItem(purchase_, "String", "品名", {{"Necessary", 1}});
  // Only the first option goes through Text. SendPurchase sends the second as a literal, which
  // must match its spelling here.
  AddItem(purchase_, "Select", "費目",
          {{"Items", company_.Text("備品") + "\n消耗品\nソフトウェア"}});
  const uint32_t price = AddItem(purchase_, "Number", "価格", {{"Unit", "円"}, {"Necessary", 1}});
  // Multiplies the price item by 1.1, so 78000 becomes 85800.
  AddItem(purchase_, "Calculation", "税込価格",
          {{"CalcType", "Operation"},
           {"Operand1", price},
           {"Operator", "Multi"},
           {"Number2", "1.1"},
           {"Unit", "円"}});
  AddItem(purchase_, "Radio", "納期", {{"Items", "通常\n至急"}});
  AddItem(purchase_, "File", "見積書");
  AddStep(purchase_, "", kConsultation, StepKind::kParallel, {"jiro", "yuko"});
  AddStep(purchase_, "", kAffairs, StepKind::kGroup, {"hanako", "misaki"});
  AddStep(purchase_, "Decision", kDecision, StepKind::kSerial, {"jiro"});
}

// Has no items, so FileOlderWorks can send its work with nothing to fill in.
void Office::DesignOlderForm() {
  older_ = WorkFlowCreateForm({company_.Text("名刺発注（旧）")});
  AddStep(older_, "Decision", kDecision, StepKind::kSerial, {"hanako"});
}

void Office::ImportLeaveForm() {
  const auto id_of = [this](const char* account) {
    return HValue(company_.User(account)).GetString();
  };
  // Each block is one row of columns. SendLeave relies on the order of the rows after "[Items]": 0
  // is the day, 1 the kind, 2 the reason.
  const std::vector<HString> blocks[] = {
      {"Tarvex Plexon WorkFlow 9"},
      {company_.Text("休暇届"), "", company_.Text("前日までに提出してください。")},
      {company_.Text("休暇届")},
      {company_.Text("上長"), "2", "0", id_of("jiro")},
      {company_.Text("総務"), "3", "0", id_of("hanako")},
      {"[Items]"},
      {"1", company_.Text("休む日"), "Date", "1", "", "", "1"},
      {"2", company_.Text("種類"), "Select", "3", "有給休暇", "半休", "慶弔休暇", "有給休暇"},
      {"3", company_.Text("理由"), "Text", "30", "3"},
  };
  leave_ = WorkFlowImportBegin();
  for (const std::vector<HString>& block : blocks) {
    // Any answer but 0 is a refusal. The exception keeps SendLeave from being reached with a
    // half-imported form.
    if (WorkFlowImportBlock(block) != 0) throw std::runtime_error("the leave form was refused");
  }
}

void Office::DesignForms() {
  company_.Act("hanako", {.days = -50}, [this] {
    // Both folders' manager spans point into this array: {managers, 1} is taro alone, {managers +
    // 1, 1} hanako alone.
    const uint32_t managers[] = {company_.User("taro"), company_.User("hanako")};
    WorkFlowSetManagers(WorkFlowManagement::kRestricted, managers);
    WorkFlowGetRoot().SetPropertyLong("AllowChangeRoute", 1);
    // The titles come before the forms, whose steps refer to them by position.
    for (const char* name : kStepNames) WorkFlowGetTitleNames().Add(company_.Text(name));
    DesignTravelForm(
        WorkFlowCreateFolder({.name = company_.Text("営業"), .manager_ids = {managers, 1}}));
    DesignPurchaseForm(
        WorkFlowCreateFolder({.name = company_.Text("総務"), .manager_ids = {managers + 1, 1}}));
    DesignOlderForm();
    ImportLeaveForm();
  });
}

// Runs one request as the sender: the common arguments, then the form's own through fill, then
// create and send. The two WorkFlow calls take no parameters, so everything must be added before
// them. The id comes back through a captured local, which needs Act to run the lambda before it
// returns.
uint32_t Office::Send(const char* account, const When& when, uint32_t form, const char* subject,
                      const std::function<void()>& fill) const {
  uint32_t work = 0;
  company_.Act(account, when, [&] {
    AddArguments({{"SSID", "sample"}, {"ID", form}, {"Subject", company_.Secret(subject)}});
    fill();
    WorkFlowCreateWork();
    work = WorkFlowSendWork();
  });
  return work;
}

uint32_t Office::SendTravel(const char* account, int32_t days, const char* place, const char* way,
                            int32_t fare) const {
  // The joined subject is a temporary that lives until Send returns, so the pointer from GetText
  // stays good that long.
  return Send(account, {days, 8, 40}, travel_, (HString(place) + "への出張").GetText(), [&] {
    // Departure is 7 days after sending, which respects the 3 days' notice the form asks for: sent
    // at day -14, leaving at day -7.
    AddDate(NameField(travel_, 0), company_.Day(days + 7));
    // Item 2, the route, takes two fields, a path and a fare. Items 4 and 5, the sum and the check
    // box, are not sent.
    AddArguments(
        {{NameField(travel_, 1), company_.Secret("新しい提案の説明と、来期の契約の相談。")},
         {NameField(travel_, 2, "Path_%lu"), company_.Secret(way)},
         {NameField(travel_, 2, "Fare_%lu"), fare},
         {NameField(travel_, 3), 9800}});
  });
}

uint32_t Office::SendPurchase(const char* account, int32_t days, const char* goods,
                              int32_t price) const {
  return Send(account, {days, 8, 50}, purchase_, (HString(goods) + "の購入").GetText(), [&] {
    // Index 3 is skipped because it is the calculated price with tax.
    AddArguments({{NameField(purchase_, 0), company_.Secret(goods)},
                  {NameField(purchase_, 1), "消耗品"},
                  {NameField(purchase_, 2), price},
                  {NameField(purchase_, 4), "通常"}});
    // The quotation belongs to item 5, while the comparison below goes under "Attachment" and to
    // no item.
    AddUpload(NameField(purchase_, 5), company_.Secret("見積書") + ".txt",
              company_.Secret(goods).View());
    AddUpload("Attachment", company_.Secret("比較表") + ".txt",
              company_.Secret("3社を比較").View());
  });
}

uint32_t Office::SendLeave(const char* account, int32_t days) const {
  return Send(account, {days, 8, 30}, leave_, "休暇届", [&] {
    AddDate(NameField(leave_, 0), company_.Day(days + 10));
    AddArguments({{NameField(leave_, 1), "有給休暇"},
                  {NameField(leave_, 2), company_.Secret("私用のため")}});
  });
}

void Office::Handle(const char* account, const When& when, uint32_t work, Action action,
                    const char* comment) const {
  company_.Act(account, when, [&] {
    WorkFlowHandleWork(work, action, comment ? HValue(company_.Secret(comment)) : HValue());
  });
}

void Office::FileOlderWorks() const {
  const uint32_t cards = Send("taro", {-40, 10}, older_, "名刺100枚", [] {});
  Handle("hanako", {-40, 13}, cards, Action::kApprove);
  company_.Act("taro", {-39}, [&] { WorkFlowFinishVerify({&cards, 1}); });
  // The form is deleted only after its one work was approved and verified.
  company_.Act("hanako", {-30}, [this] { WorkFlowDeleteForm(older_); });

  const uint32_t sendai = SendTravel("misaki", -14, "仙台", "東京→仙台（新幹線）", 22820);
  // The handlers follow the travel form's route: leader, decision, then accounts, who confirm
  // instead of approving.
  Handle("taro", {-14, 11}, sendai, Action::kApprove, "よろしくお願いします。");
  Handle("jiro", {-13, 9}, sendai, Action::kApprove);
  Handle("hanako", {-12, 10}, sendai, Action::kConfirm);

  const uint32_t tablet = SendPurchase("taro", -9, "タブレット3台", 186000);
  Handle("jiro", {-8, 14}, tablet, Action::kReject, "今期の予算を超えるため、来期に見送ります。");

  const uint32_t withdrawn = SendLeave("taro", -7);
  company_.Act("taro", {-6},
               [&] { WorkFlowCancelWork(withdrawn, company_.Secret("予定が変わったため")); });
}

void Office::FileRunningWorks() const {
  // The inner SendLeave completes before Handle starts, since its id is an argument. jiro has the
  // first of two steps, so hanako's is still to come.
  Handle("jiro", {-4, 17}, SendLeave("taro", -4), Action::kApprove, "どうぞ。");

  const uint32_t projector = SendPurchase("taro", -3, "プロジェクター", 78000);
  // yuko and jiro share the parallel first step: one approves, the other sends the work back.
  Handle("yuko", {-3, 15}, projector, Action::kApprove);
  Handle("jiro", {-2, 10}, projector, Action::kSendBack, "もう1社の見積もりも取ってください。");

  const uint32_t monitor = SendPurchase("ken", -2, "27インチモニター", 42800);
  company_.Act("ken", {-2, 13}, [&] {
    // Takes the work's head step and gives the place of its first listed user to taro. GetHead and
    // front both need a non-empty list; the purchase form's steps all have members.
    HObject& step = *WorkFlowGetTitles(WorkFlowGetWork(monitor)).GetHead();
    WorkFlowChangeStepMember(
        {monitor, step.GetOID(), company_.User("taro"), company_.Secret("出張中のため")},
        workflow::ListUsersOf(step).front()->GetOID());
  });
  // Nobody handles these last two works, so they stay waiting.
  SendTravel("misaki", -1, "大阪", "東京→新大阪（新幹線）", 29440);
  SendLeave("taro", 0);
}

}  // namespace

void AddWorkFlow(const Company& company) {
  Office office(company);
  office.DesignForms();
  office.FileOlderWorks();
  office.FileRunningWorks();
  // Last, so that the works above send no mail.
  company.Act("jiro", [] { WorkFlowSetForwardSettings(true, "", ""); });
}

}  // namespace sample
