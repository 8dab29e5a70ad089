#include "dbapp/search/drafts/library_search_draft.h"

#include <algorithm>
#include <map>
#include <span>

#include "dbapp/schema/temp_file_key.h"
#include "dbapp/search/drafts/draft_file.h"
#include "foundation/page_state.h"
#include "foundation/values/named_table.h"

using namespace dbapp;

namespace {

constexpr size_t kCountLines = 2;
constexpr char kMissed = '?';

struct OpenDrafts {
  std::map<HString, HDBLibrarySearchDraft*> by_key;
};

class IdIterator : public HVectorIterator {
 public:
  explicit IdIterator(const std::vector<uint32_t>& ids) : ids_(ids) {}

  bool HasNext() override { return position_ < ids_.size(); }
  HValue Next() override { return HasNext() ? HValue(ids_[position_++]) : HValue(); }

 private:
  const std::vector<uint32_t>& ids_;
  size_t position_ = 0;
};

}  // namespace

void HDBLibrarySearchIDs::AddId(uint32_t library) {
  if (!Contains(library)) ids_.push_back(library);
}

HView HDBLibrarySearchIDs::GetInterface(HInterfaceKind kind) {
  if (kind == HInterfaceKind::kVector) return static_cast<HVector*>(this);
  return nullptr;
}

bool HDBLibrarySearchIDs::Contains(const HValue& library) const {
  return std::ranges::find(ids_, library.GetDWord()) != ids_.end();
}

std::unique_ptr<HVectorIterator> HDBLibrarySearchIDs::GetIterator() const {
  return std::make_unique<IdIterator>(ids_);
}

HDBLibrarySearchDraft::HDBLibrarySearchDraft() : key_(HDBTempFileKey().GetText()) {}

HDBLibrarySearchDraft::HDBLibrarySearchDraft(const HString& key) : key_(key) {
  const DraftLines lines = ReadDraftFileOfKey(key);
  if (lines.size() < kCountLines) return;
  library_count_ = HValue(lines[0]).GetLong();
  searched_count_ = HValue(lines[1]).GetLong();
  for (const HString& line : std::span(lines).subspan(kCountLines)) {
    if (line.GetFirstChar() == kMissed) {
      AddMissed(HValue(line.MidFrom(1)).GetDWord());
    } else {
      AddId(HValue(line).GetDWord());
    }
  }
}

HValue HDBLibrarySearchDraft::GetProperty(const char* name) {
  constexpr Named<int32_t HDBLibrarySearchDraft::*> kCounts[] = {
      {"LibCount", &HDBLibrarySearchDraft::library_count_},
      {"Count", &HDBLibrarySearchDraft::searched_count_},
  };
  const auto* count = FindNamed(kCounts, name);
  return count ? HValue(this->**count) : HValue();
}

HObject* HDBLibrarySearchDraft::GetObject(const char* name) {
  constexpr Named<HDBLibrarySearchIDs HDBLibrarySearchDraft::*> kLists[] = {
      {"dids", &HDBLibrarySearchDraft::hits_},
      {"missed", &HDBLibrarySearchDraft::missed_},
  };
  const auto* list = FindNamed(kLists, name);
  return list ? &(this->**list) : nullptr;
}

void HDBLibrarySearchDraft::Restart(int32_t library_count) {
  library_count_ = library_count;
  searched_count_ = 0;
  hits_.Clear();
  missed_.Clear();
}

void HDBLibrarySearchDraft::Save() const {
  DraftLines lines = {HString::Formatted("%d", library_count_),
                      HString::Formatted("%d", searched_count_)};
  for (const uint32_t library : GetHits()) lines.push_back(HString::Formatted("%lu", library));
  for (const uint32_t library : missed_.GetIds()) {
    lines.push_back(HString::Formatted("%c%lu", kMissed, library));
  }
  WriteDraftFileOfKey(key_, lines);
}

HDBLibrarySearchDraft& GetLibrarySearchDraft(const HString& key) {
  HDBLibrarySearchDraft*& draft = GetPageState<OpenDrafts>().by_key[key];
  if (!draft) draft = &HDBObjectCreator::Make<HDBLibrarySearchDraft>(key);
  return *draft;
}
