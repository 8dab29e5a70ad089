#include "dbapp/schema/exchange/record_copier.h"

#include <algorithm>

#include "dbapp/core/access/access_list.h"
#include "dbapp/core/access/rights.h"
#include "dbapp/core/errors.h"
#include "dbapp/core/fields/field.h"
#include "dbapp/core/fields/time_calculator.h"
#include "dbapp/core/library.h"
#include "dbapp/core/names.h"

using namespace dbapp;

namespace {

constexpr char kCopiers[] = "RecordCopiers";
constexpr char kDestination[] = "DID";
constexpr char kSourceField[] = "SrcFID";
constexpr char kDestinationField[] = "DestFID";

constexpr int32_t kMostFilesPerBatch = 10;
constexpr int64_t kMostBytesPerBatch = 3 * 1024 * 1024;

constexpr Named<bool (HDBRecordCopier::*)()> kTests[] = {
    {"EnableCopy", &HDBRecordCopier::EnableCopy},
    {"CheckAlive", &HDBRecordCopier::CheckAlive},
};

// A calculation with times must have a result.
bool MayCopy(HDBField& field, HDBFieldType destination) {
  const HDBFieldType type = field.GetTypeCode();
  const HDBFieldType type_of_values = GetTypeOfValues(field);
  return type_of_values != HDBFieldType::kUnknown &&
         MayCopyType(type == HDBFieldType::kTimeCalc ? type_of_values : type, destination);
}

bool IsFolderReadable(uint32_t library) {
  HTarget* folder = GetLibraryFolder(library);
  return folder && IsPartReadable(*folder);
}

}  // namespace

HValue HDBRecordCopier::GetProperty(const char* name) {
  if (const auto* test = FindNamed(kTests, name)) return TrueOrEmpty((this->**test)());
  return HTarget::GetProperty(name);
}

void HDBRecordCopier::SetName(const HString& name, HDBRecordCopiers& copiers) {
  CheckPartName(copiers, name, kErrorCopierNameTaken, GetOID());
  SetNameUnchecked(name);
}

uint32_t HDBRecordCopier::GetDestinationId() { return ReadId(kDestination); }

void HDBRecordCopier::SetDestination(uint32_t library) {
  if (!HasEditAccessById(library)) throw HQXException(kErrorDestinationNotEditable);
  if (!IsFolderReadable(library)) throw HQXException(kErrorFolderDenied);
  SetPropertyDWord(kDestination, library);
}

HCollection* HDBRecordCopier::GetFieldMap() { return AsCollection(GetObject(kFieldIdsKey)); }

std::vector<HDBRecordCopier::FieldPair> HDBRecordCopier::ListFieldPairs() {
  std::vector<FieldPair> pairs;
  for (HObject* pair : ListMembers<HObject>(GetObject(kFieldIdsKey))) {
    pairs.push_back({pair->GetProperty(kSourceField).GetDWord(),
                     pair->GetProperty(kDestinationField).GetDWord()});
  }
  return pairs;
}

void HDBRecordCopier::ClearFieldMap() {
  if (HCollection* pairs = GetFieldMap()) pairs->RemoveAll();
}

bool HDBRecordCopier::IsCompatible(uint32_t source, uint32_t destination) {
  return MayCopy(GetField(GetOwnRoot(), source),
                 GetField(GetDestinationRoot(), destination).GetTypeCode());
}

void HDBRecordCopier::AddFieldPair(uint32_t source, uint32_t destination) {
  if (!IsCompatible(source, destination)) throw HQXException(kErrorCopyTypeMismatch);
  for (const FieldPair& pair : ListFieldPairs()) {
    if (pair.source == source || pair.destination == destination) {
      throw HQXException(kErrorFieldPairedTwice);
    }
  }
  auto& pair = AddMember<HTarget>(GetOrCreateChild<HContainerList>(*this, kFieldIdsKey));
  pair.SetPropertyDWord(kSourceField, source);
  pair.SetPropertyDWord(kDestinationField, destination);
}

HDBField* HDBRecordCopier::GetSourceFieldOf(uint32_t destination) {
  for (const FieldPair& pair : ListFieldPairs()) {
    if (pair.destination == destination) return FindLibraryField(GetOwnRoot(), pair.source);
  }
  return nullptr;
}

HDBField* HDBRecordCopier::GetDestinationFieldOf(uint32_t source) {
  for (const FieldPair& pair : ListFieldPairs()) {
    if (pair.source == source) return FindLibraryField(GetDestinationRoot(), pair.destination);
  }
  return nullptr;
}

void HDBRecordCopier::CopyTo(HDBRecordCopier& other) {
  const std::vector<FieldPair> pairs = ListFieldPairs();
  other.SetNameUnchecked(GetName());
  other.SetDestination(GetDestinationId());
  other.ClearFieldMap();
  for (const FieldPair& pair : pairs) other.AddFieldPair(pair.source, pair.destination);
}

