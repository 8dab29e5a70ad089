/*
 * Drives the workflow module through requests to a test site and compares error numbers, values,
 * records and files with what is expected. The Drafts tests compose a draft in one request and
 * send it in another, so that what the first leaves behind decides the outcome of the second. The
 * Attachments fixture keeps its own model of the files that the draft, the saved drafts and the
 * sent works should hold, changes it only when a request succeeds, and checks it against the
 * records and the disk. The last tests set calculation beside Python's decimal arithmetic and
 * check how numbers and text are formatted and compared.
 */
#include <algorithm>
#include <map>
#include <sstream>

#include "apps/workflow/drafts/attachments.h"
#include "apps/workflow/drafts/calculation.h"
#include "apps/workflow/unreached/purge.h"
#include "apps/workflow/works/work.h"
#include "foundation/exception.h"
#include "office.h"
#include "server/stored.h"
#include "server/uploads.h"
#include "support/local_servers.h"
#include "support/processes.h"
#include "support/random_steps.h"

using namespace workflow;

namespace {

using Drafts = WorkFlowTest;

TEST_F(Drafts, AreCheckedWhenTheyAreFilledInAndAgainWhenTheyAreSent) {
  const uint32_t form = MakeForm();
  site_.Post("ann", [&] { WorkFlowSetFormSubject(form, "", "", 1); });
  const std::string day = Text(AddItem(form, "Date", {{"Current", 1}, {"Necessary", 1}}));
  const std::string number = Text(AddItem(form, "Number"));
  const std::string way = Text(AddItem(form, "RouteSearch", {{"Necessary", 1}}));
  // Valid in every field: 2024 is a leap year, so 29 February exists, and the fare of 3000000000
  // is larger than a signed 32-bit integer can hold. Each case puts its fault in front of this
  // text, so the field then occurs twice and the first value has to be the one that counts.
  const std::string sound = "&Subject=s&" + day + ".Year=2024&" + day + ".Month=2&" + day +
                            ".Day=29&" + number + "=1.5&Path_" + way + "=p&Fare_" + way +
                            "=3000000000&ID=" + Text(form);
  const std::pair<std::string, int32_t> cases[] = {
      {"", 0},
      {"Subject=", 10204},
      {day + ".Year=&" + day + ".Month=&" + day + ".Day=", 10204},
      {number + "=12a", 16307},
      {number + "=−１．５", 0},
      {"Path_" + way + "=", 10204},
      {"Fare_" + way + "=free", 16307},
  };
  for (const auto& [fault, error] : cases) {
    EXPECT_EQ(ErrorOf([&] { Compose("ann", "Submit=1&" + fault + sound, WorkFlowCreateWork); }),
              error)
        << fault;
    // Not wrapped in ErrorOf, because with Submit2 the faulty draft has to be accepted. The fault
    // must then come up with the same number when the draft is sent.
    Compose("ann", "Submit2=1&" + fault + sound, WorkFlowCreateWork);
    EXPECT_EQ(ErrorOf([&] { Compose("ann", "", WorkFlowSendWork); }), error) << fault;
  }
  // 2023 has no 29 February, which gives the error for an impossible date, while a year of x gives
  // the same error as a number that cannot be read.
  EXPECT_EQ(ErrorOf([&] { Send(form, day + ".Year=2023" + sound); }), 10401);
  EXPECT_EQ(ErrorOf([&] { Send(form, day + ".Year=x" + sound); }), 16307);
  // The four routes are one without steps, one whose only step is not a decision, a decision step
  // without a member, and a decision step whose member is an empty account.
  EXPECT_EQ(ErrorOf([&] { Send(MakeForm({})); }), 16301);
  EXPECT_EQ(ErrorOf([&] { Send(MakeForm({{Kind::kSerial, {"bob"}}})); }), 16316);
  EXPECT_EQ(ErrorOf([&] { Send(MakeForm({{Kind::kSerial, {}, true}})); }), 16302);
  EXPECT_EQ(ErrorOf([&] { Send(MakeForm({{Kind::kSerial, {""}, true}})); }), 16306);
}

TEST_F(Drafts, TakeNoTotalFromTheRequest) {
  const uint32_t form = MakeForm();
  const uint32_t price = AddItem(form, "Number");
  // The same price is named as a term twice and has to be counted twice: 21 + 21 = 42.
  const uint32_t total =
      AddItem(form, "Calculation", {{"CalcType", "Sum"}, {"Term", price}, {"Term", price}});
  Compose("ann", "ID=" + Text(form), WorkFlowCreateWork);
  Compose("ann", "", [] {
    // The draft's items have ids of their own, so the argument names are built from the draft and
    // not from price and total. The 1 posted for the total must have no effect on the 42 that bob
    // reads later.
    const std::vector<HObject*> items = ListMembers(WorkFlowGetDraftWork().GetObject(kItems));
    AddArguments(Text(items[0]->GetOID()) + "=21&" + Text(items[1]->GetOID()) + "=1");
    CallCommand("WorkFlow", "FileClear");
  });
  const uint32_t work = Compose("ann", "", WorkFlowSendWork);
  EXPECT_EQ(site_.Get("bob", [&] { return WorkFlowGetItemValue(total, work); }), HValue(42));
}

TEST_F(Drafts, GetTheMembersThatTheRouteFormNames) {
  const uint32_t form =
      MakeForm({{Kind::kParallel, {"bob", "cay"}}, {Kind::kSerial, {"dan"}, true}});
  const uint32_t sent_back = Send(form);
  Handle("bob", sent_back, Action::kSendBack);
  const auto user = [this](const char* field, const char* account) {
    return "&" + std::string(field) + "=" + Text(Id(account));
  };
  // Each row gives the step, the arguments and the member names expected afterwards, in order. In
  // the first row bob is already a member and moves behind eve, while the unknown id 9999 is
  // dropped. An empty Add beside Remove leaves both members in place, and the decision step takes
  // only the first of two people, who replaces dan.
  const struct {
    bool corrects;
    size_t step;
    std::string form, members;
  } cases[] = {
      {false, 0, ".Add.x=1" + user("UID", "eve") + user("UID", "bob") + "&UID=9999",
       "cay eve bob "},
      {false, 0, ".Add=1" + user("OUT", "bob"), "cay "},
      {false, 0, ".Add=1" + user("UID", "eve") + "&UID=0&Omission=none", "none "},
      {false, 0, ".Remove=1" + user("In", "cay"), "bob "},
      {false, 0, ".Add=&.Remove=1" + user("UID", "eve") + user("In", "cay"), "bob cay "},
      {false, 1, ".Add=1" + user("UID", "eve") + user("UID", "bob"), "eve "},
      {true, 0, ".Remove=1" + user("In", "cay"), "cay "},
      {true, 0, ".Add=1" + user("UID", "eve") + user("OUT", "bob"), "eve cay "},
  };
  for (const auto& test : cases) {
    Compose("ann", "ID=" + Text(form), WorkFlowCreateWork);
    if (test.corrects) Correct(form, sent_back);
    Compose("ann", "ReSend=1", [&] {
      HObject& step = GetStep(WorkFlowGetDraftWork(), test.step);
      HString arguments = "&" + test.form;
      // The rows cannot know the id of a step in a draft that does not exist yet, so they leave it
      // out in front of the dot. For a step with id 57, "&.Add=1" becomes "&57.Add=1".
      arguments.Replace("&.", ("&" + Text(step.GetOID()) + ".").c_str());
      AddArguments(arguments);
      CallCommand("WorkFlow", "WorkRoute");
      std::string members;
      for (HObject* member : ListMembers(step.GetObject(kMembers))) {
        members += (member->GetProperty("User").GetString() + " ").GetText();
      }
      EXPECT_EQ(members, test.members) << test.form;
    });
  }
  // Passing over the decision step is refused with the same error as sending a draft whose
  // decision member is an empty account.
  const auto pass_over_decision = [] {
    AddArguments("In" + Text(GetStep(WorkFlowGetDraftWork(), 1).GetOID()) + "=0");
    WorkFlowSetRouteMembersFromRequest(true);
  };
  EXPECT_EQ(ErrorOf([&] { Compose("ann", "", pass_over_decision); }), 16306);
}

// Every file holds its own name, so that a record tells which bytes belong to it.
class Attachments : public WorkFlowTest {
 protected:
  Attachments() {
    // A fixed clock makes the dates of the works known, which the purge up to 2 May 2024 in the
    // last attachment test depends on.
    site_.SetTime({2024, 5, 1, 9, 0});
    form_ = MakeForm();
    item_ = AddItem(form_, "File");
    site_.Post("ann", [&] { WorkFlowGetForm(form_).SetPropertyLong("Files", 1); });
  }

