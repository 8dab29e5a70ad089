// Looking after the stores of libraries: their stamps, older forms of their data, and their size.
#pragma once

#include <cstdint>
#include <span>

#include "foundation/text/string.h"
#include "foundation/values/value.h"

class HSQLiteDatabase;
class HTarget;

// Opens the store of a library or template on a connection of its own, whose commit is for good and
// concerns no other store, and answers its root. Never for one that the request has open.
// kErrorCannotOpenStore when it does not open, kErrorObjectMissing when it has no root.
enum class FileAccess { kRead, kWrite };
HTarget& OpenLibraryFileDirect(HSQLiteDatabase& store, uint32_t id, FileAccess access);

namespace dbapp {
// Commits and closes such a store; kErrorCannotCommit when that fails.
void CommitLibraryFile(HSQLiteDatabase& store);
// Opens the store at any path in that way, for reading. False when there is no such file.
bool OpenStoreToRead(HSQLiteDatabase& store, const HString& path);
// "Version" of a library or template, without keeping its store open.
HValue ReadLibraryVersion(uint32_t id);
}  // namespace dbapp

// These two commit at once, unless the request has the library open.
//
// Marks a library of an older format as present; kErrorNewerFormat for one of a newer format.
void StampLibraryVersion(uint32_t library);
// Notes in which installation, and under which id, the file was made.
void StampLibrarySystemID(uint32_t library);

// Brings the attachments of these File fields, of all File fields, and of all libraries into the
// present form. The last commits for good after each library, and passes over those that a
// conversion has noted as broken.
void RestoreLibraryAttachments(uint32_t library, std::span<const uint32_t> fields);
void UpgradeLibraryFiles(uint32_t library);
void UpgradeAllLibraryFiles();

// Rebuilds the index by the time of creation, if there is one, and notes that. For a library that
// saves it on the way.
enum class Repair { kAlways, kOnlyOnce };
void RepairCreateTimeIndex(uint32_t library, Repair repair);
void RepairTemplateCreateTimeIndex(HTarget& root, Repair repair);

namespace dbapp {
inline constexpr char kRepairedKey[] = "RepairedCreateTimeIndex";
}  // namespace dbapp

// Gives the room of removed objects back to the disk. The store must be closed.
class HDBOptimizer {
 public:
  virtual ~HDBOptimizer() = default;

  virtual bool OptimizeFile(const HString& path);
  virtual bool Optimize(uint32_t id);

 protected:
  virtual void AfterOptimize(uint32_t /*id*/) {}
};

class HDBTemplateOptimizer : public HDBOptimizer {};
