#include "server/store_locks.h"

#include <algorithm>
#include <charconv>

#include "foundation/error_codes.h"
#include "foundation/page_restart.h"
#include "objectdb/stores/sqlite_database.h"
#include "objectdb/stores/transaction_connection.h"
#include "server/absent_stores.h"
#include "server/paths.h"

namespace {

constexpr int32_t kMaxBusyRestarts = 10;

// How paths begin below the data directory; a number may follow.
constexpr std::string_view kStoreOrder[] = {
    "plexon.",
    "personal/",
    "calendar.",
    "message.",
    "forum.",
    "address.",
    "project.",
    "report.",
    "workflow.",
    "db.",
    "db/",
    "cabinet.",
    "message/messagemgr.",
    "message/message",
};

HStoreLocks::Result OpenFile(HSQLiteDatabase& store, const HStoreLocks::Request& request) {
  HDatabaseException error;
  if (store.Open(request.path, request.writes ? HDatabase::kReadWrite : HDatabase::kReadOnly,
                 &error, request.busy_seconds, request.shared)) {
    return HStoreLocks::Result::kOpened;
  }
  const bool is_busy =
      error.GetCause() == kFileErrorSharingViolation || error.GetCause() == kFileErrorLockViolation;
  return is_busy ? HStoreLocks::Result::kBusy : HStoreLocks::Result::kFailed;
}

HStoreLocks::Result OpenOnce(HSQLiteDatabase& store, HStoreLocks::Request request) {
  request.busy_seconds = 0;
  return OpenFile(store, request);
}

}  // namespace

StorePlace::StorePlace(std::string_view store_path) : path(store_path) {
  const HString directory = GetDataDirectory() + "/";
  const std::string_view name = store_path.starts_with(directory.View())
                                    ? store_path.substr(directory.View().size())
                                    : std::string_view();
  while (kind < std::size(kStoreOrder) && !name.starts_with(kStoreOrder[kind])) ++kind;
  if (kind == std::size(kStoreOrder)) return;
  std::from_chars(name.data() + kStoreOrder[kind].size(), name.data() + name.size(), number);
}

HStoreLocks::HStoreLocks() = default;
HStoreLocks::~HStoreLocks() = default;

HStoreLocks::Result HStoreLocks::Open(HSQLiteDatabase& store, const Request& request) {
  File& file = files_[request.path.GetText()];
  file.may_join = request.may_join;
  file.patience = std::max(file.patience, request.busy_seconds);
  if (TakeReserved(store, request)) return Result::kOpened;
  if (OptionalReading::IsActive()) {
    if (file.has_failed) return Result::kFailed;
    if (request.busy_seconds <= file.waited) return OpenOnce(store, request);
  }
  if (!CanRestart()) return OpenAndWait(store, request);

  const StorePlace place(request.path.View());
  // A store that is closed and opened anew would ask for the same restart for ever.
  const bool would_commit = request.shared && request.shared->HasUncommittedRecords();
  if (would_commit && !std::exchange(needs_[place].writes, true)) Restart();
  if (request.busy_seconds == 0 || MayWaitFor(place)) return OpenAndWait(store, request);

  const Result result = OpenOnce(store, request);
  if (result != Result::kBusy) return result;
  store.ForgetErrors();
  // Joining may have committed after all.
  if (!CanRestart()) return OpenAndWait(store, request);
  needs_[place].writes |= request.writes;
  ++busy_restarts_;
  Restart();
}

HStoreLocks::Result HStoreLocks::OpenAndWait(HSQLiteDatabase& store, const Request& request) {
  File& file = files_[request.path.GetText()];
  const Result result = OpenFile(store, request);
  if (result == Result::kBusy) file.waited = std::max(file.waited, request.busy_seconds);
  file.has_failed = result == Result::kFailed;
  return result;
}

bool HStoreLocks::TakeReserved(HSQLiteDatabase& store, const Request& request) {
  if (needs_.empty()) return false;
  const auto need = needs_.find(StorePlace(request.path.View()));
  if (need == needs_.end() || !need->second.reserved) return false;
  const std::unique_ptr<HSQLiteDatabase> reserved = std::move(need->second.reserved);
  const bool fits =
      reserved->IsWritable() ? reserved->HasJoined() == request.may_join : !request.writes;
  return fits && store.TakeOver(*reserved);
}

bool HStoreLocks::MayWaitFor(const StorePlace& place) const {
  const auto comes_later = [&place](const HSQLiteDatabase* held) {
    return StorePlace(held->GetPath()) > place;
  };
  return busy_restarts_ >= kMaxBusyRestarts ||
         std::ranges::none_of(HSQLiteDatabase::GetOpenStores(), comes_later);
}

void HStoreLocks::RestartToWrite(std::span<HSQLiteDatabase* const> stores) {
  if (!CanRestart()) return;
  bool is_new = false;
  for (const HSQLiteDatabase* store : stores) {
    Need& need = needs_[StorePlace(store->GetPath())];
    need.writes = true;
    is_new |= !std::exchange(need.is_marked, true);
  }
  if (is_new) Restart();
}

bool HStoreLocks::IsMarked(const HString& path) const {
  if (needs_.empty()) return false;
  const auto need = needs_.find(StorePlace(path.View()));
  return need != needs_.end() && need->second.is_marked;
}

// Stores of the page's own close as the exception passes: they are noted now, and must not commit.
void HStoreLocks::Restart() {
  for (HSQLiteDatabase* held : HSQLiteDatabase::GetOpenStores()) {
    held->DropWritten();
    if (!files_.contains(held->GetPath())) continue;  // nobody would ask here for it
    needs_[StorePlace(held->GetPath())].writes |= held->IsWritable();
  }
  throw PageRestart();
}

void HStoreLocks::Reserve(const Reporter& report) {
  for (auto& [place, need] : needs_) {
    const File& file = files_[place.path];
    const bool joins = need.writes && file.may_join;
    auto store = std::make_unique<HSQLiteDatabase>();
    const Result result =
        OpenAndWait(*store, {.path = place.path,
                             .writes = need.writes,
                             .busy_seconds = file.patience,
                             .shared = joins ? GetTransactionDatabase() : nullptr});
    // A page that needs the store asks again, and says that it is busy.
    if (result == Result::kBusy && file.patience >= kStoreBusySeconds) {
      report(*store, place.path);
      throw HServerException(kErrorBusy);
    }
    // A file that is missing or damaged is for the page to meet.
    if (result == Result::kOpened) need.reserved = std::move(store);
  }
}

void HStoreLocks::Release() {
  for (auto& [place, need] : needs_) need.reserved.reset();
}
