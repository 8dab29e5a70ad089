#include "apps/mail/mailbox/trash.h"

#include <algorithm>

#include "apps/mail/errors.h"
#include "apps/mail/layout.h"
#include "apps/mail/mailbox/address_history.h"
#include "apps/mail/mailbox/deletion_log.h"
#include "apps/mail/mailbox/elements.h"
#include "apps/mail/mailbox/filters.h"
#include "apps/mail/mailbox/notes.h"
#include "apps/mail/mime/received_mail.h"
#include "apps/notify/stamps.h"
#include "apps/objects/trash.h"
#include "foundation/error_codes.h"
#include "foundation/page_state.h"
#include "foundation/values/properties.h"
#include "objectdb/trees/map_walk.h"
#include "server/stored.h"
#include "system/data_system.h"
#include "system/login_user.h"

using namespace deletion;
using namespace mail;

namespace {

struct ElementDeletion : LongDeletion {};
struct FolderDeletion : LongDeletion {};

bool IsDeletedForGood(HMyFolder& folder) { return IsTrash(folder) || !HMailLogic::CanUseTrash(); }

void RemoveFilesOf(HTarget& element) {
  if (HMailLogic::IsMailElement(element)) RemoveStoredBytes(element.GetOID());
  if (HMailLogic::IsNoteElement(element)) RemoveAllNoteFiles(element);
  if (!HMailLogic::IsSentMailElement(element) || HasFlag(element, "FileDeleted")) return;
  for (HListWalk files(AsCollection(element.GetObject(kFiles))); HObject* file = files.Next();) {
    RemoveStoredBytes(file->GetOID());
  }
}

// 0 for an empty folder.
uint32_t GetNewestElementId(HMyFolder& folder) {
  const HObject* element = HMapWalk(FindListing(folder, kByCreation)).Next();
  return element ? element->GetOID() : 0;
}

void DropSentFiles(HTarget& mail) {
  uint32_t size = mail.GetProperty(kSize).GetDWord();
  for (HListWalk files(AsCollection(mail.GetObject(kFiles))); HObject* file = files.Next();) {
    const uint32_t file_size = file->GetProperty(kSize).GetDWord();
    if (file_size == 0) continue;
    size -= std::min(size, file_size);
    file->RemoveProperty(kSize);
    RemoveStoredBytes(file->GetOID());
  }
  Resize(mail, size);
}

void DropSource(HMail& mail) {
  if (!mail.GetEntity()) return;
  mail.UpgradeScheme();  // the text outlives its source
  for (HMailCore* each : mail.ListFiles()) {
    HTarget& file = AddMember(GetOrCreateList(mail, kFiles));
    file.SetProperty(kFileName, each->LoadFileName());
    file.SetProperty("Type", each->LoadContentHeaders().main_type);
    file.SetProperty("SubType", each->LoadContentHeaders().subtype);
  }
  Resize(mail, mail.SetPersonalSource(HValue(RequireLoginId()).GetString(), MimeKind::kPlain));
  RemoveStoredBytes(mail.GetOID());
}

}  // namespace

