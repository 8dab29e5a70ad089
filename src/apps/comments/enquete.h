#pragma once

#include <cstdint>

#include "foundation/values/properties.h"

class HObject;

// An enquete is a poll on an item: its child "Enquete" has the list "Options", each with its
// "OptionText". The item's "VoterUIDs" tells who has voted.

// Adds the options "OptionText-0" to "OptionText-9" of a form, up to the first that was not sent.
// Blank texts, and those that the item has already, are left out.
void AddEnqueteOptions(HObject& item, const HProperties& form);
void RemoveEnquete(HObject& item);
// Adds the options; with "DeleteQuestions" in the form they replace the old ones.
void ApplyEnqueteConfig(HObject& item, const HProperties& form);

// Notes that the login user has voted, or that he has not, and answers `voted`.
bool SetEnqueteVoted(HObject& item, bool voted);

// The object with that id in the store of another: an option by the id that a form names.
// kErrorInternal when there is none.
HObject& GetObjectInSameStore(HObject& neighbour, uint32_t id);
