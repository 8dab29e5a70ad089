/*
 * Gives pages three address book calls: a check of a card's access, a switch for company searches
 * and a user search. kMethods ties their names to the functions.
 */
#include "commands/address_command.h"

#include "apps/address/card_access.h"
#include "apps/address/card_keys.h"
#include "apps/address/errors.h"
#include "apps/users/user_logic.h"
#include "apps/users/user_search.h"
#include "foundation/exception.h"
#include "server/arguments.h"

namespace {

HValue AccessRead(const HArgs&) {
  // The card comes from the request's "ID" and not from the call's arguments.
  if (!AddressLogic::AddressCardReadable(HCGIArgs::GetInstance().GetValue("ID").GetDWord())) {
    throw HQXException(address::kErrorCardNotReadable);
  }
  return HValue();
}

HValue GetUserSearch(const HArgs& arguments) {
  HObject* search = UserLogic::GetUserSearch(arguments[0].GetObject());
  // Without a search the page gets an empty value instead of a null object.
  return search ? HValue(search) : HValue();
}

constexpr Named<HCommandBase::Method> kMethods[] = {
    {"AccessRead", AccessRead},
    {"LeaveOutLegalForms",
     [](const HArgs&) {
       AddressLogic::AddLegalForms(HCGIArgs::GetInstance());
       return HValue();
     }},
    {"GetUserSearch", GetUserSearch},
};

}  // namespace

HAddressCommand::HAddressCommand() : HCommandBase(kMethods) {}
