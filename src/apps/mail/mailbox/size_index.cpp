#include "apps/mail/mailbox/size_index.h"

#include "apps/mail/layout.h"
#include "apps/mail/mailbox/folders.h"
#include "apps/objects/offset_item.h"
#include "foundation/error_codes.h"
#include "server/named_objects.h"

using namespace mail;

namespace {

constexpr char kSizeIndex[] = "SizeIndex";

}  // namespace

HValue HMailDWordCollection::CallMethod(const char* name, const HArgs& arguments) {
  if (!name || !IsSameName(name, "GetOffsetItem")) return HValue();
  return GetOffsetItem(
      *GetMap(), HWalkOrder::kOldestFirst, arguments,
      [](const HDWordItem& entry) { return entry.oid; },
      [](const HDWordItem& entry) { return entry.key; });
}

HMailDWordRelation* mail::FindSizeIndex(HTarget& folder) {
  return dynamic_cast<HMailDWordRelation*>(folder.GetRelationOfKind(kSizeIndex, kKeyed));
}

namespace HMailLogic {

HMailDWordRelation& GetSizeIndex(HTarget& folder) {
  if (HMailDWordRelation* index = FindSizeIndex(folder)) return *index;
  GetOrCreateRelation(&folder, kSizeIndex, kKeyed, kSizeFolder, HMailDWordRelation::kClassName);
  HMapWalk elements(FindListing(folder, kByCreation), HWalkOrder::kOldestFirst);
  while (HObject* element = elements.Next()) {
    AddSizeKey(folder, *element, element->GetProperty(kSize).GetDWord());
  }
  return *FindSizeIndex(folder);
}

void BuildSizeIndex(const HValue& folder) {
  GetSizeIndex(GetFolder(ResolveFolderID(folder, mailer::Strictness::kStrict)));
}

void AddSizeKey(HTarget& folder, HObject& element, uint32_t size) {
  HMailDWordRelation* index = FindSizeIndex(folder);
  if (index && !index->Add(size, &element)) throw HServerException(kErrorInternal);
}

void UpdateSizeKey(HTarget& folder, HObject& element, uint32_t old_size, uint32_t new_size) {
  HMailDWordRelation* index = FindSizeIndex(folder);
  if (index && !index->ChangeKey(old_size, element.GetOID(), new_size)) {
    throw HServerException(kErrorInternal);
  }
}

}  // namespace HMailLogic
