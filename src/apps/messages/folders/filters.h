#pragma once

#include <cstdint>
#include <string_view>

#include "apps/messages/message_form.h"

class HContainerList;
class HTarget;

// The login user's filters choose the folder for a message that comes. A filter has a "Name", a
// "Folder" and the conditions that apps/objects/filter_rules.h tells, on "Subject", "From" or "To".
// An older filter has "Subject" with "SubjectExpr", "From" and "To" instead.

HContainerList& GetPersonalFilters();

// The folder of the first filter that matches, else the Inbox. No filter leads into a trash that he
// does not use.
HTarget& FindFilterFolder(HObject& element);
// Stores a copy of a message as this draft describes it, and files it there. All other stores that
// this takes are read first: when one is away, nothing has been stored.
HTarget& FileCopyByFilters(HTarget& draft);

// What is missing or unusable makes a condition false. "To" holds for any receiver's name, or with
// a negative operator for all of them.
bool MatchFilterConditions(HObject& element, HObject& filter);
bool MatchLegacyFilter(HObject& element, HObject& filter);

// Replaces a filter by the form's, whose fields have the stored names. Folder 0 is a new one with
// the filter's name. kErrorBlankText for a blank name; kErrorFilterIntoTrash for the trash, and
// kErrorTooManyConditions when the conditions grow beyond 1000.
void SaveFilter(HTarget& filter, const MessageForm& form, uint32_t folder_id);
uint32_t AddFilter(const MessageForm& form, uint32_t folder_id);
// kErrorObjectMissing for an unknown filter.
void ModifyFilter(uint32_t filter_id, const MessageForm& form, uint32_t folder_id);
bool RemoveFilter(uint32_t filter_id);
