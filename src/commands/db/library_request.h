// What the commands of the databases read from a call and from its request.
#pragma once

#include "dbapp/core/library.h"
#include "foundation/values/vector.h"
#include "server/arguments.h"
#include "server/sent_arguments.h"

namespace dbapp {

// The library "DID" and the record "RID"; 0 for one that is not named.
inline uint32_t GetSentLibrary() { return GetSent("DID").GetDWord(); }
inline uint32_t GetSentRecord() { return GetSent("RID").GetDWord(); }

// Stands in the place of a view, a query or a form view for doing without one.
inline constexpr char kAll[] = "all";
inline bool IsAll(const HValue& value) { return IsSameName(value.View(), kAll); }

// The argument as an object of that class; null for anything else.
template <class T>
T* GetArgument(const HArgs& arguments, int32_t place) {
  return dynamic_cast<T*>(arguments[place].GetObject());
}

inline HTarget& GetRootToRead(uint32_t library) {
  return GetLibraryRoot(library, LibraryMode::kAsOpen);
}

// kErrorMayNotReadRecord or kErrorMayNotWriteRecord unless the visitor has these rights (HDBRights)
// to the record.
void RequireRecordRights(uint32_t library, uint32_t record, int32_t rights);

}  // namespace dbapp
