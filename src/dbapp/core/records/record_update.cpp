/*
 * Encloses one change of a record: the constructor notes the old values, and the destructor
 * compares them with the new ones and moves the index entries. A new record is entered under its
 * creator and its times at once, while its field values wait for the end or for FollowValue.
 */
#include "dbapp/core/records/record_update.h"

#include <exception>

#include "dbapp/core/fields/field.h"
#include "dbapp/core/indexes/creator_index.h"
#include "dbapp/core/indexes/sort_definitions.h"
#include "dbapp/core/indexes/time_indexes.h"
#include "dbapp/core/library.h"
#include "dbapp/core/records/records.h"

namespace dbapp {

RecordUpdate::RecordUpdate(HTarget& root, HDBRecord& record)
    : root_(root),
      record_(record),
      before_(record),
      is_new_(false),
      errors_at_start_(std::uncaught_exceptions()) {}

RecordUpdate::RecordUpdate(HTarget& root, const std::function<void(HDBRecord& record)>& set_creator)
    : root_(root),
      record_(AddLibraryRecord(root)),
      before_(record_),
      is_new_(true),
      errors_at_start_(std::uncaught_exceptions()) {
  // Time and creator are set first, because the index calls below work from the record.
  SetDBTimeStamp(record_, HDBRecord::kCreationTime);
  set_creator(record_);
  AddToCreatorRecords(root, record_);
  if (HasCreateTimeIndex(root)) UpdateCreateTimeIndex(root, record_, kNewEntry);
  TouchRecordModified(root, record_);
}

RecordUpdate::~RecordUpdate() noexcept(false) {
  // Compared with the count at the start and not with 0, so an update made while another error
  // unwinds the stack still does its work.
  if (std::uncaught_exceptions() > errors_at_start_) return;
  for (HDBField* field : ListFields(root_)) FollowValue(*field);
  UpdateCompositeIndexes(root_, record_, is_new_ ? nullptr : &before_);
}

// If a stored 5 becomes 7, a call here moves the entry from 5 to 7 and notes 7. When the value is
// 9 at the end, the destructor moves it from 7 to 9. A new record has no entry to move until its
// first call.
void RecordUpdate::FollowValue(HDBField& field) {
  const uint32_t id = field.GetOID();
  const HValue value = record_.GetValueAt(id);
  const auto followed = followed_.find(id);
  const bool is_filed = !is_new_ || followed != followed_.end();
  const HValue old_value = followed != followed_.end() ? followed->second : before_.GetOldValue(id);
  if ((is_filed && value == old_value) || !field.HasSortIndex()) return;
  if (is_filed) {
    field.UpdateIndexFrom(record_, old_value);
  } else {
    field.UpdateIndex(record_);
  }
  followed_[id] = value;
}

void RecordUpdate::NoteVisitorAsCreator(HDBRecord& record) {
  SetDBUserStamp(record, HDBRecord::kCreatorId, HDBRecord::kCreatorName);
}

}  // namespace dbapp
