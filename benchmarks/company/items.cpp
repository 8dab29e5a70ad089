/*
 * Enters single items through the applications' own functions, and sets up what those items refer
 * to. The functions in the table act as the request's user and take dates from the clock, which
 * the caller has stopped at the item's moment. Many pass their values through the request's
 * arguments, so these must be cleared between items. Items of the table end up read or dealt with,
 * whereas LeaveNews uses the same helpers without those last steps, so that its items stay new.
 */
#include "items.h"

#include <filesystem>
#include <fstream>

#include "apps/address/editing/persons.h"
#include "apps/files/file_changes.h"
#include "apps/mail/accounts/accounts.h"
#include "apps/mail/layout.h"
#include "apps/mail/mailbox/folders.h"
#include "apps/mail/mailbox/mbox_files.h"
#include "apps/mail/receiving/auto_receive.h"
#include "apps/mail/receiving/pending_mails.h"
#include "apps/messages/board/boxes.h"
#include "apps/messages/board/entries.h"
#include "apps/messages/board/subscriptions.h"
#include "apps/messages/board/whats_new.h"
#include "apps/messages/personal/copies.h"
#include "apps/messages/personal/sending.h"
#include "apps/notify/lists/top_page.h"
#include "apps/notify/storage.h"
#include "apps/projects/life_cycle.h"
#include "apps/projects/store.h"
#include "apps/projects/tree/tasks.h"
#include "apps/reports/delivery.h"
#include "apps/reports/draft.h"
#include "apps/reports/form.h"
#include "apps/reports/life_cycle.h"
#include "apps/schedule/calendar/days.h"
#include "apps/schedule/events/entering.h"
#include "apps/schedule/stored_data.h"
#include "apps/todos/todo.h"
#include "apps/workflow/drafts/draft.h"
#include "apps/workflow/drafts/sending.h"
#include "apps/workflow/forms/steps.h"
#include "apps/workflow/store.h"
#include "apps/workflow/works/boxes.h"
#include "apps/workflow/works/work.h"
#include "dbapp/schema/test_library.h"
#include "dbapp/values/comments/comment_settings.h"
#include "mailnet/mail_date.h"
#include "server/commit_queues.h"
#include "system/login_user.h"
#include "system/secrets.h"
#include "system/system_logic.h"

