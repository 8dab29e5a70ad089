/*
 * Drives the real message store with random steps and keeps a plain model of what should result. A
 * step acts as some user on a copy that the model knows, checks the error code and then changes
 * the model by hand. Changes to the receivers reach the message at once but a user's folders at
 * his next delivery, so the model keeps flags for what is under way and settles them in
 * DeliverInModel. CompareFolder therefore follows a delivery, while CompareMessages needs none.
 */
#include <list>
#include <map>
#include <set>

#include "apps/messages/deletion.h"
#include "apps/messages/folders/element_flags.h"
#include "apps/messages/folders/trash.h"
#include "apps/messages/personal/confirmation.h"
#include "apps/messages/personal/receivers.h"
#include "post_office.h"
#include "server/named_objects.h"
#include "support/random_steps.h"

namespace {

constexpr FixedFolder kPlaces[] = {FixedFolder::kInbox, FixedFolder::kSent, FixedFolder::kUnsent,
                                   FixedFolder::kTrash};

// A folder element as the model sees it. The defaults describe a newly delivered copy, and
// DeliverInModel relies on that when it resets one with {}.
struct Copy {
  FixedFolder folder = FixedFolder::kInbox;
  bool is_read = false;
  bool is_out = false;
};

// One user's share in a letter, the sender's too. is_dropped is set as soon as he is dropped,
// while is_out on his copy follows with the delivery. has_deleted means that no copy lies outside
// the trash, has_removed that his last copy was taken away; a receiver still waiting for his first
// copy has neither.
struct Person {
  std::map<CopyKind, Copy> copies;
  bool is_receiver = false, is_dropped = false;
  bool has_deleted = false, has_removed = false, has_confirmed = false;
  // What is still on its way to him.
  bool awaits_message = false, awaits_return = false, awaits_drop = false;
};

struct Letter {
  MessageAddress address;
  HValue created;
  uint32_t sender;
  std::string subject;
  bool asks_confirmation;
  bool is_gone = false;
  std::map<uint32_t, Person> people = {};
};

class RandomMessages : public EitherStore {
 public:
  using Step = void (RandomMessages::*)(Letter&, uint32_t user, CopyKind);

  void Write() {
    const uint32_t sender = chance.Pick(users);
    // Both may be the same user, or the sender himself; the map of people folds such doubles into
    // one Person.
    Ids receivers{sender == taro ? taro : chance.Pick(users), chance.Pick(users)};
    const std::string subject = NewSubject();
    const bool asks = chance.OneIn(2);
    const MessageAddress address =
        Send(sender, receivers, "Subject=" + subject + (asks ? "&UseConfirm=1" : ""),
             chance.OneIn(2) ? "a.txt" : nullptr);
    // The stamp is read after Send and has to equal the one the message got, since copies are
    // looked up by address and stamp together.
    Letter& letter = letters.emplace_back(address, HValue::TimeStamp(site.GetTimeStamp()), sender,
                                          subject, asks);
    letter.people[sender].copies[CopyKind::kSent] = {FixedFolder::kSent};
    for (const uint32_t id : receivers) {
      letter.people[id].is_receiver = letter.people[id].awaits_message = true;
    }
  }

  // The step on some copy that has been delivered.
  std::function<void()> OnACopy(Step step) {
    // The copies are gathered when the step runs, not when it is made, because other steps add and
    // remove them. Copies of a letter that is gone stay in the model until a delivery clears them,
    // so the steps meet error 501 too.
    return [this, step] {
      std::vector<std::tuple<Letter*, uint32_t, CopyKind>> all;
      for (Letter& letter : letters) {
        for (auto& [user, person] : letter.people) {
          for (auto& [kind, copy] : person.copies) all.emplace_back(&letter, user, kind);
        }
      }
      if (all.empty()) return Write();
      const auto [letter, user, kind] = chance.Pick(all);
      (this->*step)(*letter, user, kind);
    };
  }

