#include "apps/files/history.h"

#include "apps/files/notices.h"
#include "apps/files/subscriptions.h"
#include "apps/notify/history/notice_history.h"
#include "system/login_user.h"

HNoticeHistory* AddFileHistory(HNoticeHistoryList& list, const notify::OpenedItem& item) {
  const uint32_t user_id = FindLoginId();
  if (!CabinetIsFileSubscriber(item.id, user_id)) return nullptr;
  HTarget& file = CabinetGetFile(item.id);
  const bool was_changed = cabinet::WasChanged(file);
  const notify::Person creator = notify::GetPerson(file, "UID", "Creator");
  const notify::Person modifier = was_changed ? notify::GetPerson(file, "MID", "Modifier")
                                              : notify::Person{.name = creator.name};
  const bool is_own = (was_changed ? modifier : creator).id == user_id;
  if (is_own || cabinet::HasSeenChange(file)) return nullptr;

  return &list.AddHistory(
      {.type = HistoryDataType::kFile,
       .oid = item.id,
       .subject = cabinet::GetDisplayName(file),
       .event_time = cabinet::GetChangeTime(file),
       .creation_time = file.GetProperty("CTime"),
       .creator = creator,
       .modifier = modifier,
       .id1 = item.second_id,
       .id2 = item.third_id,
       .operation = was_changed ? HistoryOperation::kChanged : HistoryOperation::kAdded});
}
