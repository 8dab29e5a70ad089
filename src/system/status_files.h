#pragma once

#include <cstdint>
#include <vector>

#include "foundation/text/string.h"
#include "foundation/values/date_time.h"
#include "foundation/values/value.h"
#include "objectdb/model/object.h"

// States of users that change often are kept as empty marker files below the folder of stored
// files: path and name tell everything. So a request can note them that only reads the stores.

// A file that was found there. Its times are seconds since 1970.
struct HFileStatus {
  HString path;
  HString name;
  int32_t created = 0;
  int32_t accessed = 0;
  int32_t modified = 0;
};

// Collects what a request does with marker files, and does it after the commit.
//
// A marker's path is told by its parts: texts and numbers. Empty texts and zeros are left out.
// Parts that lead elsewhere, or no parts at all, raise HInvalidArgumentException.
class HStatusFileManager : public HObject {
 public:
  using Parts = std::vector<HValue>;

  void QueueCreate(const Parts& parts) { create_.push_back(MakePath(parts)); }
  void QueueRemove(const Parts& parts) { remove_.push_back(MakePath(parts)); }
  // Removes the folder with everything in it, also with the markers that are queued for it so far.
  void QueueRemoveDirectory(const Parts& parts);
  // Removes the folder unless something is left in it.
  void QueueRemoveEmptyDirectory(const Parts& parts) { prune_.push_back(MakePath(parts)); }

  // Removes files, then folders, then creates markers with the folders they need. A marker that is
  // there already keeps its time; one that cannot be written raises HFileException once all others
  // are done. The queues are empty then.
  virtual void Commit();
  // Forgets all that is queued.
  virtual void DropQueued();

  // Lists the plain files of a folder; false when it cannot be read.
  bool LoadDirectory(const HString& directory);
  // The same for a folder that is told by its parts, and made when it is missing.
  bool LoadDirectoryOf(const Parts& parts);
  std::vector<HFileStatus>& GetListing() { return listing_; }

  // False for a file that is not there.
  static bool StatFile(HFileStatus& status, const HString& path);
  static bool StatPath(HFileStatus& status, const Parts& parts) {
    return StatFile(status, MakePath(parts));
  }

  // Reads fourteen digits of local time, from the year to the second, at the start of a text. False
  // unless they are a valid moment.
  static bool ParseTimeStampText(const HString& text, HDateTime& moment);
  // The same as seconds since 1970.
  static bool ParseTimeStamp(const HString& text, int32_t& time_stamp);

 protected:
  static HString MakePath(const Parts& parts);

 private:
  std::vector<HString> create_;
  std::vector<HString> remove_;
  std::vector<HString> remove_directories_;
  std::vector<HString> prune_;
  std::vector<HFileStatus> listing_;
};