namespace HMailLogic {

bool CanUseTrash() { return trash::IsUsed(&GetPersonalMail()); }

int32_t GetDusts() { return trash::GetDays(&GetPersonalMail()); }

void SetTrashSettings(const HProperties& form) {
  GetPersonalMail().SetPropertyLong(trash::kUse, form.GetValue(trash::kUse).GetLong());
  const HValue days = form.GetValue(trash::kDays);
  if (!days.IsEmpty()) trash::SetDays(GetPersonalMail(), days.GetLong());
}

void MoveToTrash(uint32_t element_id) {
  HTarget& element = GetElementOrThrow(element_id);
  HMyFolder& origin = GetFolderOf(element);
  if (IsTrash(origin)) return;
  TakeElement(element);
  PutIntoTrash(element, origin.GetOID());
}

void PutIntoTrash(HTarget& element, uint32_t origin_id) {
  HMyFolder& trash = GetTrash();
  element.SetProperty(kByDeletion.key, notify::GetNow());
  element.SetPropertyDWord("FID", origin_id);
  AddToListing(trash, kByDeletion, element);
  PutElement(element, trash);
}

void RestoreFromTrash(uint32_t element_id, uint32_t folder_id) {
  HTarget& element = GetElementOrThrow(element_id);
  HMyFolder& folder = GetFolder(folder_id);
  if (!element.RemoveRelation(kByDeletion.peer_name)) throw HServerException(kErrorInternal);
  TakeElement(element);
  element.RemoveProperty(kByDeletion.key);
  PutElement(element, folder);
}

bool DeleteElementPermanently(uint32_t element_id) {
  HTarget* element = GetElement(element_id);
  if (!element) return true;
  HMyFolder& folder = GetFolderOf(*element);
  if (IsUnreadMail(*element)) DecrementUnread(folder);
  if (const auto counter = GetCounterOf(*element)) {
    AdjustSize(*counter, -int64_t{element->GetProperty(kSize).GetDWord()});
  }
  RemoveFilesOf(*element);
  return GetElements().Remove(element->GetProperty(kCTime), element_id);
}

bool DeleteElement(uint32_t element_id, Deletion deletion) {
  HTarget* element = GetElement(element_id);
  if (!element) return true;
  HMyFolder& folder = GetFolderOf(*element);
  if (deletion == Deletion::kAsSpam && IsMailElement(*element)) {
    if (!IsTrash(folder)) return MarkAsSpam(element_id), true;
    AddSenderToSpamFilter(element_id);
  }
  const HString description = DescribeElementForLog(*element);
  const bool for_good = IsDeletedForGood(folder);
  if (for_good && !DeleteElementPermanently(element_id)) return false;
  if (!for_good) MoveToTrash(element_id);
  LogDeletion(for_good ? kLogDeleted : kLogMovedToTrash, description);
  return true;
}

Progress DeleteElements(std::vector<uint32_t>& ids, Deletion deletion, Budget budget) {
  return GetPageState<ElementDeletion>().DeleteListed(ids, budget, [deletion](uint32_t id) {
    if (!GetElement(id)) return false;
    DeleteElement(id, deletion);
    return true;
  });
}

Progress DeleteFolder(uint32_t folder_id, Budget budget) {
  if (IsSpecialFolder(GetFolder(folder_id))) return Progress::kRefused;
  const Progress progress = EmptyFolder(folder_id, Reach::kWithSubfolders, budget);
  if (progress != Progress::kDone) return progress;
  return RemoveEmptyFolder(folder_id) ? Progress::kDone : Progress::kRefused;
}

Progress EmptyFolder(uint32_t folder_id, Reach reach, Budget budget) {
  LongDeletion& work = GetPageState<FolderDeletion>();
  if (reach == Reach::kWithSubfolders) {
    for (const uint32_t child : GetFolder(folder_id).GetChildIds()) {
      const Progress progress = DeleteFolder(child, budget);
      if (progress != Progress::kDone) return progress;
    }
  }
  const bool for_good = IsDeletedForGood(GetFolder(folder_id));
  return work.DeleteAll(
      budget, [folder_id] { return GetNewestElementId(GetFolder(folder_id)); },
      [for_good](uint32_t id) {
        GetElementOrThrow(id);  // one that only the folder knows would be met again and again
        if (for_good) return DeleteElementPermanently(id);
        MoveToTrash(id);
        return true;
      });
}

bool RemoveEmptyFolder(uint32_t folder_id) {
  HMyFolder& folder = GetFolder(folder_id);
  if (IsSpecialFolder(folder) || !folder.GetChildIds().empty() || GetNewestElementId(folder)) {
    return false;
  }
  RemoveFolder(folder);
  return true;
}

bool CleanTrash() {
  CleanHistories();
  HMyFolder* trash = FindSpecialFolder(kTrash);
  HMyFolderRelation* deleted = trash ? FindListing(*trash, kByDeletion) : nullptr;
  if (!deleted) return true;
  const std::vector<uint32_t> expired = trash::TakeExpired(GetPersonalMail(), *deleted);
  return std::ranges::count_if(expired, DeleteElementPermanently) == std::ssize(expired);
}

bool DropStoredMessage(uint32_t element_id) {
  HTarget* element = GetElement(element_id);
  if (!element) return false;
  if (IsSentMailElement(*element)) DropSentFiles(*element);
  if (IsMailElement(*element)) DropSource(RequireClass<HMail>(element));
  return true;
}

}  // namespace HMailLogic
