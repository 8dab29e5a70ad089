#include "foundation/files/file_transaction.h"

#include <algorithm>
#include <initializer_list>
#include <string>
#include <string_view>

#include "foundation/error_codes.h"
#include "foundation/exception.h"
#include "foundation/files/directory.h"

namespace {

void Require(bool condition, int32_t code) {
  if (!condition) throw HServerException(code);
}

void RequireReadable(const HString& path, int32_t code) {
  Require(IsFile(path), kErrorFileMissing);
  HFile file;
  Require(file.Open(path, kFileRead), code);
}

void RequireReplaceable(const HString& path, int32_t code) {
  HFile file;
  Require(!IsFile(path) || file.Open(path, kFileReadWrite), code);
}

void RequireDirectoryOf(const HString& path, int32_t code) {
  HString directory;
  Require(GetParentPath(path, directory) && CreateDirectoryPath(directory), code);
}

bool Produces(const HServerFileAction& step, const HString& path) {
  if (step.kind == kFileStepRemove) return false;
  return path == (step.kind == kFileStepNew ? step.source : step.destination);
}

HString& FileDirectory() {
  static HString& directory = *new HString;
  return directory;
}

bool RefusePath(HString& path) {
  path = HString();
  return false;
}

// Appends the parts that are there, each after a separator.
bool JoinDataPath(HString& path, std::initializer_list<std::string_view> parts) {
  if (path.IsEmpty()) path = GetFileDirectory();
  for (const std::string_view part : parts) {
    if (part.empty()) continue;
    if (!IsSafePathPart(part)) return RefusePath(path);
    path += "/";
    path += part;
  }
  return true;
}

std::string IdText(uint32_t id) { return id ? std::to_string(id) : std::string(); }

bool IsMissing(const char* text) { return !text || !*text; }

}  // namespace

bool HServerFileAction::SetNew(HUploadTempFile* upload, const HString& path) {
  if (path.IsEmpty()) return false;
  *this = {kFileStepNew, path, HString(), upload};
  return true;
}

bool HServerFileAction::SetCopy(const HString& from, const HString& to) {
  if (from.IsEmpty() || to.IsEmpty()) return false;
  *this = {kFileStepCopy, from, to};
  return true;
}

bool HServerFileAction::SetMove(const HString& from, const HString& to) {
  if (!SetCopy(from, to)) return false;
  kind = kFileStepMove;
  return true;
}

bool HServerFileAction::SetRemove(const HString& path) {
  if (path.IsEmpty()) return false;
  *this = {kFileStepRemove, path, HString()};
  return true;
}

bool HFileTransaction::AddNew(HUploadTempFile* file, const HString& path) {
  HServerFileAction step;
  if (!step.SetNew(file, path)) return false;
  RequireReplaceable(path, kErrorCannotCreateFile);
  steps_.push_back(step);
  return true;
}

bool HFileTransaction::AddCopy(const HString& source, const HString& target) {
  HServerFileAction step;
  if (!step.SetCopy(source, target)) return false;
  Require(!TakesAway(source), kErrorFileMissing);
  if (!Contains(source)) RequireReadable(source, kErrorCannotCopyFile);
  RequireReplaceable(target, kErrorCannotCopyFile);
  steps_.push_back(step);
  return true;
}

bool HFileTransaction::AddMove(const HString& source, const HString& target, bool force) {
  HServerFileAction step;
  if (!step.SetMove(source, target)) return false;
  Require(!TakesAway(source), kErrorFileMissing);
  if (force || !Contains(source)) RequireReadable(source, kErrorCannotCopyFile);
  RequireReplaceable(target, kErrorCannotMoveFile);
  steps_.push_back(step);
  return true;
}

bool HFileTransaction::AddRemove(const HString& path) {
  HServerFileAction step;
  if (!step.SetRemove(path)) return false;
  steps_.push_back(step);
  return true;
}

bool HFileTransaction::AddStoredFile(HUploadTempFile* file, const char* name, uint32_t id1,
                                     uint32_t id2) {
  HString path;
  return MakeDataPath(path, name, id1, id2) && AddNew(file, path);
}

bool HFileTransaction::MoveStoredFile(const char* name, uint32_t id1, uint32_t id2,
                                      const char* new_name, uint32_t new_id1, uint32_t new_id2) {
  return CopyStoredFileTo(name, id1, id2, new_name, new_id1, new_id2, true);
}

