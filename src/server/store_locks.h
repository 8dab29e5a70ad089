#pragma once

#include <compare>
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <span>
#include <string>
#include <string_view>

#include "foundation/exception.h"
#include "foundation/text/string.h"

class HSQLiteDatabase;

// How long a request waits for a store that another one holds.
inline constexpr int32_t kStoreBusySeconds = 10;

// Where a store file stands in the one order in which requests take their locks. The session comes
// before all of them; then the main store, personal stores by user id, "Calendar", "Message",
// "Forum", "Address", "Project", "Report", "WorkFlow", "DB", libraries by id, "Cabinet", the index
// of the message databases, its members by number, and any other file by its path.
struct StorePlace {
  explicit StorePlace(std::string_view store_path);
  auto operator<=>(const StorePlace&) const = default;

  size_t kind = 0;
  uint32_t number = 0;
  std::string path;
};

// Opens the stores of a request so that no two requests wait for each other: a request waits only
// for a store that comes after all that it holds. Any other it tries once, and when that one is
// busy its page restarts (foundation/page_restart.h) with all of them reserved in their order.
// Where no restart is possible, and after ten of them, it waits all the same.
class HStoreLocks {
 public:
  struct Request {
    HString path;
    bool writes = false;
    // 0 for a caller who can do without a busy store, which causes no restart.
    int32_t busy_seconds = 0;
    // Whether the store may join the connection that commits all stores together, and that
    // connection if it is to join now.
    bool may_join = false;
    HSQLiteDatabase* shared = nullptr;
  };
  enum class Result { kOpened, kBusy, kFailed };

  HStoreLocks();
  ~HStoreLocks();

  // Throws PageRestart also when joining would commit what was only saved on the way.
  Result Open(HSQLiteDatabase& store, const Request& request);

  // Throws PageRestart, after which these stores, now open for reading, open for writing. Returns
  // where that is not possible.
  void RestartToWrite(std::span<HSQLiteDatabase* const> stores);
  // Whether a restart has marked the store in this way.
  bool IsMarked(const HString& path) const;

  // With every store closed, takes those that the page held and wanted when it was restarted; Open
  // hands them over. kErrorBusy when one stays busy that the page cannot do without, which is
  // reported before.
  using Reporter = std::function<void(HSQLiteDatabase& store, const HString& path)>;
  void Reserve(const Reporter& report);
  // Lets go of those that nobody has asked for.
  void Release();

 private:
  struct Need {
    bool writes = false;
    bool is_marked = false;
    std::unique_ptr<HSQLiteDatabase> reserved;
  };

  Result OpenAndWait(HSQLiteDatabase& store, const Request& request);
  bool TakeReserved(HSQLiteDatabase& store, const Request& request);
  bool MayWaitFor(const StorePlace& place) const;
  [[noreturn]] void Restart();

  // What is known of every path that was opened here.
  struct File {
    bool may_join = false;
    // The seconds that the most patient caller was ready to wait.
    int32_t patience = 0;
    // Seconds that were waited in vain, and whether it did not open at all. Whoever can do without
    // the store does neither a second time.
    int32_t waited = 0;
    bool has_failed = false;
  };
  std::map<std::string, File> files_;
  // What the page is known to need.
  std::map<StorePlace, Need> needs_;
  int32_t busy_restarts_ = 0;
};