  int32_t Act(Letter& letter, uint32_t user, CopyKind kind,
              const std::function<void(HTarget& copy)>& act) {
    return ErrorOf([&] {
      site.Post(user, [&] {
        act(RequireClass<HTarget>(
            FindFolderElementOfMessage(letter.address, letter.created, kind)));
      });
    });
  }

  void Answer(Letter& letter, uint32_t user, CopyKind kind) {
    Person& person = letter.people[user];
    const int32_t error = Act(letter, user, kind, [&](HTarget&) {
      if (chance.OneIn(2)) AddUpload("File", "answer.txt", "content");
      messages::AddFollow(letter.address, Form("Data=yes"));
    });
    // The order of the cases matters: a letter that is gone gives 501 even to someone who was
    // dropped. A drop counts here before its notice is delivered.
    ASSERT_EQ(error, letter.is_gone ? 501 : person.has_deleted || person.is_dropped ? 14802 : 0);
    person.has_confirmed |= error == 0 && person.is_receiver;
  }

  void Edit(Letter& letter, uint32_t user, CopyKind kind) {
    const std::string subject = NewSubject();
    const int32_t error = Act(letter, user, kind, [&](HTarget&) {
      messages::EditMessage(letter.address, Form("Subject=" + subject));
    });
    ASSERT_EQ(error, letter.is_gone ? 501 : user == letter.sender ? 0 : 14817);
    if (error == 0) letter.subject = subject;
  }

  bool MayChangeReceivers(Letter& letter, uint32_t user, CopyKind kind) {
    return !letter.is_gone && user == letter.sender &&
           letter.people[user].copies[kind].folder != FixedFolder::kTrash;
  }

  void Add(Letter& letter, uint32_t user, CopyKind kind) {
    if (!MayChangeReceivers(letter, user, kind)) return;
    const uint32_t added = chance.Pick(users);
    // Receivers who deleted the letter are left out of this list, yet the model keeps them as
    // receivers: the call adds people and takes none away.
    Ids all{added};
    for (auto& [id, person] : letter.people) {
      if (person.is_receiver && !person.has_deleted) all.push_back(id);
    }
    ASSERT_EQ(
        Act(letter, user, kind,
            [&](HTarget& copy) { AddReceiversToMessage(copy.GetOID(), letter.address, all); }),
        0);
    Person& person = letter.people[added];
    // Someone who was dropped or deleted the letter gets a return notice, which cancels a drop
    // still on its way. A newcomer gets the message, and a receiver who still has it sees no
    // change.
    if (person.is_dropped || person.has_deleted) {
      person.awaits_return = true;
      person.awaits_drop = person.is_dropped = person.has_deleted = person.has_removed = false;
    } else if (!person.is_receiver) {
      person.awaits_message = true;
    }
    person.is_receiver = true;
  }

  void Drop(Letter& letter, uint32_t user, CopyKind kind) {
    auto& [id, person] = chance.Pick(letter.people);
    if (!MayChangeReceivers(letter, user, kind)) return;
    const Ids dropped{id};
    ASSERT_EQ(
        Act(letter, user, kind,
            [&](HTarget& copy) { DropMessageReceivers(copy.GetOID(), letter.address, dropped); }),
        id == letter.sender ? 14822 : 0);
    if (id == letter.sender || !person.is_receiver) return;
    person.is_receiver = false;
    // awaits_message stays set if the letter has not reached him yet; the next delivery then
    // creates his copy and marks it as out in one go.
    person.is_dropped = person.awaits_drop = true;
  }

  void Open(Letter& letter, uint32_t user, CopyKind kind) {
    ASSERT_EQ(Act(letter, user, kind, MarkFolderElementRead), 0);
    letter.people[user].copies[kind].is_read = true;
  }

  // After a drop, its delivery and a new Add, is_dropped is false again but is_out stays true
  // until the return notice arrives, so nothing is noted in between. Once set, has_confirmed stays
  // set.
  static void NoteConfirmation(Person& person, CopyKind kind) {
    person.has_confirmed |= !person.is_dropped && !person.copies[kind].is_out;
  }

