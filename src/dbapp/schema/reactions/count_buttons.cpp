#include "dbapp/schema/reactions/count_buttons.h"

#include "dbapp/schema/library.h"
#include "dbapp/schema/records/records.h"
#include "server/stored.h"

namespace {

HString GetUsersKey(uint32_t field) { return HString::Formatted("CountButtonUsers_%lu", field); }

}  // namespace

HValues& GetCountButtonUsers(HObject& record, uint32_t field) {
  return GetOrCreateChild<HValues>(record, GetUsersKey(field).GetText());
}

HValues& GetRecordCountButtonUsers(uint32_t library, uint32_t record, uint32_t field) {
  HTarget& root = GetLibraryRoot(library, LibraryMode::kAsOpen);
  return GetCountButtonUsers(dbapp::GetRecord(root, record), field);
}

void RemoveCountButtonUsers(HObject& record, uint32_t field) {
  record.RemoveObject(GetUsersKey(field).GetText());
}

HString MakeCancelLabel(const HString& label) { return label + "を取り消す"; }