  // What a work holds: the file of its item, and its general ones.
  struct Files {
    // Empty when the item has no file. The item holds one file at most, so a new upload replaces
    // the name, whereas general files add up.
    std::string of_item;
    std::set<std::string> general;
  };

  // Decides separately for the item and for the general files whether to upload one. The counter
  // makes every name new, and the name also serves as content, so a mixed-up file shows when it is
  // read. The field is the form's item while a draft is begun and the draft's own item afterwards.
  void UploadSome(uint32_t item_field, Files& files) {
    for (const bool is_general : {false, true}) {
      if (chance_.OneIn(2)) continue;
      const std::string name = "file" + Text(++uploads_);
      AddUpload(is_general ? "More" : Text(item_field), name, name);
      if (is_general)
        files.general.insert(name);
      else
        files.of_item = name;
    }
  }

  // A request about the draft, which now and then fails at its end.
  bool Try(const std::string& query, const std::function<void(Files& draft)>& work) {
    // The work changes a copy of the model. The failure is thrown only after the work is done, so
    // the server has to take back changes it has already made, files included.
    Files draft = draft_.value_or(Files());
    const bool fails = chance_.OneIn(6);
    const int32_t error = ErrorOf([&] {
      Compose("ann", query + "&ID=" + Text(form_), [&] {
        work(draft);
        if (fails) throw HServerException(10204);
      });
    });
    EXPECT_EQ(error, fails ? 10204 : 0);
    // A failed request leaves the model as it was, and the next comparison then shows whether the
    // server did the same.
    if (!fails) draft_ = draft;
    return !fails;
  }

