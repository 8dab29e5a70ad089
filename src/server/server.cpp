#include "server/server.h"

#include <algorithm>
#include <csignal>
#include <tuple>

#include "foundation/error_codes.h"
#include "foundation/exception.h"
#include "foundation/files/config_file.h"
#include "foundation/files/directory.h"
#include "foundation/files/file.h"
#include "foundation/logs/error_log.h"
#include "foundation/logs/log.h"
#include "foundation/logs/operation_log.h"
#include "foundation/page_restart.h"
#include "foundation/page_state.h"
#include "foundation/text/text_functions.h"
#include "objectdb/stores/sqlite_database.h"
#include "objectdb/stores/transaction_connection.h"
#include "platform/environment.h"
#include "platform/file_system.h"
#include "platform/process.h"
#include "platform/random.h"
#include "platform/termination.h"
#include "server/answer.h"
#include "server/argument_reader.h"
#include "server/arguments.h"
#include "server/commit_queues.h"
#include "server/paths.h"
#include "server/resources.h"
#include "server/response.h"
#include "server/server_context.h"
#include "server/sweep.h"
#include "server/system.h"
#include "server/thrown.h"
#include "server/uploads.h"

namespace {

constexpr int32_t kMaxPageSwitches = 4;
constexpr uint64_t kRequestsPerSweep = 1000;
constexpr int32_t kLastOwnError = 9999;  // above begin those of the applications

HServer* current_server = nullptr;
PageRunner page_runner{};

HString GetPageErrorText() {
  return page_runner.get_error_text ? page_runner.get_error_text() : HString();
}

bool HasChangedStore() {
  return std::ranges::any_of(HSQLiteDatabase::GetOpenStores(), [](const HSQLiteDatabase* store) {
    return store->IsWritable() && store->IsModified();
  });
}

// What a store holds that root has made cannot be changed by the next request.
bool IsRunByOwner() {
  const auto data = platform::GetStatus(ToSystemPath(GetDataDirectory().View()));
  return !data || data->owner == platform::ProcessUser();
}

// What the page has done stands from here on, for better or worse.
void EndRestarts() {
  ForbidRestart();
  WriteHeldLogEntries();
}

// Reads "2:00" into minutes since midnight.
bool ReadMinutes(const HString& text, int32_t& minutes) {
  const int32_t colon = text.FindChar(':');
  if (colon <= 0) return false;
  const int32_t hour = HValue(text.Left(colon)).GetLong();
  const int32_t minute = HValue(text.MidFrom(colon + 1)).GetLong();
  minutes = hour * 60 + minute;
  return hour >= 0 && hour <= 24 && minute >= 0 && minute < 60;
}

}  // namespace

HServer::HServer() {
  current_server = this;
  SetJournalPerformer(PerformJournalEntry);
}

HServer::~HServer() {
  if (current_server == this) current_server = nullptr;
}

HServer& GetCurrentServer() {
  if (!current_server) throw HServerException(kErrorObjectMissing);
  return *current_server;
}

HGeneralServer& GetCurrentGeneralServer() {
  auto* server = dynamic_cast<HGeneralServer*>(&GetCurrentServer());
  if (!server) throw HServerException(kErrorInternal);
  return *server;
}

void SetPageRunner(const PageRunner& runner) { page_runner = runner; }

void HServer::Run(int argument_count, char** arguments) {
  // A visitor who goes away must not end the process before it has cleaned up.
  std::signal(SIGPIPE, SIG_IGN);
  platform::CleanUpOnTermination();
  HServerContext context(*this);
  if (argument_count > 1) command_line_ = {arguments + 1, arguments + argument_count};
  try {
    const bool is_served = Accept() && Serve(argument_count, arguments);
    SendAnswer();
    platform::CloseStandardOutput();
    StartWaitingWork();
    if (is_served) {
      EndRequest();
      if (platform::RandomNumber() % kRequestsPerSweep == 0) SweepOldFiles();
    }
  } catch (...) {
    ReportFailure(HThrown(std::current_exception()));
  }
  HMultiPart::GetInstance().RemoveAll();
}

