#pragma once

#include <cstdint>
#include <vector>

#include "foundation/named_table.h"
#include "foundation/string.h"

class HDatabaseOpener;
class HObject;

// Brings stored data into the form of today. It runs for an installation whose "Config" tells a
// "Ver" or a "SchemeVer" below these, 0 for neither.
struct UpgradeStep {
  // Notes that it has run: some steps would do harm the second time.
  const char* name;
  int32_t below_version = 0;
  int32_t below_scheme = 0;
  // Marks the stores that it writes before it opens them.
  void (*run)() = nullptr;
};

// What the applications do at certain moments of a request. They fill in their functions at
// start-up, before the server object is made; whatever stays empty is passed over. So the system
// object needs to know no application.
struct SystemHooks {
  // Sets the manager of the message stores (SetMessageDatabaseManager), which opens them in this
  // way. The system object commits and closes them with its own stores, and drops the manager.
  void (*create_message_databases)(HDatabaseOpener& opener) = nullptr;

  // Fetches the mail of the logged-in user, on his first page after a log-in.
  void (*check_new_mail)() = nullptr;

  // After the stores have committed.
  void (*write_alert_files)() = nullptr;
  void (*commit_read_status)() = nullptr;

  // A child of the system object that an application owns, such as "QXAdmin"; null for others.
  HObject* (*get_child)(const char* name) = nullptr;
  // Whether the user has the right (one of DatabaseRight) to a record.
  bool (*has_database_access)(int32_t right, uint32_t library, uint32_t record,
                              uint32_t user) = nullptr;
  // Whether the user of this moment may read a stored file, by the first part of its path. A kind
  // that is not here is read by nobody.
  std::vector<Named<bool (*)(uint32_t id, uint32_t second_id)>> may_read_file;
  // In the order in which they run.
  std::vector<UpgradeStep> upgrade_steps;
  // The objects of a library are dead, and so are roots that were kept of it.
  void (*library_closed)(uint32_t library) = nullptr;
};

SystemHooks& GetSystemHooks();
