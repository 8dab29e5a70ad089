/*
 * Plays random operations on address cards against the store and against a simple model in memory,
 * and compares the two. A step picks a card and new values, works out from the model which error
 * code the current user must get, runs the operation in a request and changes the model only if it
 * succeeded. Compare reads back indexes, groups, search texts and files, matches them with the
 * cards map and picks the user of the next step. Rewrite leaves has_upload behind for Send, so the
 * form has to be made before it is sent.
 */
#include <algorithm>
#include <map>
#include <set>

#include "address_book_test.h"
#include "apps/address/editing/drafts.h"
#include "apps/address/editing/import_rows.h"
#include "apps/address/lists/indexes.h"
#include "apps/address/mail_index.h"
#include "apps/address/personal/groups.h"
#include "foundation/text/text_keys.h"
#include "foundation/values/flag.h"
#include "support/random_steps.h"

namespace {

// In the order of their keys.
const std::vector<std::string> kReadings = {"あい", "かき", "がく", "わん", "abc"};
// No address, one, or two that are separated by a comma or by a blank. The mail index must hold
// one entry for each address.
const std::vector<std::string> kMails = {"", "a@x.example", "a@x.example, b@x.example",
                                         "b@x.example c@x.example"};

struct Card {
  bool is_person = false;
  std::string name = {};
  std::string reading = {};
  uint32_t book = 0;
  // The contents of its picture, or of a company's file.
  std::string file = {};
  // Persons. The owner of a public one is 0; his group is noted for each user.
  uint32_t owner = 0;
  // 0 for none. It may lie in another book than the person, as Link does not compare the books.
  uint32_t company = 0;
  std::string mail = {};
  std::map<uint32_t, uint32_t> groups = {};
  // Companies.
  std::set<uint32_t> in_charge = {};
};

// The entries of an index, or of a sorted list.
using Entries = std::multiset<std::pair<std::string, uint32_t>>;

std::string Text(HObject& object, const char* key) { return GetText(object, key).GetText(); }

// Since Entries is a multiset, an entry that was filed twice shows up as a difference. Item must
// be the item type of that index, or the cast to a reference throws std::bad_cast.
template <class Item>
Entries ReadIndex(HMap& index) {
  Entries entries;
  HBTreeCursor<Item> cursor(dynamic_cast<HBTreeMap<Item>&>(index));
  for (cursor.SeekStart(false); cursor.Get(); cursor.Move(false)) {
    entries.emplace(cursor.Get()->key.GetText(), cursor.Get()->oid);
  }
  return entries;
}

class AddressModel : public AddressBookTest {
 protected:
  AddressModel() {
    file_item = site.Post(
        "", [] { return AddItemDefinition(ItemKind::kCompany, {.name = "Map", .type = "File"}); });
    // Each of the three users gets two groups of his own in each of the three books, 18 in all, so
    // the same person can be in a different group for each user.
    for (const uint32_t each : users) {
      site.Post(each, [&] {
        for (const uint32_t book : books)
          groups[{each, book}] = {AddGroup(book, "1"), AddGroup(book, "2")};
      });
    }
  }

  // taro writes in all three books, hanako in the public part and in board, jiro in the public
  // part alone.
  bool Writes(uint32_t book) const {
    return book == 0 || user == taro || (user == hanako && book == board);
  }
  // A private card is open to its owner alone. jiro in sales is the one case of reading without
  // writing, and so the one in which ErrorOfChange gives 15122.
  bool Reads(const Card& card) const {
    return (card.owner == 0 || card.owner == user) &&
           (Writes(card.book) || (user == jiro && card.book == sales));
  }
  int32_t ErrorOfChange(const Card& card) const {
    return !Reads(card) ? 15101 : Writes(card.book) ? 0 : 15122;
  }
  // The order matters when several reasons apply: first the right to the book, then privacy in a
  // shared book, then the company. A private person of jiro's in sales thus gives 15122, not
  // 15123.
  int32_t ErrorOfNew(const Card& card) const {
    if (!Writes(card.book)) return 15122;
    if (card.book && card.owner) return 15123;
    return card.company && !Reads(cards.at(card.company)) ? 15101 : 0;
  }

