/*
 * Finds, makes, copies and prints stored objects by path or number. Find and Put walk a path of
 * child names from a start object, and the other writers build on Put or share its way of setting
 * properties. CopyDeep reads a source through Entries and ListValues and writes it with those same
 * writers. Show turns an object into text, so that two objects can be compared as strings.
 */
#include "older_objects.h"

#include <set>

#include "objectdb/model/record.h"
#include "objectdb/trees/number_maps.h"
#include "server/stored.h"

namespace older {
namespace {

// All that lies below a view or a form view of the older releases.
constexpr const char* kChildrenOfViews[] = {"FIDs", "RIs",  "Formats", "Access",
                                            "Cell", "Font", "Style",   "FieldName"};

// An empty path gives no names, so Find then returns the start itself.
HStringArray SplitPath(std::string_view path) {
  HStringArray names;
  if (!path.empty()) names.AddSplit(path, '/');
  return names;
}

HObject& Fill(HObject& object, Properties properties) {
  for (const auto& [key, value] : properties) object.SetProperty(key, value);
  return object;
}

template <class Words>
std::string JoinWords(const Words& words) {
  std::string text;
  for (const std::string& word : words) text += (text.empty() ? "" : " ") + word;
  return text;
}

std::string ToText(const HValue& value) { return value.GetString().GetText(); }

}  // namespace

HObject* Find(HObject& start, std::string_view path) {
  HObject* object = &start;
  // A missing child turns the pointer null, and it stays null for the remaining names.
  for (const HString& name : SplitPath(path)) object = object ? object->GetObject(name) : nullptr;
  return object;
}

HObject& Put(HObject& start, std::string_view path, Properties properties, const char* class_name) {
  if (path.empty()) return Fill(start, properties);
  const size_t slash = path.rfind('/');
  // For "Customize/Menus" the inner call makes or finds "Customize" first, and "Menus" is then
  // made in it. Without a slash, npos + 1 wraps to 0, so the whole path is the name.
  HObject& parent = slash == path.npos ? start : Put(start, path.substr(0, slash));
  const HString name(path.substr(slash + 1));
  return Fill(*GetOrCreateObject(&parent, name, kAnyView, class_name), properties);
}

HObject& Append(HObject& list, Properties properties, const char* class_name) {
  HObject* member = NewObjectLike(class_name, &list);
  Require(Require(AsCollection(&list)).Add(member) ? member : nullptr);
  return Fill(*member, properties);
}

HObject& PutEntry(HObject& map, uint32_t key, Properties properties) {
  return Fill(GetOrCreateEntry<HTarget>(RequireClass<HDWordMap>(&map), key), properties);
}

void PutItems(HObject& start, std::string_view path, const std::vector<HValue>& values) {
  HVector& items = Require(AsVector(&Put(start, path, {}, "Items")));
  // The old values go first, so a second call with the same values does not double them.
  items.RemoveAll();
  for (const HValue& value : values) items.Add(value);
}

HObject& PutAccess(HObject& start, std::string_view path, Properties common,
                   const std::map<uint32_t, int32_t>& by_id, const char* class_name) {
  HRecord& list = Require(AsRecord(&Put(start, path, common, class_name)));
  list.RemoveAllValues();
  for (const auto& [id, rights] : by_id) list.SetValueAt(id, rights);
  return list;
}

std::vector<HObject*> Members(HObject* list) { return ListMembers<HObject>(list); }

std::map<uint32_t, HObject*> Entries(HObject* object) {
  std::map<uint32_t, HObject*> entries;
  // Null and an object of another class both fail the cast and give no entries.
  auto* map = dynamic_cast<HDWordMap*>(object);
  if (!map) return entries;
  HBTreeCursor<HDWordItem> cursor(*map);
  for (cursor.SeekStart(false); cursor.Get(); cursor.Move(false)) {
    entries[cursor.Get()->GetKey().GetDWord()] = map->GetItemObject(*cursor.Get());
  }
  return entries;
}

void CopyDeep(HObject& target, HObject& source) {
  // With an empty path PutItems writes to the target itself, which must therefore be a vector
  // already; in the same way PutEntry needs a map. The recursion at the end meets this by making
  // each child with the class of its source.
  if (AsVector(&source)) return PutItems(target, "", ListValues(&source));
  if (AsMap(&source)) {
    for (const auto& [key, entry] : Entries(&source)) CopyDeep(PutEntry(target, key), *entry);
    return;
  }
  source.CopyPropertiesTo(&target);
  if (HRecord* record = AsRecord(&source)) {
    for (const HValueItem& item : record->GetValues()) {
      Require(AsRecord(&target)).SetValueAt(item.index, item.value);
    }
  }
  for (const char* name : kChildrenOfViews) {
    if (HPersist* child = AsPersist(source.GetObject(name))) {
      CopyDeep(Put(target, name, {}, child->GetClassName()), *child);
    }
  }
}

std::string Show(HObject* object) {
  if (!object) return "none";
  std::vector<std::string> words;
  for (const HValue& value : ListValues(object)) words.push_back(ToText(value));
  if (HTarget* target = AsTarget(object)) {
    std::set<std::string> sorted;
    for (const auto& [hash, key, value] : target->GetProperties()) {
      // An MTime of another type stays in the text: key and type must both match for it to be left
      // out.
      if (key != "MTime" || value.GetType() != HValue::kTimeStamp) {
        sorted.insert(key.GetText() + ("=" + ToText(value)));
      }
    }
    // For a target the properties replace the values collected above.
    words.assign(sorted.begin(), sorted.end());
  }
  if (HRecord* record = AsRecord(object)) {
    std::map<uint32_t, std::string> sorted;
    // Sorting by number and not by text puts 7 before 10.
    for (const HValueItem& item : record->GetValues()) sorted[item.index] = ToText(item.value);
    for (const auto& [id, text] : sorted) words.push_back(std::to_string(id) + "=" + text);
  }
  return JoinWords(words);
}

std::vector<std::string> ShowMembers(HObject* list) {
  std::vector<std::string> shown;
  for (HObject* member : Members(list)) shown.push_back(Show(member));
  return shown;
}

std::string Text(HObject& object, const char* key) { return ToText(object.GetProperty(key)); }

}  // namespace older
