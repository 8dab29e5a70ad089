/*
 * Fills the personal messages and the bulletin board with conversations among the staff. A Post
 * holds what one person writes; FillForm turns it into request arguments, and Send, Answer and
 * PostEntry read them back as a form inside an Act of the author. Send and PostEntry return the
 * address of what they created, and answers, reactions and confirmations are attached to it, so a
 * message must exist before the others respond. Personal messages also have to be opened by the
 * acting user first, which Open does by taking in whatever is waiting for him.
 */
#include "apps/comments/simple_replies.h"
#include "apps/messages/board/boxes.h"
#include "apps/messages/board/categories.h"
#include "apps/messages/board/entries.h"
#include "apps/messages/board/subscriptions.h"
#include "apps/messages/board/terms.h"
#include "apps/messages/folders/filters.h"
#include "apps/messages/folders/folders.h"
#include "apps/messages/folders/memos.h"
#include "apps/messages/personal/change_notices.h"
#include "apps/messages/personal/confirmation.h"
#include "apps/messages/personal/copies.h"
#include "apps/messages/personal/receivers.h"
#include "apps/messages/personal/sending.h"
#include "apps/messages/threads.h"
#include "apps/notify/alerts/spool.h"
#include "sample/sample.h"
#include "server/named_objects.h"
#include "server/system.h"
#include "server/uploads.h"

