#include "apps/messages/maintenance.h"

#include <algorithm>

#include "apps/comments/follows.h"
#include "apps/comments/message_database.h"
#include "apps/messages/attachments.h"
#include "apps/messages/board/boxes.h"
#include "apps/messages/board/whats_new.h"
#include "apps/messages/deletion.h"
#include "apps/messages/stored.h"
#include "objectdb/stores/database_manager.h"
#include "server/relations.h"
#include "server/server.h"
#include "server/stored.h"
#include "system/data_system.h"

using namespace messages;

namespace {

// The clock is asked only once for so many messages.
constexpr int32_t kNumberedBetweenLooks = 100;

// False when the time is up before the set is done.
bool NumberFollowsIn(HTreeSet* messages, int32_t start, int32_t budget_seconds) {
  int32_t numbered = 0;
  for (HMapWalk walk(messages, HWalkOrder::kOldestFirst); HObject* message = walk.Next();) {
    if (!NumberFollowsOnce(*message, FollowThread::kMessage)) {
      Unload(message);
    } else if (numbered++ % kNumberedBetweenLooks == 0 && budget_seconds > 0 &&
               CurrentTimeStamp() - start > budget_seconds) {
      return false;
    }
  }
  return true;
}

// The lists are ordered by the latest change, so the old entries stand together at one end.
int32_t PurgeEntries(HTimeStampMap* news, int32_t boundary, PurgeMode mode) {
  const int32_t batch = GetBulkDeleteBatchSize(MessageKind::kBulletin);
  int32_t count = 0;
  for (HMapWalk walk(news, HWalkOrder::kOldestFirst); HObject* entry = walk.Next();) {
    if (TimeOf(*entry, key::kModified) >= boundary) break;
    if (mode == PurgeMode::kCount) {
      Unload(entry);
      ++count;
    } else if (DeleteMessage(MessageAddress::Entry(entry->GetOID()), MessageActor::kSystem)) {
      if (++count == batch) break;
    }
  }
  return count;
}

void JoinFollowFileIds(HObject& message) {
  for (HMapWalk follows(FindMessageFollows(message)); HObject* follow = follows.Next();) {
    const HValue id = follow->GetProperty(key::kFileId);
    if (id.IsEmpty()) continue;
    follow->RemoveProperty(key::kFileId);
    if (id.GetLong() > 0) AddOnce(GetOrCreateValues(*follow, key::kFileIds), id.GetLong());
  }
  Unload(&message);
}

}  // namespace

NumberingResult NumberAllBulletinFollows(int32_t start, int32_t budget_seconds) {
  HTreeSet* entries = FindMessageTreeSetFor(0, MessageKind::kBulletin);
  if (!entries) return NumberingResult::kNothingStored;
  if (!NumberFollowsIn(entries, start, budget_seconds)) return NumberingResult::kMoreToDo;
  GetDBDataSystem().CommitAndClose();
  return NumberingResult::kDone;
}

NumberingResult NumberAllMessageFollows(int32_t start, int32_t budget_seconds) {
  for (uint32_t database = 0; database <= GetMessageDatabaseCount(); ++database) {
    HTreeSet* messages = FindMessageTreeSetFor(database, MessageKind::kPersonal);
    if (!NumberFollowsIn(messages, start, budget_seconds)) return NumberingResult::kMoreToDo;
    GetDBDataSystem().CommitAndClose();
  }
  return NumberingResult::kDone;
}

int32_t GetBulkDeleteBatchSize(MessageKind kind) {
  return kind == MessageKind::kPersonal ? 100 : 10000;
}

int32_t PurgeMessagesOfDatabase(MessagePurge& purge, uint32_t database) {
  const int32_t before = purge.count;
  HMapWalk walk(FindMessageTreeSetFor(database, MessageKind::kPersonal), HWalkOrder::kOldestFirst);
  HObject* message = walk.Next();
  if (message && TimeOf(*message, key::kCreated) > purge.boundary) return 0;
  for (; message; message = walk.Next()) {
    const uint32_t id = message->GetOID();
    if (TimeOf(*message, key::kModified) >= purge.boundary ||
        std::ranges::count(purge.failed, id)) {
      Unload(message);
    } else if (purge.mode == PurgeMode::kCount) {
      return purge.count = 1;
    } else if (purge.batch > 0 && purge.count >= purge.batch) {
      purge.more = true;
      break;
    } else if (DeleteMessage(MessageAddress::Personal(database, id), MessageActor::kSystem)) {
      ++purge.count;
    } else {
      purge.failed.push_back(id);
    }
  }
  return purge.count - before;
}

MessagePurge PurgeOldMessages(int32_t boundary, PurgeMode mode) {
  MessagePurge purge{
      .boundary = boundary, .mode = mode, .batch = GetBulkDeleteBatchSize(MessageKind::kPersonal)};
  if (!GetCurrentServer().IsPost()) return purge;
  for (uint32_t database = 0; database <= GetMessageDatabaseCount(); ++database) {
    purge.failed.clear();
    PurgeMessagesOfDatabase(purge, database);
    GetDBDataSystem().CommitAndClose();
    if (purge.more || (mode == PurgeMode::kCount && purge.count > 0)) break;
  }
  return purge;
}

int32_t CountOrPurgeBoxWhatsNew(uint32_t group_id, uint32_t category_id, int32_t boundary,
                                PurgeMode mode) {
  return PurgeEntries(kBoxNews.Find(GetOrCreateBulletinBox(group_id, category_id)), boundary, mode);
}

int32_t PurgeOldBulletinMessages(PurgeScope scope, uint32_t id, int32_t boundary, PurgeMode mode) {
  if (scope == PurgeScope::kGroup) return CountOrPurgeBoxWhatsNew(id, 0, boundary, mode);
  if (scope == PurgeScope::kCategory) return CountOrPurgeBoxWhatsNew(0, id, boundary, mode);
  return PurgeEntries(kBoardNews.Find(GetBoard()), boundary, mode);
}

void ConvertFollowFileIDs(HTreeSet& messages) {
  GetMessageAttachmentFolder();
  for (HMapWalk walk(&messages); HObject* message = walk.Next();) JoinFollowFileIds(*message);
}

void ConvertBulletinFollowFileIDs(HTreeSet& entries) {
  for (HMapWalk walk(&entries); HObject* entry = walk.Next();) {
    if (HTarget* box = FindRelated(entry, key::kBox)) GetBulletinBoxFileFolder(*box);
    JoinFollowFileIds(*entry);
  }
}

void ConvertStoreFollowFileIDs() {
  HTreeSet& messages = GetMessageTreeSet(MessageKind::kPersonal);
  ConvertBulletinFollowFileIDs(GetMessageTreeSet(MessageKind::kBulletin));
  ConvertFollowFileIDs(messages);
}

void ConvertMemberFollowFileIDs() {
  for (uint32_t database = 1; database <= GetMessageDatabaseCount(); ++database) {
    if (HTreeSet* messages = FindPrivateMessagesOf(database)) ConvertFollowFileIDs(*messages);
  }
}
