#include "dbapp/schema/records/record_list.h"

#include "dbapp/core/access/rights.h"
#include "dbapp/core/fields/field.h"
#include "dbapp/core/fields/time_calculator.h"
#include "dbapp/core/indexes/creator_index.h"
#include "dbapp/core/indexes/sort_definitions.h"
#include "dbapp/core/indexes/time_indexes.h"
#include "dbapp/core/library.h"
#include "dbapp/core/records/records.h"
#include "server/stored.h"
#include "server/system.h"

using namespace dbapp;

namespace {

// An order tells about the values that it goes by.
bool MaySortBy(HTarget& root, uint32_t id) {
  if (FindSortDefinition(root, id)) return AreSortFieldsReadable(root, id);
  HDBField* field = FindLibraryField(root, id);
  return !field || IsPartReadable(*field);
}

RecordOrder ChooseOrder(HTarget& root, const RecordListRequest& request) {
  const RecordOrder& wanted = request.order;
  const RecordOrder by_number = {.ascending = wanted.ascending};
  const uint32_t id = wanted.GetId();
  if (request.rights != HDBRights::kFull && !MaySortBy(root, id)) return by_number;

  HDBField* field = FindLibraryField(root, id);
  // A library's default may still name a field that was deleted.
  if (!field) return id == 0 || FindSortDefinition(root, id) ? wanted : by_number;
  // It may also name one that has no index, or has lost it since.
  if (field->GetTypeCode() != HDBFieldType::kCurTimeCalc) {
    return field->HasSortIndex() ? wanted : by_number;
  }
  // The distance from now has no index. It goes by the date that it is calculated from, the other
  // way round when that is subtracted.
  HDBField* date = GetCurTimeCalcOperandField(root, *field);
  if (!date || !date->HasSortIndex()) return by_number;
  const bool is_subtracted = FindFormula(*field)->GetOperand(0).GetDWord() != date->GetOID();
  return {date->GetOID(), wanted.ascending != is_subtracted};
}

HObject* FindWholeIndex(HTarget& root, const RecordOrder& order) {
  if (order.IsByNumber()) return FindRecords(root);
  if (order.IsByChangeTime()) return root.GetObject(kChangeTimeIndexKey);
  if (order.IsByCreationTime()) return root.GetObject(kCreationTimeIndexKey);
  if (HTarget* definition = FindSortDefinition(root, order.GetId())) {
    return definition->GetObject(kSortIndexKey);
  }
  HDBField* field = FindLibraryField(root, order.GetId());
  return field ? field->FindIndex() : nullptr;
}

HString GetKeyOfCopy(const RecordOrder& order) {
  if (order.IsByNumber()) return kRecordsCopy;
  if (order.IsByChangeTime()) return kChangeTimeCopy;
  if (order.IsByCreationTime()) return kCreationTimeCopy;
  return GetCopyKey(order.GetId());
}

HObject* FindIndex(HTarget& root, const RecordOrder& order, int32_t rights) {
  switch (GetRecordScope(root, rights)) {
    case RecordScope::kAll:
      return FindWholeIndex(root, order);
    case RecordScope::kOwn:
      return FindVisitorCopy(root, GetKeyOfCopy(order));
    default:
      return nullptr;
  }
}

// Where a page begins tells how its head compares with the records that the visitor sees.
bool IsHeadHidden(HTarget& root, const RecordListRequest& request) {
  if (request.rights != HDBRights::kRead || request.head == 0) return false;
  if (GetRecordScope(root, request.rights) == RecordScope::kAll && !IsLimitedToQueries(root)) {
    return false;
  }
  HDBRecord* head = FindLibraryRecord(root, request.head);
  return !head || (!request.head_id.IsEmpty() && request.head_id.GetDWord() != head->GetOID()) ||
         !HasAccessToRecord(request.rights, GetLibraryIdOf(root), request.head, 0);
}

// The head of a page in any order but that of the plain map.
void SetHeadRecord(HObject& list, HTarget& root, const RecordOrder& order,
                   const RecordListRequest& request) {
  const bool is_hidden = !order.IsByNumber() && IsHeadHidden(root, request);
  HDBRecord* record = is_hidden ? nullptr : FindLibraryRecord(root, request.head);
  list.SetProperty("Seek", record != nullptr);
  list.SetProperty("HID", record ? request.head_id : HValue());
  if (!record) return;
  if (auto* composite = dynamic_cast<HDBCompositeIndexRowSet*>(&list)) {
    HTarget& definition = Require(FindSortDefinition(root, order.GetId()));
    composite->SetHead(*record, Require(AsVector(definition.GetObject(kSortEntriesKey))));
  } else {
    list.SetProperty("Head", order.GetSortValue(*record));
  }
}

// Sets all there is to set, so that nothing is left of an earlier list in the same order.
HObject* PrepareRowSet(uint32_t library, HObject& index, const RecordOrder& order,
                       const RecordListRequest& request) {
  HObject* list = index.GetObject("RowSet");
  if (!list) return nullptr;
  const bool searches = request.query || !request.search_text.IsEmpty();
  index.SetProperty("Reverse", !order.ascending);
  index.SetProperty("CanDeactivate", searches || request.is_whole_walk);
  index.SetProperty("CanIterate", request.is_whole_walk);
  AsCollection(list)->RemoveAll();
  list->SetProperty("DID", library);
  list->SetProperty("Access", searches);
  list->SetObject("SearchExpr", request.query);
  if (!request.query) list->SetProperty("SearchText", request.search_text);
  list->SetProperty("Rows", 0);
  list->SetProperty("Seek", 0);
  if (!request.is_whole_walk) SetDefaultListRows(*list);
  return list;
}

}  // namespace

HObject* BuildRecordRowSet(uint32_t library, const RecordListRequest& request) {
  HTarget& root = GetLibraryRoot(library, LibraryMode::kAsOpen);
  const RecordOrder order = ChooseOrder(root, request);

  if (request.query && !FindSortDefinition(root, order.GetId()) &&
      IsIndexSearchableQuery(library, *request.query, request.numbering, request.rights)) {
    HObject& found = IndexSearchByConditions(root, *request.query, order, request.rights);
    SetDefaultListRows(found);
    SetHeadRecord(found, root, order, request);
    return &found;
  }

  HObject* index = root.GetObject(kFieldsKey) ? FindIndex(root, order, request.rights) : nullptr;
  HObject* list = index ? PrepareRowSet(library, *index, order, request) : nullptr;
  if (!list) return nullptr;
  if (request.head_id.GetStringLength() > 0) {
    list->SetProperty("HID", request.head_id);
  } else if (!order.IsByNumber()) {
    SetHeadRecord(*list, root, order, request);
  } else if (request.head != 0) {
    list->SetProperty("Head", request.head);
  }
  return list;
}

void SetDefaultListRows(HObject& row_set) {
  constexpr int32_t kStandardRows = 20;
  constexpr int32_t kMostRows = 100;
  HTarget* user = GetCurrentLoginUser();
  HObject* settings = user ? user->GetObject("Config") : nullptr;
  const int32_t rows = settings ? settings->GetProperty("ListRows").GetLong() : 0;
  row_set.SetProperty("Rows", rows >= 1 && rows <= kMostRows ? rows : kStandardRows);
}