namespace sample {

namespace {

using Accounts = std::initializer_list<std::string_view>;

std::vector<uint32_t> GetIds(const Company& company, Accounts accounts) {
  std::vector<uint32_t> ids;
  for (const std::string_view account : accounts) ids.push_back(company.User(account));
  return ids;
}

// What a person says in one form.
struct Post {
  // The author and the further fields are views that own no text. What they point to must outlive
  // the Post, as the literals used here do.
  std::string_view author;
  When when;
  HString subject;
  HString text;
  // Further fields, as the query of an address, and the name of an attached file.
  std::string_view fields = "";
  HString file = {};
};

// Quick replies are switched on for every form, answers included. The further fields are split
// like a query: "UseConfirm=1&EditableByReceivers=1" adds two arguments. An attached file gets the
// same content as the message itself.
void FillForm(const Post& post) {
  AddArguments(post.fields);
  AddArguments({{"Subject", post.subject}, {"Data", post.text}});
  AddArguments("SimpleReplyConfig=1&SimpleReplyEnable=1");
  AddArguments({{"SimpleReplyNameSelect", GetDefaultSimpleReplyName()}});
  if (!post.file.IsEmpty()) AddUpload("File", post.file, post.text.View());
}

// The way of sending can be exchanged for a function of the same signature; AddOlderMessage passes
// SendStoredMessage. The receivers are looked up inside the author's request, and the address is
// carried out of it.
MessageAddress Send(const Company& company, const Post& post, Accounts receivers,
                    decltype(CreatePrivateMessage) send = CreatePrivateMessage) {
  MessageAddress address;
  company.Act(post.author, post.when, [&] {
    FillForm(post);
    address = send(MessageForm::OfRequest(), GetIds(company, receivers));
  });
  return address;
}

// Takes in what has come for the acting user, and opens the message; answers his copy of it.
HTarget& Open(const MessageAddress& address) {
  // Both calls come before the search, as the user's copy may not be there until they have run.
  // The result of GetPreferred is used unchecked, so the acting user must be the author or a
  // receiver of the message.
  ReadNotifySpool("Message");
  ReceiveStoredMessages();
  HTarget& copy = *CollectFolderElementsOfMessage(address).GetPreferred();
  MarkMessageElementRead(address, copy.GetProperty("CTime"));
  copy.SetProperty("ATime", copy.GetProperty("MTime"));
  return copy;
}

// A board entry has no copies to take in, so it is merely marked as accessed, while a personal
// message is opened first. The id returned is that of the answer, with which React can point at
// it.
uint32_t Answer(const Company& company, const MessageAddress& address, const Post& post,
                Accounts mentioned = {}) {
  uint32_t id = 0;
  company.Act(post.author, post.when, [&] {
    if (address.IsEntry()) {
      MarkBulletinEntryAccessed(address.id);
    } else {
      Open(address);
    }
    FillForm(post);
    id = messages::AddFollow(address, MessageForm::OfRequest(), GetIds(company, mentioned));
  });
  return id;
}

// With a follow_id of 0 the reaction belongs to the message itself, otherwise to that answer, as
// in AddQuoteThread.
void React(const Company& company, std::string_view account, const When& when,
           const MessageAddress& address, uint32_t follow_id = 0) {
  company.Act(account, when, [&] { messages::SetSimpleReply(address, {follow_id, "good"}); });
}

void AddFolders(const Company& company) {
  company.Act("taro", {-30}, [&] {
    const uint32_t customers = AddPersonalFolder(company.Secret("お客様"), {}, 0);
    const uint32_t quotes = AddPersonalFolder(
        company.Secret("見積"), company.Secret("見積の相談はここに入ります"), customers);
    // The filter is read from the request and moves into the inner folder what has 見積 in its
    // subject. It exists from day -30 on, well before jiro sends such a subject to taro on day -4.
    AddArguments("ConditionCount=1&Type0=Subject&Expr0=CO");
    AddArguments({{"Name", company.Secret("見積の相談")}, {"Text0", "見積"}});
    AddFilter(MessageForm::OfRequest(), quotes);
    AddMemo({company.Secret("訪問前の確認事項"),
             company.Secret("・名刺とカタログ\n・前回の議事録\n・先方の決算月は3月")},
            customers);
  });
}

// No operation attaches files in this way any more.
void AttachOlderFile(const MessageAddress& address, const HString& name) {
  // The list of files is created at the first use. The name to show is a property of the file
  // object, whereas the upload goes by "older.txt"; its bytes are stored under the object's id,
  // which ties the two together.
  HObject* files = GetOrCreateObject(&GetMessageFor(address), "Files", kAnyView, "List");
  HPersist* file = NewObjectLike("Object", files);
  AsCollection(files)->Add(file);
  file->SetProperty("FileName", name + ".txt");
  AddUpload("File", "older.txt", name.View());
  GetCurrentSystem().GetFileTransaction().AddStoredFile(
      &HMultiPart::GetInstance().Require("File").file, "Message", file->GetOID());
}

void AddOlderMessage(const Company& company) {
  const MessageAddress keys =
      Send(company,
           {"hanako",
            {-25, 11},
            company.Secret("ロッカーの鍵の交換について"),
            company.Secret("今月末にロッカーの鍵を交換します。古い鍵は総務までお返しください。"),
            "UseConfirm=1"},
           {"taro", "jiro"}, SendStoredMessage);
  // A second request at the same time as the first, because the file can only be attached once the
  // message has its address.
  company.Act("hanako", {-25, 11}, [&] { AttachOlderFile(keys, company.Secret("鍵の番号")); });
  Answer(company, keys, {"taro", {-25, 15}, {}, company.Secret("本日お返ししました。")});
}

void AddQuoteThread(const Company& company) {
  const MessageAddress quote =
      Send(company,
           {"jiro",
            {-4, 10, 15},
            company.Secret("青葉商事様の見積の確認"),
            company.Secret("来週提出する見積の案です。\n数量と納期に無理がないか見てください。"),
            "",
            company.Secret("見積案") + ".txt"},
           {"taro", "misaki", "ken"});
  const uint32_t checked =
      Answer(company, quote,
             {"taro",
              {-4, 13, 40},
              {},
              company.Secret("数量は問題ありません。納期は1週間延ばせますか。")});
  React(company, "jiro", {-4, 14}, quote, checked);
  // Ken is among the receivers for one day and is then dropped. DropMessageReceivers wants the id
  // of jiro's own copy, so he opens the message for it.
  company.Act("jiro", {-3, 9, 30},
              [&] { DropMessageReceivers(Open(quote).GetOID(), quote, GetIds(company, {"ken"})); });
  Answer(company, quote,
         {"misaki",
          {-1, 16, 5},
          {},
          company.Secret("先方から納期の了解をいただきました。山田さん、修正をお願いします。"),
          "",
          company.Secret("先方の回答") + ".txt"},
         {"taro"});
}

// The three receivers of the trip respond in different ways: hanako answers, jiro confirms, which
// "UseConfirm=1" asks for, and misaki leaves a quick reply. The last message is from this morning,
// and nobody responds to it.
void AddPersonalMessages(const Company& company) {
  const MessageAddress trip =
      Send(company,
           {"taro",
            {-6, 17, 20},
            company.Secret("大阪出張の日程"),
            company.Secret("来月の大阪出張は2泊の予定です。宿の手配をお願いします。"),
            "UseConfirm=1&EditableByReceivers=1",
            company.Secret("行程表") + ".txt"},
           {"hanako", "jiro", "misaki"});
  Answer(company, trip,
         {"hanako", {-5, 9, 10}, {}, company.Secret("承知しました。駅前のホテルを予約します。")});
  company.Act("jiro", {-5, 12}, [&] { ConfirmMessage(Open(trip)); });
  React(company, "misaki", {-5, 13}, trip);

  const MessageAddress trial =
      Send(company,
           {"yuko",
            {-3, 11},
            company.Secret("新製品の試用について"),
            company.Secret("試作機を2台貸し出せます。希望があれば知らせてください。")},
           {"taro", "jiro", "ken"});
  Answer(company, trial, {"ken", {-3, 14}, {}, company.Secret("説明書は私が用意します。")});
  company.Act("yuko", {-2, 10}, [&] {
    DropMessageReceivers(Open(trial).GetOID(), trial, GetIds(company, {"taro"}));
  });

  Send(company,
       {"hanako",
        {0, 8, 45},
        company.Secret("健康診断の日程"),
        company.Secret("健康診断は来月10日の午前です。\n問診票を前日までに記入してください。"),
        "UseConfirm=1",
        company.Secret("問診票") + ".txt"},
       {"taro", "jiro", "misaki", "ken", "yuko"});
}

// Each member is sent as a UID argument and also noted with the level kCreates under his id as
// text. These levels are stored for a closed category alone; for an open one they are dropped.
uint32_t AddCategory(const Company& company, std::string_view name, std::vector<uint32_t> members,
                     bool is_closed) {
  uint32_t id = 0;
  company.Administer([&] {
    HProperties levels;
    for (const uint32_t member : members) {
      AddArguments({{"UID", member}});
      levels.SetValue(HValue(member).GetString(), int32_t{kCreates});
    }
    id = CreateBulletinCategory(company.Text(name), MessageForm::OfRequest()).GetOID();
    if (is_closed) StoreBulletinBoxOrCategoryAccess(0, id, levels);
  });
  return id;
}

// The days are counted from today.
struct Place {
  // A group and a category of 0 mean that none was chosen. The days are optional because 0 is a
  // valid day, today, and could not also stand for no limit.
  uint32_t group = 0;
  uint32_t category = 0;
  std::optional<int32_t> first_day = {};
  std::optional<int32_t> last_day = {};
};

// The end's name forms all four arguments: "Publish" gives SetPublish and PublishDate with .Year,
// .Month and .Day.
void AddTermEnd(const HString& end, const HDate& day) {
  AddArguments({{HString("Set") + end, 1},
                {end + "Date.Year", day.year},
                {end + "Date.Month", day.month},
                {end + "Date.Day", day.day}});
}

// The id is wrapped as the address of an entry, by which Answer later tells it from a personal
// message.
MessageAddress PostEntry(const Company& company, const Place& place, const Post& post) {
  uint32_t id = 0;
  company.Act(post.author, post.when, [&] {
    FillForm(post);
    if (place.first_day) AddTermEnd("Publish", company.Day(*place.first_day));
    if (place.last_day) AddTermEnd("Finish", company.Day(*place.last_day));
    id = PostBulletinMessage(MessageForm::OfRequest(), place.group, place.category);
  });
  return MessageAddress::Entry(id);
}

// The entries cover the stages of a term: the parking notice ended on day -8, the expenses run
// until day 30, and the catalogue appears in five days. Entries that take comments set
// "CanFollow=1"; the party needs it for the two answers below. Yuko, who posts to the closed
// category, is one of its three members.
void AddBoard(const Company& company) {
  const uint32_t notices = AddCategory(company, "総務からのお知らせ", {0}, false);
  const uint32_t leaders =
      AddCategory(company, "リーダー会議", GetIds(company, {"jiro", "yuko", "taro"}), true);
  PostEntry(company, {.category = notices, .last_day = -8},
            {"taro",
             {-14},
             company.Secret("駐車場の工事"),
             company.Secret("工事の間、第2駐車場をお使いください。")});
  PostEntry(company, {.category = notices, .last_day = 30},
            {"hanako",
             {-7, 10},
             company.Text("経費精算の締め切り"),
             company.Text("今月の経費精算は25日までに提出してください。\n様式は添付のとおりです。"),
             "",
             company.Text("精算の手引き") + ".txt"});
  const MessageAddress party = PostEntry(
      company, {},
      {"misaki",
       {-5, 12, 10},
       company.Text("懇親会のお知らせ"),
       company.Text("来月の第2金曜に懇親会を開きます。参加できる方はコメントしてください。"),
       "CanFollow=1"});
  React(company, "ken", {-5, 13}, party);
  Answer(company, party, {"taro", {-4, 9}, {}, company.Text("参加します。")});
  Answer(company, party, {"yuko", {-2, 18}, {}, company.Text("山田さん、幹事を手伝ってください。")},
         {"taro"});
  PostEntry(company, {.group = company.Group("営業部")},
            {"jiro",
             {-2, 9, 30},
             company.Text("今期の目標"),
             company.Text("新規のお客様を10社増やします。"),
             "CanFollow=1"});
  PostEntry(company, {.category = leaders},
            {"yuko",
             {-1, 15},
             company.Secret("来期の採用計画"),
             company.Secret("開発部で2名の採用を考えています。"),
             "CanFollow=1",
             company.Secret("採用計画") + ".txt"});
  PostEntry(company, {.first_day = 5},
            {"taro",
             {-1, 17},
             company.Secret("新しいカタログの配布"),
             company.Secret("新しいカタログを受付に置きます。"),
             "CanFollow=1"});
}

}  // namespace

// The folders and the filter come first, so that they stand before any message is sent.
void AddMessages(const Company& company) {
  AddFolders(company);
  AddOlderMessage(company);
  AddQuoteThread(company);
  AddPersonalMessages(company);
  AddBoard(company);
}

}  // namespace sample
