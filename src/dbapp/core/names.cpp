#include "dbapp/core/names.h"

#include <algorithm>

#include "dbapp/core/errors.h"
#include "dbapp/core/library.h"
#include "foundation/files/image_file.h"
#include "foundation/text/text_checks.h"
#include "server/stored.h"

using namespace dbapp;

namespace {

bool HasMemberNamed(HObject* list, const char* key, const HString& text, uint32_t id_to_skip = 0) {
  HCollection* members = AsCollection(list);
  return members && FindCollectionItemByName(members, text, key, id_to_skip);
}

bool HasLibraryNamed(HTarget& folder, const HString& name, uint32_t id_to_skip) {
  const auto has_name = [&](HDBDatabase* entry) {
    return entry->GetOID() != id_to_skip && !IsLibraryDeleted(*entry) &&
           entry->GetProperty("Name").GetString() == name;
  };
  return std::ranges::any_of(ListMembers<HDBDatabase>(folder.GetRelation(kLibrariesKey)), has_name);
}

// "Sales" of "Sales - 2".
HString WithoutCopyNumber(const HString& name) {
  const std::string_view text = name.View();
  const size_t space = text.rfind(' ');
  const bool is_copy = space != text.npos && space >= 3 && text.substr(space - 2, 2) == " -" &&
                       IsDigits(text.substr(space + 1));
  return is_copy ? HString(text.substr(0, space - 2)) : name;
}

HString FindFreeCopyName(const HString& name, const std::function<bool(const HString&)>& is_taken) {
  for (int32_t number = 1;; ++number) {
    HString candidate = HString::Formatted("%s - %ld", name, number);
    if (!is_taken(candidate)) return candidate;
  }
}

}  // namespace

void CheckUniqueName(HObject& list, const char* key, const HString& text, int32_t code,
                     uint32_t id_to_skip) {
  if (HasMemberNamed(&list, key, text, id_to_skip)) throw code;
}

bool CheckNameInFolder(HTarget& folder, const HString& name, int32_t code, uint32_t id_to_skip) {
  const bool is_taken = HasMemberNamed(folder.GetRelation("Folders"), "Name", name, id_to_skip) ||
                        HasLibraryNamed(folder, name, id_to_skip);
  if (is_taken && code != 0) throw code;
  return is_taken;
}

HString MakeUniqueName(HObject& item, HObject& list, const char* key) {
  return FindFreeCopyName(WithoutCopyNumber(item.GetProperty(key).GetString()),
                          [&](const HString& name) { return HasMemberNamed(&list, key, name); });
}

HString dbapp::FindFreeName(const HString& name,
                            const std::function<bool(const HString&)>& is_taken) {
  return is_taken(name) ? FindFreeCopyName(name, is_taken) : name;
}

void StripFieldMarks(HString& text) {
  text.RemoveChar('%');
  text.RemoveChar('F');
}

void RequireDBImageFileName(const HString& name) {
  if (!IsImageFileName(name)) throw HQXException(kErrorExtensionNotAllowed);
}

void RequireDBImageFile(const HString& path) { RequireImageFile(path); }
