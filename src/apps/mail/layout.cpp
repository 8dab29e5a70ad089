/*
 * Prepares outside text for storing and handles the files that belong to objects of the personal
 * store. A path follows from the object's id and the logged-in user, so these calls need a log-in.
 * New files are written at once, while replacing and removing are queued in the request's file
 * transaction.
 */
#include "apps/mail/layout.h"

#include "foundation/error_codes.h"
#include "foundation/files/file.h"
#include "foundation/text/charset.h"
#include "foundation/text/collation.h"
#include "objectdb/model/collection.h"
#include "objectdb/stores/database.h"
#include "server/arguments.h"
#include "server/paths.h"
#include "server/stored.h"
#include "server/system.h"
#include "system/login_user.h"
#include "system/personal_logic.h"

namespace mail {

HString MakeStorable(std::string_view bytes, size_t limit) {
  // The cut comes before the repair because it can split a character: "abcé" has five bytes in
  // UTF-8, and a limit of 4 leaves half of the "é" for EnsureUtf8 to deal with.
  std::string kept(bytes.substr(0, limit));
  std::erase(kept, '\0');
  HString text = kept;
  EnsureUtf8(text);
  ComposeMarks(text);
  return text;
}

HString GetStoredPath(uint32_t id) {
  HString path;
  MakeDataPath(path, kPersonal, RequireLoginId(), id);
  return path;
}

std::optional<std::string> ReadFileBytes(const HString& path) {
  std::string bytes;
  // ReadWholeFile answers with an error, so a true result means failure.
  if (platform::ReadWholeFile(ToSystemPath(path), bytes)) return std::nullopt;
  return bytes;
}

void WriteNewBytes(uint32_t id, std::string_view bytes) {
  const HString path = GetStoredPath(id);
  HString directory;
  HFile file;
  if (!GetParentPath(path, directory) || !CreateDirectoryPath(directory) ||
      !file.Open(path, kFileWrite | kFileCreate)) {
    throw HServerException(kErrorInternal);
  }
  // Registered before the writing, so that a half-written file goes too when the request fails.
  GetCurrentSystem().RemoveOnFailure(path);
  file.Write(bytes.data(), static_cast<int32_t>(bytes.size()));
  file.Close();
}

// The place itself must wait: the removal of an earlier file with that id may be queued.
void StoreBytes(uint32_t id, std::string_view bytes) {
  MakePrivateDirectory(GetTempDirectory());
  HTempFile file;
  HFileException error;
  if (!file.Open(GetTempDirectory(), 0, &error)) throw error;
  const HString temporary = file.GetPath();
  HSystem& system = GetCurrentSystem();
  system.RemoveOnFailure(temporary);
  file.Write(bytes.data(), static_cast<int32_t>(bytes.size()));
  file.Close();
  // The bytes wait in a temporary file until the commit moves them into place; if the request
  // fails, the earlier file is still there.
  system.GetFileTransaction().AddMove(temporary, GetStoredPath(id));
}

void RemoveStoredBytes(uint32_t id) {
  GetCurrentSystem().GetFileTransaction().AddRemove(GetStoredPath(id));
}

bool IsPersonalWritten() {
  return HPersonalLogic::GetPersonalRoot().GetDatabase()->GetAccessMode() > HDatabase::kReadOnly;
}

void RequireWrittenPersonal() {
  if (!IsPersonalWritten()) throw HServerException(kErrorCannotCommit);
}

}  // namespace mail