  // True when the user has done it.
  bool Try(int32_t error, const std::function<void()>& work) {
    const int32_t refusal = Refusal(user, work);
    EXPECT_EQ(refusal, error);
    // Also false when the store accepted something that had to be refused. The expectation above
    // has failed by then, and the model stays as it was.
    return refusal == 0 && error == 0;
  }

  Ids List(const std::function<bool(const Card&)>& test) const {
    Ids ids;
    for (const auto& [id, card] : cards) {
      if (test(card)) ids.push_back(id);
    }
    return ids;
  }
  // 0 when there is none.
  uint32_t PickCard(bool person) {
    const Ids ids = List([person](const Card& card) { return card.is_person == person; });
    return ids.empty() ? 0 : chance.Pick(ids);
  }
  // A step for any card of that kind.
  template <class Step>
  std::function<void()> WithCard(bool person, Step step) {
    // The card is picked when the step runs, not when the table of steps is built; without a card
    // of that kind the step does nothing. The reference into the map stays good while other cards
    // are added, but not once the card itself is erased.
    return [=, this] {
      if (const uint32_t id = PickCard(person)) (this->*step)(id, cards[id]);
    };
  }

  // Gives it new fields, and answers the form that says so.
  HProperties Rewrite(Card& card) {
    // The serial number makes each name unique, and with it the contents of an uploaded file, so
    // cards that were mixed up are noticed.
    card.name = "n" + std::to_string(++serial) + ".";
    card.reading = chance.Pick(kReadings);
    card.mail = card.is_person ? chance.Pick(kMails) : "";
    has_upload = chance.OneIn(3);
    const bool removes = chance.OneIn(4);
    // The removal comes before the upload, so when both are drawn the card ends up with the new
    // file.
    if (removes) card.file = "";
    if (has_upload) card.file = kPicture + card.name;
    return MakeArguments({{card.is_person ? "LastName" : "CompanyName", card.name.c_str()},
                          {card.is_person ? "LastYomi" : "CompanyYomi", card.reading.c_str()},
                          {"Mail", card.mail.c_str()},
                          {"Private", TrueOrEmpty(card.owner != 0)},
                          {"BID", card.book},
                          {removes ? "Remove" : "Keep", GetFileField(card)}});
  }
  HString GetFileField(const Card& card) const {
    return card.is_person ? HString("Image") : NameOf(file_item);
  }
  CardForm Send(const Card& card, const HProperties& arguments) const {
    // Has to run inside the request that handles the form, which is why the steps call Send within
    // their work and not before it. Whether there is a file was decided by the latest Rewrite.
    if (has_upload) AddUpload(GetFileField(card), "file.gif", card.file);
    return WithUploads(arguments);
  }
  Card InventPerson() {
    // Some of these persons must be refused, such as one in a book the user may not write, or a
    // private one in a shared book. The company is also 0 when none exists yet.
    return {.is_person = true,
            .book = chance.OneIn(2) ? 0 : chance.Pick(books),
            .owner = chance.OneIn(3) ? user : 0,
            .company = chance.OneIn(4) ? 0 : PickCard(false)};
  }

  void CreateCompanyCard() {
    Card card{.book = chance.Pick(books)};
    const HProperties form = Rewrite(card);
    uint32_t id = 0;
    // Sets the ID from within the request; it is used only when Try reports success, since it
    // stays 0 after a refusal.
    const auto create = [&] { id = CreateCompanyFromArguments(card.book, Send(card, form)); };
    if (Try(ErrorOfNew(card), create)) cards[id] = card;
  }

  void CreatePersonCard() {
    Card card = InventPerson();
    const HProperties form = Rewrite(card);
    uint32_t id = 0;
    const auto create = [&] {
      id = CreatePersonFromArguments({card.book, card.company, card.owner != 0}, Send(card, form));
    };
    if (Try(ErrorOfNew(card), create)) cards[id] = card;
  }

