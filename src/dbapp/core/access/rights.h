// The questions that are asked of access lists. What has no list is open to everybody. Where a
// user can be named, 0 is the visitor of this request.
#pragma once

#include <cstdint>

class HDBAccess;
class HDBDatabase;
class HObject;
class HTarget;

// By the "Access" of a part: a library's root, a folder, a field, a view…
bool IsReadPermitted(HObject& part, uint32_t user = 0);
bool IsWritePermitted(HObject& part);
inline bool IsPartReadable(HObject& part) { return IsReadPermitted(part); }
inline bool IsPartWritable(HObject& part) { return IsWritePermitted(part); }
bool IsPartDeletable(HObject& part);
bool IsPartFullyPermitted(HObject& part);
bool IsWriteDenied(HDBAccess& list, uint32_t user = 0);

// Whether that list lets people do so with the records that they have created.
bool IsCreatorReadable(HObject& part);
bool IsCreatorWritable(HObject& part);
bool IsCreatorDeletable(HObject& part);

// Whether it is enough that the visitor may read his own records.
enum class CreatorRights { kIgnore, kCount };

// Whether the visitor may read the part, be it only because he may edit the library.
bool CanReadPart(uint32_t library, HObject& part, CreatorRights creator);
bool CanReadObject(HObject& part, CreatorRights creator);
bool CanReadLibrary(uint32_t library, CreatorRights creator);

// Whether the user may change the library's design. Without "EditAccess" everybody may, and so
// everybody may read all of it; with one that is not valid nobody may.
bool HasEditAccess(HDBDatabase& entry, uint32_t user = 0);
bool HasEditAccessById(uint32_t library, uint32_t user = 0);

// Whether the visitor may do without a stored query, a view, or a form view.
bool CanUseQueries(HTarget& root);
bool CanUseViews(HTarget& root);
bool CanUseFieldLayouts(HTarget& root);
bool CanUseLibraryQueries(uint32_t library);
bool CanUseLibraryViews(uint32_t library);
bool CanUseLibraryFieldLayouts(uint32_t library);

bool HasCreateFolderRight();
bool HasCreateLibraryRight();

namespace dbapp {

// Whether the part has no list, or one that grants the rights (HDBRights) to the user.
bool IsPermitted(HObject& part, int32_t rights, uint32_t user = 0);

// Whether the user sees only the records that the stored queries open to him find.
bool IsLimitedToQueries(HTarget& root, uint32_t user = 0);

// The records of a library to which the visitor has a right.
enum class RecordScope { kNone, kOwn, kAll };
// `rights` is to read, to write or to delete; HDBRights::kFull asks for no check at all.
RecordScope GetRecordScope(HTarget& root, int32_t rights);

// The access check behind HQXDataSystem::HasDatabaseAccess, on which every page relies. It grants
// one right when all of these hold:
// - The library exists, is neither deleted nor broken, and its folder is readable.
// - The library grants the right to the user; or he wants to read and may edit the library; or
//   creators have the right and the record is his. Without a record that is enough for reading.
// - If he is limited to queries and a record is named, one of them finds it.
bool HasAccessToRecord(int32_t right, uint32_t library, uint32_t record, uint32_t user);

}  // namespace dbapp
