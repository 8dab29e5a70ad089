// How a library comes into being: an entry in the catalogue, and a store of its own.
#pragma once

#include "dbapp/core/library.h"
#include "objectdb/model/container_list.h"

// The entry of a new library in that folder, with no name yet.
HDBDatabase& AddCatalogueEntry(HTarget& folder);
// Makes its store, with a root of the present format that has no fields and no records, and opens
// it. The file goes again if the request fails. kErrorCannotCreateStore when it cannot be made.
HTarget& CreateLibraryRoot(HDBDatabase& entry);

namespace dbapp {

// "Version" of a root in the present format.
inline constexpr char kVersionKey[] = "Version";
inline constexpr char kPresentVersionText[] = "10.8";
inline constexpr double kPresentVersion = 10.8;

// The catalogue's list of all entries, made when it is missing.
HContainerList& GetOrCreateLibraries();
// The ids of all libraries, deleted ones too.
std::vector<uint32_t> ListLibraryIds();
// Files a library in a folder.
void PutIntoFolder(HDBDatabase& entry, HTarget& folder);
// For a library that comes back or comes in: in hosted mode it joins the list of reminders
// (kErrorTooManyRemindingLibraries when that is full), otherwise it loses its reminders.
void AdmitOrDropReminders(HDBDatabase& entry);
// The path for the store of a new library or template. What a killed request has left there goes
// now, and what this one puts there goes if it fails.
HString ClaimLibraryFile(uint32_t id);
// Copies the store of that root, as the request sees it, to such a place. HServerException with the
// caller's code when that fails.
void CopyLibraryStore(HTarget& root, uint32_t new_id, int32_t error);

}  // namespace dbapp
