#include "dbapp/search/drafts/library_searcher.h"

#include <algorithm>

#include "dbapp/core/access/rights.h"
#include "dbapp/schema/folders/library_iterator.h"
#include "dbapp/schema/records/record_list.h"
#include "dbapp/search/drafts/library_search_draft.h"
#include "foundation/page_state.h"
#include "server/absent_stores.h"
#include "server/stored.h"
#include "system/data_system.h"

using namespace dbapp;

namespace {

constexpr int32_t kSecondsPerStep = 5;

// Closes a library that was not open before. One that was may have been changed, which closing
// would drop.
class LibraryVisit {
 public:
  explicit LibraryVisit(uint32_t library)
      : library_(library), was_open_(GetDBDataSystem().FindLibraryStore(library)) {}
  LibraryVisit(const LibraryVisit&) = delete;
  LibraryVisit& operator=(const LibraryVisit&) = delete;
  ~LibraryVisit() {
    if (!was_open_) GetDBDataSystem().CloseDatabaseById(library_);
  }

 private:
  uint32_t library_;
  bool was_open_;
};

HCollection& GetCatalogue() {
  return GetOrCreateChild<HContainerList>(GetDBStore(), kLibrariesKey);
}

std::vector<uint32_t> ListLibrariesToSearch(const LibrarySearchRequest& request) {
  HDBFolder& folder = GetFolder(request.folder);
  std::vector<uint32_t> ids;
  if (request.with_subfolders) {
    for (HDBLibraryIterator all(folder); all.HasNext();) ids.push_back(all.Next()->GetOID());
  } else {
    for (const HDBDatabase* entry : folder.ListLibraries()) ids.push_back(entry->GetOID());
  }
  return ids;
}

bool MayRead(uint32_t library) {
  return GetDBDataSystem().HasDatabaseAccess(HDBRights::kRead, library, 0, GetVisitorId());
}

bool HasRecordWith(uint32_t library, const HString& text) {
  HObject* list = BuildRecordRowSet(library, {.search_text = text});
  if (!list) return false;
  list->SetProperty("Rows", 1);
  return HListWalk(AsCollection(list)).Next();
}

}  // namespace

HDBLibrarySearcher& HDBLibrarySearcher::GetInstance() { return GetPageState<HDBLibrarySearcher>(); }

uint32_t HDBLibrarySearcher::Start(const LibrarySearchRequest& request) {
  const int32_t count_of_all = GetCatalogue().GetCount();
  const std::vector<uint32_t> libraries = ListLibrariesToSearch(request);
  const bool covers_all = request.with_subfolders && request.folder == GetRootFolder().GetOID();
  TakeDraft(request.key)
      .Restart(covers_all ? count_of_all : static_cast<int32_t>(libraries.size()));
  return Scan(request, libraries);
}

uint32_t HDBLibrarySearcher::Continue(const LibrarySearchRequest& request, uint32_t library) {
  const std::vector<uint32_t> libraries = ListLibrariesToSearch(request);
  const auto next = std::ranges::find(libraries, library);
  if (next == libraries.end()) return Start(request);
  return Scan(request, {next, libraries.end()});
}

HDBLibrarySearchDraft& HDBLibrarySearcher::TakeDraft(const HString& key) {
  if (!draft_) draft_ = &GetLibrarySearchDraft(key);
  return *draft_;
}

uint32_t HDBLibrarySearcher::Scan(const LibrarySearchRequest& request,
                                  std::span<const uint32_t> libraries) {
  if (!request.in_records && !request.in_name && !request.in_memo) return 0;
  HDBLibrarySearchDraft& draft = TakeDraft(request.key);
  PrepareMatch(request);

  const int32_t start = CurrentTimeStamp();
  for (const uint32_t library : libraries) {
    if (IsLibraryDeletedById(library)) continue;
    const LibraryVisit visit(library);
    bool is_too_late = false;
    const bool is_there = ReadIfThere(HString::Formatted("search in library %lu", library), [&] {
      const bool searches_records = request.in_records && MayRead(library);
      is_too_late = searches_records && library != libraries.front() &&
                    CurrentTimeStamp() - start > kSecondsPerStep;
      if (!is_too_late && (MatchesEntry(GetLibrary(library)) ||
                           (searches_records && HasRecordWith(library, request.text)))) {
        draft.AddId(library);
      }
    });
    if (is_too_late) {
      draft.Save();
      return library;
    }
    if (!is_there) draft.AddMissed(library);
    draft.CountSearched();
  }
  draft.Save();
  return 0;
}

void HDBLibrarySearcher::PrepareMatch(const LibrarySearchRequest& request) {
  SetSearchText(request.text);
  ParseSearchText();
  items_.names.clear();
  if (request.in_name) items_.names.emplace_back("Name");
  if (request.in_memo) items_.names.emplace_back("Memo");
}

bool HDBLibrarySearcher::MatchesEntry(HDBDatabase& entry) {
  HTarget* folder = GetLibraryFolder(entry.GetOID());
  return !items_.HasNone() && folder && IsPartReadable(*folder) && Match(&entry);
}
