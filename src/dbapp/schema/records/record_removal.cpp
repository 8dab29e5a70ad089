#include "dbapp/schema/records/record_removal.h"

#include "apps/comments/attach_files.h"
#include "dbapp/core/access/rights.h"
#include "dbapp/core/fields/field.h"
#include "dbapp/core/fields/numbering.h"
#include "dbapp/core/indexes/creator_index.h"
#include "dbapp/core/indexes/sort_definitions.h"
#include "dbapp/core/indexes/time_indexes.h"
#include "dbapp/core/library.h"
#include "dbapp/core/records/attachments.h"
#include "dbapp/core/records/record_walk.h"
#include "dbapp/core/records/records.h"
#include "dbapp/schema/queries/query.h"
#include "dbapp/schema/records/record_list.h"
#include "dbapp/schema/tasks/task_activities.h"
#include "foundation/files/directory.h"
#include "foundation/text/text_checks.h"
#include "server/stored.h"
#include "server/system.h"

using namespace dbapp;

namespace {

HObject* FindConditions(HTarget& root, const RecordSelection& selection) {
  if (!selection.search_text.IsEmpty()) return nullptr;
  if (selection.draft || selection.query == 0) return selection.draft;
  return &Require(FindMember<HObject>(GetLibraryQueriesOf(root), selection.query));
}

// The folders of fields and the files of comments are named by their ids.
void RemoveNumberedEntries(const HString& folder) {
  EnumerateDirectory(folder, kVisitAll, [](const HString& path, auto) {
    HString name;
    if (GetFileName(path, name) && IsDigits(name)) GetCurrentSystem().RemoveAfterCommit(path);
    return true;
  });
}

}  // namespace

void dbapp::RemoveRecord(HTarget& root, HDBRecord& record) {
  RemoveFromTimeIndexes(root, record);
  for (HDBField* field : ListFields(root)) {
    if (field->FindIndex()) field->RemoveFromIndex(record);
    if (field->GetTypeCode() == HDBFieldType::kFile) RemoveRecordFiles(record, field->GetOID());
  }
  for (HObject* comment : ListMembers<HObject>(record.GetObject(HDBRecord::kComments))) {
    RemoveAttachFiles(*comment, GetCommentFileArea(GetLibraryIdOf(root)));
  }
  RemoveFromCompositeIndexes(root, record);
  RemoveActivitiesOfRecord(root, record);
  GetOrCreateRecords(root).Remove(record.GetNumber(), record.GetOID());
}

bool dbapp::MayClearLibrary(HTarget& root) {
  return IsPartDeletable(root) && !IsLimitedToQueries(root);
}

bool DeleteRecordsStep(uint32_t library, const RecordSelection& selection, uint32_t& position) {
  HTarget& root = GetLibraryRoot(library);
  HObject* list = BuildRecordRowSet(library, {.head = position,
                                              .query = FindConditions(root, selection),
                                              .search_text = selection.search_text,
                                              .rights = HDBRights::kDelete});
  if (!list) return false;
  list->SetProperty("Rows", kRewriteBatchSize);
  position = list->GetProperty("Next").GetDWord();
  for (HDBRecord* record : ListMembers<HDBRecord>(list)) RemoveRecord(root, *record);
  if (position == 0) return false;
  CommitDatabaseAndClearTemplate(library);
  return true;
}

void ClearLibraryRecords(uint32_t id, HTarget& root, RunningNumbers numbers) {
  ClearTimeIndexes(root);
  for (HDBField* field : ListFields(root)) {
    if (HDBIndexMap* index = field->FindIndex()) index->RemoveAll();
    if (field->GetTypeCode() == HDBFieldType::kNumbering &&
        numbers == RunningNumbers::kStartAgain) {
      field->SetProperty(kNumberingNext, field->GetProperty(kNumberingStart));
      field->RemoveProperty(kNumberingWasChanged);
    }
  }
  ClearCompositeIndexes(root);
  DropCreatorIndex(root);
  RemoveAllTaskActivities(root);
  GetOrCreateRecords(root).RemoveAll();
  RemoveNumberedEntries(GetLibraryFileDirectory(id));
  RemoveNumberedEntries(GetLibraryFileDirectory(id) + "/" + kCommentFolder);
  root.RemoveProperty(kLastNumberKey);
}

void ClearLibraryRecordsById(uint32_t library, RunningNumbers numbers) {
  ClearLibraryRecords(library, GetLibraryRoot(library), numbers);
}
