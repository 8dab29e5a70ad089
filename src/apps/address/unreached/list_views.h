#pragma once

#include <cstdint>

#include "foundation/values/value.h"

class HProperties;
class HRecord;

// Which columns the logged-in user has chosen for his lists of persons, companies and users. Each
// view has a property for a standard field, and a value under the id of a custom item, as his form
// sent them. They lie in his personal store.
namespace AddressLogic {

// In that of persons "CompanyName" is 1 when the column is hidden, and "GID" the group that he sees
// first. In that of companies "QID" is his query.
HRecord& GetPersonView();
HRecord& GetCompanyView();
HRecord& GetUserView();

// Takes the first two from one form. The columns of users in charge change only when its
// "Available" is "Report".
void SavePersonalView(const HProperties& arguments);
void SaveUserView(const HProperties& arguments);

// What pages keep for him beside the views: a number under any name, and "Argument".
void SetPersonalAddressValue(const HString& name, uint32_t number);
void SetPersonalAddressArgument(const HValue& value);

}  // namespace AddressLogic

namespace address {

inline constexpr char kShownGroup[] = "GID";

}  // namespace address
