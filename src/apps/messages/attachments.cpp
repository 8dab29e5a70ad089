#include "apps/messages/attachments.h"

#include <algorithm>

#include "apps/comments/follows.h"
#include "apps/files/errors.h"
#include "apps/files/file_changes.h"
#include "apps/files/size_limits.h"
#include "apps/files/trash.h"
#include "apps/messages/stored.h"
#include "objectdb/model/container_list.h"
#include "server/stored.h"
#include "server/system.h"
#include "server/uploads.h"
#include "system/login_user.h"
#include "system/personal_logic.h"

using namespace messages;

namespace {

// The list is made here and not of the form's fields, which anybody could add to.
uint32_t Protect(uint32_t file_id, const FileTarget& target) {
  HProperties levels;
  const auto give = [&levels](uint32_t user_id, int32_t level) {
    levels.SetValue(HString::Formatted("%lu", user_id), level);
  };
  for (const uint32_t id : target.readers) give(id, kReads);
  for (const uint32_t id : target.owners) give(id, kManages);
  give(RequireLoginUserId(), kManages);
  CabinetStoreFileAccess(file_id, levels);
  return file_id;
}

uint32_t AddUpload(HFileItem& upload, const MessageForm& form, const FileTarget& target) {
  const CabinetFileDetails details{.group = form.GetText(key::kCreatorGroup)};
  return Protect(CabinetAddUploadedFile(details, upload, target.folder), target);
}

std::vector<uint32_t> ListFileIds(HObject& holder) {
  std::vector<uint32_t> ids = ListIds(holder.GetObject(key::kFileIds));
  const uint32_t single = GetId(holder, key::kFileId);
  if (single != 0 && std::ranges::count(ids, single) == 0) ids.push_back(single);
  return ids;
}

void RemoveHiddenFile(uint32_t file_id, FileRights rights, MessageActor actor) {
  if (!CabinetIsFileInHiddenFolder(file_id)) return;
  CabinetRemoveFile(file_id, {.skip_access_check = rights == FileRights::kSkipped,
                              .allow_without_login = actor == MessageActor::kSystem});
}

void RemoveOlderFile(MessageKind kind, uint32_t id) {
  GetCurrentSystem().GetFileTransaction().RemoveStoredFile(GetMessageStoreName(kind), id);
}

template <class LevelOf>
void SetThreadAccess(HObject& message, std::span<const uint32_t> user_ids, LevelOf level_of) {
  if (user_ids.empty()) return;
  for (HTarget* file : ListThreadFiles(message)) {
    HRecord* access = AsRecord(file->GetObject(key::kAccess));
    if (!access || !CabinetIsFileInHiddenFolder(file->GetOID())) continue;
    for (const uint32_t id : user_ids) access->SetValueAt(id, level_of(*file, id));
  }
}

}  // namespace

HTarget& GetMessageAttachmentFolder() { return CabinetGetHiddenFolder("Message"); }

void RemoveAttachmentsFromForm(HTarget& message, MessageKind kind, const MessageForm& form,
                               FileRights rights) {
  for (const uint32_t id : form.GetIds("DeleteFileIDs")) {
    if (ListHolds(message, key::kFileIds, id)) RemoveHiddenFile(id, rights, MessageActor::kUser);
  }
  HCollection* older = AsCollection(message.GetObject(key::kOlderFiles));
  for (const uint32_t id : form.GetIds("DeleteFiles")) {
    if (older && older->RemoveByOID(id)) RemoveOlderFile(kind, id);
  }
  ForgetRemovedFiles(message);
}