  void Begin() {
    // Zero starts an empty draft, one starts from a sent work and two continues a saved draft. If
    // there is no work or saved draft to pick, the id stays 0 and the draft starts empty as well.
    const int32_t from = chance_.Below(3);
    const uint32_t work = from == 1 && !works_.empty() ? chance_.Pick(works_).first : 0;
    const uint32_t saved = from == 2 && !saved_.empty() ? chance_.Pick(saved_).first : 0;
    const bool corrects = work && Read(work, "SentBack") == "1";
    std::set<std::string> kept;
    const bool is_begun =
        Try("ReSend=1&WID=" + Text(work) + "&wDID=" + Text(saved), [&](Files& draft) {
          // A saved draft comes back with all its files, but a work hands on only the file of its
          // item. Its general files stay with the work, and KeepSome picks among them if the work
          // is being corrected.
          draft = saved ? saved_[saved] : Files{work ? works_[work].of_item : "", {}};
          const HValue carried = work    ? WorkFlowGetItemValue(item_, work)
                                 : saved ? WorkFlowGetDraftItemValue(item_, saved)
                                         : HValue();
          AddArguments({{"File" + Text(item_), carried}});
          if (corrects) kept = KeepSome(work);
          UploadSome(item_, draft);
          WorkFlowCreateWork();
        });
    // Set only after success, since a failed request leaves the former draft in place, and these
    // three fields must go on describing that one.
    if (is_begun) corrected_ = corrects ? work : 0, continued_ = saved, kept_ = kept;
  }

  // Ticks some of the general attachments of a work that is corrected.
  std::set<std::string> KeepSome(uint32_t work) {
    std::set<std::string> kept;
    // Sent even if the loop then ticks nothing, in which case the model expects none of the old
    // general files to stay.
    AddArguments("ListsKeptFiles=1");
    for (const uint32_t id : ListGeneralAttachments(WorkFlowGetWork(work))) {
      if (chance_.OneIn(2)) continue;
      AddArguments({{"KeptFiles", id}});
      HObject* file = FindMember(WorkFlowGetWork(work).GetObject(kFiles), id);
      kept.insert(file->GetProperty("FileName").GetString().GetText());
    }
    return kept;
  }

