// A library to design. Only "boss" may edit it; taro is in Sales and Board, hanako in Board.
#pragma once

#include "dbapp/core/access/access_list.h"
#include "dbapp/core/design_part.h"
#include "test_library.h"

class LibraryDesign : public testing::Test {
 protected:
  LibraryDesign() {
    site_.SetTime({2024, 5, 10, 9, 0});
    library_ = Edit([] { return test_library::MakeLibrary(); });
  }

  template <class Work>
  auto Edit(Work work) -> decltype(work()) {
    return site_.Post("boss", work);
  }
  HTarget& Root() const { return GetLibraryRoot(library_, LibraryMode::kAsOpen); }
  HDBField& Field(uint32_t id) const { return dbapp::GetField(Root(), id); }
  uint32_t AddField(const char* type) const {
    return CreateFieldObject(Root(), GetFieldTypeCode(type)).GetOID();
  }

  // Nobody else has any right to the part then.
  void OpenOnlyTo(HObject& part, const char* account) const {
    SetAccessFromValues(GetOrCreateDBAccess(part),
                        test_library::Form("%lu=15", site_.GetUserId(account)));
  }
  // As a conversion of older data does.
  void GiveIdsANewMeaning() {
    site_.PassTime(60);
    Edit([] { SetDBTimeStamp(GetDBStore(), "ConnectTime"); });
  }

  Installation site_{ListUsers({"boss", "taro Sales Board", "hanako Board", "jiro"})};
  const uint32_t boss_ = site_.GetUserId("boss");
  const uint32_t taro_ = site_.GetUserId("taro");
  const uint32_t hanako_ = site_.GetUserId("hanako");
  const uint32_t jiro_ = site_.GetUserId("jiro");
  uint32_t library_ = 0;
};

// The values of a list with blanks between them.
inline std::string Join(HObject* list) {
  std::string text;
  for (const HValue& value : ListValues(list)) {
    text += (text.empty() ? "" : " ") + std::string(value.GetString().View());
  }
  return text;
}