  // The draft begins as a copy of another person, and stays when no card comes of it.
  void DraftPerson(uint32_t source_id, Card& source) {
    Card card = InventPerson();
    // The draft takes over the picture of its source, unless Rewrite then removes or replaces it.
    card.file = source.file;
    // Rules out 15123 here, which leaves the rights to the book and to the company as the reasons
    // for a refusal below.
    if (card.book) card.owner = 0;
    const HProperties form = Rewrite(card);
    if (!Try(Reads(source) ? 0 : 15101, [&] { StartPersonDraft(source_id); })) return;
    // The draft accepts any company, even one the user may not read. That is refused only when a
    // card is made of it.
    Try(0, [&] { PersonDraftFromRequest(card.company, card.owner != 0, Send(card, form)); });
    // Noted before the card is made, because a refusal leaves the draft and its file in place.
    draft_files[user] = card.file;
    uint32_t id = 0, company_id = 0;
    const auto create = [&] {
      id = CreatePersonFromDraft(card.book, {},
                                 card.company ? DraftCompany::kAsDrafted : DraftCompany::kNone);
      if (card.company) company_id = address::FindCompanyOf(GetPersonCard(id))->GetOID();
    };
    if (!Try(ErrorOfNew(card), create)) return;
    // A company in another book is not linked itself. Creating the person copies it into the
    // person's book, file included but without the users in charge, and the person belongs to the
    // copy, whose ID must be new. With equal books the person is linked to the drafted company
    // directly.
    if (card.company && cards[card.company].book != card.book) {
      EXPECT_FALSE(cards.contains(company_id));
      Card& copy = cards[company_id] = cards[card.company];
      copy.book = card.book;
      copy.in_charge.clear();
      card.company = company_id;
    }
    cards[id] = card;
    draft_files[user] = "";
  }

  void ImportPerson(uint32_t company_id, Card& company) {
    Card card{.is_person = true, .book = company.book, .company = company_id};
    Card changed = company;
    Rewrite(card);
    Rewrite(changed);
    // A row carries no files, so whatever Rewrite drew for them is undone: the new person has none
    // and the company keeps its own.
    card.file = "";
    changed.file = company.file;
    site.Post(user, [&] {
      const HProperties options = MakeArguments({{"BID", card.book}});
      // The company's code in the ninth column makes the row change this company instead of adding
      // another, so its new name and reading go into the model too.
      const HStringList row =
          MakeRow({card.name, "", card.reading, "", "", "", card.mail, "",
                   Text(GetCompanyCard(company_id), "Sign"), changed.name, "", changed.reading});
      const int32_t result = ImportPersonRow(row, &options);
      EXPECT_EQ(result, Writes(card.book) ? 0 : 15122);
      if (result != 0) return;
      company = changed;
      // The import does not return the new ID. As emplace leaves cards that are already known
      // untouched, only the person who is new among those of the company is added to the model.
      for (HTarget* person : address::ListPersonsOf(GetCompanyCard(company_id))) {
        cards.emplace(person->GetOID(), card);
      }
    });
  }

  void SetOwner(Card& card, uint32_t owner) {
    // A person who turns private leaves the groups of the other users, who can no longer see the
    // card. One who turns public keeps the group of the former owner.
    if (owner) std::erase_if(card.groups, [owner](auto& each) { return each.first != owner; });
    card.owner = owner;
  }

  void Edit(uint32_t id, Card& card) {
    Card changed = card;
    // The owner is drawn anew only in the public part, because persons in a shared book cannot be
    // private.
    if (card.is_person && card.book == 0) SetOwner(changed, chance.OneIn(3) ? user : 0);
    const HProperties form = Rewrite(changed);
    const auto edit = [&] { (card.is_person ? EditPerson : EditCompany)(id, Send(changed, form)); };
    if (Try(ErrorOfChange(card), edit)) card = changed;
  }

