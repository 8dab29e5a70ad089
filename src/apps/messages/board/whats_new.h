#pragma once

#include <cstdint>

#include "apps/messages/stored.h"

// The lists of the board. An entry stands in its box's and in the whole board's under the time of
// its latest change; one that is waiting, under the time at which it will appear. The board also
// lists all entries by the number of their latest update, and the waiting ones by themselves. A
// list that refuses an entry is kErrorInternal.

namespace messages {

inline constexpr TimeIndex kBoxNews{key::kWhatsNew, key::kBoxOfNews};
inline constexpr TimeIndex kBoardNews{"PublicWhatsNew", "TopWhatsNew"};

}  // namespace messages

// Gives the entry the next update number.
void StampBulletinUpdate(HTarget& entry);
// Sets the time of its latest change, and files it anew in both lists.
void StampBulletinChange(HTarget& entry, int32_t time);
enum class BulletinLists { kBoth, kBoxOnly };
void FileBulletinWhatsNew(HTarget& entry, int32_t time, BulletinLists lists = BulletinLists::kBoth);

// Nothing for an entry that is not waiting.
void AddToWaitingList(HTarget& entry);
void RefileWaitingEntry(HTarget& entry);
// Takes those out of the list whose time has passed.
void ReleaseDueWaitingEntries();

// kErrorBoardFull when the board holds as many entries as the installation allows.
void CheckBulletinLimit();

// Which entries of the board's list count.
struct BulletinSelection {
  // Only those that the login user may read; kErrorNobodyLoggedIn without one.
  bool readable_only = false;
  bool orphans_only = false;
  bool publishing_only = false;
};
// Both -1 where there is none.
struct BulletinNeighbours {
  int32_t previous = -1;
  int32_t next = -1;
};
// The places at which the pages before and after this one begin.
BulletinNeighbours PageBulletinWhatsNew(int32_t start, int32_t count,
                                        const BulletinSelection& selection);
// The ids of the readable, publishing entries before and after this one.
BulletinNeighbours FindBulletinNeighbours(uint32_t entry_id);

// One of the lists as the login user may see it, in full pages: see CanReadEntry. It finds by id
// every entry that he may see, also beyond the page. "IsNew"(entry) tells IsEntryNew, and
// "IsSubscribed"(entry) IsEntrySubscribed.
class HBulletinList : public HBTreeCollection<HTimeStampItem> {
 public:
  // The page's one list, begun anew over that map; an empty one for anything else.
  static HBulletinList& Open(HObject* map);

  HValue CallMethod(const char* name, const HArgs& arguments) override;
  HObject* GetByOID(uint32_t entry_id) override;

 protected:
  bool IsFiltered() override { return true; }
  bool Accepts(HObject* entry) override;
};
