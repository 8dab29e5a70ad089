#pragma once

#include <cstdint>
#include <span>

#include "apps/messages/message_form.h"
#include "apps/messages/message_stores.h"

// Writing to the board. boxes.h tells how a box is named, writing.h the fields of the form.

// Posts an entry as the login user and answers its id. kErrorNoRight in a box where he may not
// post, kErrorBoardFull on a full board, and the errors of its term.
uint32_t PostBulletinMessage(const MessageForm& form, uint32_t group_id, uint32_t category_id);

// Posts one line of an import into the box that the form's "GID" and "CID" name. Its fields are the
// time of creation, the writer's name and group, the publishing and the finishing time, the subject
// and the text. Answers 0, or the code of the error, for which nothing was written. Only a full
// board is raised.
int32_t ImportBulletinMessage(const MessageForm& form, std::span<const HString> fields);

// Takes the texts, the settings for simple replies, the attachments and the term anew.
// kErrorEditingForbidden on a board that allows no editing, kErrorMayNotEditEntry unless the login
// user has written the entry and may still post in its box.
uint32_t EditBulletinMessage(const MessageForm& form, uint32_t entry_id);

// Moves entries with their files into another box. kErrorObjectMissing for one that is not there.
void MoveBulletinMessage(uint32_t entry_id, uint32_t group_id, uint32_t category_id,
                         MessageActor actor = MessageActor::kUser);
void MoveBulletinMessages(std::span<const uint32_t> entry_ids, uint32_t group_id,
                          uint32_t category_id);

namespace messages {

// Posts into the box that the form names: "GID" is a group, or "g" for none, and "CID" a category.
// kErrorNoBoxChosen without "GID", kErrorUnknownBox for a box that does not exist.
uint32_t PostToChosenBox(const MessageForm& form);

}  // namespace messages
