#include "apps/address/unreached/bulk_deletion.h"

#include "apps/address/address_book_test.h"
#include "apps/address/mail_index.h"
#include "server/stored.h"
#include "support/processes.h"

namespace {

class AddressBulkDeletion : public AddressBookTest {
 protected:
  // A company with so many persons, each with a mail address and every tenth with a picture.
  void Fill(uint32_t book, int count, uint32_t owner = 0) {
    site.Post(owner ? owner : taro, [&] {
      const uint32_t company = AddCompany("Acme", "あ", book);
      AddUpload("Image", "a.gif", kPicture);
      const uint32_t first =
          AddPerson("Ann", "あ", {book, company, owner != 0}, {{"Mail", "a@x.example"}});
      const HProperties form =
          MakeArguments({{"LastName", "Bob"}, {"LastYomi", "ぼ"}, {"Mail", "b@x.example"}});
      for (int i = 1; i < count; ++i) {
        CreatePersonFromArguments({book, company, owner != 0, i % 10 == 0 ? first : 0}, {form});
      }
    });
  }

  // The numbers of persons and of companies, in which all indexes and the files must agree.
  std::pair<int32_t, int32_t> Count() {
    return site.Get("taro", [this] {
      const auto count = [](HMap& index) {
        return dynamic_cast<HObject&>(index).GetProperty("Count").GetLong();
      };
      const int32_t persons = GetPersonCards().GetCount(), companies = GetCards().GetCount();
      for (HMap* index : {&GetPersonIndex(), &GetMailIndex()}) EXPECT_EQ(count(*index), persons);
      for (HMap* index : {&GetCompanyIndex(), &GetNameIndex(), &GetSignIndex()})
        EXPECT_EQ(count(*index), companies);
      std::set<std::string> pictures;
      address::VisitCards(GetPersonCards(), 0, [&](HRecord& person) {
        if (HasFlag(person, "Image")) pictures.insert(GetText(person, "Image").GetText());
        EXPECT_TRUE(GetPersonIndex().Contains(GetText(person, "Key"), person.GetOID()));
        return true;
      });
      EXPECT_EQ(site.ListFiles("xn5/file/Address"), pictures);
      return std::pair{persons, companies};
    });
  }

  Deletion Delete(int32_t scope) {
    return site.Post("jiro", [=] { return DeleteCards(scope); });
  }
};

TEST_F(AddressBulkDeletion, GoesOnWhereAKilledRequestHasStopped) {
  Fill(0, 250);
  EXPECT_TRUE(RunAndKill(KillPoint::kAfterFileSteps, 1, [this] { Delete(kPublicPart); }));
  EXPECT_EQ(Count(), std::pair(149, 1));
  EXPECT_TRUE(RunAndKill(KillPoint::kBeforeCommit, 2, [this] { Delete(kPublicPart); }));
  EXPECT_EQ(Count(), std::pair(48, 1));
  EXPECT_EQ(Delete(kPublicPart), Deletion::kFinished);
  EXPECT_EQ(Count(), std::pair(0, 0));
}

TEST_F(AddressBulkDeletion, PrivatePersonsGoWhileTheirIndexShrinksByWholeNodes) {
  Fill(0, 250, hanako);
  site.Post("hanako", [] { DeletePrivatePersons(); });
  EXPECT_EQ(Count(), std::pair(0, 1));
}

TEST_F(AddressBulkDeletion, TakesOnlyTheCardsOfItsScope) {
  Fill(0, 1);
  Fill(sales, 2);
  Fill(board, 4);
  Fill(0, 8, hanako);
  Fill(0, 16, jiro);
  Delete(-2);
  EXPECT_EQ(Count(), std::pair(31, 5));
  Delete(kPublicPart);
  EXPECT_EQ(Count(), std::pair(30, 2));

  EXPECT_EQ(site.Post("jiro", [this] { return DeleteBook(board, -1); }), Deletion::kOutOfTime);
  EXPECT_EQ(Count(), std::pair(29, 2));
  EXPECT_EQ(site.Post("jiro", [this] { return DeleteBook(board); }), Deletion::kFinished);
  EXPECT_EQ(Count(), std::pair(26, 1));
  EXPECT_EQ(Refusal("jiro", [this] { DeleteBook(board); }), 15120);

  Delete(kEverything);
  EXPECT_EQ(Count(), std::pair(24, 0));
  site.Post("jiro", [this] { DeletePrivatePersons(hanako); });
  EXPECT_EQ(Count(), std::pair(16, 0));
  site.Post("taro", DeleteAllPrivatePersons);
  EXPECT_EQ(Count(), std::pair(0, 0));
  site.Post("taro",
            [] { EXPECT_EQ(GetText(GetCompanyCard(AddCompany("New", "に")), "Sign"), "00001"); });
}

}  // namespace