namespace {

constexpr char kText[] =
    "お疲れさまです。先日の件について、先方から回答がありました。納期は来月の第二週、数量は十二台で"
    "確定です。見積書を更新しましたので、ご確認をお願いします。";
constexpr int32_t kOpenToDos = 10;
constexpr int32_t kFilesPerFolder = 100;
constexpr int32_t kTasksPerProject = 30;
constexpr int32_t kNewsPerKind = 4;
// Events are entered so long before their day.
constexpr int32_t kDaysAhead = 14;

HString Name(const char* kind, int32_t number) { return HString::Formatted("%s %d", kind, number); }
HValue GetNow() { return HValue::TimeStamp(CurrentTimeStamp()); }
HDate GetDay() { return HDateTime::FromTimeStamp(CurrentTimeStamp()).date; }

// The start hour runs from 8 to 16 and repeats after nine numbers: number 10 gives 9 to 10
// o'clock. The day lies 14 days after the clock's, so a year of entries ends with events in the
// coming two weeks, and today's events were entered two weeks ago.
void EnterEvent(const Worker& worker, int32_t number, schedule::Announcement announcement) {
  const HDate day = schedule::DaysLater(GetDay(), kDaysAhead);
  const int32_t hour = 8 + number % 9;
  CalendarLogic::CreateEvent(
      {.when = EventTimes::OnDay(day, {hour, 0}, {hour + 1, 0}),
       .content = {{.detail = Name("Meeting", number)}, {{worker.id, worker.colleague_id}}},
       .announcement = announcement,
       .is_mailed = false});
}

void AddEvent(const Worker& worker, int32_t number) {
  EnterEvent(worker, number, schedule::Announcement::kNone);
}

// He is among its receivers, and that copy is filed at once, without the way through his spool.
void AddMessage(const Worker& worker, int32_t number) {
  AddArguments({{"Subject", Name("Message", number)}, {"Data", kText}});
  const MessageAddress address =
      CreatePrivateMessage(MessageForm::OfRequest(), std::array{worker.id, worker.colleague_id});
  // The time set is that of the stopped clock, so it fits the message's own date. LeaveNews leaves
  // out this whole step.
  messages::FileReceivedCopy(GetMessageFor(address)).SetProperty("ATime", GetNow());
}

// Returns the id, which MakeCommonThings keeps for the entry that everybody comments on.
uint32_t PostEntry(int32_t number) {
  AddArguments({{"Subject", Name("Entry", number)}, {"Data", kText}, {"CanFollow", 1}});
  return PostBulletinMessage(MessageForm::OfRequest(), 0, 0);
}

void AddEntry(const Worker&, int32_t number) { PostEntry(number); }

// The Message-Id joins the clock's second and the number, so the mails of one person differ even
// where two fall into the same second. Header lines end in CRLF, and an empty line must separate
// them from the text.
std::string WriteMail(int32_t number) {
  return HString::Formatted(
             "Date: %s\r\nMessage-Id: <%d.%d@example.jp>\r\nFrom: ken@example.jp\r\nSubject: Order "
             "%d\r\nContent-Type: text/plain; charset=UTF-8\r\n\r\n%s\r\n",
             FormatRfc822Date(CurrentTimeStamp()), CurrentTimeStamp(), number, number, kText)
      .GetText();
}

// Puts the mail straight into the inbox. The acting user needs a mail account by then, which
// SetUpWorkplace creates.
void AddMail(const Worker&, int32_t number) {
  HMailLogic::ImportMboxMessage(HMailLogic::GetLoginFirstMailAccount().GetOID(),
                                HMailLogic::GetInbox(), WriteMail(number));
}

// Takes the way of a fetched mail instead: the text is laid down as a pending file, and
// StorePendingMails then files it.
void ReceiveMail(int32_t number) {
  const std::filesystem::path path =
      mail::GetPendingPath(HMailLogic::GetLoginFirstMailAccount().GetOID(), 0).GetText();
  // The stream is a temporary, closed at the end of this statement, so the file is complete before
  // it is read below.
  std::ofstream(path, std::ios::binary) << WriteMail(number);
  HMailReceiveContext context(mailer::Strictness::kStrict);
  HMailReceiveTotals totals;
  HMailLogic::StorePendingMails(context, totals);
}

void AddToDo(const Worker&, int32_t number) {
  ToDoEntry({.name = Name("To-do", number), .limit = GetDay()}, ToDoState::kFinished);
}

// The reading consists of the last six digits of id plus number, lowest first, each turned into a
// kana. A sum of 123 gives たさかあああ. Neighbouring numbers thus begin with different characters,
// which spreads the cards over the syllabary.
void AddCard(const Worker& worker, int32_t number) {
  constexpr const char* kKana[] = {"あ", "か", "さ", "た", "な", "は", "ま", "や", "ら", "わ"};
  HString reading;
  for (uint32_t rest = worker.id + number, i = 0; i < 6; ++i, rest /= 10)
    reading += kKana[rest % 10];
  HProperties form;
  form.SetValue("LastName", Name("Person", number));
  form.SetValue("LastYomi", reading);
  AddressLogic::CreatePersonFromArguments({0, 0}, {form});
}

// Records only: no page of the benchmark asks for their contents.
void AddFile(const Worker& worker, int32_t number) {
  // These last from call to call and across requests. That works because AddYear enters one
  // worker's files in order from number 0, where a new shelf replaces that of the worker before.
  static uint32_t shelf = 0, folder = 0;
  if (number == 0) shelf = CabinetAddFolder(Name("Shelf", worker.id), "", 0);
  // 20 files fit into one folder, 100000 need 1000.
  if (number % kFilesPerFolder == 0) folder = CabinetAddFolder(Name("Folder", number), "", shelf);
  CabinetAddFile({}, {Name("File", number) + ".txt", 100}, folder);
}

// It counts as dealt with.
void AddWork(const Worker& worker, int32_t number) {
  AddArguments(
      {{"SSID", "fill"}, {"ID", worker.things.work_form}, {"Subject", Name("Work", number)}});
  WorkFlowCreateWork();
  // WorkFlowSendWork returns the id of the work made from the draft, so the draft has to exist
  // first.
  HObject& work = WorkFlowGetWork(WorkFlowSendWork());
  work.SetProperty(workflow::kStatus, workflow::kCompleted);
  // The approver never acts on these works. Without the removal, the 30 works of each of 293
  // people, 8790 in all, would pile up in the box of one person.
  workflow::GetBox(WorkFlowGetWorkBox(worker.things.approver), workflow::Box::kHandle)
      .Remove(&work);
}

void AddTask(const Worker& worker, int32_t number) {
  // Kept between calls like the folder in AddFile, with the same need for numbers that ascend from
  // 0.
  static uint32_t project = 0;
  static projects::Period period;
  HCGIArgs& form = HCGIArgs::GetInstance();
  AddArguments({{"Name", Name("Task", number)}, {"UID", worker.id}, {"Members", worker.id}});
  // Tasks 0, 30, 60 and so on open a new project first. It is entered from the same form, so it
  // shares the name and members of its first task, and its period of 90 days holds for all 30.
  if (number % kTasksPerProject == 0) {
    period = {GetDay(), schedule::DaysLater(GetDay(), 90)};
    project = HProjectLogic::EntryProjectWithLogo(form, period, nullptr);
  }
  AddArguments({{"Pos", HProjectLogic::GetProject(project).GetOID()}});
  HProjectLogic::EntryTask(project, form, period, projects::Notices::kOff);
}

// The acting user writes the report, and the worker receives it. In the table this is why reports
// are marked as the colleague's.
uint32_t WriteReport(const Worker& worker, int32_t number) {
  AddArguments("SSID=report");
  HReport& draft = HReportLogic::GetReportDraft();
  draft.SetProperty(reports::kSubject, Name("Visit", number));
  draft.SetProperty(reports::kDate, GetDay());
  const uint32_t id = HReportLogic::CreateReport({notify::GetActingPerson(), notify::GetNow()},
                                                 HReportLogic::Privacy::kPublic);
  reports::Deliver(reports::GetReport(id), worker.id);
  return id;
}

void AddReport(const Worker& worker, int32_t number) {
  // The report is written and delivered first, as the argument, and only then is its notice to the
  // worker taken away.
  HReportLogic::RemoveNotified(worker.id, WriteReport(worker, number));
}

uint32_t EnterRecord(const CommonThings& things, int32_t number) {
  return test_library::AddRecord(
      things.library, {{things.title_field, Name("Record", number)}, {things.day_field, GetDay()}});
}

void AddRecord(const Worker& worker, int32_t number) { EnterRecord(worker.things, number); }

// One person's year adds up to 1420 items, so the large company gets 416060. Board entries are few
// because all share one board: 10 from each of 293 people make 2930 there.
constexpr ItemKind kItemKinds[] = {
    {"events", 300, AddEvent},
    {"messages", 300, AddMessage},
    {"board entries", 10, AddEntry, /*is_by_colleague=*/true},
    {"mails", 300, AddMail},
    {"finished to-dos", 100, AddToDo},
    {"cards", 30, AddCard},
    {"files", 20, AddFile},
    {"works", 30, AddWork},
    {"tasks", 30, AddTask},
    {"reports", 200, AddReport, /*is_by_colleague=*/true},
    {"records", 100, AddRecord},
};

}  // namespace