namespace messages {

FileTarget GetFileTargetOf(HObject& message) {
  FileTarget target{GetMessageAttachmentFolder().GetOID(),
                    ListIds(message.GetObject(key::kReceiverIds))};
  target.readers.push_back(GetId(message, key::kCreatorId));
  return target;
}

void CheckDraftSizes(std::span<const uint32_t> draft_ids, uint32_t folder_id) {
  if (DraftFilesExceedLimit(draft_ids, CabinetGetFolderSizeLimit(folder_id))) {
    throw HQXException(cabinet::kErrorAttachmentTooLarge);
  }
}

void AttachDrafts(HObject& holder, const MessageForm& form, const FileTarget& target) {
  const std::vector<uint32_t> drafts = form.GetDraftIds();
  if (drafts.empty()) return;
  CheckDraftSizes(drafts, target.folder);
  for (const uint32_t draft : drafts) {
    const uint32_t id = AddDraftToFolder(draft, target.folder, form.GetText(key::kCreatorGroup));
    if (id == 0) throw HServerException(kErrorFileMissing);
    const uint32_t kept = Protect(id, target);
    AddOnce(GetOrCreateValues(holder, key::kFileIds), kept);
  }
}

void AttachFiles(HObject& holder, const MessageForm& form, const FileTarget& target) {
  if (!form.GetUploads()) return AttachDrafts(holder, form, target);
  for (HFileItem& upload : *form.GetUploads()) {
    const uint32_t added = AddUpload(upload, form, target);
    AddOnce(GetOrCreateValues(holder, key::kFileIds), added);
  }
}

void AttachFollowFiles(HObject& follow, const MessageForm& form, const FileTarget& target) {
  if (!form.GetUploads() || !form.GetDraftIds().empty()) return AttachDrafts(follow, form, target);
  follow.SetProperty(key::kFileId, AddUpload(*form.GetUploads()->begin(), form, target));
}

uint32_t AddDraftToFolder(uint32_t draft_id, uint32_t folder_id, const HString& group) {
  HTarget& draft = HPersonalLogic::GetDraftFile(draft_id);
  const uint32_t id = CabinetAddStoredFile(
      {.group = group},
      {"Personal", RequireLoginUserId(), draft_id, GetText(draft, key::kFileName)}, folder_id);
  if (id != 0) HPersonalLogic::ForgetDraftFile(draft_id);
  return id;
}

std::vector<HTarget*> ListAttachedFiles(HObject& holder) {
  std::vector<HTarget*> files;
  for (const uint32_t id : ListFileIds(holder)) {
    if (!CabinetIsFileRemoved(id)) files.push_back(&CabinetGetFile(id));
  }
  return files;
}

std::vector<HTarget*> ListThreadFiles(HObject& message) {
  std::vector<HTarget*> files = ListAttachedFiles(message);
  for (HMapWalk follows(FindMessageFollows(message)); HObject* follow = follows.Next();) {
    std::ranges::copy(ListAttachedFiles(*follow), std::back_inserter(files));
  }
  return files;
}

HString GetFirstFileName(HObject& holder) {
  const std::vector<HTarget*> files = ListAttachedFiles(holder);
  return files.empty() ? HString() : GetText(*files.front(), key::kFileName);
}

int32_t CountFileIds(HObject& message) {
  return static_cast<int32_t>(ListIds(message.GetObject(key::kFileIds)).size());
}

void GrantThreadFiles(HObject& message, std::span<const uint32_t> user_ids) {
  SetThreadAccess(message, user_ids, [](HObject& file, uint32_t user_id) -> int32_t {
    return GetId(file, key::kCreatorId) == user_id ? kManages : kReads;
  });
}

void WithdrawThreadFiles(HObject& message, std::span<const uint32_t> user_ids) {
  SetThreadAccess(message, user_ids, [](HObject&, uint32_t) { return 0; });
}

void ForgetRemovedFiles(HObject& holder) {
  for (const uint32_t id : ListIds(holder.GetObject(key::kFileIds))) {
    if (CabinetIsFileRemoved(id)) RemoveFromList(holder, key::kFileIds, id);
  }
}

void RemoveAttachedFiles(HObject& holder, FileRights rights, MessageActor actor) {
  for (const uint32_t id : ListFileIds(holder)) RemoveHiddenFile(id, rights, actor);
}

void RemoveFollowFiles(HObject& follow, MessageKind kind, MessageActor actor) {
  if (HasValue(follow, key::kFileName)) RemoveOlderFile(kind, follow.GetOID());
  RemoveAttachedFiles(follow, FileRights::kSkipped, actor);
}

void RemoveThreadFiles(HObject& message, MessageKind kind, MessageActor actor) {
  HListWalk older(AsCollection(message.GetObject(key::kOlderFiles)));
  while (HObject* file = older.Next()) RemoveOlderFile(kind, file->GetOID());
  RemoveAttachedFiles(message, FileRights::kSkipped, actor);
  for (HMapWalk follows(FindMessageFollows(message)); HObject* follow = follows.Next();) {
    RemoveFollowFiles(*follow, kind, actor);
  }
}

}  // namespace messages