  void Link(uint32_t id, Card& card) {
    const uint32_t company = chance.OneIn(4) ? 0 : PickCard(false);
    int32_t error = ErrorOfChange(card);
    // The right to change the person comes first, and the company is looked at only if that is
    // granted. A company of 0 undoes the link and needs no right of its own.
    if (!error && company && !Reads(cards[company])) error = 15101;
    if (Try(error, [&] { SetPersonCompany(id, company); })) card.company = company;
  }

  void Group(uint32_t id, Card& card) {
    const uint32_t group = chance.OneIn(4) ? 0 : chance.Pick(groups[{user, card.book}]);
    // Reading is enough, even in a book the user may not write, because the group is noted for
    // this user alone.
    if (Try(Reads(card) ? 0 : 15101, [&] { SetPersonGroup(id, group); })) card.groups[user] = group;
  }

  void TurnPrivacy(uint32_t id, Card& card) {
    const int32_t error = !Reads(card) ? 15101 : card.book ? 15123 : 0;
    // The casts to void give both branches of the conditional the same type.
    const auto turn = [&] { card.owner ? void(MakePersonPublic(id)) : MakePersonPrivate(id); };
    if (Try(error, turn)) SetOwner(card, card.owner ? 0 : user);
  }

  void PutInCharge(uint32_t id, Card& card) {
    // Both picks may be the same user. The form then names him twice, and the set expects him
    // once.
    const uint32_t first = chance.Pick(users), second = chance.Pick(users);
    const HProperties form = MakeArguments({{"Members", first}, {"Members", second}});
    if (Try(ErrorOfChange(card), [&] { SetCompanyUsers(id, form); }))
      card.in_charge = {first, second};
  }

  void MovePerson(uint32_t id, Card& card) {
    const uint32_t book = chance.Pick(books);
    if (book == card.book) return;
    // The right to both books comes first, then the company, then privacy: a private person with a
    // company gives 15138, and 15137 only without one.
    const int32_t error = !Writes(book) || !Writes(card.book) ? 15122
                          : card.company                      ? 15138
                          : card.owner                        ? 15137
                                                              : 0;
    if (!Try(error, [&] { MovePersonsToBook(book, {&id, 1}); })) return;
    card.book = book;
    card.groups.clear();
  }

  void MoveCompany(uint32_t id, Card& card) {
    const uint32_t book = chance.Pick(books);
    if (book == card.book) return;
    // taro writes in all books, so the move must succeed. He remains the user until Compare picks
    // another.
    user = taro;
    if (!Try(0, [&] { MoveCompaniesToBook(book, {&id, 1}); })) return;
    card.book = book;
    for (auto& [person_id, person] : cards) {
      if (person.company != id) continue;
      // A private person cannot follow into a shared book and loses the company instead. The
      // others move along and drop their groups, which belong to the old book.
      if (person.owner) {
        person.company = 0;
      } else {
        person.book = book;
        person.groups.clear();
      }
    }
  }

  void Delete(uint32_t id, Card& card) {
    const auto remove = [&] { card.is_person ? DeletePerson(id) : void(DeleteCompany(id)); };
    if (!Try(ErrorOfChange(card), remove)) return;
    // From here on card refers to an erased element, so the loop below uses the ID alone.
    cards.erase(id);
    for (auto& [person_id, person] : cards) {
      if (person.company == id) person.company = 0;
    }
  }

  Entries FileByReading(const std::function<bool(const Card&)>& test) const {
    Entries entries;
    for (const uint32_t id : List(test)) {
      entries.emplace(MakeReadingSortKey(cards.at(id).reading).GetText(), id);
    }
    return entries;
  }

  // Those persons, in the order of their readings.
  void CheckList(HObject* list, const std::function<bool(const Card&)>& test) const {
    const Ids listed = ListIdsOf(list);
    // A mismatch has to end the check here, since an unknown ID would make cards.at throw in the
    // comparison below.
    ASSERT_THAT(listed, testing::UnorderedElementsAreArray(List(test)));
    // Compares the places in kReadings, so persons with equal readings may come in any order.
    EXPECT_TRUE(std::ranges::is_sorted(listed, {}, [this](uint32_t id) {
      return std::ranges::find(kReadings, cards.at(id).reading);
    }));
  }

