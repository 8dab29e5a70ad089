/*
 * Queues alert files, then writes them to and removes them from the users' folders. A queued item
 * is one file for one or more users and marks those already served, so that a repeated write
 * reaches only those still waiting. Commit writes first, then removes files, then folders. What is
 * still to be written can also be turned into text by ListAlertEntries; from such an entry
 * PostLeftAlert finishes the work, except where something newer has taken the file's place.
 */
#include "apps/notify/alerts/alert_manager.h"

#include <algorithm>
#include <exception>
#include <map>
#include <optional>
#include <sstream>
#include <system_error>
#include <utility>

#include "apps/notify/errors.h"
#include "foundation/exception.h"
#include "foundation/files/directory.h"
#include "foundation/page_state.h"
#include "platform/directory_lock.h"
#include "platform/file_system.h"
#include "server/arguments.h"
#include "server/commit_queues.h"
#include "server/paths.h"
#include "server/server.h"

namespace {

// Format leaves this out, but ReadBytes takes a file without it for Shift_JIS. It has to be a line
// of its own, ahead of the values.
constexpr std::string_view kCodingMarker = "# coding: utf-8\n";

// Throws std::system_error.
void WriteFileOfUser(const HUniversalFileItem& item, uint32_t user_id) {
  const auto check = [](std::error_code error) {
    if (error) throw std::system_error(error);
  };
  const std::string directory = item.GetDirectoryPath(user_id).GetText();
  CreateDirectoryPath(directory);
  // Held until the function returns. RemoveFiles takes the same lock, and so meets the new file
  // and the loss of its counterpart together.
  const platform::DirectoryLock lock(directory);
  if (!lock.IsHeld()) check(std::make_error_code(std::errc::no_lock_available));
  check(platform::WriteWholeFile(directory + item.GetFileName().GetText(),
                                 std::string(kCodingMarker).append(item.GetContent()),
                                 platform::Durability::kLater));
  // Reached only when the write has succeeded; a failure has thrown before, and the counterpart
  // stays.
  if (item.EndsCounterpart()) platform::RemoveFile(directory + item.GetCounterpart().GetText());
}

// After a power cut, an empty file may lie in the place of what was written last. A folder is nothing
// that was posted.
bool HasChangedSince(const HString& path, int64_t time) {
  const auto status = platform::GetStatus(path.GetText());
  return status && !status->is_directory && status->size > 0 && status->changed >= time;
}

// The bytes must be the whole file as it was read, coding marker included. A file that was written
// anew with other content stays. The caller holds the folder's lock, which keeps WriteFileOfUser
// from writing between the comparison and the removal.
void RemoveIfUnchanged(const std::string& path, std::string_view bytes_read) {
  std::string bytes;
  if (!platform::ReadWholeFile(path, bytes) && bytes == bytes_read) platform::RemoveFile(path);
}

// The answer is a list of its own, so that callers can mark users as served while they go through
// it.
std::vector<uint32_t> ListWaiting(const HUniversalFileItem& item) {
  std::vector<uint32_t> ids = item.GetUserIDs();
  std::erase_if(ids, [&item](uint32_t id) { return item.IsServed(id); });
  return ids;
}

// The texts of a file in its entry.
enum { kName, kCounterpart, kEndsCounterpart, kUsers, kContent, kTexts };

// What stands behind a user's id. No more than this byte may change: an entry keeps its length, and
// may be cut off while it is overwritten.
constexpr char kWaiting = ' ';
constexpr char kServed = '-';

// With user 12 waiting and 34 served, the users' text is "12 34-". The mark also separates the
// ids.
std::string MakeEntry(const HUniversalFileItem& item) {
  std::string users;
  for (const uint32_t id : item.GetUserIDs()) {
    users += std::to_string(id) + (item.IsServed(id) ? kServed : kWaiting);
  }
  return JoinEntry({item.GetFileName().GetText(), item.GetCounterpart().GetText(),
                    item.EndsCounterpart() ? "1" : "", users, std::string(item.GetContent())});
}

std::optional<HUniversalFileItem> ReadEntry(std::string_view entry) {
  const std::vector<std::string> texts = SplitEntry(entry, kTexts);
  if (texts.size() < kTexts) return std::nullopt;
  HUniversalFileItem item = notify::MakeSpoolItem(texts[kName]);
  item.SetCounterpart(texts[kCounterpart], !texts[kEndsCounterpart].empty());
  std::istringstream users(texts[kUsers]);
  for (uint32_t id; users >> id;) {
    item.AddUserID(id);
    // Takes the mark behind the id out of the stream. Left there, a "-" would be read as the sign
    // of the next id.
    if (users.get() == kServed) item.SetServed(id);
  }
  item.Append(texts[kContent]);
  return item;
}

}  // namespace

// Each user is kept once, so that a file is not written twice for him.
void HUniversalFileItem::AddUserID(uint32_t id) {
  if (std::ranges::find(user_ids_, id) == user_ids_.end()) user_ids_.push_back(id);
}

bool HUniversalFileItem::Append(std::string_view bytes) {
  content_.append(bytes);
  return !bytes.empty();
}

// For user 7, a spool item's path ends in "xn5/data/notify/7/". Callers append the file's name
// directly and rely on the last slash.
HString HUniversalFileItem::GetDirectoryPath(uint32_t user_id) const {
  HString path = GetUserDirectory();
  for (const HString& component : components_) path += component + '/';
  path.AppendFormat("%lu/", user_id);
  return path;
}

