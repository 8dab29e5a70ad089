// A library whose values are to be shown, and what its fields can point to.
#pragma once

#include <gmock/gmock.h>

#include <string>

#include "apps/address/books.h"
#include "apps/address/editing/companies.h"
#include "apps/files/folders.h"
#include "apps/files/new_files.h"
#include "apps/files/trash.h"
#include "dbapp/schema/test_library.h"
#include "dbapp/values/relations/relation_changes.h"
#include "server/uploads.h"

// Taro designs the libraries; hanako may only use them. It is the 1st of May 2024.
class ShownValues : public testing::Test {
 protected:
  ShownValues() {
    site.SetTime({2024, 5, 1, 9, 0});
    library = site.Post("taro", [] { return test_library::MakeLibrary(); });
  }

  // All the rest serves the work of a request.
  HTarget& Root() const { return GetLibraryRoot(library); }
  HDBField& Field(uint32_t id) const { return dbapp::GetField(Root(), id); }
  HDBRecord& Record(uint32_t number) const { return dbapp::GetRecord(Root(), number); }

  uint32_t AddFieldTo(uint32_t owner, const std::string& settings) {
    const std::string name = "&Name=F" + std::to_string(++fields_);
    return CreateField(owner, test_library::Form(std::string_view(settings + name)));
  }
  uint32_t AddField(const std::string& settings) { return AddFieldTo(library, settings); }
  uint32_t AddRecord(const test_library::Values& values) const {
    return test_library::AddRecord(library, values);
  }
  static void Hide(HObject& field) { SetAccessEntry(field, "All", 0); }

  // A field for the time from a date of the record to now, in years and months.
  uint32_t AddAge(uint32_t date) {
    return AddField(
        "Type=CurTimeCalc&CalcType=Operation&Operator=Minus&CurPattern=2&Unit=yM"
        "&ViewFormatYear=jp&OperandItem1=" +
        std::to_string(date));
  }

  // A second library, whose record with the key "A" holds the value. `field` shows it here.
  struct Relation {
    uint32_t id, library, source, key, field;
  };
  Relation AddRelation(const std::string& source_settings, const HValue& value) {
    const uint32_t other = test_library::MakeLibrary("Customers");
    const uint32_t other_key = AddFieldTo(other, "Type=String");
    const uint32_t source = AddFieldTo(other, source_settings);
    test_library::AddRecord(other, {{other_key, "0"}});
    test_library::AddRecord(other, {{other_key, "A"}, {source, value}});
    const uint32_t key = AddField("Type=String");
    const uint32_t id = AddFieldRelation(library, {.name = "Customer",
                                                   .key_field = key,
                                                   .related_library = other,
                                                   .related_key_field = other_key,
                                                   .links_in_lists = true});
    const uint32_t field =
        AddField("Type=Relation&RLID=" + std::to_string(id) + "&RFID=" + std::to_string(source));
    return {id, other, source, key, field};
  }

  // The section "Sales" of the company "A&B" and the shared file "plan.txt", which only taro may
  // read; and a file in the trash.
  struct Items {
    uint32_t book, company, folder, file, removed_file;
  };
  Items AddItems() const {
    const HProperties only_taro = test_library::Form("%lu=100", site.GetUserId("taro"));
    Items items{};
    items.book = AddressLogic::AddBook("Board");
    AddressLogic::SetBookAccess(items.book, false, only_taro);
    HProperties card = test_library::Form("CompanyYomi=a&CompanySection=Sales");
    card.SetValue("CompanyName", "A&B");
    items.company = AddressLogic::CreateCompanyFromArguments(items.book, {card});
    items.folder = CabinetAddFolder("Plans", "", 0);
    CabinetStoreFolderAccess(items.folder, only_taro);
    items.file = CabinetAddUploadedFile({}, Upload("plan.txt"), items.folder);
    items.removed_file = CabinetAddUploadedFile({}, Upload("old.txt"), items.folder);
    CabinetRemoveFile(items.removed_file);
    return items;
  }
  static HFileItem& Upload(const HString& name) {
    const HString input = HString::Formatted("File%d", HMultiPart::GetInstance().GetCount());
    AddUpload(input, name, "bytes");
    return HMultiPart::GetInstance().Require(input);
  }

  Installation site{ListUsers({"taro", "hanako"})};
  uint32_t library = 0;

 private:
  int fields_ = 0;
};
