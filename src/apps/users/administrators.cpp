#include "apps/users/administrators.h"

#include <algorithm>
#include <sstream>
#include <string>

#include "apps/objects/access.h"
#include "apps/users/errors.h"
#include "apps/users/membership.h"
#include "foundation/error_codes.h"
#include "foundation/exception.h"
#include "foundation/logs/operation_log.h"
#include "foundation/text/charset.h"
#include "foundation/text/scramble.h"
#include "foundation/text/text_checks.h"
#include "foundation/values/flag.h"
#include "foundation/values/named_table.h"
#include "objectdb/model/container_list.h"
#include "platform/file_system.h"
#include "server/arguments.h"
#include "server/paths.h"
#include "server/relations.h"
#include "server/server.h"
#include "server/stored.h"
#include "system/errors.h"
#include "system/general_system.h"

namespace {

constexpr char kSessionKey[] = "_Admin";

// In the order of their lines.
constexpr Named<bool HQXAdmin::List::*> kFlags[] = {
    {"All", &HQXAdmin::List::all},
    {"User", &HQXAdmin::List::user},
    {"Guest", &HQXAdmin::List::guest},
};

std::string GetPath() { return ToSystemPath(GetDataDirectory() + "/admin"); }

HString GetTextAfterColon(const HString& text) {
  const int colon = text.FindChar(':');
  return colon < 0 ? HString() : text.MidFrom(colon + 1);
}

HQXAdmin::List ParseList(const std::string& contents) {
  HQXAdmin::List list;
  std::istringstream lines(contents);
  bool is_first = true;
  for (std::string bytes; std::getline(lines, bytes); is_first = false) {
    HString line = bytes;
    line.TrimRightChar('\r');
    EnsureUtf8(line);
    if (is_first) {
      list.password_hash = line.SpanExcluding(":");
      list.password_time_stamp = HValue(GetTextAfterColon(line)).GetLong();
    } else if (const auto* flag = FindNamed(kFlags, line.View())) {
      list.** flag = true;
    } else if (const uint32_t id = IsDigits(line) ? HValue(line).GetDWord() : 0) {
      list.ids.push_back(id);
    }
  }
  return list;
}

// Empty for an empty password.
HString Hash(const HString& password) {
  HString hash;
  GetCurrentGeneralSystem().HashPassword(password, hash);
  return hash;
}

bool HasUsers() {
  HCollection* users = AsCollection(GetCurrentSystem().GetObject("Users"));
  return users && !users->IsEmpty();
}

}  // namespace

HValue HQXAdmin::GetProperty(const char* name) {
  static constexpr Named<bool (HQXAdmin::*)()> kQuestions[] = {
      {"Deny", &HQXAdmin::IsDenied},
      {"IsValid", &HQXAdmin::IsValid},
      {"CheckPassword", &HQXAdmin::CheckPassword},
  };
  if (const auto* ask = FindNamed(kQuestions, name)) return TrueOrEmpty((this->**ask)());
  const auto* flag = FindNamed(kFlags, name);
  const bool is_listed =
      flag ? Load().**flag : name && IsDigits(name) && Contains(HValue(name).GetDWord());
  return is_listed ? HValue(int32_t{kManages}) : HValue();
}

HObject* HQXAdmin::GetObject(const char* name) {
  return name && IsSameName(name, "IDs") ? &ids_view_ : nullptr;
}

HQXAdmin::List& HQXAdmin::Load() {
  if (list_) return *list_;
  std::string contents;
  // An empty list admits everybody, so a file that is there must not pass for one. Every whole file
  // has its first line: one without a byte has been cut off by a program that rewrites it in place.
  const std::error_code error = platform::ReadWholeFile(GetPath(), contents);
  if (error == std::errc::no_such_file_or_directory) return list_.emplace(List());
  if (error || contents.empty()) throw HToolsException(users::kErrorFile);
  return list_.emplace(ParseList(contents));
}

void HQXAdmin::Save() {
  const List& list = Load();
  HString text = HString::Formatted("%s:%ld\n", list.password_hash, list.password_time_stamp);
  for (const auto& [word, flag] : kFlags) {
    if (list.*flag) text.AppendFormat("%s\n", word);
  }
  for (const uint32_t id : list.ids) text.AppendFormat("%lu\n", id);
  if (platform::WriteWholeFile(GetPath(), text)) throw HToolsException(users::kErrorFile);
}