std::span<const ItemKind> ListItemKinds() { return kItemKinds; }

// Works in two requests, the first without a user and the second as the approver. user1 must
// therefore have joined before.
CommonThings MakeCommonThings(const Installation& site) {
  using test_library::Form;
  CommonThings things{.approver = site.GetUserId(NameStaff(1))};
  site.Post("", [&] {
    things.mail_server = HListWalk(&HMailLogic::GetMailServers()).Next()->GetOID();
    HListWalk items(&HReportLogic::GetFormItems());
    while (HObject* item = items.Next()) {
      // If several items are necessary, the last one found is kept.
      if (item->GetProperty("Necessary").GetLong()) things.report_item = item->GetOID();
    }
  });
  site.Post(things.approver, [&] {
    WorkFlowGetTitleNames().Add("Decision");
    things.work_form = WorkFlowCreateForm({"Purchase", WorkFlowCreateFolder({"Staff"})});
    WorkFlowAddFormStep(things.work_form, "Decision", {.user_ids = {things.approver}});
    things.entry = PostEntry(0);
    things.library = test_library::MakeLibrary();
    things.title_field = CreateField(things.library, Form("Type=String&Name=Title&Sort=1"));
    things.day_field = CreateField(things.library, Form("Type=Date&Name=Day&Sort=1"));
    ToggleRecordComments(things.library);
    // Has to follow the creation of both fields, since the record fills them in.
    things.record = EnterRecord(things, 0);
  });
  return things;
}

