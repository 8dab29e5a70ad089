#include "mobile/mobile_server.h"

#include "apps/mailer/trials.h"
#include "foundation/error_codes.h"
#include "foundation/exception.h"
#include "foundation/files/config_file.h"
#include "foundation/files/directory.h"
#include "foundation/system_services.h"
#include "foundation/text/text_functions.h"
#include "foundation/values/named_table.h"
#include "objectdb/model/target.h"
#include "objectdb/stores/database_manager.h"
#include "platform/environment.h"
#include "server/answer.h"
#include "server/arguments.h"
#include "server/form_fields.h"
#include "server/resources.h"
#include "server/response.h"
#include "system/upgrade.h"

HMobileServer::HMobileServer() {
  program_name_ = "mobigate.exe";
  SetOutputEncoding("Shift_JIS;NCR");
}

HMobileServer& GetMobileServer() {
  auto* server = dynamic_cast<HMobileServer*>(&GetCurrentServer());
  if (!server) throw HServerException(kErrorInternal);
  return *server;
}

void HMobileServer::LoadSettings() {
  const HString program = platform::ProgramDirectory() + "/";
  LoadMainConfig(program + "qx.ini");
  InitUserDirectory();
  const HString user = GetUserDirectory();
  const bool has_own = user != program;
  if (has_own) {
    LoadMainConfig(user + "qx.ini");
    user_directory_setting_ = user;  // the installation's settings cannot move it elsewhere
  }
  LoadDebugConfig(program + "debug.ini");
  if (has_own) LoadDebugConfig(user + "debug.ini");

  const HString& shared = GetSharedFileDirectory();
  SetResourceDirectory(user + "xn5/res", shared.IsEmpty() ? shared : shared + "xn5/res");
  const int32_t time_stamp = GetSetting("System", "TimeStamp").GetLong();
  if (time_stamp) system_.SetTimeStamp(time_stamp);
}

void HMobileServer::RunMobileServer(int argument_count, char** arguments) {
  LoadSettings();
  Run(argument_count, arguments);
}

void HMobileServer::InitUserDirectory() {
  HString directory;
  GetEnvironment("X_TARVEX_PLEXON_USER_DIR", directory);
  if (!directory.IsEmpty()) user_directory_setting_ = directory;
  HGeneralServer::InitUserDirectory();
}

bool HMobileServer::CheckUserDirectory() {
  return IsDirectory(GetUserDirectory() + "xn5") && IsDirectory(GetUserDirectory() + "xn5p");
}

HString HMobileServer::GetPageDirectory() const {
  const bool is_job = IsCommandLine() && HCGIArgs::GetInstance().Has("-x");
  return is_job ? "xn5/page/chronod/" : "xn5/page/mobile/";
}

void HMobileServer::ParseRequest(int argument_count, char** arguments) {
  HGeneralServer::ParseRequest(argument_count, arguments);
  SetStoreModes();
}

bool HMobileServer::IsUnderMaintenance() {
  if (HGeneralServer::IsUnderMaintenance()) return true;
  // The session's lock comes before that of any store. Without one nobody has a reason to keep
  // others from the main store, whatever his request names.
  const bool is_stranger = !system_.GetSession() && !IsCommandLine();
  if (is_stranger) system_.SetStoreMode("Plexon", HDatabaseEntry::kRead);
  const bool is_older = !HasStoredFormat();
  // A job may do without the main store, or want to write it.
  if (IsCommandLine()) system_.CloseDatabase();
  if (is_older)
    OnError("the data has an older form: stop the services and run convertinstall OLD NEW");
  return is_older;
}

// Pages name the stores that their next request writes or only reads, before any store opens.
void HMobileServer::SetStoreModes() {
  struct Modes {
    bool libraries;
    const char* stores[2];
  };
  static constexpr Named<Modes> kWritten[] = {
      {"in", {true, {}}},          {"db", {false, {"DB"}}},
      {"of", {false, {"Plexon"}}}, {"do", {false, {"DB", "Plexon"}}},
      {"di", {true, {"DB"}}},
  };
  const HCGIArgs& arguments = HCGIArgs::GetInstance();
  const HValue written = arguments.GetValue("rw");
  if (written.GetType() == HValue::kLong && written.GetLong() != 0) {
    system_.SetStoreMode("Plexon", HDatabaseEntry::kWrite);
  } else if (written.GetType() == HValue::kString && !written.IsEmpty()) {
    if (const Modes* modes = FindNamed(kWritten, written.View())) {
      if (modes->libraries) system_.SetLibraryMode(HDatabaseEntry::kWrite);
      for (const char* store : modes->stores) system_.SetStoreMode(store, HDatabaseEntry::kWrite);
    } else {
      system_.SetStoreMode(written.GetStringPointer(), HDatabaseEntry::kWrite);
    }
  }
  if (!arguments.GetValue("rall").IsEmpty()) system_.SetAllStoresReadMode();
  const HValue read = arguments.GetValue("r");
  if (read.GetType() == HValue::kString && !read.IsEmpty()) {
    system_.SetStoreMode(read.GetStringPointer(), HDatabaseEntry::kRead);
  }
}