bool HFileTransaction::MoveStoredFileById(const char* name, uint32_t id, const char* new_name,
                                          uint32_t new_id) {
  return MoveStoredFile(name, id, 0, new_name, new_id, 0);
}

bool HFileTransaction::MoveStoredFileToId(const char* name, uint32_t id, uint32_t new_id) {
  return MoveStoredFileById(name, id, name, new_id);
}

bool HFileTransaction::CopyStoredFile(const char* name, uint32_t id, uint32_t new_id) {
  return CopyStoredFileTo(name, id, 0, name, new_id, 0);
}

bool HFileTransaction::CopyStoredFileTo(const char* name, uint32_t id1, uint32_t id2,
                                        const char* new_name, uint32_t new_id1, uint32_t new_id2,
                                        bool move) {
  HString source, target;
  if (!MakeDataPath(source, name, id1, id2) ||
      !MakeDataPath(target, new_name ? new_name : name, new_id1, new_id2))
    return false;
  return move ? AddMove(source, target) : AddCopy(source, target);
}

bool HFileTransaction::RemoveStoredFile(const char* name, uint32_t id1, uint32_t id2) {
  HString path;
  return MakeDataPath(path, name, id1, id2) && AddRemove(path);
}

bool HFileTransaction::Contains(const HString& path) const {
  return std::ranges::any_of(steps_, [&path](const auto& step) { return Produces(step, path); });
}

bool HFileTransaction::TakesAway(const HString& path) const {
  bool is_gone = false;
  for (const HServerFileAction& step : steps_) {
    const bool takes = step.kind == kFileStepMove || step.kind == kFileStepRemove;
    if (takes && step.source == path) is_gone = true;
    if (Produces(step, path)) is_gone = false;
  }
  return is_gone;
}

void HFileTransaction::RemoveStep(int32_t index) {
  if (index < 0 || index >= static_cast<int32_t>(steps_.size())) throw HInvalidArgumentException();
  steps_.erase(steps_.begin() + index);
}

void HFileTransaction::RemoveAll() { steps_.clear(); }

void HFileTransaction::PerformAll() {
  for (const HServerFileAction& step : steps_) PerformStep(step);
  steps_.clear();
}

void HFileTransaction::PerformStep(const HServerFileAction& step) {
  switch (step.kind) {
    case kFileStepNew:
      Require(step.file, kErrorCannotCreateFile);
      RequireDirectoryOf(step.source, kErrorCannotCreateFile);
      Require(step.file->MoveTo(step.source), kErrorCannotCreateFile);
      break;
    case kFileStepCopy:
      Require(IsFile(step.source), kErrorFileMissing);
      RequireDirectoryOf(step.destination, kErrorCannotCopyFile);
      Require(CopyFileUtf8(step.source, step.destination), kErrorCannotCopyFile);
      break;
    case kFileStepMove:
      Require(IsFile(step.source), kErrorFileMissing);
      RequireDirectoryOf(step.destination, kErrorCannotMoveFile);
      Require(MoveFileReplace(step.source, step.destination), kErrorCannotMoveFile);
      break;
    case kFileStepRemove:
      RemoveFile(step.source);
      break;
  }
}

void SetFileDirectory(const HString& path) { FileDirectory() = path; }

const HString& GetFileDirectory() { return FileDirectory(); }

bool MakeDataPath(HString& path, const char* name, uint32_t id1, uint32_t id2) {
  if (IsMissing(name) || id1 == 0) return RefusePath(path);
  return JoinDataPath(path, {name, IdText(id1), IdText(id2)});
}

bool MakeDataPath2(HString& path, const char* name, const char* sub, uint32_t id1, uint32_t id2) {
  if (IsMissing(name)) return RefusePath(path);
  return JoinDataPath(path, {name, sub ? sub : "", IdText(id1), IdText(id2)});
}

bool MakeDataPath3(HString& path, const char* name, uint32_t id, const char* file_name) {
  if (IsMissing(name) || id == 0 || IsMissing(file_name)) return RefusePath(path);
  const std::string_view file = file_name;
  if (file == "." || file.find_first_of("/\\") != std::string_view::npos) return RefusePath(path);
  return JoinDataPath(path, {name, IdText(id), file});
}
