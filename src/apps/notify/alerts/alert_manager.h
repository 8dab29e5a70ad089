#pragma once

#include <algorithm>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/text/string.h"
#include "objectdb/model/object.h"

// A file that waits to be written or removed. It exists once for each of its users, in the folder
// of his id below the item's path.
class HUniversalFileItem {
 public:
  // The next folder on the way down from the user directory.
  void AddPathComponent(const HString& name) { components_.push_back(name); }
  void SetFileName(const HString& name) { name_ = name; }
  const HString& GetFileName() const { return name_; }
  // A file of the same folder that says the opposite. If this one makes it obsolete, it goes when
  // this one comes.
  void SetCounterpart(const HString& name, bool is_obsolete) {
    counterpart_ = name;
    ends_counterpart_ = is_obsolete;
  }
  const HString& GetCounterpart() const { return counterpart_; }
  bool EndsCounterpart() const { return ends_counterpart_; }

  // A user who is there already stays there once.
  void AddUserID(uint32_t id);
  void RemoveUserID(uint32_t id) { std::erase(user_ids_, id); }
  const std::vector<uint32_t>& GetUserIDs() const { return user_ids_; }
  // Who of them has got the file.
  void SetServed(uint32_t id) { served_ids_.push_back(id); }
  bool IsServed(uint32_t id) const { return std::ranges::count(served_ids_, id) > 0; }

  // Adds to the content; false for no bytes.
  bool Append(std::string_view bytes);
  std::string_view GetContent() const { return content_; }

  // One user's folder, with "/" at its end, and his file there.
  HString GetDirectoryPath(uint32_t user_id) const;
  HString GetFilePath(uint32_t user_id) const { return GetDirectoryPath(user_id) + name_; }

 private:
  HString name_;
  HString counterpart_;
  bool ends_counterpart_ = false;
  std::vector<HString> components_;
  std::vector<uint32_t> user_ids_;
  std::vector<uint32_t> served_ids_;
  std::string content_;
};

// Collects what a request does with alert files, and does it once the stores have committed. A
// request that fails posts nothing and consumes nothing.
//
// Whoever changes a spool folder or reads from it holds its platform::DirectoryLock meanwhile, and
// waits for nothing else.
class HAlertManager : public HObject {
 public:
  // The recipients' folders are made at once: kErrorCannotCreateFolder when one cannot be.
  void AddFile(const HUniversalFileItem& item);
  // The item's content is the whole file as it was read. One that has other bytes by then stays.
  void AddFileToRemove(const HUniversalFileItem& item) { to_remove_.push_back(item); }
  void AddDirectoryToRemove(const HUniversalFileItem& item) { directories_.push_back(item); }
  bool IsToBeRemoved(uint32_t user_id, const HString& name) const;

  // Writes files, removes files, removes folders, each in the order of their arrival. A file
  // appears whole or not at all. One that cannot be written is logged, and the answer false: it
  // goes on waiting, for the users who have not got it. Nothing else waits afterwards.
  bool Commit();
  bool WriteFiles();
  void RemoveFiles();
  // Forgets all that waits.
  void Clear();

  const std::vector<HUniversalFileItem>& GetFilesToWrite() const { return to_write_; }

 private:
  std::vector<HUniversalFileItem> to_write_;
  std::vector<HUniversalFileItem> to_remove_;
  std::vector<HUniversalFileItem> directories_;
};

// The manager of this run of the page, and its operations.
HAlertManager& GetAlertManager();
void AddAlertFile(const HUniversalFileItem& item);
void AddAlertFileToRemove(const HUniversalFileItem& item);
// The whole spool folder of a user.
void AddAlertDirectoryToRemove(uint32_t user_id);
bool CommitAlertFiles();
bool WriteAlertFiles();
void RemoveAlertFiles();

// The files that wait to be written, as entries of the commit's journal.
std::vector<std::string> ListAlertEntries();
// Writes such a file late. A user to whom something newer was posted in its place is left out. One
// whose file cannot be written keeps it from nobody else: the failure is thrown at the end, and the
// entry then names only those who are still to get it.
void PostLeftAlert(std::string& entry, int64_t time);

namespace notify {

// An item with the path of the spool folders.
HUniversalFileItem MakeSpoolItem(const HString& file_name = {});

}  // namespace notify