// The acting user must be the one named, because the account is created for whoever is logged in.
void SetUpWorkplace(const std::string& name, const CommonThings& things) {
  HObject& account =
      HMailLogic::GetLoginMailAccount(HMailLogic::CreateMailAccount(RequireLoginId()));
  account.SetProperty(mailer::kAddress, HString(name + "@aoba.example"));
  account.SetProperty(mailer::kServerId, things.mail_server);
  account.SetProperty(mailer::kLoginName, HString(name));
  // Matches the password that AddStaff gives the same person, and is sealed before it is stored.
  account.SetProperty(mailer::kPassword, SealSecret(HString("demo-" + name)));
  for (int32_t i = 0; i < kOpenToDos; ++i) ToDoEntry({.name = Name("Open", i), .limit = GetDay()});
}

void DropAlerts() {
  for (const CommitQueue& queue : GetCommitQueues()) {
    const std::string_view name = queue.name;
    // The queues named "files" and "removals" stay, and so does a queue that has no function for
    // dropping.
    if (queue.drop && name != "files" && name != "removals") queue.drop();
  }
}

// Goes no deeper than kTopPageDepth, so entries beyond it stay unmarked.
void CatchUp() {
  HTimeStampMap* board = messages::kBoardNews.Find(messages::GetBoard());
  for (HObject* entry : notify::ListEntriesBackward(board, notify::kTopPageDepth)) {
    MarkBulletinEntryAccessed(entry->GetOID());
  }
}

// Needs two requests per number: the mail goes to the account of whoever is logged in, so the
// worker receives it himself, while the colleague enters the other four kinds. DropAlerts is not
// called, so the announcements go out.
void LeaveNews(const Installation& site, const Worker& worker) {
  for (int32_t number = 0; number < kNewsPerKind; ++number) {
    site.Post(worker.id, [&] { ReceiveMail(number); });
    site.Post(worker.colleague_id, [&] {
      AddArguments({{"Subject", Name("Question", number)}, {"Data", kText}});
      CreatePrivateMessage(MessageForm::OfRequest(), std::array{worker.id});
      // The message and the entry both use "Subject" and "Data", so the first must be cleared
      // away.
      HCGIArgs::GetInstance().RemoveAll();
      PostEntry(number);
      WriteReport(worker, number);
      EnterEvent(worker, number, schedule::Announcement::kEntry);
    });
  }
}

// Has to run within a request. The system's own mail settings are changed along with the server
// that the staff's accounts use.
void UseMailServers(const CommonThings& things, uint16_t pop3_port, uint16_t smtp_port) {
  for (HObject* server : {HMailLogic::GetMailServers().GetByOID(things.mail_server),
                          static_cast<HObject*>(HSystemLogic::GetMailConfig())}) {
    server->SetProperty(mailer::kPop3Port, int32_t{pop3_port});
    server->SetProperty(mailer::kSmtpPort, int32_t{smtp_port});
  }
  HMailLogic::RemoveAutoReceiveFile();
}
