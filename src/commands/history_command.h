#pragma once

#include "commands/command.h"

// "History" on pages:
//
//   AddPersonalNoticeHistory(application, id, second_id, third_id_or_time)
//
// records an item that the user opens, if it was news to him, and answers the entry. It checks no
// access, and comes before the item's read mark. The names are told in
// apps/notify/history/histories.h.
class HHistoryCommand : public HCommandBase {
 public:
  HHistoryCommand();
};
