#pragma once

#include <cstdint>

#include "apps/address/editing/card_form.h"
#include "apps/address/items.h"

struct HFileItem;

// A person's picture and the files of "File" items. A card lists its files in "Files", each with
// its "FileName" and "TimeStamp"; "Image", or the item's value, is the id of that entry, and names
// the stored file:
//
//   Address/ID        of a card
//   Personal/USER/ID  of a draft
//   Plexon/ID         of a user's profile
//
// The files change with the request's commit. A picture that is none is kErrorNotAnImage.
namespace AddressLogic {

// Removes the files that the arguments "Remove" name: "Image", or the id of an item. It erases
// the value of any item that is named, so it must come before the form's values are checked and
// stored.
void RemoveCardFiles(HRecord& card, const HProperties& arguments);

// Store an upload in place of the former file; nothing happens without one.
void SetCardFile(HRecord& card, const char* field, HFileItem* upload);
void SetCardItemFile(HRecord& card, HObject& definition, HFileItem* upload);
void SetDraftFile(HRecord& draft, const char* field, HFileItem* upload);
void SetDraftItemFile(HRecord& draft, HObject& definition, HFileItem* upload);

// The removals of a form, then its uploads.
void ApplyPersonDraftFiles(HRecord& draft, const CardForm& form);
void ApplyCompanyDraftFiles(HRecord& draft, const CardForm& form);

// These three take the files of all items, and a person's picture unless that field is disabled.
void CopyCardFilesToDraft(HRecord& draft, HRecord& card, ItemKind kind);
void CopyCardFiles(HRecord& card, HRecord& source, ItemKind kind);
// The draft loses its files, and the card those that it had.
void MoveDraftFilesToCard(HRecord& card, HRecord& draft, ItemKind kind);

}  // namespace AddressLogic

namespace address {

inline constexpr char kImage[] = "Image";

// Store the uploads of a form, for a stored card and for a user's profile.
void StoreCardUploads(HRecord& card, AddressLogic::ItemKind kind,
                      const AddressLogic::CardForm& form);
void StoreProfileUploads(HTarget& user, HRecord& values, const AddressLogic::CardForm& form);
// RemoveCardFiles for a user's profile.
void RemoveProfileFiles(HTarget& user, HRecord& values, const HProperties& arguments);

// Removes every file of a card, or of a draft.
void RemoveAllCardFiles(HRecord& card);
void RemoveAllDraftFiles(HRecord& draft);

// Removes the file that any card, or any user, has for that item.
void RemoveFilesOfItem(AddressLogic::ItemKind kind, uint32_t item_id);

}  // namespace address
