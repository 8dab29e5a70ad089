#include "server/system.h"

#include <utility>

#include "foundation/error_codes.h"
#include "foundation/exception.h"
#include "foundation/text/query.h"
#include "foundation/text/text_functions.h"
#include "foundation/values/flag.h"
#include "foundation/values/named_table.h"
#include "foundation/values/vector.h"
#include "objectdb/model/target.h"
#include "server/answer.h"
#include "server/arguments.h"
#include "server/commit_queues.h"
#include "server/cookies.h"
#include "server/file_steps.h"
#include "server/request.h"
#include "server/response.h"
#include "server/store_locks.h"
#include "server/visitor.h"

namespace {

HSystem* current_system = nullptr;

// The address's query for pages that link back to themselves: without the session, and without
// what is meant for this request only. A log-in page would lead back to itself.
HString GetRequestQuery() {
  const HString page = HCGIArgs::GetInstance().GetValue("p").GetString();
  if (page.CompareNoCase("Login") == 0) return HString();
  const HString sent = GetRequestVariable("QUERY_STRING");
  // A form can name its page by itself.
  if (sent.IsEmpty() && !page.IsEmpty()) return HString("p=") + UrlEncodeForm(page.View());
  HString query;
  for (const auto& [text, name, value] : SplitQuery(sent.View())) {
    if (name[0] == '_' || IsSameName(name, "a") || IsSameName(name, "sa")) continue;
    if (!query.IsEmpty()) query += '&';
    query += text;
  }
  return query;
}

}  // namespace

HSystem::HSystem() : locks_(std::make_unique<HStoreLocks>()), request_time_(CurrentTimeStamp()) {
  current_system = this;
}

HSystem::~HSystem() {
  if (current_system == this) current_system = nullptr;
}

HSystem& GetCurrentSystem() {
  if (!current_system) throw HServerException(kErrorInternal);
  return *current_system;
}

HTarget* GetCurrentLoginUser() { return GetCurrentSystem().GetLoginUser(); }

bool IsCurrentUserLoggedIn() { return GetCurrentSystem().IsLoggedIn(); }

HValue HSystem::GetProperty(const char* name) {
  using Getter = HValue (*)(HSystem&);
  static constexpr Named<Getter> kProperties[] = {
      {"Server", [](HSystem&) { return HValue(GetCurrentRequest().GetProgramName()); }},
      {"Version", [](HSystem& system) { return HValue(system.version_); }},
      {"MajorVersion", [](HSystem& system) { return HValue(HValue(system.version_).GetLong()); }},
      {"Build", [](HSystem& system) { return HValue(system.build_); }},
      {"BuildTimestamp", [](HSystem& system) { return HValue(system.build_timestamp_); }},
      {"IsPost", [](HSystem&) { return TrueOrEmpty(GetCurrentRequest().IsPost()); }},
      {"RequestQuery", [](HSystem&) { return HValue(GetRequestQuery()); }},
  };
  const Getter* getter = FindNamed(kProperties, name);
  return getter ? (*getter)(*this) : HObject::GetProperty(name);
}

void HSystem::SetProperty(const char* name, const HValue& value) {
  if (name && IsSameName(name, "RedirectTo")) {
    HAnswer::GetInstance().SetRedirect(value.GetString());
  } else {
    HObject::SetProperty(name, value);
  }
}

HValue HSystem::CallMethod(const char* name, const HArgs& arguments) {
  if (!name || !IsSameName(name, "SendFile")) return HObject::CallMethod(name, arguments);
  if (arguments.GetCount() < 2) return HValue();
  std::vector<HString> parts;
  for (int32_t i = 1; i < arguments.GetCount(); ++i)
    parts.push_back(arguments.GetAt(i).GetString());
  SendStoredFile(parts, arguments.GetAt(0).GetString());
  return HValue();
}

HDateTime HSystem::GetRequestDateTime() const { return HDateTime::FromTimeStamp(request_time_); }

HDate HSystem::GetRequestDate() const { return GetRequestDateTime().date; }

void HSystem::SetTimeStamp(int32_t time_stamp) {
  SetClockOffset(time_stamp);
  request_time_ = CurrentTimeStamp();
}

// The data is stored by now. Without a session its user logs in again, no more.
void HSystem::Commit() {
  if (!SaveSession()) GetCurrentRequest().LogError("after the commit: the session was not saved");
  CarryOutCommitQueues();
}

HFileTransaction& HSystem::GetFileTransaction() { return GetFileSteps(); }

void HSystem::RemoveAfterCommit(const HString& path) { GetRemovals().after_commit.push_back(path); }

void HSystem::RemoveOnFailure(const HString& path) { GetRemovals().on_failure.push_back(path); }

void HSystem::Close() {
  CloseStores();
  CloseSession();
}

void HSystem::CloseStores() {
  ReleaseReservedStores();
  DropCommitQueues();
}

HSystem::StateRestorer HSystem::SaveState() {
  return [this, error_info = error_info_] {
    error_info_ = error_info;
    DropSessionChanges();
  };
}

HSession* HSystem::GetSession() {
  if (session_looked_up_) return session_.get();
  session_looked_up_ = true;
  HString id;
  if (GetSessionCookie(id)) {
    session_ = HSession::Open(id);
    if (session_ && IsVisitorsOwn(*session_)) return session_.get();
    if (std::exchange(session_, nullptr)) SetSessionCookie(HString());
  }
  // Some links carry no session. A cookie may stand in for it where nothing is changed: other sites
  // can make a browser send one.
  if (!GetCurrentRequest().IsPost() && GetCookieValue(kSessionCookie, id)) {
    session_ = HSession::Open(id);
    if (session_ && !IsVisitorsOwn(*session_)) session_.reset();
    if (session_) SetSessionCookie(id);
  }
  return session_.get();
}

HSession& HSystem::CreateSession() {
  if (HSession* session = GetSession()) return *session;
  session_ = HSession::Create();
  SetSessionCookie(session_->GetId());
  GiveSessionCookies(*session_);
  if (!HCGIArgs::GetInstance().Has("_Logout")) OnSessionCreated();
  return *session_;
}

void HSystem::DeleteSession() {
  if (HSession* session = GetSession()) {
    const HString id = session->GetId();
    session_.reset();
    HSession::Delete(id);
  }
  // In a log-out the session of the cookie ends too, which may be another tab's. Anybody can name
  // one there.
  HString id;
  if (!HCGIArgs::GetInstance().Has("_Logout") || !GetCookieValue(kSessionCookie, id)) return;
  std::unique_ptr<HSession> named = HSession::Open(id);
  const bool is_own = named && IsVisitorsOwn(*named);
  named.reset();
  if (is_own) HSession::Delete(id);
  DeleteSessionCookies();
}

// A session that cannot be written is closed, and its values are gone: nobody may go on with it.
bool HSystem::SaveSession() {
  if (!session_ || session_->Save()) return true;
  session_.reset();
  return false;
}

void HSystem::DropSessionChanges() {
  if (session_) session_->DropChanges();
}

void HSystem::CloseSession() {
  session_.reset();
  session_looked_up_ = true;  // whoever still asks must not take it from the next request
  PurgeExpiredLoginTokens();
  RefreshLoginToken();
}

bool HSystem::GetSessionCookie(HString& id) { return GetCookieValue(GetSessionCookieName(), id); }

void HSystem::SetSessionCookie(const HString& id) {
  WriteSetCookie(GetSessionCookieName(), id, {.http_only = true});
}

bool HSystem::FormatMailAddressLink(const HString&, HString&) { return false; }
