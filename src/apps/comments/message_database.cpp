#include "apps/comments/message_database.h"

#include <optional>

#include "apps/comments/errors.h"
#include "foundation/error_codes.h"
#include "foundation/page_state.h"
#include "objectdb/model/target.h"
#include "objectdb/stores/database_manager.h"
#include "objectdb/trees/number_maps.h"
#include "server/absent_stores.h"
#include "server/server.h"
#include "server/stored.h"
#include "server/system.h"

namespace {

constexpr char kDirectory[] = "Message";
constexpr char kManagerName[] = "MessageMgr";
constexpr char kManagerRoot[] = "DatabaseMgr";
constexpr char kMemberStem[] = "Message";
constexpr char kMemberRoot[] = "Message";
constexpr char kCalendar[] = "Calendar";

// No message takes less room in its store's file: the names of its properties alone take more.
constexpr uint64_t kLeastMessageSize = 200;

struct MessageTotal {
  std::optional<int32_t> count;
};

HDistDatabaseManager& GetManager() { return Require(GetMessageDatabaseManager()); }

HTreeSet* FindMessagesIn(HObject* root) {
  return root ? FindChild<HTreeSet>(*root, kPrivateMessages) : nullptr;
}

HTreeSet& GetMessagesIn(HTarget& root) {
  return GetOrCreateChild<HTreeSet>(root, kPrivateMessages);
}

HTarget& GetCalendarIn(HTarget& root) { return GetOrCreateChild(root, kCalendar); }

int32_t CountMessagesIn(HDatabase& store) {
  HTreeSet* messages = FindMessagesIn(store.GetNamedObject(kMemberRoot));
  return messages ? messages->GetCount() : 0;
}

// A member that is not open is only glanced at, with a store object of its own: the manager would
// keep it, and with it every writer out, until the request ends.
int32_t CountMessagesOf(HDatabaseFileInfo& member) {
  if (member.store.IsOpen()) return CountMessagesIn(member.store);
  if (member.IsFileMissing()) return 0;
  HSQLiteDatabase glance;
  const HString path = GetCurrentSystem().MakeDatabasePath(member.name);
  return glance.Open(path, HDatabase::kReadOnly, nullptr, 0) ? CountMessagesIn(glance) : 0;
}

// More than there can be. No store is opened for that.
uint64_t EstimatePrivateMessages() {
  uint64_t most = 0;
  for (int32_t number = 1; HDatabaseFileInfo* member = GetManager().FindMember(number); ++number) {
    if (member->store.IsOpen()) {
      most += static_cast<uint64_t>(CountMessagesIn(member->store));
    } else if (!member->IsFileMissing()) {
      most += member->file->size / kLeastMessageSize;
    }
  }
  return most;
}

}  // namespace

void CreateMessageDatabaseManager(HDatabaseOpener& opener) {
  if (!GetMessageDatabaseManager()) RegisterMessageDatabase(opener);
}

void RegisterMessageDatabase(HDatabaseOpener& opener) {
  using Place = HDistDatabaseManager::Place;
  SetMessageDatabaseManager(
      std::make_unique<HDistDatabaseManager>(opener, Place{kDirectory, kManagerName, kManagerRoot},
                                             Place{kDirectory, kMemberStem, kMemberRoot}));
}

HTarget& GetWritableMessageDatabase(uint32_t& number) {
  int32_t chosen = 0;
  const HDistDatabaseManager::Choice choice = GetManager().OpenForWrite(chosen);
  if (choice == HDistDatabaseManager::kAllBusy) throw HServerException(kErrorBusy);
  if (choice != HDistDatabaseManager::kOpened) throw HServerException(kErrorCannotOpenStore);
  number = static_cast<uint32_t>(chosen);
  return GetMessageDatabaseRoot(number);
}

HTreeSet& GetWritablePrivateMessages(uint32_t& number) {
  return GetMessagesIn(GetWritableMessageDatabase(number));
}

HTarget& GetWritableCalendarRoot(uint32_t& number) {
  return GetCalendarIn(GetWritableMessageDatabase(number));
}

HTarget& GetMessageDatabaseRoot(uint32_t number) {
  if (HTarget* root = AsTarget(GetManager().GetMemberRoot(static_cast<int32_t>(number)))) {
    return *root;
  }
  throw HServerException(kErrorCannotOpenStore);
}

HTarget* FindMessageDatabaseRoot(uint32_t number) {
  HDistDatabaseManager* manager = GetMessageDatabaseManager();
  return manager ? AsTarget(manager->GetMemberRoot(static_cast<int32_t>(number))) : nullptr;
}

HTreeSet& GetPrivateMessagesOf(uint32_t number) {
  return GetMessagesIn(GetMessageDatabaseRoot(number));
}

HTreeSet* FindPrivateMessagesOf(uint32_t number) {
  return FindMessagesIn(FindMessageDatabaseRoot(number));
}

HTarget& GetCalendarRootOf(uint32_t number) {
  return GetCalendarIn(GetMessageDatabaseRoot(number));
}

HTarget* FindCalendarRootOf(uint32_t number) {
  HTarget* root = FindMessageDatabaseRoot(number);
  return root ? FindChild(*root, kCalendar) : nullptr;
}

HTarget& GetPrivateMessage(uint32_t number, uint32_t id) {
  return Require(FindPrivateMessage(number, id));
}

HTarget* FindPrivateMessage(uint32_t number, uint32_t id) {
  return FindMember<HTarget>(FindPrivateMessagesOf(number), id);
}

uint32_t GetMessageDatabaseCount() { return static_cast<uint32_t>(GetManager().GetDatabaseMax()); }

void SetMessageDatabaseCount(uint32_t count) {
  GetManager().SetDatabaseMax(static_cast<int32_t>(count));
}

int32_t CountPrivateMessages() {
  std::optional<int32_t>& total = GetPageState<MessageTotal>().count;
  if (total) return *total;
  int32_t count = 0;
  for (int32_t number = 1; HDatabaseFileInfo* member = GetManager().FindMember(number); ++number) {
    ReadIfThere(HString::Formatted("count of messages in %s", member->name),
                [&] { count += CountMessagesOf(*member); });
  }
  return total.emplace(count);
}

int32_t GetMessageCountLimit() { return GetCurrentGeneralServer().GetLimit("MessageCount"); }

void CheckMessageCountLimit() {
  const int32_t limit = GetMessageCountLimit();
  if (limit > 0 && EstimatePrivateMessages() < static_cast<uint64_t>(limit)) return;
  if (CountPrivateMessages() >= limit) {
    throw HQXException(comments::kErrorTooManyMessages);
  }
}

void CommitMessageDatabases() {
  if (HDistDatabaseManager* manager = GetMessageDatabaseManager()) manager->CommitAll();
}

void CloseMessageDatabases(uint32_t number) {
  HDistDatabaseManager* manager = GetMessageDatabaseManager();
  if (!manager) return;
  if (number == 0) {
    manager->CloseAll();
  } else {
    manager->CloseMember(static_cast<int32_t>(number));
  }
}
