#pragma once

#include <cstdint>
#include <span>

#include "company.h"

// What people enter in each application. But for those that get the installation, these functions
// are the work of a request.

struct Worker {
  uint32_t id;
  uint32_t colleague_id;
  CommonThings things;
};

struct ItemKind {
  const char* name;
  // How many one person adds in a year.
  int32_t per_year;
  // Adds the worker's item of that number, at the moment at which the clock stands. It is news to
  // nobody once the request has called DropAlerts, and he has caught up.
  void (*add)(const Worker& worker, int32_t number);
  // The colleague acts, not the worker.
  bool is_by_colleague = false;
};
std::span<const ItemKind> ListItemKinds();

CommonThings MakeCommonThings(const Installation& site);
// The acting user's mail account, and his open to-dos.
void SetUpWorkplace(const std::string& account, const CommonThings& things);
// What this request would have announced.
void DropAlerts();
// The acting user looks at all that is new on the board.
void CatchUp();

// Four each of messages, board entries, mails, reports and events, and he has read none of them.
void LeaveNews(const Installation& site, const Worker& worker);

// Sends the installation's mail to servers at these ports, and makes the next fetching due.
void UseMailServers(const CommonThings& things, uint16_t pop3_port, uint16_t smtp_port);
