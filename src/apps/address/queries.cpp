#include "apps/address/queries.h"

#include "apps/address/card_access.h"
#include "apps/address/cards.h"
#include "apps/address/errors.h"
#include "apps/address/members.h"
#include "foundation/exception.h"
#include "foundation/values/flag.h"
#include "foundation/values/named_table.h"
#include "foundation/values/properties.h"
#include "foundation/values/search_condition.h"
#include "foundation/values/vector.h"
#include "server/input.h"
#include "server/stored.h"
#include "system/stamps.h"

using namespace address;

namespace AddressLogic {

namespace {

constexpr char kQueries[] = "Queries";
constexpr char kConditions[] = "Conditions";

HTarget& GetManagedBook(uint32_t book_id) {
  if (!IsBookManager(book_id)) throw HQXException(kErrorNotAManager);
  return GetBookOrRoot(book_id);
}

HValue ParseMoment(const HString& text) {
  int32_t seconds = 0;
  if (HDateTime moment;
      ParseDateTimeText(text, moment) && HTimeStamp::SetDateTime(seconds, moment)) {
    return HValue::TimeStamp(seconds);
  }
  if (HDate date; ParseSlashDate(text, date)) return date;
  throw HQXException(kErrorBadOperand);
}

HValue ParseNumber(const HValue& text) {
  const HValue number = ParseNumericValue(text);
  if (number.GetType() != HValue::kLong && number.GetType() != HValue::kDouble) {
    throw HQXException(kErrorBadOperand);
  }
  return number;
}

// The text in the type that the operator compares.
HValue MakeOperand(const HString& field, int32_t operation, const HValue& text) {
  using Operator = HSearchCondition::Operator;
  if (operation < Operator::kContains || operation > Operator::kAtMost) return text;
  if (operation >= Operator::kGreater) return ParseNumber(text);
  const bool is_moment = IsSameName(field, "CTime") || IsSameName(field, "MTime");
  if (operation >= Operator::kEquals && is_moment) return ParseMoment(text.GetString());
  return text.GetString();
}

}  // namespace

HCollection& GetQueries(uint32_t book_id) {
  return GetOrCreateList(GetBookOrRoot(book_id), kQueries);
}

uint32_t AddQuery(uint32_t book_id, const QueryForm& form) {
  HTarget& query = AddMember(GetOrCreateList(GetManagedBook(book_id), kQueries));
  StampCreator(query);
  StampModifier(query);
  SetQueryFields(query, form);
  return query.GetOID();
}

void EditQuery(uint32_t book_id, uint32_t query_id, const QueryForm& form) {
  HObject* queries = GetManagedBook(book_id).GetObject(kQueries);
  HTarget& query = *AsTarget(GetCollectionOf(queries, query_id, HInterfaceKind::kTarget));
  StampModifier(query);
  SetQueryFields(query, form);
}

bool RemoveQuery(uint32_t book_id, uint32_t query_id) {
  return GetOrCreateList(GetManagedBook(book_id), kQueries).RemoveByOID(query_id);
}

void SetQueryFields(HTarget& query, const QueryForm& form) {
  RequireNonBlankText(form.name);
  query.SetProperty("Name", form.name);
  SetQueryConditions(query, form);
  query.SetProperty("Limited", TrueOrEmpty(form.is_limited));
  HVector& users = GetOrCreateValues(query, "Users");
  users.RemoveAll();
  if (!form.is_limited) return;
  for (const HValue& user_id : ListArguments(form.arguments, "Member")) AddOnce(users, user_id);
}

void SetQueryConditions(HTarget& query, const QueryForm& form) {
  query.SetProperty("OR", form.matches_any ? 1 : 0);
  GetOrCreateList(query, kConditions).RemoveAll();
  for (int32_t i = 0; i < form.condition_count; ++i) {
    const auto get = [&](const char* name) {
      return form.arguments.GetValue(HString::Formatted("%s%ld", name, i));
    };
    HTarget& condition = AddMember(GetOrCreateList(query, kConditions));
    condition.SetProperty("IID", get("IID"));
    condition.SetProperty("Expr", get("Expr"));
    condition.SetProperty("Text",
                          MakeOperand(get("IID").GetString(), get("Expr").GetLong(), get("Text")));
  }
}

}  // namespace AddressLogic
