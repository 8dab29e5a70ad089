#pragma once

#include <cstdint>
#include <vector>

#include "apps/address/items.h"
#include "objectdb/model/record.h"
#include "server/stored.h"

// The two kinds of card. A standard field is a property, a custom item the value under the id of
// its definition.
namespace address {

// The fields that people fill in, beside a company's "Name", "Yomi" and code.
inline constexpr const char* kPersonNames[] = {"LastName", "FirstName", "LastYomi", "FirstYomi"};
inline constexpr const char* kPersonFields[] = {"Post", "Tel", "Mail", "Memo"};
inline constexpr const char* kCompanyFields[] = {"Section", "Zip", "Address", "Tel", "Fax", "URL"};
// The three parts of the one field "Route".
inline constexpr const char* kRouteFields[] = {"RoutePath", "RouteTime", "RouteFare"};

inline constexpr char kKey[] = "Key";          // the sort key of the reading
inline constexpr char kNameKey[] = "NameKey";  // a company's name as it is looked up
inline constexpr char kSign[] = "Sign";        // a company's code
inline constexpr char kPrivate[] = "Private";
inline constexpr char kOwner[] = "UID";        // who made the card, or made it private
inline constexpr char kVersion[] = "Version";  // when a list of it last changed

// A person keeps the search text of his company, and a company those of its persons: of the private
// ones under "Search" and their owner's id. So a search finds either by the other without loading
// it.
inline constexpr char kSearchCompany[] = "SearchCompany";
inline constexpr char kSearchPerson[] = "SearchPerson";
inline constexpr char kSearchPrivate[] = "Search";
inline constexpr char kNoSearchText[] = "\n";
HString GetPrivateSearchKey(uint32_t owner);

// Relations.
inline constexpr char kBook[] = "Book";
inline constexpr char kCompany[] = "Company";
inline constexpr char kPersons[] = "Persons";
inline constexpr char kGroupsOfPerson[] = "AUGPs";

inline bool IsPrivate(HObject& card) { return HasValue(card, kPrivate); }

// What searches look at in the cards of one kind, by the settings of this moment: the names, the
// standard fields that are not disabled, and the custom items that are no files.
class SearchedFields {
 public:
  explicit SearchedFields(AddressLogic::ItemKind kind);

  // A line for each of them that the card has.
  HString GetText(HRecord& card) const;

 private:
  bool of_persons_;
  std::vector<const char*> fields_;
  std::vector<uint32_t> items_;
};

}  // namespace address

class HAddressPerson : public HRecord {
 public:
  static constexpr char kClassName[] = "AddressPerson";
  using HRecord::HRecord;
  const char* GetClassName() const override { return kClassName; }

  // Also "MayRead", for whether the visitor may read it; "Name" and "Yomi", of both their parts;
  // "TimeStamp", the last change to him or his company; and "SearchPerson", his search text.
  // "Readable" is only a part of the rule for reading: empty for another user's private card.
  HValue GetProperty(const char* name) override;
};

class HAddressCompany : public HRecord {
 public:
  static constexpr char kClassName[] = "AddressCompany";
  using HRecord::HRecord;
  const char* GetClassName() const override { return kClassName; }

  // Also "MayRead" and "Readable"; "SearchCompany", its search text; and "LongName", with its
  // section.
  HValue GetProperty(const char* name) override;
  // With "Search" go the search texts of all its private persons.
  void RemoveProperty(const char* name) override;
};