void HServer::DoAfterAnswer(std::function<void()> work) {
  if (!is_answering_) return work();
  waiting_work_.push_back(std::move(work));
}

// The web server ends a program that goes on for long after its answer.
void HServer::StartWaitingWork() {
  is_answering_ = false;
  if (waiting_work_.empty()) return;
  const auto work = [this] {
    LogReopenFiles();
    GetCurrentSystem().SetReadOnly();
    for (const std::function<void()>& each : waiting_work_) each();
  };
  if (!platform::RunApart(work)) work();
}

void HServer::EndRequest() {
  // Before its own journal goes, whose steps this process would only fail at again.
  PerformLeftJournals(GetTransactionDirectory(), LeftJournals::kNew);
  FinishCommitJournal();
}

bool HServer::Accept() {
  const std::optional<RequestMethod> method = ReadRequestMethod();
  if (!method) {
    AddHeaderLine("Allow", "GET, HEAD, POST");
    AnswerWithText(405, "Method Not Allowed");
    return false;
  }
  SetMethod(*method);
  is_answering_ = !IsCommandLine();
  if (IsCommandLine()) HAnswer::GetInstance().SetCommandLine();
  if (!CheckUserDirectory()) {
    AnswerWithText(0, "User directory is not found.");
    return false;
  }
  if (!IsCommandLine() || IsRunByOwner()) return true;
  error_code_ = kErrorNoRight;
  WriteErrorText();
  WriteOutput(HString("Run this as the owner of ") + GetDataDirectory() + ".\n");
  return false;
}

bool HServer::Serve(int argument_count, char** arguments) {
  bool prepared = false;
  for (bool done = false; !done;) {
    try {
      if (!std::exchange(prepared, true) && !Prepare(argument_count, arguments)) {
        // Under maintenance not even the time of a log-in changes, nor what others have left.
        GetCurrentSystem().CloseStores();
        FinishCommitJournal();
        return false;
      }
      if (GetMethod() != RequestMethod::kHead) RunPage();
      FinishRequest();
      done = true;
    } catch (...) {
      const HThrown thrown(std::current_exception());
      if (HAnswer::GetInstance().IsSent()) {
        ReportFailure(thrown);  // too late to tell the user
        done = true;
      } else if (!SwitchPage(thrown) && !GoOnWithoutStoring(thrown)) {
        ShowFailure(thrown);
        done = true;
      }
    }
  }
  FinishRequest();  // an error page leaves that to do
  return true;
}

void HServer::FinishKilledRequests() {
  if (!IsPost() && !IsCommandLine()) return;
  // What has failed may have found no room on the disk. The timed jobs try it again.
  PerformLeftJournals(GetTransactionDirectory(),
                      IsCommandLine() ? LeftJournals::kAll : LeftJournals::kNew);
}

bool HServer::Prepare(int argument_count, char** arguments) {
  PrepareTransactionDatabase(GetTransactionDirectory(), GetTempDirectory());
  SetLogContext();
  ParseRequest(argument_count, arguments);
  SetLogContext();
  HAnswer& answer = HAnswer::GetInstance();
  HCGIArgs& values = HCGIArgs::GetInstance();
  answer.SetRequestedEncoding(values.GetValue("oencoding").GetString());
  const HValue references = values.GetValue("EncodeNCR");
  if (!references.IsEmpty()) answer.SetReferences(references.GetLong() != 0);

  PassFaultPoint("Maintenance");
  if (IsUnderMaintenance()) {
    AnswerWithText(503, "Maintenance");
    return false;
  }
  FinishKilledRequests();
  PassFaultPoint("InitLogin");
  // A log-in holds even when the first page then fails, whichever page that is.
  const auto save_session = [] {
    if (!GetCurrentSystem().SaveSession()) throw HServerException(kErrorCannotCommit);
  };
  try {
    InitLogin();
  } catch (const HSwitchPageException&) {
    save_session();
    throw;
  }
  save_session();
  PassFaultPoint("InitPage");
  InitPage();
  PassFaultPoint("InitInstance");
  SetLogContext();
  if (HMultiPart::GetInstance().GetCount() > 0 && !values.Has("UseIFrame")) {
    throw HServerException(kErrorFileMissing);
  }
  // Whoever is not logged in any more is led to the log-in, with his texts.
  if (IsCurrentUserLoggedIn()) HMultiPart::GetInstance().CheckWritten();
  return true;
}

