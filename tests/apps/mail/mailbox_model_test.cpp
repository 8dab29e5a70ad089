#include <map>
#include <set>

#include "apps/mail/mailbox/address_history.h"
#include "apps/mail/mailbox/notes.h"
#include "apps/mail/mailbox/size_index.h"
#include "apps/mail/mailbox/trash.h"
#include "apps/mail/sending/send_mail.h"
#include "mail_site.h"
#include "server/stored.h"
#include "support/mail_servers.h"
#include "support/random_steps.h"

namespace {

using mail::Counter;
using Ids = std::set<uint32_t>;

struct Element {
  Counter kind;
  uint32_t folder;
  uint32_t size;
  // Whom it came from or went to.
  std::string address = {};
  bool is_unread = false;
  bool is_flagged = false;
  int32_t deleted_at = 0;
  // The id that its bytes lie under, among the personal files or the shared ones.
  uint32_t file = 0;
};

Ids ListIn(auto* map) {
  Ids ids;
  for (HMapWalk walk(map); HObject* element = walk.Next();) ids.insert(element->GetOID());
  EXPECT_EQ(map ? map->GetEntryCount() : 0, std::ssize(ids));
  return ids;
}

class MailboxModel : public MailSite {
 protected:
  MailboxModel() {
    Do([&] {
      account = AddAccount(servers.pop3, servers.sink).GetOID();
      SetPersonalSettings({.save_files = true});
      inbox = GetInbox().GetOID();
      sent = GetSent().GetOID();
      trash = GetTrash().GetOID();
    });
    parents = {{inbox, 0}, {sent, 0}, {trash, 0}};
  }

  std::string PickAddress() { return "p" + std::to_string(chance.Below(4)) + "@example.jp"; }
  uint32_t PickFolder() { return chance.Pick(parents).first; }
  uint32_t PickElement() { return elements.empty() ? Receive() : chance.Pick(elements).first; }
  static uint32_t Upload(size_t size) {
    AddUpload("File", "f.bin", std::string(size, 'f'));
    return CallCommand("Util", "Upload", {"Mail"}).GetDWord();
  }

  uint32_t Receive() {
    const std::string address = PickAddress();
    const std::string text =
        MakeMail("m" + std::to_string(++count), chance.Below(5), "From: " + address + "\r\n",
                 std::string(chance.Below(99), 'x'));
    const uint32_t id = Store(text);
    elements[id] = {Counter::kReceived, inbox, static_cast<uint32_t>(text.size()), address, true};
    elements[id].file = id;
    return id;
  }

  void Send() {
    const std::string address = PickAddress();
    const uint32_t file = Do([] { return Upload(30); });
    const uint32_t id = Do([&] {
      AddArguments({{"MailAccountID", account}, {"File", file}});
      return SendMail(Form("Data=12345&To=" + address));
    });
    elements[id] = {
        .kind = Counter::kSent, .folder = sent, .size = 35, .address = address, .file = file};
  }

  void SaveSomeNote() {
    const uint32_t picked = PickElement();
    const uint32_t old = elements[picked].kind == Counter::kNotes ? picked : 0;
    const uint32_t folder = PickFolder();
    const uint32_t size = chance.Between(1, 50);
    const uint32_t upload = old ? 0 : Do([] { return Upload(7); });
    Do([&] {
      AddArguments({{"SaveFID", folder}, {"Data", HString(std::string(size, 'n'))}});
      if (upload) AddArguments({{"File", upload}});
      const uint32_t id = SaveNote(Form(), old);
      if (!old) elements[id] = {Counter::kNotes, 0, 0};
      elements[id].size = size + 7;
      elements[id].file = ListIds(GetElement(id)->GetObject("FileIDs")).at(0);
      Put(elements[id], folder);
    });
  }

  void Put(Element& element, uint32_t folder) const {
    if (folder == trash && element.folder != trash) element.deleted_at = site.GetTimeStamp();
    element.folder = folder;
  }

  void Discard(uint32_t id) {
    if (elements[id].folder == trash || !uses_trash) {
      elements.erase(id);
    } else {
      Put(elements[id], trash);
    }
  }

  bool IsWithin(uint32_t folder, uint32_t top) const {
    return folder == top || (folder != 0 && IsWithin(parents.at(folder), top));
  }

  void DeleteSomeFolder() {
    const uint32_t top = PickFolder();
    Command("Delete", "FID=" + std::to_string(top));
    if (top == inbox || top == sent || top == trash) return;
    for (const auto& [id, element] : std::map(elements)) {
      if (IsWithin(element.folder, top)) Discard(id);
    }
    Ids gone;
    for (const auto& [id, parent] : parents) gone.insert(IsWithin(id, top) ? id : 0);
    std::erase_if(parents, [&](const auto& each) { return gone.contains(each.first); });
  }

  Ids Select(auto test) const {
    Ids ids;
    for (const auto& [id, element] : elements) {
      if (test(element)) ids.insert(id);
    }
    return ids;
  }

