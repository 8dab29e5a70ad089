/*
 * Builds a poll under an item from a form and keeps the ids of those who have voted. The child and
 * its list are made when the first usable option arrives, so a form of blank texts creates no
 * poll. Voters are kept on the item and not in the child, so RemoveEnquete leaves them as they
 * are.
 */
#include "apps/comments/enquete.h"

#include "foundation/error_codes.h"
#include "foundation/text/text_checks.h"
#include "objectdb/model/container_list.h"
#include "objectdb/model/target.h"
#include "objectdb/model/value_list.h"
#include "objectdb/stores/database.h"
#include "server/stored.h"
#include "server/system.h"
#include "system/login_user.h"

namespace {

constexpr char kEnquete[] = "Enquete";
constexpr char kOptionText[] = "OptionText";
constexpr uint32_t kOptionsInForm = 10;

void AddOption(HObject& item, const HString& text) {
  HCollection& options = GetOrCreateList(GetOrCreateChild(item, kEnquete), "Options");
  // Options added a moment ago are searched too, so a text sent twice in one form gives one
  // option.
  if (FindCollectionItemByName(&options, text, kOptionText)) return;
  AddMember(options).SetPropertyString(kOptionText, text);
}

}  // namespace

void AddEnqueteOptions(HObject& item, const HProperties& form) {
  for (uint32_t number = 0; number < kOptionsInForm; ++number) {
    const HProperty* field = form.Find(HString::Formatted("%s-%lu", kOptionText, number).View());
    // A gap ends the reading: of 0, 1 and 3 the last is not reached. A blank text skips just
    // itself.
    if (!field) return;
    const HString text = field->value.GetString();
    if (!IsBlankText(text.View())) AddOption(item, text);
  }
}

void RemoveEnquete(HObject& item) { item.RemoveObject(kEnquete); }

void ApplyEnqueteConfig(HObject& item, const HProperties& form) {
  // Removal comes first, or it would take the options of this form as well.
  if (form.GetValue("DeleteQuestions").GetLong() != 0) RemoveEnquete(item);
  AddEnqueteOptions(item, form);
}

bool SetEnqueteVoted(HObject& item, bool voted) {
  const uint32_t user = RequireLoginUserId();
  HVector& voters = GetOrCreateValues(item, "VoterUIDs");
  if (voted) {
    AddOnce(voters, user);
  } else {
    voters.Remove(user);
  }
  return voted;
}

HObject& GetObjectInSameStore(HObject& neighbour, uint32_t id) {
  HPersist* stored = AsPersist(&neighbour);
  if (HObject* object = stored ? stored->GetDatabase()->GetObject(id) : nullptr) return *object;
  throw HServerException(kErrorInternal);
}
