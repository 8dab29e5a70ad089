#pragma once

#include <cstdint>

#include "foundation/values/lists.h"

class HObject;
class HProperties;

// Turns the rows of a table into cards. The options:
//
//   "BID"                     the book that takes them
//   "Private"                 persons become the importing user's own
//   "UseBizTool"              the rows have the three columns of the route
//   "Available"               with "Report", their last column names the users in charge
//   "NewOnly"                 passes over a person who is there with the same names, company,
//                             telephone and mail address
//   "Prefix", "PrefixSuffix"  the words of MakeNameKey
//
// A company's columns are its code, name, section, reading, postal code, address, route, telephone,
// fax, web address and items. A person's are his names, readings, post, telephone, mail, memo and
// items, and then those of his company. Disabled fields, "Mail" excepted, and files have no column.
namespace AddressLogic {

// The company is the one with the row's code or, without a code, with its name and section in that
// book; it is changed, or else made. What the row has no column for stays as it is. A person is
// always a new one, but for "NewOnly".
//
// Both answer 0, or the code of the refusal with nothing changed: one of the operations on cards,
// kErrorUnknownUserInCharge for a user in charge whom nobody knows, kErrorCompanyInOtherBook for
// the code of a company in another book, -1 without options.
int32_t ImportCompanyRow(const HStringList& row, const HProperties* options);
int32_t ImportPersonRow(const HStringList& row, const HProperties* options);

// The columns of a row that are still to be read.
struct RowCursor {
  explicit RowCursor(const HStringList& texts) : row(texts), next(texts.GetHeadPosition()) {}
  const HStringList& row;
  HStringList::Position next;
};

// Each adds the next column, trimmed, to the arguments; nothing once the row is used up.
void TakeRowField(RowCursor& cursor, const HString& name, HProperties& arguments);
// A field that the owner has disabled takes no column.
void TakeRowFieldIfEnabled(RowCursor& cursor, const HString& name, HProperties& arguments,
                           HObject& owner, const char* field);
void TakeRowItem(RowCursor& cursor, uint32_t item_id, HProperties& arguments);
// Names separated by ";" become a "Members" each, with the user's id. False for an unknown name.
bool TakeRowMembers(RowCursor& cursor, HProperties& arguments);

}  // namespace AddressLogic
