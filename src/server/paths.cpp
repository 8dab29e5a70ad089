#include "server/paths.h"

#include "foundation/files/file.h"
#include "foundation/files/image_file.h"

namespace {

HString& UserDirectory() {
  static HString directory;
  return directory;
}

bool MakePathByIds(HString& path, const char* area, uint32_t id, uint32_t second_id) {
  std::vector<HString> parts{area};
  for (uint32_t number : {id, second_id}) {
    if (number) parts.emplace_back(std::to_string(number));
  }
  return MakeAttachedFilePath(path, parts);
}

}  // namespace

void SetUserDirectory(const HString& path) { UserDirectory() = path; }

const HString& GetUserDirectory() { return UserDirectory(); }

HString GetDataDirectory() { return GetUserDirectory() + "xn5/data"; }

HString GetSessionDirectory() { return GetUserDirectory() + "xn5/session"; }

HString GetTransactionDirectory() { return GetUserDirectory() + "xn5/data/transaction"; }

HString GetTempDirectory() { return GetUserDirectory() + "xn5/tmp"; }

HString GetThumbnailDirectory() { return GetUserDirectory() + "xn5/thumbnail"; }

bool CreateDataSubdirectories(const HString& path, bool skip_last) {
  HStringList names;
  if (!IsSafePathPart(path) || !SplitPath(path, names)) return false;
  if (skip_last && !names.IsEmpty()) names.RemoveAt(names.GetTailPosition());
  HString directory = GetDataDirectory();
  for (const HString& name : names) {
    directory += "/" + name;
    if (!CreateDirectoryPath(directory, false)) return false;
  }
  return true;
}

void MakePrivateDirectory(const HString& path) {
  HString parent;
  if (GetParentPath(path, parent)) CreateDirectoryPath(parent);
  platform::CreatePrivateDirectory(path.GetText());
}

bool MakeAttachedFilePath(HString& path, std::span<const HString> parts) {
  HString joined = GetFileDirectory();
  for (const HString& part : parts) {
    if (part.IsEmpty()) break;
    if (!IsSafePathPart(part)) return false;
    joined += "/";
    joined += part;
  }
  path = joined;
  return true;
}

int64_t GetAttachedFileSizeByIds(const char* area, uint32_t id, uint32_t second_id) {
  HString path;
  platform::FileStatus status;
  if (!MakePathByIds(path, area, id, second_id) || StatUtf8Path(path, status) != 0) return 0;
  return status.is_directory ? 0 : static_cast<int64_t>(status.size);
}

int32_t GetStoredImageOrientation(const char* area, uint32_t id, uint32_t second_id) {
  HString path;
  return MakePathByIds(path, area, id, second_id) ? GetJpegExifOrientation(path) : 0;
}
