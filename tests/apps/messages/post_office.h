/*
 * Gives message tests one installation with four users, and helpers that act on it as a named
 * user. The helpers that send, post or read run inside a request of site and hand back addresses,
 * ids or text, not loaded objects. Sending and receiving are separate steps: a test calls Send,
 * then Deliver for a receiver, and can then look up that user's copy.
 */
#pragma once

#include <gmock/gmock.h>

#include <functional>
#include <string>
#include <vector>

#include "apps/messages/board/entries.h"
#include "apps/messages/folders/elements.h"
#include "apps/messages/folders/folders.h"
#include "apps/messages/personal/change_notices.h"
#include "apps/messages/personal/sending.h"
#include "apps/messages/threads.h"
#include "apps/notify/alerts/spool.h"
#include "objectdb/stores/database_manager.h"
#include "objectdb/stores/sqlite_connection.h"
#include "server/arguments.h"
#include "server/uploads.h"
#include "support/installation.h"
#include "system/data_system.h"
#include "system/personal_logic.h"

using testing::ElementsAre;
using testing::IsEmpty;
using Texts = std::vector<std::string>;
using Ids = std::vector<uint32_t>;

// Within a request: the form of these fields, with the uploads that have been added.
inline MessageForm Form(std::string_view query) {
  // One request may build several forms, and a field of an earlier one would otherwise remain in
  // the next. Uploads have to be added before this function is called, since OfRequest reads the
  // form here.
  HCGIArgs::GetInstance().RemoveAll();
  AddArguments(query);
  return MessageForm::OfRequest();
}

inline std::string Text(HObject* object, const char* name) {
  return object ? object->GetProperty(name).GetString().GetText() : "(no object)";
}

// One property of each object, in the order in which a page walks them.
inline Texts Walk(HObject* list, const char* name) {
  Texts texts;
  for (HIterator* walk = AsCollection(list)->GetIterator(); walk->HasNext();) {
    texts.push_back(Text(walk->Next(), name));
  }
  return texts;
}

inline Texts ListSubjects(HObject& folder) {
  Texts subjects;
  for (HMapWalk walk(messages::kFolderNews.Find(folder)); HObject* element = walk.Next();) {
    subjects.push_back(Text(element, "Subject"));
  }
  return subjects;
}

// The copy is that of the current request's user. A missing one throws, so a test stops there and
// does not go on with a null reference.
inline HTarget& CopyOf(const MessageAddress& address) {
  HTarget* copy = CollectFolderElementsOfMessage(address).GetPreferred();
  if (!copy) throw std::runtime_error("the user has no copy");
  return *copy;
}

enum class Store { kMember, kOlder };

class PostOffice : public testing::Test {
 protected:
  PostOffice() { site.SetTime({2024, 5, 1, 9, 0}); }

  // With a file name, the message has an attachment.
  MessageAddress Send(const UserName& sender, const Ids& receivers, const std::string& fields,
                      const char* file_name = nullptr) const {
    return site.Post(sender, [&] {
      if (file_name) AddUpload("File", file_name, "content");
      return store == Store::kMember ? CreatePrivateMessage(Form(fields), receivers)
                                     : SendStoredMessage(Form(fields), receivers);
    });
  }

  MessageAddress Post(const UserName& writer, const std::string& fields, uint32_t group = 0,
                      uint32_t category = 0) const {
    return MessageAddress::Entry(
        site.Post(writer, [&] { return PostBulletinMessage(Form(fields), group, category); }));
  }

  uint32_t Follow(const UserName& writer, const MessageAddress& address, const std::string& text,
                  const Ids& mentioned = {}) const {
    return site.Post(writer,
                     [&] { return messages::AddFollow(address, Form("Data=" + text), mentioned); });
  }

  // As a page does it, which writes nothing but the user's own store.
  void Deliver(const UserName& user) const {
    site.Get(user, [] {
      // A Get request needs this before the two calls below can store what they take in.
      GetDBDataSystem().SetStoreMode("Personal", HDatabaseEntry::kWrite);
      ReadNotifySpool();
      ReceiveStoredMessages();
    });
  }

  // While another request keeps the store of that message.
  void WhileBusy(const MessageAddress& address, const std::function<void()>& work) const {
    // Holds the lock until the function returns, hence for the whole of work(). A failed ASSERT
    // leaves the function early, and work() is then not run.
    HSQLiteConnection other;
    const std::string store = "message" + std::to_string(address.database) + ".odbx";
    // Without a create flag SQLite refuses a file that does not exist, so a wrong path fails here
    // instead of locking a new, empty store.
    ASSERT_EQ(other.Open(site.GetPath() + "xn5/data/message/" + store, SQLITE_OPEN_READWRITE), 0);
    ASSERT_EQ(other.BeginExclusive(), 0);
    work();
  }

  // The id of a new draft file.
  std::string Upload(const UserName& user, const char* name, const std::string& bytes) const {
    return std::to_string(site.Post(user, [&] {
      AddUpload("File", name, bytes);
      return HPersonalLogic::StoreUploadedFile(HMultiPart::GetInstance().Require("File").file, "",
                                               name);
    }));
  }

  std::string Read(const MessageAddress& address, const char* name) const {
    return site.Get("taro", [&] { return Text(FindMessageFor(address), name); });
  }

  // Must stay above the ids, because members are initialised in the order of declaration and the
  // ids are looked up in site.
  Installation site{ListUsers({"taro Sales", "hanako Sales", "jiro Works", "ken"})};
  const uint32_t taro = site.GetUserId("taro");
  const uint32_t hanako = site.GetUserId("hanako");
  const uint32_t jiro = site.GetUserId("jiro");
  const uint32_t ken = site.GetUserId("ken");
  Store store = Store::kMember;
};

// Runs a test once for each store of the instantiation. The parameter is set after PostOffice is
// built but before the constructor of a derived fixture runs, which can therefore call Send
// itself.
class EitherStore : public PostOffice, public testing::WithParamInterface<Store> {
 protected:
  EitherStore() { store = GetParam(); }
};

inline std::string NameStore(const testing::TestParamInfo<Store>& info) {
  return info.param == Store::kMember ? "Member" : "Older";
}
