#pragma once

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "apps/address/books.h"
#include "apps/address/card_access.h"
#include "apps/address/card_records.h"
#include "apps/address/cards.h"
#include "apps/address/editing/companies.h"
#include "apps/address/editing/persons.h"
#include "apps/address/members.h"
#include "apps/objects/access.h"
#include "objectdb/model/container_list.h"
#include "server/arguments.h"
#include "server/uploads.h"
#include "support/installation.h"
#include "system/stamps.h"

using namespace AddressLogic;
using testing::ElementsAre;
using testing::IsEmpty;

using Ids = std::vector<uint32_t>;
using Fields = std::vector<RequestArgument>;

inline constexpr char kPicture[] = "GIF89a picture";

inline HProperties MakeArguments(const Fields& fields, const Fields& more = {}) {
  HProperties arguments;
  for (const Fields* each : {&fields, &more}) {
    for (const auto& [name, value] : *each) arguments.Add(name)->value = value;
  }
  return arguments;
}

inline HStringList MakeRow(const std::vector<std::string>& columns) {
  HStringList row;
  for (const std::string& column : columns) row.AddTail(column);
  return row;
}

// What a form calls the field of an item.
inline HString NameOf(uint32_t id) { return HValue(id).GetString(); }

inline CardForm WithUploads(const HProperties& arguments) {
  return {arguments, &HMultiPart::GetInstance()};
}

inline uint32_t AddCompany(const HString& name, const HString& reading, uint32_t book_id = 0,
                           const Fields& more = {}) {
  const HProperties form = MakeArguments({{"CompanyName", name}, {"CompanyYomi", reading}}, more);
  return CreateCompanyFromArguments(book_id, WithUploads(form));
}

inline uint32_t AddPerson(const HString& name, const HString& reading, const NewPerson& place = {},
                          const Fields& more = {}) {
  const HProperties form = MakeArguments({{"LastName", name}, {"LastYomi", reading}}, more);
  return CreatePersonFromArguments(place, WithUploads(form));
}

inline Ids ListIdsOf(HObject* collection) {
  Ids ids;
  for (HListWalk walk(AsCollection(collection)); HObject* object = walk.Next();) {
    ids.push_back(object->GetOID());
  }
  return ids;
}

// What a page gets as the "RowSet" of an index, with these settings.
inline HObject* OpenList(HMap& index, const Fields& settings) {
  HObject* list = dynamic_cast<HObject&>(index).GetObject("RowSet");
  AsCollection(list)->RemoveAll();
  for (const auto& [name, value] : settings) {
    if (name == "SearchItems") {
      AsVector(list->GetObject(name))->Add(value);
    } else {
      list->SetProperty(name, value);
    }
  }
  return list;
}

// Three users and two books. taro may write both. jiro may read "sales" and hanako may write
// "board"; the other book is closed to each.
class AddressBookTest : public testing::Test {
 protected:
  AddressBookTest() {
    site.SetTime({2024, 5, 1, 9, 0});
    site.Post("", [this] {
      sales = AddBook("Sales");
      board = AddBook("Board");
      SetBookAccess(sales, false, MakeArguments({{NameOf(taro), 100}, {NameOf(jiro), 10}}));
      SetBookAccess(board, false, MakeArguments({{NameOf(taro), 100}, {NameOf(hanako), 100}}));
    });
  }

  int32_t Refusal(const UserName& user, const std::function<void()>& work) {
    return ErrorOf([&] { site.Post(user, work); });
  }

  // Only taro may read it from then on.
  void ClosePublicPart() {
    site.Post("", [this] {
      StoreAccessSettings(&GetAddressRoot(), MakeArguments({{NameOf(taro), 10}}));
    });
  }

  Installation site{ListUsers({"taro Sales", "hanako", "jiro Sales"})};
  const uint32_t taro = site.GetUserId("taro");
  const uint32_t hanako = site.GetUserId("hanako");
  const uint32_t jiro = site.GetUserId("jiro");
  uint32_t sales = 0;
  uint32_t board = 0;
};
