#pragma once

#include <cstdint>
#include <vector>

#include "foundation/files/file.h"
#include "foundation/text/string.h"

// The files that belong to stored objects change together with the objects: a request queues its
// steps here, and they are carried out when it commits. A request that fails before that leaves
// every file as it was.
//
// What can be foreseen is checked while queueing, when the request can still report it. The errors
// are HServerException: kErrorFileMissing for a missing source, kErrorCannotCreateFile for a new
// file that cannot be put in place, kErrorCannotCopyFile for a copy, kErrorCannotMoveFile for a
// move.

enum HFileStepKind : int32_t {
  kFileStepNew = 1,
  kFileStepCopy = 2,
  kFileStepMove = 3,
  kFileStepRemove = 4,
};

struct HServerFileAction {
  HFileStepKind kind = kFileStepNew;
  HString source;       // for a new file and a removal, the path itself
  HString destination;  // of a copy or a move
  HUploadTempFile* file = nullptr;

  // Make this the step of that kind. False, and nothing changed, when a path is empty.
  bool SetNew(HUploadTempFile* upload, const HString& path);
  bool SetCopy(const HString& from, const HString& to);
  bool SetMove(const HString& from, const HString& to);
  bool SetRemove(const HString& path);

  HFileStepKind GetKind() const { return kind; }
  const HString& GetSource() const { return source; }
  const HString& GetDestination() const { return destination; }
};

class HFileTransaction {
 public:
  // Each queues one step. False, and nothing queued, when a path is empty.
  //
  // A source may also be what an earlier step will put there, but not what one moves away.
  // The upload stays its owner's and must live until the commit.
  bool AddNew(HUploadTempFile* file, const HString& path);
  bool AddCopy(const HString& source, const HString& target);
  // With `force`, the source must be there already now.
  bool AddMove(const HString& source, const HString& target, bool force = false);
  bool AddRemove(const HString& path);

  // The same on stored files: name/id1, or name/id1/id2 when id2 is not 0. An incomplete path
  // queues nothing.
  bool AddStoredFile(HUploadTempFile* file, const char* name, uint32_t id1, uint32_t id2 = 0);
  // A null new name means the same name.
  bool MoveStoredFile(const char* name, uint32_t id1, uint32_t id2, const char* new_name,
                      uint32_t new_id1, uint32_t new_id2);
  bool MoveStoredFileById(const char* name, uint32_t id, const char* new_name, uint32_t new_id);
  bool MoveStoredFileToId(const char* name, uint32_t id, uint32_t new_id);
  bool CopyStoredFile(const char* name, uint32_t id, uint32_t new_id);
  bool CopyStoredFileTo(const char* name, uint32_t id1, uint32_t id2, const char* new_name,
                        uint32_t new_id1, uint32_t new_id2, bool move = false);
  bool RemoveStoredFile(const char* name, uint32_t id1, uint32_t id2 = 0);

  // Whether a queued step puts a file at this path.
  bool Contains(const HString& path) const;

  const std::vector<HServerFileAction>& GetSteps() const { return steps_; }
  // Throws HInvalidArgumentException when there is no such step.
  void RemoveStep(int32_t index);
  void RemoveAll();

  // Carries out every step in order and empties the queue. The first failure is thrown: the steps
  // before it stay done, the rest are left, and so is the queue.
  void PerformAll();

 private:
  // Whether a queued step moves the file away, and no later one puts another there.
  bool TakesAway(const HString& path) const;
  static void PerformStep(const HServerFileAction& step);

  std::vector<HServerFileAction> steps_;
};

// Where stored files lie. The system names the directory at its start.
void SetFileDirectory(const HString& path);
const HString& GetFileDirectory();

// Builders of stored paths. Each appends to `path`, which begins as the file directory when it is
// empty. They answer false, with `path` emptied, when a part is missing, or when a text holds a
// component ".." and could lead elsewhere.

// path/name/id1, and /id2 when it is not 0.
bool MakeDataPath(HString& path, const char* name, uint32_t id1, uint32_t id2 = 0);
// path/name, then each of the others that is there.
bool MakeDataPath2(HString& path, const char* name, const char* sub, uint32_t id1,
                   uint32_t id2 = 0);
// path/name/id/file name. The file name must be a single component.
bool MakeDataPath3(HString& path, const char* name, uint32_t id, const char* file_name);
