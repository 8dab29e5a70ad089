#pragma once

#include <cstdint>
#include <vector>

#include "apps/messages/message_stores.h"

// Passes over all messages or entries. Those that commit do so with CommitAndClose, after each
// store: every object that the caller holds is gone then.

// Numbers the follows of everything that has never been numbered. With a budget above 0 a pass
// stops once that many seconds have gone by since `start`, and must be called again.
enum class NumberingResult { kNothingStored = -1, kDone = 0, kMoreToDo = 1 };
NumberingResult NumberAllBulletinFollows(int32_t start, int32_t budget_seconds);
NumberingResult NumberAllMessageFollows(int32_t start, int32_t budget_seconds);

// What has not changed since a boundary time is old. A purge deletes it, or only looks for it.
enum class PurgeMode { kCount, kRemove };
// How many one call deletes at most.
int32_t GetBulkDeleteBatchSize(MessageKind kind);

// A purge of personal messages on its way through the stores.
struct MessagePurge {
  int32_t boundary = 0;
  PurgeMode mode = PurgeMode::kCount;
  // The most that are deleted in all; 0 for no limit.
  int32_t batch = 0;
  // How many are deleted so far. Counting only tells whether there is any: 1 or 0.
  int32_t count = 0;
  // Whether old messages were left for the next batch.
  bool more = false;
  // The messages of the present store that could not be deleted, and are not tried again.
  std::vector<uint32_t> failed = {};
};
// Goes on with one store, and answers how many it has added to the count.
int32_t PurgeMessagesOfDatabase(MessagePurge& purge, uint32_t database);
// One batch over all stores, with a commit after each. Nothing happens unless the request is a
// POST.
MessagePurge PurgeOldMessages(int32_t boundary, PurgeMode mode);

// The number of old entries of a box, or of those that one batch has deleted.
int32_t CountOrPurgeBoxWhatsNew(uint32_t group_id, uint32_t category_id, int32_t boundary,
                                PurgeMode mode);
// The same for the whole board, a group's box or a category; `id` names either.
enum class PurgeScope { kBoard, kGroup, kCategory };
int32_t PurgeOldBulletinMessages(PurgeScope scope, uint32_t id, int32_t boundary, PurgeMode mode);

// Steps of the upgrade: the single "FileID" of each follow joins its "FileIDs". The first two take
// the messages or the entries of one store, and make sure of their file folders.
void ConvertFollowFileIDs(HTreeSet& messages);
void ConvertBulletinFollowFileIDs(HTreeSet& entries);
// The stores "Forum" and "Message"; the members of the message database.
void ConvertStoreFollowFileIDs();
void ConvertMemberFollowFileIDs();
