#pragma once

#include <cstdint>

#include "foundation/text/string.h"

class HCollection;
class HProperties;
class HTarget;

// Searches that the managers of a book, or of the public part, save under a name. A query is what a
// list of cards takes as its "SearchExpr": "OR", and "Conditions" with "IID", "Expr" and "Text"
// each. One that is "Limited" is meant for its "Users" alone, which its page must see to.
namespace AddressLogic {

struct QueryForm {
  HString name;
  // One condition is enough.
  bool matches_any = false;
  // The arguments have "IID0", "Expr0", "Text0" and so on for that many.
  int32_t condition_count = 0;
  // For the users that the arguments "Member" name.
  bool is_limited = false;
  const HProperties& arguments;
};

HCollection& GetQueries(uint32_t book_id);

// kErrorNotAManager unless the user manages the book, kErrorBadOperand for a text that is not the
// number or the date that its operator needs. kErrorBlankText for a blank name, kErrorObjectMissing
// for an unknown query. The first answers the query's id.
uint32_t AddQuery(uint32_t book_id, const QueryForm& form);
void EditQuery(uint32_t book_id, uint32_t query_id, const QueryForm& form);
// False when there is no such query.
bool RemoveQuery(uint32_t book_id, uint32_t query_id);

// The steps of these, which ask no right.
void SetQueryFields(HTarget& query, const QueryForm& form);
void SetQueryConditions(HTarget& query, const QueryForm& form);

}  // namespace AddressLogic
