#pragma once

#include "apps/notify/lists/top_page.h"

// The login user's news for the start page, each with the mentions that still hold.

// His copies of messages, one for each: the subscribed ones for which IsCopyNew holds. Pages ask
// the same of any element by "IsNew"(element).
class HSmartPrivateMessages : public HTopPageList {
 public:
  HSmartPrivateMessages() { SetProperty("Rows", notify::kTopPageRows); }
  HValue CallMethod(const char* name, const HArgs& arguments) override;

 protected:
  std::vector<notify::News> CollectNews() override;
  HObject* MakeRow(const notify::News& news) override;
};
HSmartPrivateMessages& GetSmartPrivateMessages();

// Entries of the board, as HLastMessage: the readable, publishing and subscribed ones for which
// IsEntryNew holds.
class HSmartPublicMessages : public HTopPageList {
 public:
  HSmartPublicMessages() { SetProperty("Rows", notify::kTopPageRows); }

 protected:
  std::vector<notify::News> CollectNews() override;
  HObject* MakeRow(const notify::News& news) override;
};
HSmartPublicMessages& GetSmartPublicMessages();
