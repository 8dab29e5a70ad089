#include "foundation/files/directory.h"

#include <algorithm>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "foundation/files/file.h"
#include "foundation/system_services.h"
#include "foundation/text/text_checks.h"
#include "platform/environment.h"
#include "platform/file_system.h"

namespace {

constexpr std::string_view kSeparators = "/\\";

std::string WithoutLastSeparators(std::string path) {
  while (path.size() > 1 && path.back() == '/') path.pop_back();
  return path;
}

// The absolute path; empty when there is no current directory that could lead to it.
std::string ToAbsolute(std::string_view path) {
  try {
    return MakeAbsolutePath(path);
  } catch (const HFileException&) {
    return {};
  }
}

// Creates a directory and every missing parent, and notes what is new. An existing one is fine,
// also when somebody creates it at this moment.
bool CreateWithParents(const std::string& path, std::vector<std::string>& created) {
  const std::error_code error = platform::CreateDirectory(path);
  if (!error) {
    created.push_back(path);
    return true;
  }
  if (error == std::errc::file_exists) return platform::IsDirectory(path);
  const size_t separator = path.find_last_of('/');
  if (error != std::errc::no_such_file_or_directory || separator == std::string::npos ||
      separator == 0)
    return false;
  return CreateWithParents(WithoutLastSeparators(path.substr(0, separator)), created) &&
         CreateWithParents(path, created);
}

bool IsGone(std::error_code removal) {
  return !removal || removal == std::errc::no_such_file_or_directory;
}

bool RemoveContents(const std::string& path) {
  std::vector<platform::DirectoryEntry> entries;
  if (platform::ListDirectory(path, entries)) return false;
  return std::ranges::all_of(entries, [](const platform::DirectoryEntry& entry) {
    if (!entry.is_directory || entry.is_link) return IsGone(platform::RemoveFile(entry.path));
    return RemoveContents(entry.path) && IsGone(platform::RemoveEmptyDirectory(entry.path));
  });
}

}  // namespace

bool IsDirectory(const HString& path) { return platform::IsDirectory(ToSystemPath(path)); }

int32_t MakeDirectory(const HString& path) {
  return platform::CreateDirectory(ToSystemPath(path)).value();
}

bool CreateDirectoryPath(const HString& path, bool with_parents) {
  const std::string target = WithoutLastSeparators(ToSystemPath(path));
  if (target.empty()) return false;
  if (platform::IsDirectory(target)) return true;
  if (!with_parents) return !platform::CreateDirectory(target) || platform::IsDirectory(target);

  std::vector<std::string> created;
  if (CreateWithParents(target, created)) return true;
  // From the bottom up, as far as nobody has put anything there.
  while (!created.empty() && !platform::RemoveEmptyDirectory(created.back())) created.pop_back();
  return false;
}

int32_t RemoveEmptyDirectory(const HString& path) {
  return platform::RemoveEmptyDirectory(ToSystemPath(path)).value();
}

bool RemoveDirectory(const HString& path, bool recursive) {
  return (!recursive || RemoveDirectoryTree(path)) && RemoveEmptyDirectory(path) == 0;
}

bool RemoveDirectoryRetry(const HString& path, bool recursive, int32_t count,
                          int32_t milliseconds) {
  return Retry(count, milliseconds, [&] { return RemoveDirectory(path, recursive); });
}

bool RemoveDirectoryTree(const HString& path) { return RemoveContents(ToSystemPath(path)); }

int32_t SetCurrentDirectoryUtf8(const HString& path) {
  try {
    platform::ChangeDirectory(ToSystemPath(path));
    return 0;
  } catch (const std::system_error&) {
    return -1;
  }
}

bool EnumerateDirectory(const HString& path, int32_t flags, const HDirectoryVisitor& visitor,
                        bool recursive) {
  if (!(flags & kVisitAll) || !visitor) return false;
  std::string directory = ToSystemPath(path);
  std::string pattern = "*";
  const size_t name = directory.rfind('/') + 1;
  if (directory.find('*', name) != std::string::npos) {
    pattern = directory.substr(name);
    directory.resize(name);
  }
  const bool is_current = directory.empty();

  std::vector<platform::DirectoryEntry> entries;
  if (platform::ListDirectory(is_current ? "." : directory, entries)) return false;
  std::vector<HString> below;
  for (const platform::DirectoryEntry& entry : entries) {
    const HDirectoryEntryKind kind = entry.is_directory ? kEntryDirectory : kEntryFile;
    if (!(flags & kind) || StrWildcardCompareNoCase(pattern.c_str(), entry.name.c_str()) != 0)
      continue;
    const HString full_path = is_current ? entry.name : entry.path;
    if (!visitor(full_path, kind)) return false;
    if (entry.is_directory && !entry.is_link) below.push_back(full_path);
  }
  return !recursive || std::ranges::all_of(below, [&](const HString& next) {
    return EnumerateDirectory(next, flags, visitor, true);
  });
}

