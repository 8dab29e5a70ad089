#pragma once

#include <cstdint>
#include <vector>

#include "foundation/text/string.h"
#include "foundation/values/named_table.h"

class HDatabaseOpener;
class HObject;

// Brings stored data into the form of today. It runs for an installation whose "Config" tells a
// "Ver" or a "SchemeVer" below these, 0 for neither.
struct UpgradeStep {
  // Notes that it has run: some steps would do harm the second time.
  const char* name;
  int32_t below_version = 0;
  int32_t below_scheme = 0;
  // Every store opens for writing.
  void (*run)() = nullptr;
  // Runs as each user in turn, and is committed each time. Where it fails, only he keeps his older
  // data.
  bool for_each_user = false;
};

// What the applications do at certain moments of a request. They fill in their functions at
// start-up, before the server object is made; whatever stays empty is passed over. So the system
// object needs to know no application.
struct SystemHooks {
  // The modules that this program has an application for. A new installation switches them all on.
  std::vector<const char*> modules;

  // Sets the manager of the message stores (SetMessageDatabaseManager), which opens them in this
  // way. The system object commits and closes them with its own stores, and drops the manager.
  void (*create_message_databases)(HDatabaseOpener& opener) = nullptr;

  // Counts the new mail of the logged-in user, on his first page after a log-in.
  void (*check_new_mail)() = nullptr;

  // The children of the system object that applications own, such as "QXAdmin".
  std::vector<Named<HObject* (*)()>> get_child;
  // Make what an application needs to start empty, in a new installation. Every store is written.
  std::vector<void (*)()> set_up_installation;
  // Make what the logged-in user needs on his phone, in "Personal", whenever he sets an account.
  std::vector<void (*)()> set_up_user;
  // A request draft is about to be removed: the files that an application keeps for it go too.
  std::vector<void (*)(HObject& draft)> request_draft_expired;
  // Whether an application still keeps a draft that names this draft file, however old it is.
  std::vector<bool (*)(uint32_t file_id)> keeps_draft_file;
  // Whether the user has the right (one of DatabaseRight) to a record.
  bool (*has_database_access)(int32_t right, uint32_t library, uint32_t record,
                              uint32_t user) = nullptr;
  // Whether the user of this moment may read a stored file, by the first part of its path. A kind
  // that is not here is read by nobody.
  std::vector<Named<bool (*)(uint32_t id, uint32_t second_id)>> may_read_file;
  // In the order in which they run.
  std::vector<UpgradeStep> upgrade_steps;
};

SystemHooks& GetSystemHooks();
