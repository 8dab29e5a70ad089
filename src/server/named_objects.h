#pragma once

#include <cstdint>
#include <source_location>
#include <vector>

#include "foundation/error_codes.h"
#include "foundation/exception.h"
#include "foundation/text/string.h"
#include "objectdb/model/object.h"

// Objects by name, for code that cannot do without them. What is missing or of the wrong kind
// raises kErrorObjectMissing, what cannot be made kErrorCannotMakeObject; both reach the error
// page.

// Any view will do.
inline constexpr HInterfaceKind kAnyView{};

// The object as one of its class. The error names the caller's line.
template <class T>
T& RequireClass(HObject* object, std::source_location caller = std::source_location::current()) {
  auto* wanted = dynamic_cast<T*>(object);
  if (!wanted) throw HServerException(kErrorObjectMissing, caller);
  return *wanted;
}

// The child of that name, which offers the view. A missing one is made with the given class in the
// parent's store; without a class it is kErrorObjectMissing. With the system object as parent the
// name of a store opens that store, and other missing children are made in the main store. In a
// store open for reading the new child lives until the request ends.
HObject* GetOrCreateObject(HObject* parent, const char* name, HInterfaceKind view,
                           const char* class_name = nullptr);

// The relation of that name. A missing list or map is made with the class, when the peers' name for
// this object and the class are given.
HObject* GetOrCreateRelation(HObject* object, const char* name, int32_t kind,
                             const char* peer_name = nullptr, const char* class_name = nullptr);

// The member of a collection with that id, which offers the view.
HObject* GetCollectionOf(HObject* holder, uint32_t id, HInterfaceKind view);

// A new object, not yet attached, in the store of another object or in the named store.
HPersist* NewObjectLike(const char* class_name, HObject* object);
HPersist* NewObjectInDatabase(const char* class_name, const char* store_name);

// The first member whose text under the key is equal byte for byte, or null.
HObject* FindCollectionItemByName(HCollection* collection, const HString& text,
                                  const char* key = "Name", uint32_t id_to_skip = 0);

// The values of a list as ids, in its order; none for a missing list.
std::vector<uint32_t> ListIds(HObject* values);

// The table of users, which offers a collection view; kErrorObjectMissing when it is missing, never
// made here.
HObject* GetUsersObject();