  void Change() {
    if (!draft_) return;
    Try("", [&](Files& draft) {
      // The draft's own id for its only item, which differs from item_, the id in the form.
      const uint32_t field = ListMembers(WorkFlowGetDraftWork().GetObject(kItems)).at(0)->GetOID();
      // A quarter of the changes clear all files, a third of the remaining three quarters clear
      // just the item's file, and the other half upload something.
      if (chance_.OneIn(4)) {
        draft = {};
        return WorkFlowClearAllFiles();
      }
      if (chance_.OneIn(3)) {
        draft.of_item.clear();
        AddArguments("FC" + Text(field) + "=1");
        return WorkFlowClearFileItem();
      }
      UploadSome(field, draft);
      WorkFlowModifyDraftWork(Checks::kAll);
    });
  }

  void SendDraft() {
    // A corrected work keeps its id, while a new one gets its id from WorkFlowSendWork inside the
    // request. If the request fails, the function returns before works_ is touched.
    uint32_t work = corrected_;
    if (!draft_ || !Try("", [&](Files&) {
          corrected_ ? WorkFlowResendWork() : void(work = WorkFlowSendWork());
        }))
      return;
    works_[work].of_item = draft_->of_item;
    // The ticked files replace the old general ones before the draft's files join them. A work
    // with file1 and file2, of which file2 is ticked, ends up with file2 and file3 if file3 was
    // uploaded to the draft.
    if (corrected_) works_[work].general = kept_;
    works_[work].general.merge(draft_->general);
    // Sending uses up the saved draft that was continued. An id of 0 stands for none and erases
    // nothing.
    saved_.erase(continued_);
    draft_.reset();
    // Works that are sent back give Begin something to correct later.
    if (chance_.OneIn(2)) Handle("bob", work, Action::kSendBack);
  }

  void Save() {
    uint32_t saved = 0;
    if (!draft_ || !Try("", [&](Files&) { saved = WorkFlowSaveDraftWork(); })) return;
    // Saving moves the draft's files to the saved entry and leaves no current draft. If the server
    // returns the id of an earlier saved draft, that entry is overwritten.
    saved_[saved] = *std::exchange(draft_, std::nullopt);
  }

  // The next form that he begins clears away those of before.
  void Abandon() {
    // Saved drafts and works have to outlast these two days, as their part of the model is not
    // changed. The counter supplies a key that no earlier call has used.
    site_.PassTime(2 * 86400);
    Compose("ann", "DRKey=" + Text(++uploads_), WorkFlowHasDraftWork);
    draft_.reset();
  }

  void Purge() {
    // Purging the work that the draft corrects would leave corrected_ pointing at nothing when the
    // draft is sent.
    if (draft_ && corrected_) return;
    // Abandon can add at most 800 days in 400 steps, so 2037 is later than the date of any work
    // and all of them go.
    site_.Job([] { WorkFlowPurgeWorks(kWorkFlowAllForms, HDate(2037, 1, 1)); });
    works_.clear();
  }

  // Sorts the records of one work or draft into the item's file and the general ones, compares
  // both with the model, and checks that each file on disk contains its own name. The path of each
  // record is added to paths, from which Compare later works out what may be on disk.
  void CompareWork(HObject& work, const Files& files, const std::string& folder,
                   std::set<std::string>& paths) {
    Files stored;
    const std::vector<uint32_t> of_items = ListItemAttachments(work);
    for (HObject* record : ListMembers(work.GetObject(kFiles))) {
      const std::string name = record->GetProperty("FileName").GetString().GetText();
      if (std::ranges::count(of_items, record->GetOID()))
        stored.of_item = name;
      else
        stored.general.insert(name);
      paths.insert(folder + Text(record->GetOID()));
      EXPECT_EQ(site_.Read("xn5/file/" + folder + Text(record->GetOID())), name);
      EXPECT_EQ(record->GetProperty("Size").GetDWord(), name.size());
    }
    EXPECT_EQ(stored.of_item, files.of_item);
    EXPECT_EQ(stored.general, files.general);
  }

