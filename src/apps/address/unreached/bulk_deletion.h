#pragma once

#include <cstdint>

// Deletes many cards at once, for administrators: no right is asked.
namespace AddressLogic {

// In place of a book's id: the persons and companies in no book, or those of all books too. Private
// persons belong to neither.
inline constexpr int32_t kPublicPart = 0;
inline constexpr int32_t kEverything = -1;

enum class Deletion : int32_t { kFinished = 0, kOutOfTime = 1 };
inline constexpr int32_t kDeletionSeconds = 180;

// Deletes the persons of a book, then its companies, until the time is up; the caller repeats the
// request then. After everything, company codes are numbered from 1 again. kErrorNoSuchBook for an
// unknown book.
//
// Each batch of cards is committed with its files, and with all else that the request has changed:
// every stored object dies, and other requests may write before the next batch.
Deletion DeleteCards(int32_t scope, int32_t seconds = kDeletionSeconds);
// The same, and the book goes after its last card.
Deletion DeleteBook(uint32_t book_id, int32_t seconds = kDeletionSeconds);

// The private persons of that user, or of the logged-in one for 0; and those of all users. They go
// with the request's commit.
void DeletePrivatePersons(uint32_t user_id = 0);
void DeleteAllPrivatePersons();

}  // namespace AddressLogic
