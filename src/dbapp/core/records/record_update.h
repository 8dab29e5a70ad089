#pragma once

#include <cstdint>
#include <functional>
#include <map>

#include "dbapp/core/indexes/field_value_map.h"

class HDBField;
class HDBRecord;
class HTarget;

namespace dbapp {

// One change of a record. While it lives, whoever holds it gives the record any values and
// properties; when it ends, every index of the library and every creator's copy has followed:
//
//   RecordUpdate update(root, record);
//   TouchRecordModified(root, record);
//   record.SetValueAt(field, value);
//
// The creator of a stored record changes through SetRecordCreator alone. After an error the indexes
// stay as they are, since a request that fails saves nothing.
class RecordUpdate {
 public:
  // Changes a stored record.
  RecordUpdate(HTarget& root, HDBRecord& record);
  // Makes a record with the next number, as of now: by the visitor, or by whom `set_creator` notes
  // in it. It fails as AddLibraryRecord does.
  explicit RecordUpdate(HTarget& root, const std::function<void(HDBRecord& record)>& set_creator =
                                           NoteVisitorAsCreator);
  ~RecordUpdate() noexcept(false);
  RecordUpdate(const RecordUpdate&) = delete;
  RecordUpdate& operator=(const RecordUpdate&) = delete;

  HDBRecord& GetRecord() const { return record_; }
  // Lets the index of a field follow at once, for who asks it before the end, as
  // HDBField::CheckNotDuplicate does.
  void FollowValue(HDBField& field);

  static void NoteVisitorAsCreator(HDBRecord& record);

 private:
  HTarget& root_;
  HDBRecord& record_;
  FieldValueMap before_;
  bool is_new_;
  // The values under which the indexes of these fields have the record by now.
  std::map<uint32_t, HValue> followed_;
  int errors_at_start_;
};

}  // namespace dbapp
