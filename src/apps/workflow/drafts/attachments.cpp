#include "apps/workflow/drafts/attachments.h"

#include <algorithm>

#include "apps/notify/stamps.h"
#include "apps/workflow/forms/items.h"
#include "apps/workflow/store.h"
#include "foundation/error_codes.h"
#include "foundation/exception.h"
#include "objectdb/model/persist.h"
#include "objectdb/stores/database.h"
#include "server/file_steps.h"
#include "server/mime_types.h"
#include "server/paths.h"
#include "server/sent_arguments.h"
#include "server/stored.h"
#include "server/system.h"
#include "server/uploads.h"
#include "system/login_user.h"
#include "system/personal_logic.h"

using namespace workflow;

namespace {

struct Place {
  const char* area;
  uint32_t id;
  uint32_t second_id;
};

Place GetPlace(HObject& record) {
  const HPersist* stored = AsPersist(&record);
  if (!stored) throw HServerException(kErrorInternal);
  if (stored->GetDatabase() == GetCurrentSystem().GetDatabase("WorkFlow")) {
    return {"WorkFlow", record.GetOID(), 0};
  }
  return {"Personal", RequireLoginUserId(), record.GetOID()};
}

HObject& NewRecord(HObject& work) {
  HObject& record = AddMember(GetOrCreateList(work, kFiles));
  record.SetProperty("TimeStamp", notify::GetNow());
  return record;
}

void RemoveBytes(HObject& record) {
  const auto [area, id, second_id] = GetPlace(record);
  GetFileSteps().RemoveStoredFile(area, id, second_id);
}

enum class Transfer { kCopy, kMove };

HObject& TransferTo(HObject& target, HObject& original, Transfer transfer) {
  HObject& record = NewRecord(target);
  CopyProperties(record, original, {"FileName", "Type", "SubType", "Size"});
  const Place from = GetPlace(original), to = GetPlace(record);
  GetFileSteps().CopyStoredFileTo(from.area, from.id, from.second_id, to.area, to.id, to.second_id,
                                  transfer == Transfer::kMove);
  return record;
}

}  // namespace

HObject& WorkFlowAddAttachment(HObject& work, HFileItem& upload) {
  HObject& record = NewRecord(work);
  record.SetPropertyString("FileName", upload.GetFileName());
  record.SetPropertyString("Type", upload.main_type);
  record.SetPropertyString("SubType", upload.subtype);
  record.SetPropertyDWord("Size", upload.GetSize());
  const auto [area, id, second_id] = GetPlace(record);
  GetFileSteps().AddStoredFile(&upload.file, area, id, second_id);
  return record;
}

HObject& WorkFlowAddDraftFile(HObject& work, uint32_t draft_id) {
  HObject& record = TransferTo(work, HPersonalLogic::GetDraftFile(draft_id), Transfer::kCopy);
  HMIMEFile type;
  type.SetFileName(record.GetProperty("FileName").GetString());
  record.SetPropertyString("Type", type.GetMainType());
  record.SetPropertyString("SubType", type.GetSubType());
  return record;
}

void WorkFlowAttachUploads(HObject& work, std::span<const uint32_t> item_fields) {
  const HMultiPart& uploads = HMultiPart::GetInstance();
  for (HFileItem& upload : uploads) {
    const auto is_it = [&](uint32_t field) {
      return uploads.GetFileItemByNumber(field) == &upload;
    };
    if (std::ranges::none_of(item_fields, is_it)) WorkFlowAddAttachment(work, upload);
  }
  for (const uint32_t id : GetSentIds("DraftAttachment")) WorkFlowAddDraftFile(work, id);
}

void WorkFlowRemoveAttachment(HObject& work, uint32_t record_id) {
  HCollection* records = AsCollection(work.GetObject(kFiles));
  HObject* record = records ? records->GetByOID(record_id) : nullptr;
  if (!record) return;
  RemoveBytes(*record);
  records->Remove(record);
}

void WorkFlowRemoveWorkFiles(HObject& work) {
  for (HObject* record : ListMembers(work.GetObject(kFiles))) RemoveBytes(*record);
}

HObject& WorkFlowCopyAttachment(HObject& target, HObject& source, uint32_t record_id) {
  HObject& original = Require(FindMember(&GetOrCreateList(source, kFiles), record_id));
  HObject& record = TransferTo(target, original, Transfer::kCopy);
  const auto [area, id, second_id] = GetPlace(original);
  record.SetPropertyDWord("Size",
                          static_cast<uint32_t>(GetAttachedFileSizeByIds(area, id, second_id)));
  return record;
}

HObject& WorkFlowMoveAttachment(HObject& target, HObject& source, uint32_t record_id) {
  HCollection& records = GetOrCreateList(source, kFiles);
  HObject& record = TransferTo(target, Require(FindMember(&records, record_id)), Transfer::kMove);
  records.RemoveByOID(record_id);
  return record;
}

namespace workflow {

std::vector<uint32_t> ListItemAttachments(HObject& work) {
  std::vector<uint32_t> ids;
  for (HObject* item : ListMembers(work.GetObject(kItems))) {
    if (GetType(*item) == ItemType::kFile && HasValue(*item, kValue)) {
      ids.push_back(item->GetProperty(kValue).GetDWord());
    }
  }
  return ids;
}

std::vector<uint32_t> ListGeneralAttachments(HObject& work) {
  const std::vector<uint32_t> of_items = ListItemAttachments(work);
  std::vector<uint32_t> ids;
  for (HObject* record : ListMembers(work.GetObject(kFiles))) {
    if (!std::ranges::count(of_items, record->GetOID())) ids.push_back(record->GetOID());
  }
  return ids;
}

}  // namespace workflow