  void Compare() {
    site_.Get("ann", [&] {
      AddArguments("SSID=test");
      const std::string own = "Personal/" + Text(Id("ann")) + "/";
      std::set<std::string> paths;
      if (draft_) CompareWork(WorkFlowGetDraftWork(), *draft_, own, paths);
      for (const auto& [id, files] : saved_)
        CompareWork(Require(FindMember(&WorkFlowGetDraftWorks(), id)), files, own, paths);
      for (const auto& [id, files] : works_)
        CompareWork(WorkFlowGetWork(id), files, "WorkFlow/", paths);
      // Equality works in both directions: a file without a record fails the test just as a record
      // without its file does. Folders other than ann's own and the one for sent works are left
      // out.
      std::set<std::string> on_disk = site_.ListFiles("xn5/file");
      std::erase_if(on_disk, [&](auto& path) {
        return !path.starts_with(own) && !path.starts_with("WorkFlow/");
      });
      EXPECT_EQ(on_disk, paths);
    });
  }

  Chance chance_;
  // Zero in corrected_ or continued_ means that the draft corrects no work or continues no saved
  // draft.
  uint32_t form_, item_, uploads_ = 0, corrected_ = 0, continued_ = 0;
  std::set<std::string> kept_;
  // Without a value there is no draft, which is different from a draft that has no files.
  std::optional<Files> draft_;
  std::map<uint32_t, Files> works_, saved_;
};

TEST_F(Attachments, AreExactlyTheFilesThatRecordsName) {
  // The steps may come in any order, because those that need a draft return at once when there is
  // none.
  chance_.TakeSteps(400,
                    {{"begin", 8, [&] { Begin(); }},
                     {"change", 8, [&] { Change(); }},
                     {"send", 6, [&] { SendDraft(); }},
                     {"save", 2, [&] { Save(); }},
                     {"abandon", 1, [&] { Abandon(); }},
                     {"purge", 1, [&] { Purge(); }}},
                    [&] { Compare(); });
}

TEST_F(Attachments, GoWithTheirWorksThoughThePurgeIsKilled) {
  // Sends count works within a single request, each with one file. Every upload needs a field name
  // of its own there, which the counter provides.
  const auto send = [&](int count) {
    return Compose("ann", "ID=" + Text(form_), [&] {
      uint32_t work = 0;
      for (int i = 0; i < count; ++i) {
        WorkFlowCreateWork();
        AddUpload(Text(++uploads_ + 100000), "f", "f");
        WorkFlowAddAttachment(WorkFlowGetDraftWork(),
                              HMultiPart::GetInstance().Require(Text(uploads_ + 100000)));
        work = WorkFlowSendWork();
      }
      return work;
    });
  };
  site_.Post("ann", [&] { WorkFlowGetForm(form_).RemoveProperty("Files"); });
  send(150);
  // The 150 works are dated 1 May and the next one 2 May, so a purge with the limit of 2 May has
  // to spare the last.
  site_.PassTime(86400);
  const uint32_t recent = send(1);
  site_.Post("ann", [&] { EXPECT_FALSE(WorkFlowDeleteForm(form_)); });

  const auto purge = [&] { site_.Job([&] { WorkFlowPurgeWorks(form_, HDate(2024, 5, 2)); }); };
  const auto expect_works = [&](int32_t count) {
    EXPECT_EQ(site_.Job([] { return WorkFlowGetCollection().GetCount(); }), count);
    // One file per work makes both counts equal, so a work removed without its file, or the
    // reverse, is noticed even after the kill.
    EXPECT_EQ(site_.ListFiles("xn5/file/WorkFlow").size(), static_cast<size_t>(count));
  };
  // The killed run leaves 50 of 151 works, and a plain second run has to finish the job down to
  // the recent one.
  EXPECT_TRUE(RunAndKill(KillPoint::kAfterFileSteps, 1, purge));
  expect_works(50);
  purge();
  expect_works(1);
  site_.Post("ann", [&] {
    // The deleted form stays as long as a work of it is left, and goes when the last one is
    // removed with purges_form set.
    EXPECT_TRUE(WorkFlowGetForms().ContainsOID(form_));
    WorkFlowRemoveWork(recent, {.purges_form = true});
    EXPECT_FALSE(WorkFlowGetForms().ContainsOID(form_));
  });
  expect_works(0);
}

// Python writes the amounts, and what its decimal arithmetic makes of them.
TEST_F(Drafts, CalculateAsDecimalArithmeticDoes) {
  // The first case is fixed because 0.7 lies slightly below its decimal value in binary: plain
  // multiplication by 170000 ends just under 119000, and cutting it off would give 118999. The
  // others are random but repeatable through the seed. Minus adds a to b, so its results are
  // negative and show that cutting goes towards zero, as from -1.25 to -1.2. The divisor is at
  // least 0.01, and adding 0 turns a negative zero into a plain one.
  std::istringstream cases(RunProgram({"/usr/bin/python3", "-c", R"(
import random, operator
from decimal import Decimal, ROUND_DOWN
random.seed(1)
print(170000, "Multi", 0.7, 0, 119000)
for _ in range(1500):
    name, operation = random.choice([("Plus", operator.add), ("Minus", operator.sub), ("Multi", operator.mul), ("Div", operator.truediv)])
    a = Decimal(random.randrange(10 ** random.randint(1, 7))).scaleb(-random.randint(0, 2))
    b = Decimal(random.randint(1, 99)).scaleb(-random.randint(0, 2)) + (a if name == "Minus" else 0)
    places = random.randint(0, 2)
    result = operation(a, b).quantize(Decimal(1).scaleb(-places), ROUND_DOWN).normalize()
    print(f"{a:f} {name} {b:f} {places} {result + 0:f}")
)"}));
  site_.Post("ann", [&] {
    HObject& item = AddMember(GetOrCreateList(WorkFlowGetRoot(), kItems));
    item.SetProperty("CalcType", "Operation");
    int count = 0;
    for (std::string a, name, b, places, result; cases >> a >> name >> b >> places >> result;
         ++count) {
      item.SetProperty("Number1", ToNumberIfOne(a.c_str()));
      item.SetProperty("Operator", name.c_str());
      item.SetProperty("Number2", ToNumberIfOne(b.c_str()));
      item.SetProperty("Decimal", places.c_str());
      WorkFlowCalculate(GetOrCreateList(WorkFlowGetRoot(), kItems), item, item);
      EXPECT_EQ(WorkFlowValueToText(item.GetProperty(kValue), {.has_commas = false}).GetText(),
                result)
          << a << " " << name << " " << b << " to " << places;
    }
    // One fixed case and 1500 random ones. Without this check the test would pass if Python
    // printed nothing.
    EXPECT_EQ(count, 1501);
    // The item still holds the result of the last case, so a division by zero has to remove the
    // old value and not just skip the calculation. A product of 1e15 must leave no value either.
    for (const auto& [name, b] : {std::pair{"Div", 0.0}, {"Multi", 1e15}}) {
      item.SetProperty("Number1", 1);
      item.SetProperty("Operator", name);
      item.SetProperty("Number2", b);
      WorkFlowCalculate(GetOrCreateList(WorkFlowGetRoot(), kItems), item, item);
      EXPECT_TRUE(!HasValue(item, kValue)) << name;
    }
  });
}

TEST(WorkFlowTexts, NumbersAreGroupedAndLoseEmptyDecimals) {
  // Decimals of -1 print as many as the number needs. Rounding comes before grouping, so 999.6
  // without decimals becomes 1,000, and text that is no number passes through unchanged.
  const std::tuple<HValue, int32_t, const char*> cases[] = {{-1234567, 2, "-1,234,567"},
                                                            {1234.5, 2, "1,234.50"},
                                                            {1234.5, -1, "1,234.5"},
                                                            {7.0, 2, "7"},
                                                            {999.6, 0, "1,000"},
                                                            {123456789.1, -1, "123,456,789.1"},
                                                            {"12a", 2, "12a"}};
  for (const auto& [value, decimals, text] : cases)
    EXPECT_EQ(WorkFlowValueToText(value, {decimals}), text);
  EXPECT_EQ(WorkFlowRoundResult(2.0 / 3, 1, WorkFlowRounding::kNearest), HValue(0.7));
  EXPECT_EQ(WorkFlowCompareText("Apple", "apple"), 0);
  // The result is the distance between the letters with case ignored, a being two before c, and
  // not merely a sign.
  EXPECT_EQ(WorkFlowCompareText("a", "C"), -2);
  // The bytes 81 40 count as one blank character together, but 81 alone does not, and neither does
  // an empty text.
  EXPECT_TRUE(WorkFlowIsBlank(" \x81\x40"));
  EXPECT_FALSE(WorkFlowIsBlank(" 　"));
  EXPECT_FALSE(WorkFlowIsBlank("") || WorkFlowIsBlank(" a") || WorkFlowIsBlank("\x81"));
}

}  // namespace
