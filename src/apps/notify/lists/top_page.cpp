#include "apps/notify/lists/top_page.h"

#include <algorithm>
#include <functional>
#include <unordered_map>

#include "apps/notify/notifications/registry.h"
#include "apps/notify/stamps.h"
#include "foundation/values/flag.h"
#include "foundation/values/named_table.h"

using notify::News;

namespace {

std::vector<News> MergeNewestFirst(std::vector<News> all) {
  std::ranges::stable_sort(all, std::greater(), &News::time);
  std::vector<News> items;
  std::unordered_map<uint32_t, size_t> places;
  for (const News& news : all) {
    const auto [place, is_first] = places.emplace(news.id, items.size());
    if (is_first) items.push_back(news);
    items[place->second].is_mention |= news.is_mention;
  }
  return items;
}

}  // namespace

std::vector<HObject*> notify::ListValidNotifications(Application application) {
  const auto is_valid = GetRow(application).is_valid;
  std::vector<HObject*> entries = ListNotifications(application, kTopPageDepth);
  std::erase_if(entries, [is_valid](HObject* entry) { return !is_valid || !is_valid(*entry); });
  return entries;
}

std::vector<News> notify::ListMentionNews(Application application, const char* id_key) {
  std::vector<News> news;
  for (HObject* entry : ListValidNotifications(application)) {
    news.push_back({.id = entry->GetProperty(id_key).GetDWord(),
                    .time = GetSeconds(*entry, "MTime"),
                    .is_mention = true});
  }
  return news;
}

HValue HNotifiedId::GetProperty(const char* name) {
  if (name && IsSameName(name, id_key_)) return news_.id;
  return TrueOrEmpty(name && IsSameName(name, "Mention") && news_.is_mention);
}

HObject* HLastMessage::GetElement() {
  HCollection* container = AsCollection(container_.Get());
  if (!container) return nullptr;
  if (!element_.Get()) element_.Set(container->GetByOID(id_));
  return element_.Get();
}

HValue HLastMessage::GetProperty(const char* name) {
  HObject* element = GetElement();
  return element ? element->GetProperty(name) : HValue();
}

HObject* HLastMessage::GetObject(const char* name) {
  HObject* element = GetElement();
  if (name && IsSameName(name, "Element")) return element;
  return element ? element->GetObject(name) : nullptr;
}

HObject* HTopPageList::MakeIdRow(const char* id_key, const News& news) {
  return &id_rows_.emplace_back(id_key, news);
}

HObject* HTopPageList::MakeLastMessageRow(HObject& container, const News& news) {
  return &last_message_rows_.emplace_back(container, news.id);
}

std::vector<HObject*> HTopPageList::Load() {
  std::vector<HObject*> rows;
  for (const News& news : MergeNewestFirst(CollectNews())) {
    if (GetRowLimit() && std::ssize(rows) >= *GetRowLimit()) break;
    if (HObject* row = MakeRow(news)) rows.push_back(row);
  }
  return rows;
}
