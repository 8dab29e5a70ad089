#include "system/status_files.h"

#include <exception>
#include <utility>

#include "foundation/exception.h"
#include "foundation/files/directory.h"
#include "foundation/files/file.h"
#include "server/paths.h"

namespace {

void CreateMarker(const HString& path) {
  // Another request may remove the folder while it is still empty, or be quicker with the marker.
  constexpr int32_t kTries = 3;
  HFileException error;
  for (int32_t tries = 0; tries < kTries; ++tries) {
    if (!CreateDirectoryPath(path.Left(path.ReverseFindChar('/'))) || IsFile(path)) return;
    if (HFile().Open(path, kFileWrite | kFileCreate | kFileNew, &error)) return;
  }
  throw error;
}

// A marker is never changed, so that it was created when it was written.
HFileStatus Describe(const HString& path, const platform::FileStatus& status) {
  HFileStatus result;
  result.path = path;
  GetFileName(path, result.name);
  result.created = result.modified = static_cast<int32_t>(status.modified);
  result.accessed = static_cast<int32_t>(status.accessed);
  return result;
}

}  // namespace

HString HStatusFileManager::MakePath(const Parts& parts) {
  std::vector<HString> texts;
  for (const HValue& part : parts) {
    const bool is_zero = part.GetType() == HValue::kLong && part.GetLong() == 0;
    if (!part.IsEmpty() && !is_zero) texts.push_back(part.GetString());
  }
  HString path;
  if (texts.empty() || !MakeAttachedFilePath(path, texts)) throw HInvalidArgumentException();
  return path;
}

void HStatusFileManager::QueueRemoveDirectory(const Parts& parts) {
  remove_directories_.push_back(MakePath(parts));
  const HString inside = remove_directories_.back() + "/";
  std::erase_if(create_,
                [&](const HString& path) { return path.View().starts_with(inside.View()); });
}

void HStatusFileManager::DropQueued() {
  create_.clear();
  remove_.clear();
  remove_directories_.clear();
  prune_.clear();
}

void HStatusFileManager::Commit() {
  for (const HString& path : std::exchange(remove_, {})) RemoveFile(path);
  for (const HString& path : std::exchange(remove_directories_, {})) RemoveDirectory(path, true);
  for (const HString& path : std::exchange(prune_, {})) RemoveEmptyDirectory(path);
  std::exception_ptr failure;
  for (const HString& path : std::exchange(create_, {})) {
    try {
      CreateMarker(path);
    } catch (const HFileException&) {
      if (!failure) failure = std::current_exception();
    }
  }
  if (failure) std::rethrow_exception(failure);
}

bool HStatusFileManager::LoadDirectory(const HString& directory) {
  listing_.clear();
  std::vector<platform::DirectoryEntry> entries;
  if (platform::ListDirectory(ToSystemPath(directory.View()), entries)) return false;
  for (const auto& entry : entries) {
    HFileStatus status;
    if (!entry.is_directory && StatFile(status, entry.path)) listing_.push_back(std::move(status));
  }
  return true;
}

bool HStatusFileManager::LoadDirectoryOf(const Parts& parts) {
  const HString directory = MakePath(parts);
  CreateDirectoryPath(directory);
  return LoadDirectory(directory);
}

bool HStatusFileManager::StatFile(HFileStatus& status, const HString& path) {
  platform::FileStatus found;
  if (StatUtf8Path(path, found) != 0) return false;
  status = Describe(path, found);
  return true;
}

bool HStatusFileManager::ParseTimeStampText(const HString& text, HDateTime& moment) {
  constexpr int32_t kDigits = 14;
  if (text.GetLength() < kDigits) return false;
  int32_t fields[kDigits / 2];  // two digits each, the year in two of them
  for (int32_t i = 0; i < kDigits; ++i) {
    const char digit = text.View()[static_cast<size_t>(i)];
    if (digit < '0' || digit > '9') return false;
    int32_t& field = fields[i / 2];
    field = (i % 2 ? field * 10 : 0) + digit - '0';
  }
  return moment.Set(fields[0] * 100 + fields[1], fields[2], fields[3], fields[4], fields[5],
                    fields[6], 0);
}

bool HStatusFileManager::ParseTimeStamp(const HString& text, int32_t& time_stamp) {
  HDateTime moment;
  if (!ParseTimeStampText(text, moment)) return false;
  time_stamp = moment.GetTime();
  return time_stamp > 0;
}