void HMobileServer::TakeBackReadModes() {
  const HCGIArgs& arguments = HCGIArgs::GetInstance();
  if (!arguments.GetValue("rall").IsEmpty()) system_.SetAllStoresMode(0);
  const HString read = arguments.GetValue("r").GetString();
  if (!IsSameName(read.View(), "Plexon")) system_.SetStoreMode(read, 0);
}

void HMobileServer::InitLogin() {
  try {
    HGeneralServer::InitLogin();
  } catch (...) {
    system_.WriteLoginStateHeaders();
    throw;
  }
  system_.WriteLoginStateHeaders();
}

void HMobileServer::InitPage() {
  const HCGIArgs& arguments = HCGIArgs::GetInstance();
  const HValue page = arguments.GetValue("p");
  if (page.GetType() == HValue::kString) page_ = page.GetString();
  // Mails, alerts and other programs have names of their own for our pages. None holds a "/".
  const HString name = page_.IsEmpty() ? arguments.GetValue("page").GetString() : page_;
  if (!name.IsEmpty() && name.FindChar('/') < 0) ApplyAlias(name);
  if (HSession* session = system_.GetSession()) {
    const HString pending = session->GetValues().GetProperty("_SwitchPage").GetString();
    if (!pending.IsEmpty()) page_ = pending;
  }
  if (!IsPost()) return;
  const HMultiPart& uploads = HMultiPart::GetInstance();
  sent_form_.assign(arguments.begin(), arguments.end());
  sent_files_.assign(uploads.begin(), uploads.end());
}

void HMobileServer::OnScriptFinished() { mailer::MakeNotedTrials(); }

// A line reads "AddressCompanyView=address/company aCID:ID".
void HMobileServer::ApplyAlias(const HString& name) {
  HConfigFile aliases;
  const HString file = GetPageDirectory() + "alias.ini";
  const HString& shared = GetSharedFileDirectory();
  if (!aliases.Load(GetUserDirectory() + file) && !shared.IsEmpty()) aliases.Load(shared + file);
  HArgs words;
  SplitText(aliases.GetValue("Page", name).GetString(), " ", words);
  if (words.IsEmpty()) return;

  HCGIArgs& arguments = HCGIArgs::GetInstance();
  page_ = words[0].GetString();
  arguments.SetValue("p", page_);
  for (int32_t i = 1; i < words.GetCount(); ++i) {
    const HString pair = words[i].GetString();
    const int32_t colon = pair.FindChar(':');
    const HProperty* theirs = colon > 0 ? arguments.Find(pair.Left(colon).View()) : nullptr;
    const HString ours = pair.MidFrom(colon + 1);
    if (theirs && !IsFromForm(ours.View())) arguments.SetValue(ours, theirs->value);
  }
}

void HMobileServer::SetArgumentText(HProperty& argument, const HString& text) {
  HGeneralServer::SetArgumentText(argument, text);
  if (argument.name.FindChar('%') >= 0) UrlDecodeText(argument.name);
}

void HMobileServer::ShowError(int32_t) { OutputErrorPage("er"); }

void HMobileServer::OutputErrorPage(const HString& page) {
  system_.WriteLoginStateHeaders();
  HGeneralServer::OutputErrorPage(page);
}

// What a request of the system itself changed in its session holds, although it ended here.
void HMobileServer::OnErrorPageShown(const HString& page) {
  if (!HCGIArgs::GetInstance().Has("_System")) return;
  if (HAnswer::GetInstance().GetStatus() != 404 && !IsSameName(page, "QXDisable")) return;
  if (HSession* session = system_.GetSession()) session->CommitAndReload();
}
