#include "apps/mail/mailbox/news.h"

#include "apps/mail/layout.h"
#include "apps/mail/mailbox/elements.h"
#include "apps/mail/mailbox/subscriptions.h"
#include "apps/notify/history/notice_history.h"
#include "objectdb/trees/map_walk.h"

using namespace mail;

std::vector<notify::News> HPersonalNotifiedMail::CollectNews() {
  std::vector<notify::News> news;
  for (HMyFolder* folder : ListSubscribedFolders()) {
    // The walk begins with the newest, so it need not go beyond the rows that are shown.
    int32_t wanted =
        std::min(folder->GetProperty(kUnreadCount).GetLong(), GetRowLimit().value_or(INT32_MAX));
    if (wanted <= 0) continue;
    HMapWalk walk(FindListing(*folder, kByChange));
    for (size_t seen = 0; wanted > 0 && seen < notify::kTopPageDepth; ++seen) {
      HObject* element = walk.Next();
      if (!element) break;
      if (!HMailLogic::IsUnreadMail(*element)) continue;
      news.push_back({element->GetOID(), notify::ToSeconds(notify::GetChangeTime(*element))});
      --wanted;
    }
  }
  return news;
}

HObject* HPersonalNotifiedMail::MakeRow(const notify::News& news) {
  return HMailLogic::GetElement(news.id);
}

HNoticeHistory* AddMailHistory(HNoticeHistoryList& list, const notify::OpenedItem& item) {
  HTarget* mail = HMailLogic::GetElement(item.id);
  if (!mail || !HMailLogic::IsUnreadMail(*mail) || !HMailLogic::IsElementFolderSubscribed(*mail)) {
    return nullptr;
  }
  const notify::Person sender{.name = GetText(*mail, "FromName")};
  return &list.AddHistory({.type = HistoryDataType::kMail,
                           .oid = item.id,
                           .subject = GetText(*mail, kSubject),
                           .data = GetText(*mail, kData),
                           .event_time = mail->GetProperty(kTimeStamp),
                           .creation_time = mail->GetProperty(kTimeStamp),
                           .creator = sender,
                           .modifier = sender});
}