  void CompareFolder(uint32_t id) const {
    HMyFolder& folder = GetFolder(id);
    const auto here = [&](auto test) {
      return Select([&](const Element& each) { return each.folder == id && test(each); });
    };
    const Ids all = here([](auto&) { return true; });
    EXPECT_EQ(ListIn(FindListing(folder, mail::kByCreation)), all);
    EXPECT_EQ(ListIn(FindListing(folder, mail::kByChange)), all);
    EXPECT_EQ(ListIn(FindListing(folder, mail::kByDeletion)), id == trash ? all : Ids());
    EXPECT_EQ(ListIn(FindListing(folder, mail::kFlagged)),
              here([](auto& e) { return e.is_flagged; }));
    EXPECT_EQ(folder.GetProperty("UnreadCount").GetDWord(),
              here([](auto& each) { return each.is_unread; }).size());
    HMailDWordRelation* by_size = mail::FindSizeIndex(folder);
    EXPECT_EQ(by_size ? ListIn(by_size) : all, all);
    for (const uint32_t each : all) {
      EXPECT_TRUE(!by_size || by_size->Contains(elements.at(each).size, each));
      EXPECT_TRUE(FindListing(folder, mail::kByChange)
                      ->Contains(GetElement(each)->GetProperty("MTime"), each));
    }
    const uint32_t parent = parents.at(id);
    EXPECT_TRUE(parent == 0 || folder.GetParent()->GetOID() == parent);
  }

  void CompareStore() const {
    EXPECT_EQ(ListIn(mail::FindElements()), Select([](auto&) { return true; }));
    for (const auto& [id, parent] : parents) CompareFolder(id);
    HTarget& flags = GetOrCreateChild(GetPersonalMail(), "Flag");
    EXPECT_EQ(ListIn(FindListing(flags, mail::kByCreation)),
              Select([](auto& e) { return e.is_flagged; }));
    std::map<Counter, uint64_t> sizes = {
        {Counter::kReceived, 0}, {Counter::kSent, 0}, {Counter::kNotes, 0}};
    for (const auto& [id, element] : elements) sizes[element.kind] += element.size;
    for (const auto& [counter, size] : sizes) EXPECT_EQ(GetSize(counter), size);
    for (int person = 0; person < 4; ++person) {
      const std::string address = "p" + std::to_string(person) + "@example.jp";
      Ids listed;
      for (HListWalk walk(&GetHistoryList(address)); HObject* each = walk.Next();)
        listed.insert(each->GetOID());
      EXPECT_EQ(listed,
                Select([&](auto& each) { return each.address == address && !each.is_unread; }));
    }
  }

  void CompareFiles() const {
    std::set<std::string> personal, shared;
    for (const auto& [id, element] : elements) {
      (element.kind == Counter::kNotes ? shared : personal).insert(std::to_string(element.file));
    }
    EXPECT_EQ(site.ListFiles(Files()), personal);
    EXPECT_EQ(site.ListFiles("xn5/file/Cabinet"), shared);
  }

  MailServers servers;
  Chance chance;
  uint32_t account = 0, inbox = 0, sent = 0, trash = 0;
  int32_t count = 0;
  bool uses_trash = true;
  std::map<uint32_t, Element> elements;
  // Of every folder but "Root", which is 0 here.
  std::map<uint32_t, uint32_t> parents;
};

TEST_F(MailboxModel, EveryListingCountAndFileAgreesAfterEveryStep) {
  const std::vector<Chance::Step> steps = {
      {"receive", 6, [&] { Receive(); }},
      {"send", 2, [&] { Send(); }},
      {"save a note", 3, [&] { SaveSomeNote(); }},
      {"read", 3,
       [&] {
         const uint32_t id = PickElement();
         Do([&] { MarkRead(id); });
         elements[id].is_unread = false;
       }},
      {"flag", 3,
       [&] {
         const uint32_t id = PickElement();
         elements[id].is_flagged = !chance.OneIn(3);
         EXPECT_TRUE(Do([&] { return SetFlag(id, elements[id].is_flagged); }));
       }},
      {"move or restore", 7,
       [&] {
         const uint32_t id = PickElement(), folder = PickFolder();
         Command("MoveElements", "EID=" + std::to_string(id) + "&PID=" + std::to_string(folder));
         Put(elements[id], folder);
       }},
      {"delete", 5,
       [&] {
         const uint32_t id = PickElement();
         Command("DeleteElements", "EID=99999&EID=" + std::to_string(id));
         Discard(id);
       }},
      {"add a folder", 2,
       [&] {
         const uint32_t parent = chance.OneIn(2) ? 0 : PickFolder();
         parents[Command("Add", "Name=f&PID=" + std::to_string(parent)).GetDWord()] = parent;
       }},
      {"move a folder", 1,
       [&] {
         const uint32_t id = PickFolder(), parent = PickFolder();
         const bool moves = id != inbox && id != sent && id != trash && !IsWithin(parent, id);
         EXPECT_EQ(Do([&] { return MoveFolder(id, parent); }), moves);
         if (moves) parents[id] = parent;
       }},
      {"delete a folder", 2, [&] { DeleteSomeFolder(); }},
      {"sort by size", 1, [&] { Do([&] { BuildSizeIndex(PickFolder()); }); }},
      {"switch the trash", 1,
       [&] {
         uses_trash = !chance.OneIn(3);
         Do([&] { SetTrashSettings(Form(uses_trash ? "UseTrash=1" : "")); });
       }},
      {"let two days pass, and clean the trash", 2,
       [&] {
         site.PassTime(2 * kOneDay);
         EXPECT_TRUE(Do(CleanTrash));
         std::erase_if(elements, [&](const auto& each) {
           return each.second.folder == trash &&
                  each.second.deleted_at < site.GetTimeStamp() - 5 * kOneDay;
         });
       }},
  };
  chance.TakeSteps(300, steps, [&] {
    site.Get("taro", [&] { CompareStore(); });
    CompareFiles();
  });
}

}  // namespace