void HServer::RunPage() {
  if (!restore_state_) {
    restore_state_ = SaveState();
    // The log-in is never repeated, so what it has changed must not be dropped.
    if (!HasChangedStore()) AllowRestart();
  }
  for (;; Restart()) {
    try {
      PassFaultPoint("PreScript");
      RunPageScript(page_.IsEmpty() ? GetDefaultPage() : page_, HProperties());
      PassFaultPoint("PostScript");
      // A job need not say beforehand what it is going to write.
      GetCurrentSystem().MarkChangedStores();
      return OnScriptFinished();
    } catch (const PageRestart&) {
    }
  }
}

std::function<void()> HServer::SaveState() {
  const HMultiPart& uploads = HMultiPart::GetInstance();
  return [this, restore_system = GetCurrentSystem().SaveState(),
          arguments = HProperties(HCGIArgs::GetInstance()),
          heads = std::vector<HFileItemHead>(uploads.begin(), uploads.end()),
          answer = HAnswer::GetInstance(), own = std::tuple(page_, page_commits_, page_switches_)] {
    restore_system();
    HCGIArgs::GetInstance().Assign(arguments);
    HMultiPart::GetInstance().Restore(heads);
    HAnswer::GetInstance() = answer;
    std::tie(page_, page_commits_, page_switches_) = own;
  };
}

void HServer::Restart() {
  // A destructor may have done something durable while the restart passed.
  if (!CanRestart()) throw HServerException(kErrorBusy);
  HSystem& system = GetCurrentSystem();
  system.CloseStores();
  DropHeldLogEntries();
  ResetPageState();
  restore_state_();
  system.ReserveStores();
}

void HServer::ParseRequest(int argument_count, char** arguments) {
  HArgumentReader reader(
      [this](HProperty& argument, const HString& text) { SetArgumentText(argument, text); },
      [](const HString& name, const HString& text) {
        return IsSameName(name.View(), GetCurrentSystem().GetSessionCookieName()) &&
               HSession::IsLiving(text);
      },
      {.text_bytes = GetLimit("FormTextSize"),
       .fields = GetLimit("FormFieldCount"),
       .files = GetLimit("FormFileCount")});
  if (IsCommandLine()) {
    reader.ReadCommandLine(argument_count, arguments);
  } else {
    reader.ReadRequest(IsPost());
  }
}

void HServer::DropForm() {
  SetMethod(RequestMethod::kGet);
  HCGIArgs::GetInstance().Assign(HProperties());
  HMultiPart::GetInstance().RemoveAll();
}

void HServer::SetArgumentText(HProperty& argument, const HString& text) {
  argument.value = ParseArgument(text);
}

// The window may pass midnight: "23:00-4:30".
bool HServer::IsUnderMaintenance() {
  std::string line;
  if (platform::ReadWholeFile(ToSystemPath((GetDataDirectory() + "/maintenance").View()), line)) {
    return false;
  }
  HString window(line);
  window.Trim();
  const int32_t dash = window.FindChar('-');
  int32_t begin = 0, end = 0;
  if (dash < 0 || !ReadMinutes(window.Left(dash), begin) ||
      !ReadMinutes(window.MidFrom(dash + 1), end)) {
    return false;
  }
  const HTime now = GetCurrentSystem().GetRequestDateTime().time;
  const int32_t minute = now.hour * 60 + now.minute;
  return begin <= end ? minute >= begin && minute < end : minute >= begin || minute < end;
}

void HServer::RunPageScript(const HString& page, const HProperties& variables) {
  if (!page_runner.run) throw HServerException(kErrorPageMissing);
  try {
    page_runner.run(page, variables);
  } catch (const HServerException& exception) {
    if (exception.GetCode() == kErrorPageMissing) HAnswer::GetInstance().SetStatus(404);
    throw;
  }
}

