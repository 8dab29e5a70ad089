#include "script/unreached/file_paths.h"

#include <algorithm>

#include "foundation/files/directory.h"
#include "foundation/files/file_transaction.h"
#include "server/paths.h"

bool MakeFilePath(std::span<const HString> parts, HString& path, bool create) {
  HString directory;
  if (!MakeFileDirectoryPath(parts, directory, create)) return false;
  path = directory + "/" + parts.back();
  return true;
}

bool MakeFileDirectoryPath(std::span<const HString> parts, HString& path, bool create) {
  if (parts.empty() || !std::ranges::all_of(parts, IsSafePathPart)) return false;
  HString directory = GetFileDirectory();
  if (create && !CreateDirectoryPath(directory, false)) return false;
  for (const HString& part : parts.first(parts.size() - 1)) {
    directory += "/" + part;
    if (create && !CreateDirectoryPath(directory, false)) return false;
  }
  path = directory;
  return true;
}
