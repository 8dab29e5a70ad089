/*
 * Keeps the board's lists in step with its entries and walks them for paging and display. Changes
 * go through StampBulletinChange, which sets the entry's times and files it in the news of its box
 * and of the board, while updates are counted by a number kept on the board. Waiting entries stand
 * in a further list until ReleaseDueWaitingEntries takes them out. The paging functions walk the
 * board's news through one filter, and HBulletinList shows a list with the login user's rights
 * applied.
 */
#include "apps/messages/board/whats_new.h"

#include <limits>

#include "apps/messages/board/boxes.h"
#include "apps/messages/board/subscriptions.h"
#include "apps/messages/board/terms.h"
#include "apps/messages/message.h"
#include "foundation/page_state.h"
#include "objectdb/trees/number_maps.h"
#include "server/named_objects.h"
#include "server/server.h"
#include "system/login_user.h"

using namespace messages;

namespace {

constexpr TimeIndex kWaiting{"Waiting", "TopWaiting"};
// Holds the last number given out; StampBulletinUpdate reads and raises it.
constexpr char kLastUpdate[] = "UpdateIndex";
constexpr char kUpdatePeer[] = "Top";

bool IsSelected(HObject& entry, const BulletinSelection& selection) {
  if (selection.orphans_only && !IsOrphanedBox(GetEntryBox(entry))) return false;
  if (selection.readable_only && IsBulletinBoxReadDenied(entry)) return false;
  return !selection.publishing_only || IsPublishing(entry);
}

// The id of the walk's next selected entry; 0 at the end. No entry stays in memory.
uint32_t NextSelected(HMapWalk<HTimeStampItem>& walk, const BulletinSelection& selection,
                      uint32_t selected_anyway = 0) {
  while (HObject* entry = walk.Next()) {
    const uint32_t id = entry->GetOID();
    // The id asked for is taken before the filter, so a walk can stop at that entry even if the
    // selection leaves it out.
    const bool is_selected = id == selected_anyway || IsSelected(*entry, selection);
    // Id and verdict are taken beforehand, as the entry is not to be used after this.
    Unload(entry);
    if (is_selected) return id;
  }
  return 0;
}

}  // namespace

void StampBulletinUpdate(HTarget& entry) {
  Touch(entry);
  HTarget& board = GetBoard();
  const HValue stored = board.GetProperty(kLastUpdate);
  // A board without a number counts as 0, so the first update gets 1.
  const int32_t last = stored.GetType() == HValue::kLong ? stored.GetLong() : 0;
  // Stops at the highest number, as adding 1 would overflow.
  if (last == std::numeric_limits<int32_t>::max()) throw HServerException(kErrorInternal);
  // Takes the entry from its old number first, so that it stands in the list once, under the new
  // one.
  entry.RemoveRelation(kUpdatePeer);
  HMap* updates =
      AsMap(GetOrCreateRelation(&board, "Update", kKeyed, kUpdatePeer, HDWordRelation::kClassName));
  if (!updates || !updates->Add(last + 1, &entry)) throw HServerException(kErrorInternal);
  // Stored only after the entry has been added, so a refused entry uses up no number.
  board.SetPropertyLong(kLastUpdate, last + 1);
}

void StampBulletinChange(HTarget& entry, int32_t time) {
  // Changed at 1000 but due at 5000, an entry is stamped and filed under 5000 and so counts as
  // news from the time it appears.
  if (IsWaiting(entry)) GetPublishDateTime(entry, time);
  for (const char* name : {key::kModified, key::kTimeStamp, key::kVersion}) {
    entry.SetPropertyTimeStamp(name, time);
  }
  FileBulletinWhatsNew(entry, time);
}

void FileBulletinWhatsNew(HTarget& entry, int32_t time, BulletinLists lists) {
  kBoxNews.File(GetEntryBox(entry), entry, HValue::TimeStamp(time));
  if (lists == BulletinLists::kBoth) kBoardNews.File(GetBoard(), entry, HValue::TimeStamp(time));
}

void AddToWaitingList(HTarget& entry) {
  int32_t time = 0;
  if (IsWaiting(entry) && GetPublishDateTime(entry, time)) {
    kWaiting.File(GetBoard(), entry, HValue::TimeStamp(time));
  }
}

