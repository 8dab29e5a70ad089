#pragma once

#include <cstdint>
#include <span>

#include "foundation/text/string.h"

class HCollection;
class HProperties;
class HTarget;

// Books gather cards under rights of their own. A card lies in one book at most; book 0 is the
// public part.
namespace AddressLogic {

HCollection& GetBooks();
// kErrorObjectMissing for an unknown book.
HTarget& GetBook(uint32_t book_id);

// Answers the new book's id. It is open to all until it gets an access record.
uint32_t AddBook(const HString& name);
// kErrorNoSuchBook for 0 and for an unknown book.
void RenameBook(uint32_t book_id, const HString& name);

// Takes who may do what from the form, as StoreAccessSettings reads it, and then the managers. For
// book 0 only the managers. kErrorNoSuchBook for an unknown book.
void SetBookAccess(uint32_t book_id, bool restricted, const HProperties& form);
// With `restricted`, only the form's "Managers" manage it; else whoever has full access.
void SetManagers(uint32_t book_id, bool restricted, const HProperties& form);

// These two ask no right.
void AddPersonToBook(uint32_t book_id, HTarget& person);
void AddCompanyToBook(uint32_t book_id, HTarget& company);
// Moves a person, who leaves all personal groups; asks no right either. kErrorPrivateCardCannotMove
// for a private one.
void SetPersonBook(uint32_t new_book_id, uint32_t old_book_id, HTarget& person);
// Moves persons between books that the user may write. kErrorNoSuchPerson for an unknown person,
// kErrorPersonMovesWithCompany for one who has a company: he moves with that.
void MovePersonsToBook(uint32_t book_id, std::span<const uint32_t> person_ids);

}  // namespace AddressLogic

namespace address {

inline constexpr char kAuthorize[] = "Authorize";
inline constexpr char kManagers[] = "Managers";
inline constexpr char kCompanies[] = "Companies";

// Null for an unknown book; the second raises kErrorNoSuchBook instead.
HTarget* FindBook(uint32_t book_id);
HTarget& RequireBook(uint32_t book_id);

}  // namespace address
