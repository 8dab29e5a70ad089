// Stored objects as older releases wrote them: by their names and with the plain classes of the
// object database, so that nothing here shares a mistake with the converters.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <map>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "objectdb/model/target.h"

namespace older {

using Properties = std::initializer_list<std::pair<const char*, HValue>>;
using Ids = std::vector<uint32_t>;

// What lies at the end of a path of children, such as "Customize/Menus"; null when it is missing.
HObject* Find(HObject& start, std::string_view path);
// The same, with these properties set. What is missing on the way is made as "Object", and the last
// with the given class.
HObject& Put(HObject& start, std::string_view path, Properties properties = {},
             const char* class_name = "Object");
// A new member at the end of a list.
HObject& Append(HObject& list, Properties properties = {}, const char* class_name = "Object");
// The entry of a map under that number, made when it is missing.
HObject& PutEntry(HObject& map, uint32_t key, Properties properties = {});
// A list of exactly these values.
void PutItems(HObject& start, std::string_view path, const std::vector<HValue>& values);
// An access list with exactly these entries for users and groups.
HObject& PutAccess(HObject& start, std::string_view path, Properties common,
                   const std::map<uint32_t, int32_t>& by_id = {},
                   const char* class_name = "DBAccess");

// The members of a list and the entries of a map; none for what is missing.
std::vector<HObject*> Members(HObject* list);
std::map<uint32_t, HObject*> Entries(HObject* map);

// Gives the target all that a view or a form view holds, whatever the keys.
void CopyDeep(HObject& target, HObject& source);

// For comparing. An object is its properties and then its numbered values, each sorted and without
// time stamps of changes: "All=1 7=15". A list of values is these in order, and what is missing
// "none".
std::string Show(HObject* object);
inline std::string Show(HObject& start, std::string_view path) { return Show(Find(start, path)); }
// Each member of a list in that way.
std::vector<std::string> ShowMembers(HObject* list);
std::string Text(HObject& object, const char* key);

}  // namespace older