// Makes the folders at once, where a failure still reaches the caller as an exception; a later
// failure in WriteFiles is only logged. The item is queued after its folders are made, so a throw
// queues nothing.
void HAlertManager::AddFile(const HUniversalFileItem& item) {
  for (const uint32_t user_id : item.GetUserIDs()) {
    const HString directory = item.GetDirectoryPath(user_id);
    if (CreateDirectoryPath(directory)) continue;
    HCGIArgs::GetInstance().SetValue("FailedToCreateName", directory);
    throw HQXException(kErrorCannotCreateFolder);
  }
  to_write_.push_back(item);
}

bool HAlertManager::IsToBeRemoved(uint32_t user_id, const HString& name) const {
  return std::ranges::any_of(to_remove_, [&](const HUniversalFileItem& item) {
    return item.GetFileName() == name && std::ranges::count(item.GetUserIDs(), user_id) > 0;
  });
}

// Removals go ahead even when a write has failed; only the answer tells of it.
bool HAlertManager::Commit() {
  const bool are_written = WriteFiles();
  RemoveFiles();
  for (const HUniversalFileItem& item : std::exchange(directories_, {})) {
    for (const uint32_t id : item.GetUserIDs()) RemoveDirectory(item.GetDirectoryPath(id), true);
  }
  return are_written;
}

// A failure for one user does not stop the others. If user 5 is served and 8 fails, the item stays
// queued with 5 marked, and the next call writes for 8 alone. The queue is emptied only when
// nothing failed.
bool HAlertManager::WriteFiles() {
  bool are_written = true;
  for (HUniversalFileItem& item : to_write_) {
    for (const uint32_t user_id : ListWaiting(item)) {
      try {
        WriteFileOfUser(item, user_id);
        item.SetServed(user_id);
      } catch (const std::system_error& error) {
        GetCurrentServer().LogError(HString::Formatted("alert %s for user %lu not written: %s",
                                                       item.GetFileName(), user_id, error.what()));
        are_written = false;
      }
    }
  }
  if (are_written) to_write_.clear();
  return are_written;
}

// All files of a folder go under one lock. Otherwise a second phone could meet a mention without
// the withdrawal that was read with it.
void HAlertManager::RemoveFiles() {
  // Has to live to the end of the function, since by_directory points into it.
  const std::vector<HUniversalFileItem> items = std::exchange(to_remove_, {});
  std::map<std::string, std::vector<const HUniversalFileItem*>> by_directory;
  for (const HUniversalFileItem& item : items) {
    for (const uint32_t id : item.GetUserIDs()) {
      by_directory[item.GetDirectoryPath(id).GetText()].push_back(&item);
    }
  }
  for (const auto& [directory, files] : by_directory) {
    const platform::DirectoryLock lock(directory);
    // Files that stay are handled again, which their handlers allow for.
    if (!lock.IsHeld()) continue;
    for (const HUniversalFileItem* file : files) {
      RemoveIfUnchanged(directory + file->GetFileName().GetText(), file->GetContent());
    }
  }
}

void HAlertManager::Clear() {
  to_write_.clear();
  to_remove_.clear();
  directories_.clear();
}

HAlertManager& GetAlertManager() { return GetPageState<HAlertManager>(); }

void AddAlertFile(const HUniversalFileItem& item) { GetAlertManager().AddFile(item); }

void AddAlertFileToRemove(const HUniversalFileItem& item) {
  GetAlertManager().AddFileToRemove(item);
}

void AddAlertDirectoryToRemove(uint32_t user_id) {
  HUniversalFileItem item = notify::MakeSpoolItem();
  item.AddUserID(user_id);
  GetAlertManager().AddDirectoryToRemove(item);
}

bool CommitAlertFiles() { return GetAlertManager().Commit(); }
bool WriteAlertFiles() { return GetAlertManager().WriteFiles(); }
void RemoveAlertFiles() { GetAlertManager().RemoveFiles(); }

// After a WriteFiles that failed in part, the entries carry the marks of the users already served.
std::vector<std::string> ListAlertEntries() {
  std::vector<std::string> entries;
  for (const HUniversalFileItem& item : GetAlertManager().GetFilesToWrite()) {
    entries.push_back(MakeEntry(item));
  }
  return entries;
}

// An entry that cannot be read is left as it is. In any other, the users who are done get their
// marks, and a failure for one user is thrown only after the rest have had their turn.
void PostLeftAlert(std::string& entry, int64_t time) {
  std::optional<HUniversalFileItem> item = ReadEntry(entry);
  if (!item) return;
  std::exception_ptr failure;
  for (const uint32_t id : ListWaiting(*item)) {
    const HString& counterpart = item->GetCounterpart();
    // A file or counterpart that changed at or after the given time counts as newer than this
    // alert. Writing would put the old state over it, so the user is marked as served without a
    // write.
    const bool is_replaced =
        HasChangedSince(item->GetFilePath(id), time) ||
        (!counterpart.IsEmpty() && HasChangedSince(item->GetDirectoryPath(id) + counterpart, time));
    try {
      if (!is_replaced) WriteFileOfUser(*item, id);
      item->SetServed(id);
    } catch (const std::system_error&) {
      failure = std::current_exception();
    }
  }
  // Has to come before the throw: without the new marks, the next attempt would write again for
  // users already served.
  entry = MakeEntry(*item);
  if (failure) std::rethrow_exception(failure);
}

HUniversalFileItem notify::MakeSpoolItem(const HString& file_name) {
  HUniversalFileItem item;
  for (const char* component : {"xn5", "data", "notify"}) item.AddPathComponent(component);
  item.SetFileName(file_name);
  return item;
}