  void CheckIndexes() const {
    EXPECT_EQ(ReadIndex<HAddressItem>(GetPersonIndex()),
              FileByReading([](const Card& card) { return card.is_person; }));
    EXPECT_EQ(ReadIndex<HAddressItem>(GetCompanyIndex()),
              FileByReading([](const Card& card) { return !card.is_person; }));
    Entries names, codes, mails, filed_mails;
    for (const auto& [id, card] : cards) {
      for (const char* mail : {"a@x.example", "b@x.example", "c@x.example"}) {
        if (card.mail.find(mail) != std::string::npos) mails.emplace(mail, id);
      }
      if (card.is_person) continue;
      names.emplace(card.name, id);
      codes.emplace(Text(GetCompanyCard(id), "Sign"), id);
    }
    // The entries of this index have IDs of their own. Each is fetched by its address and ID, and
    // its PID leads to the person, which makes it comparable with the model.
    for (const auto& [mail, entry_id] : ReadIndex<HStringItem>(GetMailIndex())) {
      HObject* entry = GetMailIndex().GetObject(mail.c_str(), entry_id);
      filed_mails.emplace(mail, entry->GetProperty("PID").GetDWord());
    }
    EXPECT_EQ(ReadIndex<HStringItem>(GetNameIndex()), names);
    EXPECT_EQ(ReadIndex<HStringItem>(GetSignIndex()), codes);
    EXPECT_EQ(filed_mails, mails);
    // Finds a card that stayed in the store after its deletion even when no index mentions it any
    // more.
    EXPECT_EQ(size_t(GetCards().GetCount() + GetPersonCards().GetCount()), cards.size());
  }

  void CheckOwnLists(uint32_t each) const {
    EXPECT_EQ(ReadIndex<HAddressItem>(GetPrivatePersonIndex(each)),
              FileByReading([=](const Card& card) { return card.owner == each; }));
    for (const uint32_t book : books) {
      EXPECT_EQ(ReadIndex<HAddressItem>(GetUserCompanyIndex(book, each)),
                FileByReading([=](const Card& card) {
                  return card.book == book && card.in_charge.contains(each);
                }));
      for (const uint32_t group : groups.at({each, book})) {
        CheckList(GetGroup(book, group).GetRelation("PersonIndex"), [=](const Card& card) {
          return card.groups.contains(each) && card.groups.at(each) == group;
        });
      }
    }
  }

  static std::string GetSearchText(const Card& card) {
    return card.name + "\n" + card.reading + "\n" + (card.mail.empty() ? "" : card.mail + "\n");
  }

  void CheckCompany(uint32_t id, HRecord& company) const {
    CheckList(company.GetRelation("Persons"),
              [id](const Card& card) { return card.company == id; });
    // Collects the texts of the company's persons by owner, in the order of the list, with the
    // public ones under 0. The public text must be in SearchPerson and that of each user in a
    // field with his ID, so the words of private persons stay out of the shared one.
    std::map<uint32_t, std::string> texts;
    for (const uint32_t person_id : ListIdsOf(company.GetRelation("Persons"))) {
      texts[cards.at(person_id).owner] += GetSearchText(cards.at(person_id));
    }
    // Without public persons the shared text is a single line break, whereas the text of a user
    // without private persons is empty.
    EXPECT_EQ(Text(company, "SearchPerson"), texts[0].empty() ? "\n" : texts[0]);
    for (const uint32_t each : users) {
      EXPECT_EQ(Text(company, ("Search" + std::to_string(each)).c_str()), texts[each]);
    }
  }

  // Adds the card's file, whose path begins with the folder, to those that must exist.
  void CheckFile(HRecord& card, const HValue& file_id, const std::string& folder,
                 const std::string& contents, std::set<std::string>& paths) const {
    // The list must hold exactly the file that the card's field names, or none at all, so a
    // replaced or removed file may not stay in it.
    const Ids entries = ListIdsOf(card.GetObject("Files"));
    EXPECT_EQ(entries, contents.empty() ? Ids() : Ids{file_id.GetDWord()});
    if (contents.empty()) return;
    const std::string path = folder + std::to_string(file_id.GetDWord());
    EXPECT_EQ(site.Read("xn5/file/" + path), contents);
    paths.insert(path);
  }

