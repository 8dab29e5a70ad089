// Changing access lists. A subject is the text "All", "User" or "Guest", or the id of a user or a
// group as a number; rights are those of HDBRights, and 0 removes the subject's entry. Every change
// stamps the list, and a list that was not current names nobody else afterwards.
#pragma once

#include <cstdint>
#include <span>

class HDBBaseAccess;
class HDBDatabase;
class HObject;
class HProperties;
class HTarget;
class HValue;

// For fields and comments, which know only reading and writing; whoever may write may also read. A
// list that is made here begins with both for everybody. What lies in no library is left alone.
void SetAccessEntry(HObject& part, const HValue& subject, int32_t rights);
// The same on a given list.
void SetAccessEntryOf(HObject& owner, HDBBaseAccess& list, const HValue& subject, int32_t rights);

// For the library's records, at first open to everybody. "Creator" is a subject too: giving him
// rights builds the creator index, which saves the library on the way.
void SetLibraryAccessEntry(uint32_t library, const HValue& subject, int32_t rights);
void SetAdvancedAccessEntry(uint32_t library, const HValue& subject, int32_t rights);
void SetCreationAccessEntry(const HValue& subject, int32_t rights);

// Replaces the list by these rights, each under its subject's name or id. This is the way for
// folders, views, queries, form views and "EditAccess", which ask for HDBRights::kFull.
void SetAccessFromValues(HDBBaseAccess& list, const HProperties& values);
// Lets these users and groups change the library's design, and nobody else.
void SetDesigners(HDBDatabase& entry, std::span<const uint32_t> ids);

// Gives the target the "Access" of the source, if that has one.
void CopyAccessList(HObject& target, HObject& source);

// Gives everybody these rights in the list of that name, if there is one.
void ResetAccessChild(HObject& owner, const char* name, int32_t rights);
// Opens a library or a template, and all its parts, to everybody.
void ResetAllLibraryAccess(HTarget& root);
