/*
 * Fills a card from a Source, which reads either a form's arguments or another card, so that typed
 * and copied values run through the same steps. Names and reading are put on the card first, and
 * the keys are then made from what the card holds. The setters remove files before the fill and
 * store uploads after it, while the copiers take the files once the fill has succeeded. The two
 * checks run the same fill on a throwaway card and let its exceptions through.
 */
#include "apps/address/editing/card_fields.h"

#include "apps/address/card_access.h"
#include "apps/address/card_keys.h"
#include "apps/address/card_records.h"
#include "apps/address/editing/card_files.h"
#include "apps/address/errors.h"
#include "apps/address/members.h"
#include "apps/users/profile_checks.h"
#include "foundation/exception.h"
#include "server/input.h"

using namespace address;
using namespace AddressLogic;

namespace {

// Where the values come from: the arguments of a form, or a card.
class Source {
 public:
  Source(const HProperties& arguments, ItemKind kind)
      : arguments_(&arguments), of_company_(kind == ItemKind::kCompany) {}
  explicit Source(HRecord& card) : card_(&card) {}

  bool IsForm() const { return card_ == nullptr; }

  HValue GetField(const char* field) const {
    if (card_) return card_->GetProperty(field);
    // A company's "Name" is looked up as "CompanyName", a person's "Name" as it stands. Items have
    // no such prefix, since their ids already name them.
    return arguments_->GetValue(of_company_ ? GetCompanyArgumentName(field) : HString(field));
  }
  HValue GetItem(uint32_t item_id) const {
    return card_ ? card_->GetValueAt(item_id) : arguments_->GetValueByNumber(item_id);
  }

 private:
  const HProperties* arguments_ = nullptr;
  bool of_company_ = false;
  HRecord* card_ = nullptr;
};

// Trims its own copy, so the name or reading on the card is not changed and only the key is made
// from the trimmed text.
HString RequireTrimmed(HString text) {
  text.Trim();
  RequireNonBlankText(text);
  return text;
}

// "Yomi" must be on the card before this runs. A reading can pass RequireReading and still give no
// key, which is refused here so that the card is never left without one.
void SetReadingKey(HRecord& card) {
  const HString reading = RequireTrimmed(GetText(card, "Yomi"));
  users::RequireReading(reading);
  HString key;
  if (!MakeReadingKey(reading, key)) throw HServerException(kErrorBadValue);
  card.SetProperty(kKey, key);
}

void SetItems(HRecord& card, ItemKind kind, const Source& source) {
  // Goes by the items that are defined, not by those the source has, so an item missing from the
  // source is set as well.
  for (HObject* item : ListValueItems(kind)) {
    SetCardItemValue(card, *item, source.GetItem(item->GetOID()));
  }
}

// A form's address is refused before its reading is, and kept as it was typed.
void FillCompany(HRecord& company, const Source& source, const HProperties& words) {
  HTarget& settings = GetItemOwner(ItemKind::kCompany);
  const HValue url = source.GetField("URL");
  company.SetProperty("Name", source.GetField("Name"));
  company.SetProperty(kNameKey, RequireNameKey(RequireTrimmed(GetText(company, "Name")), words));
  // Has to stand before SetReadingKey, which may raise for the reading. A copied address is
  // checked only in the loop below, where the card gets what RequireWebAddress returns instead of
  // the source's own text.
  if (source.IsForm()) users::RequireWebAddress(url.GetString());
  company.SetProperty("Yomi", source.GetField("Yomi"));
  SetReadingKey(company);
  for (const char* field : kCompanyFields) {
    const bool is_copied_url = !source.IsForm() && std::string_view(field) == "URL";
    const HValue value =
        is_copied_url ? HValue(users::RequireWebAddress(url.GetString())) : source.GetField(field);
    SetCardField(company, field, value, settings);
  }
  // While "Route" is disabled, the card's route fields keep what they had.
  if (!IsFieldDisabled(&settings, "Route")) {
    for (const char* field : kRouteFields) company.SetProperty(field, source.GetField(field));
  }
  SetItems(company, ItemKind::kCompany, source);
}

void FillPerson(HRecord& person, const Source& source) {
  HTarget& settings = GetItemOwner(ItemKind::kPerson);
  for (const char* field : kPersonNames) person.SetProperty(field, source.GetField(field));
  // The name must not be blank, although the key comes from the reading alone.
  RequireNonBlankText(GetText(person, "Name"));
  SetReadingKey(person);
  for (const char* field : kPersonFields) {
    SetCardField(person, field, source.GetField(field), settings);
  }
  SetItems(person, ItemKind::kPerson, source);
}

// Drafts lie in another store.
bool IsDraft(HRecord& source, const HRecord& card) { return !card.AsNeighbour(&source); }

void TakeFiles(HRecord& card, HRecord& source, ItemKind kind) {
  (IsDraft(source, card) ? MoveDraftFilesToCard : CopyCardFiles)(card, source, kind);
}

}  // namespace

namespace AddressLogic {

void SetCompanyFields(HRecord& company, const CardForm& form) {
  RemoveCardFiles(company, form.arguments);
  FillCompany(company, Source(form.arguments, ItemKind::kCompany), form.arguments);
  // Comes last, so that a form with a refused field raises before any upload is stored.
  StoreCardUploads(company, ItemKind::kCompany, form);
}

void SetPersonFields(HRecord& person, const CardForm& form) {
  RemoveCardFiles(person, form.arguments);
  FillPerson(person, Source(form.arguments, ItemKind::kPerson));
  StoreCardUploads(person, ItemKind::kPerson, form);
}

void CopyCompanyFields(HRecord& company, HRecord& source, const HProperties& words) {
  // Asked before the first field is written. A draft is exempt.
  if (!IsDraft(source, company)) RequireReadableCard(source);
  FillCompany(company, Source(source), words);
  TakeFiles(company, source, ItemKind::kCompany);
}

void CopyPersonFields(HRecord& person, HRecord& source) {
  if (!IsDraft(source, person)) RequireReadableCard(source);
  FillPerson(person, Source(source));
  TakeFiles(person, source, ItemKind::kPerson);
}

}  // namespace AddressLogic

// Both fill a card that belongs to no store.
void address::CheckCompanyFields(const HProperties& arguments) {
  HAddressCompany trial(nullptr);
  FillCompany(trial, Source(arguments, ItemKind::kCompany), arguments);
}

void address::CheckPersonFields(const HProperties& arguments) {
  HAddressPerson trial(nullptr);
  FillPerson(trial, Source(arguments, ItemKind::kPerson));
}
