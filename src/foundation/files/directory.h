#pragma once

#include <cstdint>
#include <functional>
#include <string_view>

#include "foundation/text/string.h"
#include "foundation/values/lists.h"

// Directories, and calculating with paths. "/" separates components; a "\" in a path that comes in
// counts as one too, and none is ever written. Nothing here throws, and nothing depends on or
// changes the current directory but where a relative path is made absolute or the name says so.

bool IsDirectory(const HString& path);

// Creates one directory. 0 when done, otherwise the system's error number.
int32_t MakeDirectory(const HString& path);

// Makes sure that a directory exists, with every missing parent when asked. What this call created
// is removed when it fails, unless somebody has put something there meanwhile.
bool CreateDirectoryPath(const HString& path, bool with_parents = true);

int32_t RemoveEmptyDirectory(const HString& path);
// Removes a directory, with everything in it when asked. Symbolic links are removed, never
// followed.
bool RemoveDirectory(const HString& path, bool recursive = false);
// Tries up to `count` times with a pause in between.
bool RemoveDirectoryRetry(const HString& path, bool recursive, int32_t count, int32_t milliseconds);
// Removes everything in a directory, but not the directory.
bool RemoveDirectoryTree(const HString& path);

// Where relative paths begin from now on. 0 when done, -1 when there is no such directory.
int32_t SetCurrentDirectoryUtf8(const HString& path);

enum HDirectoryEntryKind : int32_t { kEntryFile = 1, kEntryDirectory = 2 };

// Which entries to visit.
enum HDirectoryFlags : int32_t { kVisitFiles = 1, kVisitDirectories = 2, kVisitAll = 3 };

// Gets an entry's full path and its kind, and answers whether to go on.
using HDirectoryVisitor = std::function<bool(const HString& path, HDirectoryEntryKind kind)>;

// Visits the entries of a directory in the order of their names. The last component may be a
// pattern in which "*" stands for any text, as in "/logs/*.log". With `recursive`, the directories
// that were visited follow, so kVisitDirectories must be set for that. False when the visitor
// stopped it or the directory cannot be read.
bool EnumerateDirectory(const HString& path, int32_t flags, const HDirectoryVisitor& visitor,
                        bool recursive = false);

// Appends the full path of every entry to the list.
bool ListDirectory(const HString& path, HStringList& list, int32_t flags = kVisitAll);

// The path before the last separator, "/" for "/x". False, and `parent` untouched, when there is no
// separator.
bool GetParentPath(const HString& path, HString& parent);

// The components of a path that are not empty. False for an empty path.
bool SplitPath(const HString& path, HStringList& components);
// The same of the absolute path, without "." and with ".." worked off. False when ".." leads above
// the root.
bool SplitAbsolutePath(const HString& path, HStringList& components);
// The absolute path in its shortest form: "/a/c" of "/a/./b/../c".
bool NormalizePath(const HString& path, HString& normalized);

// The absolute directory of a file's path, with a separator at its end.
bool GetFullPath(const HString& path, HString& directory);

enum HPathRelation : int32_t {
  kPathInvalid = -1,
  kPathSame = 0,
  kPathApart = 1,
  kPathAbove = 2,  // the first contains the second
  kPathBelow = 3,
};

// How two paths lie to each other, and the part they have in common.
HPathRelation ComparePaths(const HString& a, const HString& b, HString& common);

// Whether a name from outside may become a file name: printable ASCII without separators, not ".",
// no two dots in a row.
bool IsSafeFileName(const HString& name);

// The gate for text from outside that becomes part of a path, with separators or without: false for
// a component "..", and for control characters.
bool IsSafePathPart(std::string_view part);

// Tells equal names apart: the second "report.txt" of a list becomes "report (2).txt".
class UniqueNameList {
 public:
  HString MakeUnique(const HString& name);

 private:
  HStringList names_;  // as they were given
  HStringList made_;   // those that were changed
};