void HServer::FinishRequest() {
  if (finished_) return;
  could_restart_ = CanRestart();
  // A page that has to run once more makes its log entries anew.
  RunsAgainUnstored() ? ForbidRestart() : EndRestarts();
  if (page_commits_ && GetMethod() != RequestMethod::kHead) {
    // From here on the request is done as a whole or not at all, whoever wants the process to end.
    std::signal(SIGTERM, SIG_IGN);
    HSQLiteDatabase::SetFinalCommitPhase(true);
    CommitSystem();
  }
  finished_ = true;
  WriteHeldLogEntries();
  // What is saved is saved, however the closing goes.
  try {
    CloseSystem();
  } catch (...) {
    ReportFailure(HThrown(std::current_exception()));
  }
}

void HServer::CommitSystem() { GetCurrentSystem().Commit(); }

void HServer::CloseSystem() {
  GetCurrentSystem().Close();
  DiscardOpenSQLiteDatabase();
}

bool HServer::SwitchPage(const HThrown& thrown) {
  if (thrown.page.IsEmpty() || ++page_switches_ > kMaxPageSwitches) return false;
  HAnswer& answer = HAnswer::GetInstance();
  answer.DropPage();
  answer.SetRedirect(HString());
  page_ = thrown.page;
  page_commits_ = thrown.commits;
  return true;
}

void HServer::ReportFailure(const HThrown& thrown) {
  HString message = HString::Formatted("error %ld", thrown.code);
  for (const HString& part : {thrown.message, GetPageErrorText()}) {
    if (!part.IsEmpty()) message += ": " + std::string(part.View());
  }
  constexpr int kMostCharacters = 2000;  // some name what was sent, which can be of any length
  message = ShortenText(message.View(), kMostCharacters);
  OnError(message);
  if (IsHosted()) WriteJsonErrorLog(thrown.code, message);
}

// From here on nothing of the request is saved.
void HServer::DropChanges() {
  EndRestarts();
  page_commits_ = false;
  finished_ = false;
  HAnswer& answer = HAnswer::GetInstance();
  answer.DropPage();
  answer.SetRedirect(HString());
  HSystem& system = GetCurrentSystem();
  system.SetReadOnly();
  // Such as the notice of a success. The system's own requests save theirs after the error page.
  if (!HCGIArgs::GetInstance().Has("_System")) system.DropSessionChanges();
  // The error page takes its stores in their order, and sees only what is committed.
  system.CloseStores();
}

bool HServer::RunsAgainUnstored() const { return could_restart_ && !IsPost() && !IsCommandLine(); }

// It stores marks alone, such as what its reader has seen. On a full disk he still gets his page.
bool HServer::GoOnWithoutStoring(const HThrown& thrown) {
  const bool is_refused = thrown.code == kErrorCannotCommit || thrown.code == kErrorCannotOpenStore;
  could_restart_ |= CanRestart();
  const bool runs_again = is_refused && RunsAgainUnstored();
  could_restart_ = false;
  if (!runs_again) return false;
  DropHeldLogEntries();
  DropChanges();
  ReportFailure(thrown);
  ResetPageState();
  restore_state_();
  page_commits_ = false;
  return true;
}

void HServer::ShowFailure(const HThrown& thrown) {
  // Too many switches say nothing about what went wrong.
  error_code_ = thrown.page.IsEmpty() ? thrown.code : 101;
  error_line_ = thrown.line;
  HAnswer& answer = HAnswer::GetInstance();
  try {
    DropChanges();
    ReportFailure(thrown);
    if (IsCommandLine()) return WriteErrorText();
    if (IsHosted() && !answer.GetStatus())
      answer.SetStatus(error_code_ > kLastOwnError ? 520 : 500);
    ShowError(error_code_);
  } catch (...) {
    ReportFailure(HThrown(std::current_exception()));
    answer.DropPage();
  }
  if (!answer.HasVisibleText() && answer.GetRedirect().IsEmpty()) {
    answer.DropPage();
    WriteResponseHead("text/html");
    answer.Write(HString::Formatted("<html><body>Error : %d</body></html>\n", error_code_));
    return;
  }
  try {
    OnErrorPageShown(error_page_);
  } catch (...) {
    ReportFailure(HThrown(std::current_exception()));
  }
}

