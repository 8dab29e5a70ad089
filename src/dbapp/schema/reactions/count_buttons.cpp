/*
 * Keeps, for each record and count button, a child list of the users who have pressed it, and can
 * empty them for a whole library. Reading and removing share GetUsersKey, so changing its format
 * would cut off the lists already stored.
 */
#include "dbapp/schema/reactions/count_buttons.h"

#include "dbapp/core/fields/field.h"
#include "dbapp/core/indexes/field_index.h"
#include "dbapp/core/indexes/sort_definitions.h"
#include "dbapp/core/library.h"
#include "dbapp/core/records/record_walk.h"
#include "dbapp/core/records/records.h"
#include "server/stored.h"

namespace {

// Field 7 has its list under "CountButtonUsers_7".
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

void ResetCountButtons(uint32_t library) {
  const std::vector<uint32_t> buttons =
      dbapp::ListFieldIds(GetLibraryRoot(library), {HDBFieldType::kCountButton});
  // Spares a library without count buttons the rewriting of all its records.
  if (buttons.empty()) return;
  dbapp::RewriteAllRecords(library, [&buttons](HTarget&, HDBRecord& record) {
    for (const uint32_t button : buttons) {
      // Value and list go together, so that no count remains without its users.
      record.RemoveValueAt(button);
      RemoveCountButtonUsers(record, button);
    }
  });
  // Must follow the rewriting, so that sorting and indexes are built from the emptied values.
  RebuildSortedFields(library, buttons);
  RebuildCompositeIndexesForFields(library, buttons);
}
