#include "dbapp/schema/folders/open_folders.h"

#include <algorithm>
#include <ranges>
#include <vector>

#include "dbapp/core/design_part.h"
#include "dbapp/schema/folders/folder.h"
#include "foundation/page_state.h"
#include "server/cookies.h"
#include "server/system.h"
#include "system/personal_logic.h"

using namespace dbapp;

namespace {

constexpr char kSettings[] = "DB";
constexpr char kOpenFolders[] = "OpenFolders";
constexpr char kCookie[] = "DBFolder";
constexpr char kSeparator = ':';

struct GuestFolders {
  GuestFolders() {
    HString cookie;
    if (!GetCookieValue(kCookie, cookie)) return;
    for (const auto piece : std::views::split(cookie.View(), kSeparator)) {
      const std::string_view id(piece.begin(), piece.end());
      if (!id.empty()) ids.push_back(HValue(id).GetDWord());
    }
  }

  std::vector<uint32_t> ids;
};

std::vector<uint32_t>& GetGuestFolders() { return GetPageState<GuestFolders>().ids; }

bool IsListed(HValues* list, uint32_t folder) {
  return list ? list->Contains(folder) : IsOpenFolderCookie(folder);
}

}  // namespace

HValues* GetOpenFolders() {
  if (!IsCurrentUserLoggedIn()) return nullptr;
  auto& settings = GetOrCreateChild<HTarget>(HPersonalLogic::GetPersonalRoot(), kSettings);
  return &GetOrCreateChild<HValues>(settings, kOpenFolders);
}

void AddOpenFolder(HValues* list, uint32_t folder) {
  if (list) {
    AddOnce(*list, folder);
  } else if (!IsOpenFolderCookie(folder)) {
    AddOpenFolderCookie(folder);
  }
}

void ClearOpenFolders(HValues* list) {
  if (list) {
    list->RemoveAll();
  } else {
    ClearOpenFolderCookie();
  }
}

void OpenFolderPath(HValues* list, HDBFolder& folder) {
  for (HDBFolder* above = folder.GetParent(); above; above = above->GetParent()) {
    AddOpenFolder(list, above->GetOID());
  }
}

bool IsFolderPathOpen(HValues* list, HDBFolder& folder) {
  for (HDBFolder* above = folder.GetParent(); above && above->GetParent();
       above = above->GetParent()) {
    if (!IsListed(list, above->GetOID())) return false;
  }
  return true;
}

void OpenAllFolders(HValues* list) {
  ClearOpenFolders(list);
  for (HIterator* tree = GetRootFolder().GetIterator(); tree->HasNext();) {
    auto& folder = RequireClass<HDBFolder>(tree->Next());
    if (!folder.IsVisible()) continue;
    folder.SetOpen(true);
    if (!folder.ListSubfolders().empty()) AddOpenFolder(list, folder.GetOID());
  }
}

HValue CloseFolder(HValues* list, const HValue& folder, const HValue& selected) {
  if (list) {
    list->Remove(folder.GetDWord());
  } else {
    RemoveOpenFolderCookie(folder.GetDWord());
  }
  const bool stays =
      selected.View() == "t" || IsFolderPathOpen(list, GetFolderOrRoot(selected.GetDWord()));
  return stays ? selected : folder;
}

void LoadOpenFolderCookie() { GetGuestFolders(); }

void SaveOpenFolderCookie() {
  HString cookie;
  for (const uint32_t id : GetGuestFolders()) {
    if (!cookie.IsEmpty()) cookie += kSeparator;
    cookie.AppendFormat("%lu", id);
  }
  WriteSetCookie(kCookie, cookie);
}

void AddOpenFolderCookie(uint32_t folder) { GetGuestFolders().push_back(folder); }

void RemoveOpenFolderCookie(uint32_t folder) {
  std::vector<uint32_t>& ids = GetGuestFolders();
  if (const auto at = std::ranges::find(ids, folder); at != ids.end()) ids.erase(at);
}

void ClearOpenFolderCookie() { GetGuestFolders().clear(); }

bool IsOpenFolderCookie(uint32_t folder) {
  return std::ranges::count(GetGuestFolders(), folder) > 0;
}

bool dbapp::HasVisitorOpened(uint32_t folder) {
  if (!IsCurrentUserLoggedIn()) return IsOpenFolderCookie(folder);
  HObject* settings = HPersonalLogic::GetPersonalRoot().GetObject(kSettings);
  const HValues* list = settings ? FindChild<HValues>(*settings, kOpenFolders) : nullptr;
  return list && list->Contains(folder);
}