bool ListDirectory(const HString& path, HStringList& list, int32_t flags) {
  return EnumerateDirectory(path, flags, [&](const HString& entry, HDirectoryEntryKind) {
    list.AddTail(entry);
    return true;
  });
}

bool GetParentPath(const HString& path, HString& parent) {
  const std::string_view text = path;
  const size_t separator = text.find_last_of(kSeparators);
  if (separator == std::string_view::npos) return false;
  parent = HString(text.substr(0, std::max<size_t>(separator, 1)));
  return true;
}

bool SplitPath(const HString& path, HStringList& components) {
  const HString whole = path;  // it may be an element of the list
  components.RemoveAll();
  std::string_view rest = whole;
  while (!rest.empty()) {
    const size_t end = std::min(rest.find_first_of(kSeparators), rest.size());
    if (end > 0) components.AddTail(HString(rest.substr(0, end)));
    rest.remove_prefix(std::min(end + 1, rest.size()));
  }
  return !whole.IsEmpty();
}

bool SplitAbsolutePath(const HString& path, HStringList& components) {
  HStringList parts;
  if (!SplitPath(HString(ToAbsolute(path)), parts)) return false;
  components.RemoveAll();
  for (const HString& part : parts) {
    if (part == ".") continue;
    if (part != "..") {
      components.AddTail(part);
    } else if (components.IsEmpty()) {
      return false;
    } else {
      components.RemoveAt(components.GetTailPosition());
    }
  }
  return true;
}

namespace {

HString JoinFromRoot(const HStringList& components, int32_t count) {
  std::string path = "/";
  for (const HString& component : components) {
    if (count-- <= 0) break;
    if (path.size() > 1) path += '/';
    path += component.View();
  }
  return path;
}

}  // namespace

bool NormalizePath(const HString& path, HString& normalized) {
  HStringList components;
  if (!SplitAbsolutePath(path, components)) return false;
  normalized = JoinFromRoot(components, components.GetCount());
  return true;
}

bool GetFullPath(const HString& path, HString& directory) {
  std::string_view file = path;
  if (file.starts_with("./") || file.starts_with(".\\")) file.remove_prefix(2);
  const std::string absolute = ToAbsolute(file);
  if (absolute.empty()) return false;
  directory = absolute.substr(0, absolute.rfind('/') + 1);
  return true;
}

HPathRelation ComparePaths(const HString& a, const HString& b, HString& common) {
  HStringList first, second;
  if (!SplitAbsolutePath(a, first) || !SplitAbsolutePath(b, second)) return kPathInvalid;
  const auto [end, other_end] =
      std::mismatch(first.begin(), first.end(), second.begin(), second.end());
  common = JoinFromRoot(first, static_cast<int32_t>(std::distance(first.begin(), end)));
  if (end == first.end()) return other_end == second.end() ? kPathSame : kPathAbove;
  return other_end == second.end() ? kPathBelow : kPathApart;
}

bool IsSafeFileName(const HString& name) {
  const std::string_view text = name;
  return text != "." && text.find("..") == std::string_view::npos &&
         std::ranges::all_of(text, [](char c) {
           return c >= ' ' && c <= '~' && kSeparators.find(c) == std::string_view::npos;
         });
}

bool IsSafePathPart(std::string_view part) {
  if (std::ranges::any_of(part, [](char c) { return (c >= 0 && c < ' ') || c == 127; }))
    return false;
  HStringList components;
  SplitPath(HString(part), components);
  return !components.FindText("..");
}

HString UniqueNameList::MakeUnique(const HString& name) {
  const auto is_taken = [this](const HString& candidate) {
    return names_.Find(candidate) || made_.Find(candidate);
  };
  HString result = name;
  if (is_taken(name)) {
    int32_t number = 1;
    for (auto position = names_.Find(name); position; names_.GetNext(position)) ++number;
    const std::string_view text = name;
    const size_t dot = std::min(text.rfind('.'), text.size());
    number = std::max(number, 2);
    do {
      result.Format("%s (%ld)%s", text.substr(0, dot), number++, text.substr(dot));
    } while (is_taken(result));
    made_.AddTail(result);
  }
  names_.AddTail(name);
  return result;
}