  void Confirm(Letter& letter, uint32_t user, CopyKind kind) {
    ASSERT_EQ(Act(letter, user, kind, ConfirmMessage), 0);
    NoteConfirmation(letter.people[user], kind);
  }

  // True for no copies at all as well, so removing the last one also counts as deleting.
  static bool KeepsNone(const Person& person) {
    return std::ranges::all_of(
        person.copies, [](auto& copy) { return copy.second.folder == FixedFolder::kTrash; });
  }

  // Into the trash and out of it too.
  void Move(Letter& letter, uint32_t user, CopyKind kind) {
    const FixedFolder target = chance.OneIn(2) ? FixedFolder::kTrash : chance.Pick(kPlaces);
    ASSERT_EQ(Act(letter, user, kind,
                  [&](HTarget& copy) {
                    MoveFolderElement(copy.GetOID(), GetPersonalFixedFolder(target));
                  }),
              0);
    Person& person = letter.people[user];
    // A move to the folder where the copy already lies confirms nothing. Otherwise has_deleted is
    // worked out anew: with one copy in the inbox and one in sent, trashing the first leaves it
    // false, trashing the second makes it true, and taking either back makes it false.
    if (std::exchange(person.copies[kind].folder, target) == target) return;
    if (target == FixedFolder::kTrash) NoteConfirmation(person, kind);
    person.has_deleted = KeepsNone(person);
  }

  void Remove(Letter& letter, uint32_t user, CopyKind kind) {
    const bool withdraws = chance.OneIn(8);
    ASSERT_EQ(Act(letter, user, kind,
                  [&](HTarget& copy) {
                    RemoveFolderElement(copy.GetOID(),
                                        withdraws ? OwnMessage::kWithdrawn : OwnMessage::kStays);
                  }),
              0);
    Person& person = letter.people[user];
    // This has to come before the erase, since copies[kind] would put an empty copy back.
    NoteConfirmation(person, kind);
    person.copies.erase(kind);
    person.has_deleted = KeepsNone(person);
    person.has_removed = person.copies.empty();
    // A withdrawal by someone other than the sender is a plain removal. Someone who still awaits
    // his first copy has has_removed false and so keeps the letter alive.
    letter.is_gone |=
        (withdraws && user == letter.sender) ||
        std::ranges::all_of(letter.people, [](auto& p) { return p.second.has_removed; });
  }

  void DeliverInModel(Letter& letter, Person& person) {
    const bool is_new = std::exchange(person.awaits_message, false);
    const bool returns = std::exchange(person.awaits_return, false);
    const bool leaves = std::exchange(person.awaits_drop, false);
    if (letter.is_gone) {
      // The older store tells nothing to those who were dropped.
      if (store == Store::kMember || !person.is_dropped) person.copies.clear();
      return;
    }
    // If a sender who wrote to himself trashes his sent copy before the delivery, has_deleted is
    // true and no received copy appears. A copy that exists already is left as it is by
    // try_emplace.
    if ((is_new || returns) && !person.has_deleted) person.copies.try_emplace(CopyKind::kReceived);
    if (!person.copies.contains(CopyKind::kReceived)) return;
    Copy& copy = person.copies[CopyKind::kReceived];
    // Of two notices, only the later one counts.
    if (returns && !leaves && !person.has_deleted && copy.folder == FixedFolder::kTrash) copy = {};
    // With both notices waiting, the drop came last, because Add clears awaits_drop; is_out then
    // becomes true.
    if (returns || leaves) copy.is_out = leaves;
  }

  void DeliverAndCompare(uint32_t user) {
    Deliver(user);
    for (Letter& letter : letters) {
      // Without the test, people[user] would add a stranger whose has_removed is false, and the
      // letter could no longer end with its last copy.
      if (letter.people.contains(user)) DeliverInModel(letter, letter.people[user]);
    }
    site.Get(user, [&] {
      for (const FixedFolder place : kPlaces) CompareFolder(user, place);
    });
  }