void HServer::WriteErrorText() {
  WriteOutput(HString::Formatted("Error : %d\n", error_code_));
  for (const HString& line : {FindErrorText(error_code_), GetPageErrorText()}) {
    if (!line.IsEmpty()) WriteOutput(line + "\n");
  }
}

void HServer::OutputErrorPage(const HString& page) {
  error_page_ = page;
  HAnswer::GetInstance().SetHeaderLine("X-Tarvex-Error", "X-Tarvex-Error",
                                       std::to_string(error_code_));
  HProperties variables;
  variables.SetValue("ErrorCode", error_code_);
  variables.SetValue("ErrorLine", error_line_);
  variables.SetValue("ErrorInfo", GetCurrentSystem().GetErrorInfo());
  RunPageScript(page, variables);
}

void HServer::AnswerWithText(int32_t status, const char* text) {
  WriteResponseHead("text/html");
  WriteOutput(text);
  HAnswer::GetInstance().SetStatus(status);
}

void HServer::SendAnswer() {
  HAnswer& answer = HAnswer::GetInstance();
  if (answer.IsSent()) return;
  // A form's page that shows nothing leads on to another page, so that reloading repeats nothing.
  if (!answer.HasType() && !answer.HasVisibleText() &&
      (IsPost() || !answer.GetRedirect().IsEmpty()) && !IsCommandLine()) {
    WriteRedirect();
  }
  WriteResponseHead("text/html");
  answer.Send(GetMethod() != RequestMethod::kHead);
}

void HServer::WriteRedirect() {
  HString query = HAnswer::GetInstance().GetRedirect();
  HString session;
  HSystem& system = GetCurrentSystem();
  if (query.IsEmpty() && system.GetSessionCookie(session)) {
    // The visitor may have sent anything for it.
    query = HString::Formatted("%s=%s", system.GetSessionCookieName(), UrlEncodeForm(session));
  }
  // An absolute address, so that the browser and not the web server follows it.
  HString address;
  GetBaseURL(address);
  address += program_name_;
  if (!query.IsEmpty()) address += "?" + std::string(query.View());
  AddHeaderLine("Location", address);
  HAnswer::GetInstance().SetStatus(302);
}

void HServer::InitUserDirectory() {
  HString directory = user_directory_setting_;
  if (!IsAbsolutePath(directory.View())) {
    directory = platform::ProgramDirectory() + "/" + std::string(directory.View());
  }
  directory = ToSystemPath(directory.View());
  directory.TrimRightChar('/');
  user_directory_ = directory + "/";
  SetUserDirectory(user_directory_);
  SetFileDirectory(user_directory_ + "xn5/file");
}

void HServer::SetLogContext() {
  constexpr const char* kMethodNames[] = {"", "POST", "GET", "HEAD"};
  const HString page =
      page_.IsEmpty() ? HCGIArgs::GetInstance().GetValue("page").GetString() : page_;
  HString domain = IsHosted() ? GetRequestVariable("HTTP_X_KELDAN_DOMAIN") : HString();
  if (domain.IsEmpty()) domain = GetSetting("Server", "HostedDomain").GetString();
  LogSetContext(GetCurrentSystem().GetRequestTime(), domain,
                kMethodNames[static_cast<int32_t>(GetMethod())], page);
}

void HServer::PassFaultPoint(const char* name) const {
  const HValue point = GetSetting("Debug", "ThrowPoint");
  if (point.GetString().CompareNoCase(name) != 0 || point.IsEmpty()) return;
  throw HServerException(GetSetting("Debug", "ThrowException").GetLong());
}

void HGeneralServer::InitLogin() { GetCurrentSystem().InitLogin(); }
