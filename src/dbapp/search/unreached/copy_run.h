// Copying many records into a library, a batch in each request.
#pragma once

#include <cstdint>
#include <optional>

#include "foundation/values/value.h"

class HDBRecordCopier;
struct RecordListRequest;

// Where a copy goes on: a record's number and its object id. The first batch has neither.
struct RecordCopyPlace {
  uint32_t record = 0;
  HValue id = {};
  // Of a copy within one library: the highest record number from before it began. All above are its
  // own copies, or came meanwhile, and are not copied. 0 for any other copy.
  uint32_t last_record = 0;
};

// Copies records of the copier's library that the visitor may read, from the lowest number up. Each
// operation copies one batch and answers where the next begins, or nothing once the copy is
// complete. A batch ends after 1,000 records, ten seconds, or when the copier has had enough files.
//
// They fail as HDBRecordCopier::CheckReadyToCopy and the editor do, and with kErrorObjectMissing
// when the visitor may list no records.
class RecordCopyRun {
 public:
  using Progress = std::optional<RecordCopyPlace>;

  // Opens the destination for writing.
  explicit RecordCopyRun(HDBRecordCopier& copier);

  // Every record that is copied adds 1 to the counter, which the caller carries from one request to
  // the next. Without a counter nobody is told about the copy.
  void SetCounter(int32_t* counter) { counter_ = counter; }

  Progress CopyAllRecords(const RecordCopyPlace& from);
  Progress CopyRecordsByText(const HString& search_text, const RecordCopyPlace& from);
  // Those of a stored query or a search draft.
  Progress CopyRecordsByConditions(HObject& conditions, const RecordCopyPlace& from);
  Progress CopyRecordsByConditionsAgain(HObject& conditions, const RecordCopyPlace& from) {
    return CopyRecordsByConditions(conditions, from);
  }
  // kErrorInternal for a key that names no file.
  Progress CopyRecordsBySearchFile(const HString& key, const RecordCopyPlace& from);
  // From the head of a list that BuildRecordRowSet has made, with the last place's `last_record`.
  Progress CopyRecords(HObject& list, uint32_t last_record = 0);

  // Tells those whom the destination's rules name, if a record was copied. The last batch does so
  // by itself.
  void Finish();

 private:
  Progress CopyListed(RecordListRequest request, const RecordCopyPlace& from);

  HDBRecordCopier& copier_;
  int32_t* counter_ = nullptr;
};
