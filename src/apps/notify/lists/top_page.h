#pragma once

#include <cstddef>
#include <cstdint>
#include <deque>
#include <vector>

#include "apps/notify/application_table.h"
#include "apps/notify/lists/row_list.h"

// The lists of the start page. Each joins an application's own unread state with the mentions that
// still hold, and writes nothing. An application only tells what is new:
//
//   class HNotifiedReports : public HTopPageList {
//     std::vector<notify::News> CollectNews() override { … }
//     HObject* MakeRow(const notify::News& news) override { return MakeIdRow("RID", news); }
//   };
//
// and its command answers `&GetPageState<HNotifiedReports>()`.

namespace notify {

// How many of the newest entries a list looks at, in each list that it reads.
inline constexpr size_t kTopPageDepth = 200;
// How many rows the lists of messages and of mail give unless the page asks for more.
inline constexpr int32_t kTopPageRows = 10;

// One reason for an item to be listed.
struct News {
  uint32_t id = 0;
  int32_t time = 0;
  bool is_mention = false;
};

// The newest notifications of an application that pass its test of validity.
std::vector<HObject*> ListValidNotifications(Application application);
// The same as news about the items that a property of theirs names, such as "RID".
std::vector<News> ListMentionNews(Application application, const char* id_key);

}  // namespace notify

// A row that tells an id under its list's name for it, and "Mention": 1 when the user is mentioned
// in the item.
class HNotifiedId : public HObject {
 public:
  HNotifiedId(const char* id_key, const notify::News& news) : id_key_(id_key), news_(news) {}
  uint32_t GetOID() const override { return news_.id; }
  HValue GetProperty(const char* name) override;

 private:
  const char* id_key_;
  notify::News news_;
};

// A row of the board's list. It loads its entry when a page first asks for it, and answers in the
// entry's place; "Element" is the entry itself.
class HLastMessage : public HObject {
 public:
  HLastMessage() = default;
  // The container is a collection that has the entry under that id.
  HLastMessage(HObject& container, uint32_t id) : id_(id), container_(&container) {}

  // Null without a container, and when that has no such entry.
  HObject* GetElement();

  uint32_t GetOID() const override { return id_; }
  HValue GetProperty(const char* name) override;
  HObject* GetObject(const char* name) override;

 private:
  uint32_t id_ = 0;
  HObjectPointer element_;
  HObjectPointer container_;
};

// Gives each item once, the newest first, and no more than "Rows" where that is set.
class HTopPageList : public HRowList {
 protected:
  // In any order. An item may come more than once.
  virtual std::vector<notify::News> CollectNews() = 0;
  // The row of an item, with the latest of its times; null leaves it out. It may be a stored object
  // or one of the two below, which live as long as the list.
  virtual HObject* MakeRow(const notify::News& news) = 0;
  HObject* MakeIdRow(const char* id_key, const notify::News& news);
  HObject* MakeLastMessageRow(HObject& container, const notify::News& news);

 private:
  std::vector<HObject*> Load() final;

  std::deque<HNotifiedId> id_rows_;
  std::deque<HLastMessage> last_message_rows_;
};