void HDBRecordCopier::CopyToWithUniqueName(HDBRecordCopier& other, HDBRecordCopiers& copiers) {
  CopyTo(other);
  other.SetNameUnchecked(MakeUniqueName(*this, copiers));
}

bool HDBRecordCopier::CheckAlive() {
  HTarget* destination = FindDestinationRoot();
  return destination && std::ranges::all_of(ListFieldPairs(), [&](const FieldPair& pair) {
           return FindLibraryField(GetOwnRoot(), pair.source) &&
                  FindLibraryField(*destination, pair.destination);
         });
}

bool HDBRecordCopier::EnableCopy() {
  const uint32_t library = GetDestinationId();
  if (!CheckAlive() || !HasEditAccessById(library) || IsLibraryDeletedById(library) ||
      !IsFolderReadable(library)) {
    return false;
  }
  HTarget& destination = GetDestinationRoot();
  const auto is_permitted = [&](const FieldPair& pair) {
    return IsReadPermitted(GetField(GetOwnRoot(), pair.source)) &&
           IsWritePermitted(GetField(destination, pair.destination));
  };
  const std::vector<FieldPair> pairs = ListFieldPairs();
  return IsPermitted(destination, HDBRights::kCreate) && !pairs.empty() &&
         std::ranges::all_of(pairs, is_permitted);
}

void HDBRecordCopier::CheckReadyToCopy() {
  HTarget* destination = FindDestinationRoot();
  if (!destination || IsLibraryDeletedById(GetDestinationId())) {
    throw HQXException(kErrorDestinationGone);
  }
  const std::vector<FieldPair> pairs = ListFieldPairs();
  for (const FieldPair& pair : pairs) {
    if (!FindLibraryField(GetOwnRoot(), pair.source)) throw HQXException(kErrorSourceFieldGone);
    if (!FindLibraryField(*destination, pair.destination)) {
      throw HQXException(kErrorDestinationFieldGone);
    }
  }
  if (!EnableCopy()) throw HQXException(kErrorMayNotCopy);
  for (const FieldPair& pair : pairs) {
    if (!IsCompatible(pair.source, pair.destination)) throw HQXException(kErrorCopyTypeMismatch);
  }
}

void HDBRecordCopier::AddToTotal(int64_t file_size) {
  ++copied_files_;
  copied_bytes_ += file_size;
}

bool HDBRecordCopier::HasCopiedEnoughFiles() const {
  return copied_files_ >= kMostFilesPerBatch || copied_bytes_ >= kMostBytesPerBatch;
}

HTarget* HDBRecordCopier::FindDestinationRoot() {
  try {
    return &GetDestinationRoot();
  } catch (const HServerException& error) {
    // One that is only busy is not gone.
    if (error.GetCode() == kErrorBusy) throw;
    return nullptr;
  }
}

HTarget& HDBRecordCopier::GetDestinationRoot() {
  return GetLibraryRoot(GetDestinationId(), LibraryMode::kAsOpen);
}

HDBRecordCopiers* GetRecordCopiers(HTarget& root) {
  return FindChild<HDBRecordCopiers>(root, kCopiers);
}

HDBRecordCopiers* GetRecordCopiersById(uint32_t library) {
  return GetRecordCopiers(GetLibraryRoot(library, LibraryMode::kAsOpen));
}

HDBRecordCopiers& GetOrCreateRecordCopiers(HTarget& root) {
  return GetOrCreateChild<HDBRecordCopiers>(root, kCopiers);
}

HDBRecordCopiers& GetOrCreateRecordCopiersById(uint32_t library) {
  return GetOrCreateRecordCopiers(GetLibraryRoot(library));
}

void RemoveAllRecordCopiers(HTarget& root) {
  if (HDBRecordCopiers* copiers = GetRecordCopiers(root)) copiers->RemoveAll();
}

void RemoveAllRecordCopiersById(uint32_t library) {
  RemoveAllRecordCopiers(GetLibraryRoot(library));
}

void RemapCopierDestinations(uint32_t library, std::span<const uint32_t> old_ids,
                             std::span<const uint32_t> new_ids) {
  HDBRecordCopiers* copiers = GetRecordCopiers(GetLibraryRoot(library));
  for (auto* copier : ListMembers<HDBRecordCopier>(copiers)) {
    const auto place = static_cast<size_t>(std::ranges::find(old_ids, copier->GetDestinationId()) -
                                           old_ids.begin());
    if (place < std::min(old_ids.size(), new_ids.size())) {
      copier->SetDestination(new_ids[place]);
    } else {
      copiers->RemoveByOID(copier->GetOID());
    }
  }
}
