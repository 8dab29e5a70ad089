#pragma once

#include <cstdint>

#include "foundation/string.h"

class HObject;
class HTarget;

// What the applications do at certain moments of a request. They fill in their functions at
// start-up, before the server object is made; whatever stays empty is passed over. So the system
// object needs to know no application.
struct SystemHooks {
  // The stores of messages, which are several files behind one face.
  void (*create_message_databases)() = nullptr;
  void (*set_message_database_mode)(int32_t mode) = nullptr;
  bool (*commit_message_databases)() = nullptr;
  void (*close_message_databases)() = nullptr;
  HObject* (*get_message_root)() = nullptr;

  // Fetches the mail of the logged-in user, on his first page after a log-in.
  void (*check_new_mail)() = nullptr;

  // After the stores have committed.
  void (*write_alert_files)() = nullptr;
  void (*commit_read_status)() = nullptr;
  void (*commit_time_card_status)() = nullptr;
  void (*commit_presence_status)() = nullptr;

  // A child of the system object that an application owns, such as "QXAdmin"; null for others.
  HObject* (*get_child)(const char* name) = nullptr;
  // Whether the user has the right (1 read, 2 write, 4 create, 8 delete) to a record.
  bool (*has_database_access)(int32_t right, uint32_t library, uint32_t record,
                              HTarget* user) = nullptr;
  // A library has been closed; roots that were kept of it are dead.
  void (*library_closed)(uint32_t library) = nullptr;
};

SystemHooks& GetSystemHooks();