  void CompareFolder(uint32_t user, FixedFolder place) {
    HFolder& folder = GetPersonalFixedFolder(place);
    int32_t count = 0, unread = 0;
    for (Letter& letter : letters) {
      if (!letter.people.contains(user)) continue;
      const Person& person = letter.people[user];
      for (const auto& [kind, copy] : person.copies) {
        if (copy.folder != place) continue;
        ++count;
        unread += kind == CopyKind::kReceived && !copy.is_read;
        HTarget* element = FindFolderElementOfMessage(letter.address, letter.created, kind);
        ASSERT_TRUE(element) << letter.subject;
        EXPECT_EQ(GetElementFolder(*element), &folder);
        EXPECT_EQ(IsFolderElementOut(*element), copy.is_out);
        if (letter.is_gone || copy.is_out) continue;
        EXPECT_EQ(Text(element, "Subject"), letter.subject);
        EXPECT_EQ(!IsElementConfirmed(*element),
                  kind == CopyKind::kReceived && letter.asks_confirmation && !person.has_confirmed);
      }
    }
    // The counts catch elements that the store holds beyond those of the model, which the lookups
    // above would miss.
    EXPECT_EQ(GetFolderElementsMap(folder).GetEntryCount(), count);
    EXPECT_EQ(GetFolderWhatsNewMap(folder).GetEntryCount(), count);
    EXPECT_EQ(folder.GetProperty("UnreadCount").GetLong(), unread);
  }

  void CompareMessages() {
    site.Get("taro", [&] {
      for (Letter& letter : letters) {
        HTarget* message = FindMessageFor(letter.address);
        ASSERT_EQ(!message, letter.is_gone) << letter.subject;
        if (!message) continue;
        for (auto& [user, person] : letter.people) {
          EXPECT_EQ(HasUserReadMessage(*message, user),
                    letter.asks_confirmation && person.has_confirmed);
          EXPECT_EQ(messages::IsReceiver(*message, user), person.is_receiver);
          EXPECT_EQ(messages::HasDeleted(*message, user), person.has_deleted);
          EXPECT_EQ(messages::ListHolds(*message, "RemoveUIDs", user), person.has_removed);
        }
      }
    });
  }

  std::string NewSubject() { return "s" + std::to_string(++subjects); }

  Chance chance;
  const Ids users{taro, hanako, jiro, ken};
  std::list<Letter> letters;
  int subjects = 0;
};

TEST_P(RandomMessages, CopiesCountsAndReadersAgreeWithAPlainModel) {
  chance.TakeSteps(900,
                   {{"send", 2, [&] { Write(); }},
                    {"deliver", 6, [&] { DeliverAndCompare(chance.Pick(users)); }},
                    {"a second passes", 2, [&] { site.PassTime(1); }},
                    {"follow", 3, OnACopy(&RandomMessages::Answer)},
                    {"edit", 3, OnACopy(&RandomMessages::Edit)},
                    {"add", 8, OnACopy(&RandomMessages::Add)},
                    {"drop", 6, OnACopy(&RandomMessages::Drop)},
                    {"read", 2, OnACopy(&RandomMessages::Open)},
                    {"confirm", 1, OnACopy(&RandomMessages::Confirm)},
                    {"move", 6, OnACopy(&RandomMessages::Move)},
                    {"remove", 5, OnACopy(&RandomMessages::Remove)}},
                   [&] { CompareMessages(); });

  // Each message goes with its last copy, and leaves nothing behind.
  for (const uint32_t user : users) DeliverAndCompare(user);
  // The deliveries before this loop are needed: a receiver still waiting would have no copy to
  // remove, and his letter would not end.
  for (Letter& letter : letters) {
    for (auto& [user, person] : letter.people) {
      while (!person.copies.empty()) Remove(letter, user, person.copies.begin()->first);
    }
    ASSERT_TRUE(letter.is_gone);
    CompareMessages();
  }
  EXPECT_THAT(site.ListFiles("xn5/file"), IsEmpty());
}

INSTANTIATE_TEST_SUITE_P(, RandomMessages, testing::Values(Store::kMember, Store::kOlder),
                         NameStore);

}  // namespace
