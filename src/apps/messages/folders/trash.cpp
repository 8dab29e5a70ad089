#include "apps/messages/folders/trash.h"

#include "apps/messages/attachments.h"
#include "apps/messages/deletion.h"
#include "apps/messages/folders/elements.h"
#include "apps/messages/folders/folders.h"
#include "apps/messages/personal/confirmation.h"
#include "apps/objects/trash.h"
#include "foundation/page_state.h"
#include "objectdb/stores/database_manager.h"
#include "objectdb/stores/sqlite_database.h"
#include "server/absent_stores.h"
#include "server/relations.h"
#include "server/server.h"
#include "server/stored.h"
#include "system/data_system.h"
#include "system/login_user.h"

using namespace deletion;
using namespace messages;

namespace {

bool IsWithdrawn(HObject& element, OwnMessage own) {
  return own == OwnMessage::kWithdrawn && IsMessageElement(element) &&
         GetId(element, key::kCreatorId) == RequireLoginUserId();
}

struct ElementDeletion : LongDeletion {
  ElementDeletion() : LongDeletion({"Personal", "Message", "Cabinet"}) {}
};

// 0 for an empty folder.
uint32_t GetFirstElementId(uint32_t folder_id) {
  HObject* element = HMapWalk(kFolderElements.Find(GetPersonalFolder(folder_id))).Next();
  return element ? element->GetOID() : 0;
}

}  // namespace

bool IsPersonalTrashUsed() { return trash::IsUsed(FindPersonalCabinet()); }

int32_t GetPersonalTrashDays() { return trash::GetDays(FindPersonalCabinet()); }

void SetPersonalTrashSettings(const MessageForm& form) {
  HObject& settings = GetPersonalCabinet();
  if (form.GetFields().Find(trash::kDays)) {
    trash::SetDays(settings, form.Get(trash::kDays).GetLong());
  }
  settings.SetProperty(trash::kUse, form.Get(trash::kUse).GetLong());
}

bool MoveFolderElement(uint32_t id, HObject& folder) {
  HTarget& element = GetFolderElement(id);
  HTarget* from = GetElementFolder(element);
  if (!from || from != FindRelated(&element, kFolderNews.peer)) {
    throw HServerException(kErrorInternal);
  }
  if (from == &folder) return false;
  if (IsFolder(&folder, FixedFolder::kTrash)) {
    MoveElementToTrashById(id);
  } else if (IsFolder(from, FixedFolder::kTrash)) {
    RestoreElementFromTrash(id, folder.GetOID());
  } else {
    UnfileFolderElement(element);
    FileFolderElement(element, folder);
  }
  TouchFolder(*from);
  TouchFolder(folder);
  return true;
}

void MoveFolderElements(std::span<const uint32_t> ids, uint32_t folder_id) {
  HFolder& folder = GetPersonalFolder(folder_id);
  for (const uint32_t id : ids) MoveFolderElement(id, folder);
}

void MoveElementToTrash(HTarget& element, uint32_t from_folder_id) {
  ConfirmMessage(element);
  RecordMessageRemoval(element, MessageRemoval::kTrashed);
  HFolder& trash = GetPersonalFixedFolder(FixedFolder::kTrash);
  kTrashed.File(trash, element, GetNow());
  FileFolderElement(element, trash);
  element.SetProperty(trash::kThrownAway, GetNow());
  element.SetProperty("FID", from_folder_id);
}

void MoveElementToTrashById(uint32_t id) {
  HTarget& element = GetFolderElement(id);
  HTarget* from = GetElementFolder(element);
  UnfileFolderElement(element);
  MoveElementToTrash(element, from->GetOID());
}

void RestoreElementFromTrash(uint32_t id, uint32_t folder_id) {
  HTarget& element = GetFolderElement(id);
  HFolder& folder = GetPersonalFolder(folder_id);
  if (!kTrashed.Unfile(element)) throw HServerException(kErrorInternal);
  UnfileFolderElement(element);
  RecordMessageRemoval(element, MessageRemoval::kRestored);
  element.RemoveProperty(trash::kThrownAway);
  FileFolderElement(element, folder);
}

void RecordMessageRemoval(HTarget& element, MessageRemoval removal) {
  if (!IsMessageElement(element)) return;
  HTarget* other = FindOwnMessageCopy(element);
  if (other && !IsFolderElementInTrash(*other)) return;
  HTarget* message = FindMessageFor(MessageAddress::OfCopy(element));
  if (!message) return;
  // The other copy can still be restored.
  if (other && removal == MessageRemoval::kForGood) removal = MessageRemoval::kTrashed;
  MarkMessageDeleted(*message, GetNow(), removal);
  if (removal != MessageRemoval::kRestored) element.SetProperty("DeleteTime", GetNow());
}

