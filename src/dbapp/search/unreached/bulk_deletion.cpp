#include "dbapp/search/unreached/bulk_deletion.h"

#include "dbapp/core/library.h"
#include "dbapp/core/records/records.h"
#include "dbapp/schema/records/record_removal.h"
#include "dbapp/search/drafts/search_draft.h"
#include "dbapp/search/logs/log_writers.h"
#include "dbapp/search/notices/events.h"
#include "dbapp/search/tasks/task_search.h"

using namespace dbapp;

namespace {

int32_t CountRecords(uint32_t library) {
  return GetOrCreateRecords(GetLibraryRoot(library)).GetEntryCount();
}

void DeleteOneByOne(uint32_t library, const RecordSelection& selection) {
  for (uint32_t position = 0; DeleteRecordsStep(library, selection, position);) {
  }
}

void DeleteByDraftFile(uint32_t library, const HString& key) {
  HDBSearchDraft draft;
  draft.LoadFromKey(key);
  DeleteOneByOne(library, {.draft = &draft});
}

void DeleteBySelector(uint32_t library, const HValue& selector) {
  const bool means_all = selector.IsEmpty() || IsSameName(selector.View(), "all");
  if (means_all && MayClearLibrary(GetLibraryRoot(library))) {
    ClearLibraryRecordsById(library, RunningNumbers::kStartAgain);
  } else if (IsTaskSearchRequest()) {
    HDBSearchDraft filter;
    BuildTaskSearchDraftFromRequest(library, filter);
    DeleteOneByOne(library, {.draft = &filter});
  } else if (means_all) {
    DeleteOneByOne(library, {});
  }
}

}  // namespace

void DeleteRecords(uint32_t library, const HString& search_text, const HString& draft_key,
                   const HValue& query) {
  // This also opens the library for writing, before a search opens it for reading.
  const int32_t count = CountRecords(library);

  const uint32_t query_id = query.GetType() == HValue::kLong ? query.GetDWord() : 0;
  if (search_text.IsEmpty() && !draft_key.IsEmpty()) {
    DeleteByDraftFile(library, draft_key);
  } else if (!search_text.IsEmpty() || query_id != 0) {
    DeleteOneByOne(library, {.search_text = search_text, .query = query_id});
  } else {
    DeleteBySelector(library, query);
  }

  if (CountRecords(library) == count) return;
  NotifyRecordsDeleted(library);
  HDBDeleteAllLogWriter log(library);
  log.query = query_id;
  log.quick_search = search_text;
  log.Write();
}
