/*
 * Checks the stamps of an object by running one page twice: after a login as Ann, and without a
 * login, which ends in an error. The page stamps the root as creator, then puts the user into a
 * new group and stamps it as modifier, so that only the second stamp can name the group.
 */
#include "system/stamps.h"

#include <gtest/gtest.h>

#include "installation.h"
#include "objectdb/model/target.h"
#include "server/relations.h"
#include "server/stored.h"

namespace {

TEST(Stamps, TellWhoMadeAnObjectAndWhoChangedItForAGroupOfHis) {
  BareInstallation installation;
  const auto stamp = [] {
    HObject& root = *GetCurrentSystem().GetObject("Plexon");
    StampCreator(root, "Board");
    HTarget& sales = AddMember(*GetCurrentSystem().GetObject("Groups"));
    sales.SetProperty("Name", "Sales");
    GetOrCreateListRelation(sales, "Users", "Groups", kManyToMany);
    GetOrCreateListRelation(*GetCurrentLoginUser(), "Groups", "Users", kManyToMany).Add(&sales);
    StampModifier(root, "Sales");
    HString stamps;
    for (const char* name :
         {"CTime", "UID", "Creator", "Group", "MTime", "MID", "Modifier", "ModifierGroup"}) {
      HValue value = root.GetProperty(name);
      if (value.GetType() == HValue::kTimeStamp) {
        // Times and ids differ from run to run, so they become fixed words that can be compared.
        value = value.GetLong() == GetCurrentSystem().GetRequestTime() ? "now" : "wrong";
      }
      if (value == HValue(GetCurrentLoginUser()->GetOID())) value = "id";
      stamps += value.GetString() + ";";
    }
    return stamps;
  };
  EXPECT_EQ(Browser(installation).Post("_Login=1&_Name=Ann&Password=secret", stamp),
            "now;id;Ann;;now;id;Ann;Sales;");
  EXPECT_EQ(Browser(installation).Post("", stamp), "error 10102");
}

}  // namespace