  void CheckCards(std::set<std::string>& paths) const {
    for (const auto& [id, card] : cards) {
      HRecord& stored = card.is_person ? GetPersonCard(id) : GetCompanyCard(id);
      EXPECT_EQ(Text(stored, "Name"), card.name);
      EXPECT_EQ(address::GetBookId(stored), card.book);
      CheckFile(stored, card.is_person ? stored.GetProperty("Image") : stored.GetValueAt(file_item),
                "Address/", card.file, paths);
      if (!card.is_person) {
        CheckCompany(id, stored);
        continue;
      }
      EXPECT_EQ(address::IsPrivate(stored) ? stored.GetProperty("UID").GetDWord() : 0, card.owner);
      // The person carries a copy of the company's words, so this fails if editing, moving or
      // deleting a company does not reach its persons.
      EXPECT_EQ(Text(stored, "SearchCompany"),
                card.company ? GetSearchText(cards.at(card.company)) : "\n");
    }
  }

  void Compare() {
    std::set<std::string> paths;
    site.Get("", [&] {
      CheckIndexes();
      CheckCards(paths);
    });
    for (const uint32_t each : users) {
      // The draft and the lists below belong to the user of the request, so each user needs a
      // request of his own.
      site.Get(each, [&] {
        CheckOwnLists(each);
        CheckFile(GetPersonDraft(), GetPersonDraft().GetProperty("Image"),
                  "Personal/" + std::to_string(each) + "/", draft_files[each], paths);
      });
    }
    // The sets must be equal, so a missing file fails as well as one left over from a removal, a
    // replacement or a deleted card. The checks above have to run first, as they collect the
    // paths.
    EXPECT_EQ(site.ListFiles("xn5/file"), paths);
    user = chance.Pick(users);
  }

  void TakeSteps(int32_t count) {
    using Self = AddressModel;
    chance.TakeSteps(count,
                     {{"create company", 3, [this] { CreateCompanyCard(); }},
                      {"create person", 6, [this] { CreatePersonCard(); }},
                      {"draft person", 3, WithCard(true, &Self::DraftPerson)},
                      {"import person", 2, WithCard(false, &Self::ImportPerson)},
                      {"edit company", 3, WithCard(false, &Self::Edit)},
                      {"edit person", 6, WithCard(true, &Self::Edit)},
                      {"link", 4, WithCard(true, &Self::Link)},
                      {"group", 8, WithCard(true, &Self::Group)},
                      {"private or public", 4, WithCard(true, &Self::TurnPrivacy)},
                      {"in charge", 3, WithCard(false, &Self::PutInCharge)},
                      {"move person", 3, WithCard(true, &Self::MovePerson)},
                      {"move company", 2, WithCard(false, &Self::MoveCompany)},
                      {"delete company", 3, WithCard(false, &Self::Delete)},
                      {"delete person", 6, WithCard(true, &Self::Delete)}},
                     [this] { Compare(); });
  }

  Chance chance;
  const Ids users = {taro, hanako, jiro};
  const Ids books = {0, sales, board};
  uint32_t file_item = 0;
  std::map<std::pair<uint32_t, uint32_t>, Ids> groups;
  std::map<uint32_t, Card> cards;
  std::map<uint32_t, std::string> draft_files;
  // Who takes the next step.
  uint32_t user = taro;
  bool has_upload = false;
  int serial = 0;
};

TEST_F(AddressModel, IndexesSearchTextsAndFilesFollowTheCards) {
  TakeSteps(500);
  // Makes sure that the comparisons had something to work on, as a run with too many refusals and
  // deletions would prove little.
  EXPECT_GT(cards.size(), 10u);
}

}  // namespace
