#pragma once

#include "apps/notify/lists/top_page.h"

// What notifications know of mail: it is news while it is unread and lies in a subscribed folder.

// Such mail, for the start page.
class HPersonalNotifiedMail : public HTopPageList {
 public:
  HPersonalNotifiedMail() { SetProperty("Rows", notify::kTopPageRows); }

 protected:
  std::vector<notify::News> CollectNews() override;
  HObject* MakeRow(const notify::News& news) override;
};

// Records such a mail in the user's history when he opens it; null for any other element.
HNoticeHistory* AddMailHistory(HNoticeHistoryList& list, const notify::OpenedItem& item);
