#include "dbapp/search/unreached/copy_run.h"

#include "dbapp/core/library.h"
#include "dbapp/core/records/record.h"
#include "dbapp/core/records/record_walk.h"
#include "dbapp/core/records/records.h"
#include "dbapp/core/records/search_result.h"
#include "dbapp/schema/exchange/record_copier.h"
#include "dbapp/schema/records/record_list.h"
#include "dbapp/schema/temp_file_key.h"
#include "dbapp/search/drafts/search_draft.h"
#include "dbapp/search/notices/events.h"
#include "dbapp/values/unreached/copier_record_editor.h"

using namespace dbapp;

namespace {

constexpr int32_t kSecondsPerBatch = 10;

// Copies in another library are never met again, so such a copy needs no last record.
uint32_t ChooseLastRecord(HDBRecordCopier& copier) {
  const uint32_t library = GetLibraryIdOf(copier);
  if (copier.GetDestinationId() != library) return 0;
  return GetLibraryRoot(library).GetProperty(kLastNumberKey).GetDWord();
}

}  // namespace

RecordCopyRun::RecordCopyRun(HDBRecordCopier& copier) : copier_(copier) {
  // A search may follow a relation there, which would open it for reading. That it is gone is told
  // by the first batch.
  if (copier.CheckAlive()) GetLibraryRoot(copier.GetDestinationId());
}

RecordCopyRun::Progress RecordCopyRun::CopyAllRecords(const RecordCopyPlace& from) {
  return CopyListed({}, from);
}

RecordCopyRun::Progress RecordCopyRun::CopyRecordsByText(const HString& search_text,
                                                         const RecordCopyPlace& from) {
  return CopyListed({.search_text = search_text}, from);
}

RecordCopyRun::Progress RecordCopyRun::CopyRecordsByConditions(HObject& conditions,
                                                               const RecordCopyPlace& from) {
  return CopyListed({.query = &conditions}, from);
}

RecordCopyRun::Progress RecordCopyRun::CopyRecordsBySearchFile(const HString& key,
                                                               const RecordCopyPlace& from) {
  const std::optional<HString> path = HDBTempFileKey(key).GetPath();
  if (!path) throw HServerException(kErrorInternal);
  HDBSearchDraft draft;
  draft.Load(*path);
  return CopyRecordsByConditions(draft, from);
}

RecordCopyRun::Progress RecordCopyRun::CopyRecords(HObject& list, uint32_t last_record) {
  copier_.CheckReadyToCopy();
  if (last_record == 0) last_record = ChooseLastRecord(copier_);
  const auto is_due = [&](uint32_t number) { return last_record == 0 || number <= last_record; };
  list.SetProperty("Rows", kRewriteBatchSize);
  const RecordCopyPlace next_page{list.GetProperty("Next").GetDWord(), list.GetProperty("NID"),
                                  last_record};
  const std::vector<HDBRecord*> records = ListMembers<HDBRecord>(&list);

  HDBCopierRecordEditor editor(copier_.GetDestinationId(), copier_);
  const int32_t start = CurrentTimeStamp();
  for (HDBRecord* record : records) {
    if (!is_due(record->GetNumber())) continue;
    const bool is_late = record != records.front() && CurrentTimeStamp() - start > kSecondsPerBatch;
    if (is_late || copier_.HasCopiedEnoughFiles()) {
      return RecordCopyPlace{record->GetNumber(), record->GetOID(), last_record};
    }
    editor.CopyFrom(*record);
    if (counter_) ++*counter_;
  }
  if (next_page.record != 0 && is_due(next_page.record)) return next_page;
  Finish();
  return std::nullopt;
}

void RecordCopyRun::Finish() {
  if (!counter_ || *counter_ == 0) return;
  NotifyRecordsCopied(copier_.GetDestinationId(), GetLibraryIdOf(copier_), *counter_);
}

RecordCopyRun::Progress RecordCopyRun::CopyListed(RecordListRequest request,
                                                  const RecordCopyPlace& from) {
  request.order.ascending = true;
  request.head = from.record;
  request.head_id = from.id;
  HObject& list = Require(BuildRecordRowSet(GetLibraryIdOf(copier_), request));

  // What an index has found is listed from its start when the head record has gone meanwhile, or
  // when nothing is left behind it. Those records have been copied already.
  if (auto* found = dynamic_cast<HDBSearchResultCollection*>(&list); found && from.record != 0) {
    auto* last = dynamic_cast<HDBRecord*>(found->GetTail());
    if (last && last->GetNumber() < from.record) found->RemoveAll();
    found->SetProperty("Head", from.record);
  }
  return CopyRecords(list, from.last_record);
}