void RefileWaitingEntry(HTarget& entry) {
  // Unfiled in any case: the entry may have stopped waiting, and AddToWaitingList then does
  // nothing.
  kWaiting.Unfile(entry);
  AddToWaitingList(entry);
}

void ReleaseDueWaitingEntries() {
  // Begins with the earliest time, so the first entry not yet due ends the work. With 100, 200 and
  // 300 waiting at 200, only 100 is taken out; the one due this very second stays until the next
  // call.
  HMapWalk waiting(kWaiting.Find(GetBoard()), HWalkOrder::kOldestFirst);
  while (HTarget* entry = AsTarget(waiting.Next())) {
    int32_t time = 0;
    if (GetPublishDateTime(*entry, time) && time >= GetNow().GetLong()) return;
    kWaiting.Unfile(*entry);
  }
}

void CheckBulletinLimit() {
  const int32_t limit = GetCurrentGeneralServer().GetLimit("BulletinCount");
  // Meant to run before the new entry is created: with a limit of 100, the board takes one more at
  // 99 and refuses at 100.
  if (GetMessageTreeSet(MessageKind::kBulletin).GetCount() >= limit) {
    throw HQXException(kErrorBoardFull);
  }
}

BulletinNeighbours PageBulletinWhatsNew(int32_t start, int32_t count,
                                        const BulletinSelection& selection) {
  if (selection.readable_only) RequireLoginUser();
  BulletinNeighbours pages;
  if (count <= 0) return pages;
  // Counted in 64 bits, as a start near the highest number would overflow.
  const int64_t end = int64_t{start} + count;
  int32_t found = 0;
  HMapWalk walk(kBoardNews.Find(GetBoard()));
  while (found <= end && NextSelected(walk, selection) != 0) ++found;
  // The walk stops one entry past the page, which is enough to know that another follows. With
  // start 20 and count 10, finding 31 gives previous 10 and next 30. With start 50 and only 23
  // entries, previous is 13, where the last ten begin.
  if (found == 0) return pages;
  // From beyond the end, the way back leads to the last page.
  if (start > 0) pages.previous = std::max((found > start - count ? start : found) - count, 0);
  if (found > end) pages.next = static_cast<int32_t>(end);
  return pages;
}

BulletinNeighbours FindBulletinNeighbours(uint32_t entry_id) {
  RequireLoginUser();
  constexpr BulletinSelection kVisible{.readable_only = true, .publishing_only = true};
  BulletinNeighbours entries;
  HMapWalk walk(kBoardNews.Find(GetBoard()));
  // Each visible entry passed on the way replaces the one before, so the nearest remains. If the
  // walk meets 9, 7 and 5, entry 7 gets previous 9 and next 5.
  for (uint32_t id; (id = NextSelected(walk, kVisible, entry_id)) != 0 && id != entry_id;) {
    entries.previous = static_cast<int32_t>(id);
  }
  // Goes on with the same walk, which now stands just behind the entry.
  if (const uint32_t id = NextSelected(walk, kVisible)) entries.next = static_cast<int32_t>(id);
  return entries;
}

HBulletinList& HBulletinList::Open(HObject* map) {
  HBulletinList& list = GetPageState<HBulletinList>();
  // The page state hands out the same list each time, so what an earlier call left in it must go
  // first.
  list.RemoveAll();
  list.SetMap(dynamic_cast<HTimeStampMap*>(map));
  return list;
}

HValue HBulletinList::CallMethod(const char* name, const HArgs& arguments) {
  static constexpr Named<bool (*)(HObject&)> kTests[] = {
      {"IsNew", IsEntryNew},
      {"IsSubscribed", IsEntrySubscribed},
  };
  HObject* entry = arguments[0].GetObject();
  const auto* test = FindNamed(kTests, name);
  // An unknown name or an argument that is no object gives an empty value, not false.
  return test && entry ? HValue((*test)(*entry)) : HValue();
}

HObject* HBulletinList::GetByOID(uint32_t entry_id) {
  // Looks among all entries of the board instead of in the map, so the right to read must be
  // checked here as well.
  HTarget* entry = FindMessage(entry_id, MessageKind::kBulletin);
  return entry && CanReadEntry(*entry) ? entry : nullptr;
}

bool HBulletinList::Accepts(HObject* entry) {
  return CanReadEntry(*entry) && HBTreeCollection::Accepts(entry);
}
