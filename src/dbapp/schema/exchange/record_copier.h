// A copier tells how records of its library become records of another: which field goes into which.
// The copying itself is the business of dbapp/search. Whoever copies opens the destination for
// writing first; here it is used as it is open.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "dbapp/core/design_part.h"

class HDBField;
class HDBRecordCopiers;

class HDBRecordCopier : public dbapp::DesignPart {
 public:
  static constexpr char kClassName[] = "DBRecordCopier";

  struct FieldPair {
    uint32_t source;
    uint32_t destination;
  };

  using DesignPart::DesignPart;
  const char* GetClassName() const override { return kClassName; }
  // Pages also read "EnableCopy" and "CheckAlive".
  HValue GetProperty(const char* name) override;

  // kErrorBlankText for a name that is not UTF-8; one that another copier has throws
  // kErrorCopierNameTaken.
  void SetName(const HString& name, HDBRecordCopiers& copiers);
  void SetNameUnchecked(const HString& name) { SetPropertyString(dbapp::kPartName, name); }
  uint32_t GetDestinationId();
  // kErrorDestinationNotEditable unless the visitor may edit that library, kErrorFolderDenied
  // unless he may read its folder.
  void SetDestination(uint32_t library);

  // The pairs as plain objects with "SrcFID" and "DestFID", or null.
  HCollection* GetFieldMap();
  std::vector<FieldPair> ListFieldPairs();
  void ClearFieldMap();
  // Whether the types fit; kErrorObjectMissing for an unknown field.
  bool IsCompatible(uint32_t source, uint32_t destination);
  // kErrorCopyTypeMismatch when they do not, kErrorFieldPairedTwice when one of the two has a
  // partner already.
  void AddFieldPair(uint32_t source, uint32_t destination);
  // A field's partner, or null.
  HDBField* GetSourceFieldOf(uint32_t destination);
  HDBField* GetDestinationFieldOf(uint32_t source);

  // With the checks of the setters. The second gives the other a name that no member of the list
  // has.
  void CopyTo(HDBRecordCopier& other);
  void CopyToWithUniqueName(HDBRecordCopier& other, HDBRecordCopiers& copiers);

  // Whether the destination opens and all paired fields exist.
  bool CheckAlive();
  // Whether the visitor may copy: the destination is not deleted; he may edit it, see its folder
  // and create records in it; there are pairs, and he may read and write their fields.
  bool EnableCopy();
  // Before a batch. kErrorDestinationGone for a destination that is gone, kErrorSourceFieldGone and
  // kErrorDestinationFieldGone for a source or destination field that is, kErrorMayNotCopy when the
  // visitor may not copy, kErrorCopyTypeMismatch for types that no longer fit.
  void CheckReadyToCopy();

  // The editor reports each file that it copies. A request takes no further record once there are
  // ten, or 3 MB.
  void AddToTotal(int64_t file_size);
  bool HasCopiedEnoughFiles() const;

 private:
  // Null when it does not open.
  HTarget* FindDestinationRoot();
  HTarget& GetDestinationRoot();

  int32_t copied_files_ = 0;
  int64_t copied_bytes_ = 0;
};

class HDBRecordCopiers : public dbapp::PartList<HDBRecordCopier> {
 public:
  static constexpr char kClassName[] = "DBRecordCopiers";

  using PartList::PartList;
  const char* GetClassName() const override { return kClassName; }
  HDBRecordCopier* FindCopier(uint32_t id) { return FindPart(id); }
};

inline HObject* FindMemberById(HObject& list, uint32_t id) {
  return FindMember<HObject>(&list, id);
}

// "RecordCopiers" of the root.
HDBRecordCopiers* GetRecordCopiers(HTarget& root);
HDBRecordCopiers* GetRecordCopiersById(uint32_t library);
HDBRecordCopiers& GetOrCreateRecordCopiers(HTarget& root);
HDBRecordCopiers& GetOrCreateRecordCopiersById(uint32_t library);
void RemoveAllRecordCopiers(HTarget& root);
void RemoveAllRecordCopiersById(uint32_t library);

// For libraries that came in together and got new ids: each copier follows its destination to the
// id at the same place of the second list. One whose destination did not come along goes.
void RemapCopierDestinations(uint32_t library, std::span<const uint32_t> old_ids,
                             std::span<const uint32_t> new_ids);
