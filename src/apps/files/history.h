#pragma once

#include "apps/notify/application_table.h"

// Records a file that the user opens in his notice history, when he subscribes to it, did not make
// its last change himself, and has not read it since. Answers the entry, or null.
HNoticeHistory* AddFileHistory(HNoticeHistoryList& list, const notify::OpenedItem& item);