bool RemoveFolderElement(uint32_t id, OwnMessage own) {
  HTarget* element = FindFolderElement(id);
  if (!element) return true;
  const MessageAddress address = MessageAddress::OfCopy(*element);
  HTarget* message = IsMessageElement(*element) ? FindMessageFor(address) : nullptr;
  const bool is_withdrawn = IsWithdrawn(*element, own);
  if (message && !is_withdrawn) {
    RecordMessageRemoval(*element, MessageRemoval::kForGood);
    ConfirmMessage(*element);
  }
  RemoveAttachedFiles(*element, FileRights::kChecked, MessageActor::kUser);
  HTarget* folder = GetElementFolder(*element);
  const bool was_counted = folder && IsUnreadMessage(*element);
  if (!GetPersonalFolderElements().Remove(element->GetProperty(key::kCreated), id)) return false;
  if (was_counted) DecrementFolderUnreadCount(*folder);
  if (message && (is_withdrawn || AllParticipantsRemoved(*message))) DeleteMessage(address);
  return true;
}

bool DeleteFolderElement(uint32_t id, OwnMessage own) {
  HTarget* element = FindFolderElement(id);
  if (!element) return true;
  if (IsFolderElementInTrash(*element) || !IsPersonalTrashUsed() || IsWithdrawn(*element, own)) {
    return RemoveFolderElement(id, own);
  }
  MoveElementToTrashById(id);
  return true;
}

bool CleanPersonalTrash(TrashCleaning cleaning) {
  HFolder* trash = FindFixedFolder(FixedFolder::kTrash);
  HTimeStampMap* trashed = trash ? kTrashed.Find(*trash) : nullptr;
  if (!trashed) return true;
  const auto stays = [cleaning](HObject& element) {
    return cleaning == TrashCleaning::kMemosOnly && IsMessageElement(element);
  };
  bool all_removed = true;
  for (const uint32_t id : trash::TakeExpired(GetPersonalCabinet(), *trashed, stays))
    all_removed &= RemoveFolderElement(id);
  return all_removed;
}

void CleanAllPersonalTrashes() {
  HQXDataSystem& system = HQXDataSystem::GetInstance();
  std::vector<uint32_t> user_ids;
  for (HListWalk users(AsCollection(system.GetObject("Users"))); HObject* user = users.Next();) {
    user_ids.push_back(user->GetOID());
  }
  system.CommitAndClose();
  for (const char* store : {"Personal", "Message", "Cabinet"}) {
    system.SetStoreMode(store, HDatabaseEntry::kWrite);
  }
  for (const uint32_t id : user_ids) {
    // Who has never logged in needs no store for this.
    if (!HSQLiteDatabase::Exists(system.MakeDatabasePath("Personal", id))) continue;
    const HGeneralSystem::ActingUser acting(system, id);
    const std::optional<HThrown> failure = TryApart([&system] {
      CleanPersonalTrash(TrashCleaning::kMessagesToo);
      system.CommitAndClose();
    });
    if (!failure) continue;
    system.CloseStores();
    GetCurrentServer().LogError(HString::Formatted("trash of user %lu not cleaned: error %ld %s",
                                                   id, failure->code, failure->message));
  }
}

Progress DeletePersonalElements(std::vector<uint32_t>& ids, const BulkDeletion& deletion) {
  return GetPageState<ElementDeletion>().DeleteListed(ids, deletion.budget, [&](uint32_t id) {
    if (!FindFolderElement(id)) return false;
    DeleteFolderElement(id, deletion.own);
    return true;
  });
}

Progress DeletePersonalFolderContents(uint32_t id, Subfolders subfolders,
                                      const BulkDeletion& deletion) {
  LongDeletion& work = GetPageState<ElementDeletion>();
  if (subfolders != Subfolders::kUntouched) {
    for (const uint32_t child : GetPersonalFolder(id).GetChildIds()) {
      const Progress result = subfolders == Subfolders::kDeleted
                                  ? DeletePersonalFolder(child, deletion)
                                  : DeletePersonalFolderContents(child, subfolders, deletion);
      if (result != Progress::kDone) return result;
    }
  }
  return work.DeleteAll(
      deletion.budget, [id] { return GetFirstElementId(id); },
      [&](uint32_t element_id) {
        if (IsFolder(&GetPersonalFolder(id), FixedFolder::kTrash) || !IsPersonalTrashUsed()) {
          // What is not among the elements would stay the first one for ever.
          GetFolderElement(element_id);
          return RemoveFolderElement(element_id, deletion.own);
        }
        MoveElementToTrashById(element_id);
        return true;
      });
}

Progress DeletePersonalFolder(uint32_t id, const BulkDeletion& deletion) {
  if (id == 0 || IsFixedFolder(GetPersonalFolder(id))) return Progress::kRefused;
  const Progress result = DeletePersonalFolderContents(id, Subfolders::kDeleted, deletion);
  if (result != Progress::kDone) return result;
  return RemovePersonalFolderObject(id) ? Progress::kDone : Progress::kRefused;
}