bool HQXAdmin::Contains(uint32_t id) { return std::ranges::count(Load().ids, id) > 0; }

bool HQXAdmin::IsValid() {
  if (!is_valid_) is_valid_ = NamesSomebody();
  return *is_valid_;
}

bool HQXAdmin::IsDenied() {
  if (!is_denied_) is_denied_ = IsValid() && !AdmitsVisitor();
  return *is_denied_;
}

bool HQXAdmin::CheckPassword() {
  if (!has_password_) has_password_ = GetPasswordHash().IsEmpty() || SessionKnowsPassword();
  return *has_password_;
}

bool HQXAdmin::NamesSomebody() {
  const List& list = Load();
  if (list.all || list.guest) return true;
  if (!HasUsers() || !AsCollection(GetCurrentSystem().GetObject("Groups"))) return false;
  return list.user || std::ranges::any_of(list.ids, [](uint32_t id) {
           HCollection* members = FindRelated<HCollection>(users::FindGroup(id), "Users");
           return users::FindUser(id) || (members && !members->IsEmpty());
         });
}

bool HQXAdmin::AdmitsVisitor() {
  const List& list = Load();
  if (list.all) return true;
  HTarget* user = GetCurrentLoginUser();
  if (!user) return list.guest || !HasUsers();
  if (list.user || Contains(user->GetOID())) return true;
  for (HListWalk groups(FindRelated<HCollection>(user, "Groups"));
       const HObject* group = groups.Next();) {
    if (Contains(group->GetOID())) return true;
  }
  return false;
}

bool HQXAdmin::SessionKnowsPassword() {
  HSession* session = GetCurrentSystem().GetSession();
  HString note;
  return session &&
         UnscrambleText(note, session->GetValues().GetProperty(kSessionKey).GetString()) &&
         GetTextAfterColon(note) == GetPasswordHash();
}

void HQXAdmin::AdminLogin() {
  if (IsDenied()) throw HServerException(kErrorNotAnAdministrator);
  const HCGIArgs& form = HCGIArgs::GetInstance();
  if (!form.Has("Password")) throw HServerException(kErrorWrongPassword);
  if (GetCurrentServer().IsHosted()) GetCurrentGeneralSystem().SetPasswordHashPolicy(kMd5Passwords);
  const HString password = form.GetValue("Password").GetString();
  if (Hash(password) != GetPasswordHash()) throw HServerException(kErrorWrongPassword);
  StoreSessionAdmin(password);
  has_password_ = true;
  OperationLog::Notify("BaseSystem", "AdminLogin");
}

bool HQXAdmin::SetPassword(const HString& password) {
  List& list = Load();
  const HString hash = Hash(password);
  const bool changes = hash != list.password_hash;
  if (changes) {
    list.password_hash = hash;
    list.password_time_stamp = GetCurrentSystem().GetRequestTime();
    Save();
    StoreSessionAdmin(password);
  }
  has_password_ = true;
  return changes;
}

void HQXAdmin::StoreSessionAdmin(const HString& password) {
  HSystem& system = GetCurrentSystem();
  HString note;
  if (!ScrambleText(note, HString::Formatted("%ld:%s", system.GetRequestTime(), Hash(password)))) {
    throw HServerException(kErrorInternal);
  }
  system.CreateSession().GetValues().SetProperty(kSessionKey, note);
}

HView HQXAdmin::HQXAdminIDs::GetInterface(HInterfaceKind kind) {
  return kind == HInterfaceKind::kVector ? HView(static_cast<HVector*>(this))
                                         : HObject::GetInterface(kind);
}

int32_t HQXAdmin::HQXAdminIDs::GetCount() const {
  return static_cast<int32_t>(owner_.Load().ids.size());
}

HValue HQXAdmin::HQXAdminIDs::GetAt(int32_t index) const {
  if (index < 0 || index >= GetCount()) return HValue();
  return owner_.Load().ids[static_cast<size_t>(index)];
}
