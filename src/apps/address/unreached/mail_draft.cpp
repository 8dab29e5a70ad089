/*
 * Keeps the recipients of a mail as lists of texts in the user's draft, where GetAddresses finds a
 * list by name or creates it. Texts typed in are split at commas and added piece by piece;
 * persons, users and groups picked by id are formatted into one entry each. The table kLists ties
 * each list to its buttons and its form field, so that adding and removing share FindChosen.
 * Additions go through AddOnce, which keeps a text from standing twice in a list.
 */
#include "apps/address/unreached/mail_draft.h"

#include <algorithm>
#include <vector>

#include "apps/address/card_access.h"
#include "apps/address/cards.h"
#include "apps/address/members.h"
#include "apps/users/membership.h"
#include "apps/users/user_logic.h"
#include "foundation/values/named_table.h"
#include "foundation/values/properties.h"
#include "foundation/values/vector.h"
#include "server/stored.h"

using namespace address;

namespace AddressLogic {

namespace {

// A list, the buttons that add to it and remove from it, and the field of those to remove.
struct Recipients {
  const char* list;
  const char* add;
  const char* remove;
  const char* field;
};
constexpr Recipients kTo = {"AddressTo", "AddTo", "RemoveTo", "MailTo"};
constexpr Recipients kCc = {"AddressCc", "AddCc", "RemoveCc", "MailCc"};
constexpr Recipients kBcc = {"AddressBcc", "AddBcc", "RemoveBcc", "MailBcc"};
// The order decides when a form brings several buttons: To goes before Cc, and Cc before Bcc.
constexpr Recipients kLists[] = {kTo, kCc, kBcc};

// No piece is read that begins behind this byte.
constexpr size_t kLongestText = 1'000'000;

HTarget* FindReadablePerson(uint32_t person_id) {
  HRecord* person = FindPersonCard(person_id);
  return person && MayReadCard(*person) ? person : nullptr;
}

// The argument's name picks the function that turns its id into a recipient. Only persons are
// checked for the right to read.
constexpr Named<HTarget* (*)(uint32_t id)> kSelections[] = {
    {"Persons", FindReadablePerson},
    {"SelectUsers", users::FindUser},
    {"SelectGroups", users::FindGroup},
};

HVector& GetAddresses(const char* list) { return GetOrCreateValues(GetMailDraft(), list); }

// The list whose button was pressed, or null.
const Recipients* FindChosen(const HProperties& arguments, const char* Recipients::*button) {
  const auto* chosen = std::ranges::find_if(
      kLists, [&](const Recipients& each) { return !arguments.GetValue(each.*button).IsEmpty(); });
  return chosen != std::end(kLists) ? chosen : nullptr;
}

// Trimmed, and without empty ones.
std::vector<HString> SplitAtCommas(std::string_view text) {
  std::vector<HString> pieces;
  // "a, b,,c" gives "a", "b" and "c". The last piece has no comma behind it, so its end is the
  // text's size, and the next start lies past that and ends the loop. A piece that begins before
  // the limit is still read whole.
  for (size_t start = 0; start < std::min(text.size(), kLongestText);) {
    const size_t end = std::min(text.find(',', start), text.size());
    HString piece = text.substr(start, end - start);
    piece.Trim();
    if (!piece.IsEmpty()) pieces.push_back(piece);
    start = end + 1;
  }
  return pieces;
}

}  // namespace

HTarget& GetMailDraft() { return GetOrCreateChild(GetPersonalAddress(), "MailDraft"); }

void ClearMailDraft() {
  // "SelectAddress" is not among these and keeps its entries.
  for (const Recipients& each : kLists) GetAddresses(each.list).RemoveAll();
}

void AddAddressText(HVector& list, const HString& text) {
  for (const HString& piece : SplitAtCommas(text)) AddOnce(list, piece);
}

void AddToMailDraft(const HString& to, const HString& cc, const HString& bcc) {
  for (const auto& [each, text] : {std::pair{kTo, to}, {kCc, cc}, {kBcc, bcc}}) {
    if (!text.IsEmpty()) AddAddressText(GetAddresses(each.list), text);
  }
}

void AddSelectedToMailDraft(const HProperties& arguments) {
  const Recipients* chosen = FindChosen(arguments, &Recipients::add);
  if (!chosen) return;
  HVector& list = GetAddresses(chosen->list);
  HVector& added = GetAddresses("SelectAddress");
  // Emptied first, so that it names what this call alone has added.
  added.RemoveAll();
  for (const HProperty& argument : arguments) {
    const auto* find = FindNamed(kSelections, argument.name.View());
    HTarget* recipient = find ? (*find)(argument.value.GetDWord()) : nullptr;
    if (!recipient) continue;
    const HString entry = FormatAddressEntry(*recipient);
    // The entry is added whole. Through AddAddressText, a recipient with two mail addresses would
    // be split at the comma between them.
    if (AddOnce(list, entry)) added.Add(entry);
  }
}

void RemoveFromMailDraft(const HProperties& arguments) {
  const Recipients* chosen = FindChosen(arguments, &Recipients::remove);
  if (!chosen) return;
  HVector& list = GetAddresses(chosen->list);
  // The form may send the field several times. Each value stands for one whole entry and is not
  // split at commas.
  for (const HValue& entry : ListArguments(arguments, chosen->field))
    list.Remove(entry.GetString());
}

HString FormatAddressEntry(HObject& recipient) {
  HString entry = HString::Formatted("\"%s\"", GetText(recipient, "Name"));
  const char* separator = "";
  for (const HString& piece : SplitAtCommas(GetText(recipient, "Mail"))) {
    entry += std::exchange(separator, ",");
    // Each side is tested by itself, so a bare address gets both brackets and one that brings its
    // own gets no second pair. A recipient without mail keeps just the quoted name.
    if (piece.GetFirstChar() != '<') entry += " <";
    entry += piece;
    if (piece.GetLastChar() != '>') entry += '>';
  }
  return entry;
}

void AddUserOrGroupMembers(HVector& user_ids, uint32_t id) {
  std::vector<uint32_t> members;
  UserLogic::AddMemberIds(id, members);
  for (const uint32_t member : members) AddOnce(user_ids, member);
}

}  // namespace AddressLogic
