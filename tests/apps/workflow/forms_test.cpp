/*
 * Builds forms on a test site and checks their routes, items, folders, managers and import. Most
 * tests change a form inside a request posted by one account, then compare ids, return values or
 * error numbers. Describe turns a form with all its steps and items into one line of text, so that
 * a copied, changed or imported form can be compared as a whole. It leaves out ids that differ
 * from form to form, and the tests check separately that calculations refer to the right items.
 */
#include <algorithm>

#include "apps/workflow/forms/import.h"
#include "apps/workflow/rights.h"
#include "objectdb/model/target.h"
#include "office.h"
#include "server/named_objects.h"
#include "server/stored.h"

using namespace workflow;

namespace {

using Forms = WorkFlowTest;
using Ids = std::vector<uint32_t>;
using Blocks = std::vector<std::vector<HString>>;
constexpr auto kUp = WorkFlowDirection::kUp, kDown = WorkFlowDirection::kDown;

// The cast is to a reference, so a list of another type throws std::bad_cast and does not yield an
// empty result.
Ids ListIdsOf(HCollection& list) { return dynamic_cast<HContainerList&>(list).GetOIDs(); }

// All that an object and its lists hold, but times and ids.
std::string Describe(HObject& object) {
  // The set sorts the facts by name, so the text does not depend on the order in which properties
  // were stored.
  std::set<std::string> facts;
  for (const auto& property : AsTarget(&object)->GetProperties()) {
    const std::string name = property.name.GetText();
    // Operands hold the ids of other items, which differ between a form and its copy, so they
    // would make equal forms look different.
    if (name.starts_with("Operand") || name.ends_with("UID") || name.find("Time") != name.npos)
      continue;
    facts.insert(name + "=" + property.value.GetString().GetText());
  }
  std::string text;
  for (const std::string& fact : facts) text += fact + " ";
  for (const char* list : {kRoute, kMembers, kItems}) {
    for (HObject* child : ListMembers(object.GetObject(list))) text += "(" + Describe(*child) + ")";
  }
  // Under kItems a form has a list of objects, but an item with choices has a vector of values.
  // These are written as "p;q;", and the loop does nothing if there is no vector.
  const HVector* choices = AsVector(object.GetObject(kItems));
  for (int32_t i = 0; choices && i < choices->GetCount(); ++i)
    text += (choices->GetAt(i).GetString() + ";").GetText();
  return text;
}

TEST_F(Forms, StepsKeepTheShapeOfTheRoute) {
  const uint32_t form = MakeForm({});
  site_.Post("ann", [&] {
    const auto add = [&](const char* placement, Kind kind) {
      // Every step gets the same five ids, of which 999 belongs to nobody and has to be dropped. A
      // serial step then keeps only bob, while the parallel one keeps four and shows three names
      // in its short text.
      return WorkFlowAddFormStep(form, placement,
                                 {0, kind, {Id("bob"), 999, Id("cay"), Id("dan"), Id("eve")}});
    };
    const uint32_t confirm = add("Confirm", Kind::kConfirm), first = add("", Kind::kSerial);
    const uint32_t decision = add("decision", Kind::kSerial), second = add("", Kind::kParallel);
    HCollection& route = WorkFlowGetTitles(WorkFlowGetForm(form));
    // The steps were added as confirm, first, decision, second. Ordinary steps go in front of the
    // decision, and the confirming step stays last.
    EXPECT_EQ(ListIdsOf(route), (Ids{first, second, decision, confirm}));
    EXPECT_EQ(WorkFlowGetStepDefaultsText(form, first), "bob");
    EXPECT_EQ(WorkFlowGetStepDefaultsText(form, second, {.is_short = true}), "bob、cay、dan...");
    EXPECT_EQ(ErrorOf([&] { add("Decision", Kind::kSerial); }), 16322);

    // None of these moves is possible: first is already at the top, second would have to pass the
    // decision, and the decision and confirming steps do not move at all.
    for (const auto& [direction, step] : {std::pair{kUp, first},
                                          {kDown, second},
                                          {kUp, decision},
                                          {kUp, confirm},
                                          {kDown, confirm}}) {
      EXPECT_FALSE(WorkFlowMoveFormStep(direction, form, step)) << step;
    }
    EXPECT_TRUE(WorkFlowMoveFormStep(kUp, form, second));
    EXPECT_EQ(ListIdsOf(route), (Ids{second, first, decision, confirm}));
    // The confirming step is listed first and second is not listed, yet confirm stays at the end
    // and second follows first.
    WorkFlowSortFormSteps(form, {confirm, first}, {decision});
    EXPECT_EQ(ListIdsOf(route), (Ids{first, second, decision, confirm}));

    EXPECT_TRUE(WorkFlowIsDecisionStep(form, decision));
    // Modifying the step without marking it as a decision takes that role away, and the id 0 as
    // its only default is shown as an omitted step.
    WorkFlowModifyFormStep(form, decision, {0, Kind::kGroup, {0}});
    EXPECT_FALSE(WorkFlowHasDecisionStep(&route));
    EXPECT_EQ(WorkFlowGetStepDefaultsText(form, decision, {.has_brackets = true}), "（省略）");
    EXPECT_EQ(ErrorOf([&] { WorkFlowModifyFormStep(form, first, {.name_index = 1}); }), 10204);
  });
}

TEST_F(Forms, AStepIsReadFromItsFormAndKeptInTheDraft) {
  // 7 and 007 are the same id and must be counted once, which leaves 7 and 9.
  Compose("ann", "Type=group&7=on&007=on&9=on&ForceUseDefault=1", [] {
    const WorkFlowStepFields step = *WorkFlowReadStepRequest();
    EXPECT_TRUE(step.kind == Kind::kGroup && step.user_ids == (Ids{7, 9}) && step.forces_defaults);
    // The group's two ids are handed to a serial step, which keeps only the first, 7.
    WorkFlowSetDraftStep(
        {.kind = "Serial", .name_index = 0, .takes_listed_name = true, .user_ids = step.user_ids});
    EXPECT_EQ(WorkFlowGetDraftTitle().GetProperty("Name"), "Step");
    EXPECT_EQ(ListIds(WorkFlowGetDraftTitle().GetObject("Defaults")), Ids{7});
    EXPECT_EQ(ErrorOf([] { WorkFlowSetDraftStepDefault("Decision", 0); }), 16306);
  });
  EXPECT_FALSE(Compose("ann", "Type=Enq", WorkFlowReadStepRequest));
}

TEST_F(Forms, ACopyCalculatesWithItsOwnItems) {
  const uint32_t form = MakeForm();
  // The blank line between the two choices is part of the input.
  const uint32_t choice = AddItem(form, "Select", {{"Items", "a\r\n\r\nb"}, {"Default", "b"}});
  const uint32_t price = AddItem(form, "Number", {{"Default", "1.5"}});
  const uint32_t total = AddItem(
      form, "Calculation",
      {{"CalcType", "Operation"}, {"Operand1", price}, {"Operator", "Multi"}, {"Number2", 3}});
  EXPECT_EQ(ErrorOf([&] { AddItem(form, "Colour"); }), 10201);
  EXPECT_EQ(
      ErrorOf([&] {
        AddItem(form, "Date", {{"Default.Year", 2023}, {"Default.Month", 2}, {"Default.Day", 29}});
      }),
      10401);

  Ids copies;
  const uint32_t copy = site_.Post("ann", [&] {
    const uint32_t id = WorkFlowCopyForm(form, {"Form"});
    // Describe leaves operands out, so this equality cannot show whether the copy still refers to
    // the original's price. Sending the copy further down does.
    EXPECT_EQ(Describe(WorkFlowGetForm(id)), Describe(WorkFlowGetForm(form)));
    copies = ListIdsOf(GetOrCreateList(WorkFlowGetForm(id), kItems));

    // Selects the first and the last but one of choice, price and total. After moving up and then
    // down, total stands in front, and the two selected items have kept their order.
    AddArguments("IID=" + Text(choice) + "&IID=" + Text(price));
    HCollection& items = GetOrCreateList(WorkFlowGetForm(form), kItems);
    WorkFlowMoveFormItems(kUp, form);
    WorkFlowMoveFormItems(kDown, form);
    EXPECT_EQ(ListIdsOf(items), (Ids{total, choice, price}));
    EXPECT_EQ(items.GetByOID(WorkFlowDuplicateFormItems(form, " 2"))->GetProperty("Name"),
              "Select 2");
    return id;
  });
  // The items were copied in order, so index 1 is the price and index 2 the total. 7 times 3 gives
  // 21 only if the copy's operand points to the copy's own price.
  const uint32_t work = Send(copy, Text(copies.at(1)) + "=7");
  EXPECT_EQ(site_.Get("ann", [&] { return WorkFlowGetItemValue(copies.at(2), work); }), HValue(21));
}

TEST_F(Forms, LieInOneFolderAndPassWithdrawnOnes) {
  const Ids forms = {MakeForm(), MakeForm(), MakeForm()};
  Send(forms[1]);
  site_.Post("ann", [&] {
    const Ids managers = {Id("ann"), Id("bob")};
    const uint32_t old = WorkFlowCreateFolder({"Old", forms, managers});
    // The same forms are put into a second folder, which has to take them out of the first.
    const uint32_t folder = WorkFlowCreateFolder({"New", forms});
    const auto list = [](uint32_t id) {
      return ListIdsOf(*AsCollection(AsTarget(&WorkFlowGetFolder(id))->GetRelation("Forms")));
    };
    EXPECT_EQ(list(old), Ids{});
    // This form has a work, so it is withdrawn and not deleted, and it keeps its place in the
    // folder. Moving forms[0] down one place therefore passes both forms[1] and forms[2], and a
    // second move finds nothing below.
    EXPECT_FALSE(WorkFlowDeleteForm(forms[1]));
    EXPECT_TRUE(WorkFlowMoveForm(kDown, forms[0], folder));
    EXPECT_EQ(list(folder), (Ids{forms[1], forms[2], forms[0]}));
    EXPECT_FALSE(WorkFlowMoveForm(kDown, forms[0], folder));

    // Restricting management to bob and cay also removes ann from the old folder's managers. She
    // can then no longer delete a form, until she is given the new folder, and even that does not
    // cover the old one until all folders are granted.
    WorkFlowSetManagers(WorkFlowManagement::kRestricted, Ids{Id("bob"), Id("cay")});
    EXPECT_EQ(ListIds(WorkFlowGetFolder(old).GetObject("Managers")), Ids{Id("bob")});
    EXPECT_EQ(ErrorOf([&] { WorkFlowDeleteForm(forms[0]); }), 16308);
    WorkFlowSetUserFolders(Id("ann"), true, {&folder, 1});
    EXPECT_TRUE(WorkFlowIsFormManager(forms[0]) && !WorkFlowIsFolderManager(old));
    WorkFlowGrantFolderManagers();
    EXPECT_TRUE(WorkFlowIsFolderManager(old));
    EXPECT_TRUE(WorkFlowRemoveFolder(folder) && WorkFlowDeleteForm(forms[0]));
    // Only forms[0] is really gone. The withdrawn form still counts, though it can no longer be
    // sent.
    EXPECT_EQ(WorkFlowGetForms().GetCount(), 2);
  });
  EXPECT_EQ(ErrorOf([&] { Send(forms[1]); }), 16310);
}

TEST_F(Forms, AnAdministratorAddsManagersToEveryFolder) {
  const uint32_t folder = site_.Post("ann", [] { return WorkFlowCreateFolder({"Folder"}); });
  const auto manages = [&](const char* account) {
    return site_.Get(account,
                     [&] { return WorkFlowIsManager() && WorkFlowIsFolderManager(folder); });
  };
  EXPECT_EQ(site_.Run("% Job.AddFormManager(Job.User(\"bob\"))"), "");
  EXPECT_TRUE(manages("bob"));
  // Adding bob does not shut ann out, although the list names only him. Setting the managers to
  // cay further down does.
  EXPECT_TRUE(site_.Get("ann", WorkFlowIsManager));
  EXPECT_EQ(site_.Get("ann", [] { return ListIds(WorkFlowGetRoot().GetObject("Managers")); }),
            Ids{Id("bob")});
  EXPECT_EQ(site_.Run("% Job.SetFormManagers(Job.User(\"cay\"))"), "");
  EXPECT_TRUE(manages("cay"));
  EXPECT_FALSE(site_.Get("ann", WorkFlowIsManager));
}

TEST_F(Forms, AreChangedPartByPartAndTellWhoDidIt) {
  const uint32_t form = MakeForm({{Kind::kSerial, {"cay"}}, {Kind::kSerial, {"bob"}, true}});
  const uint32_t item = AddItem(form, "String", {{"Size", 8}});
  // Sent before the form is changed, so that the rights to an existing work can be checked as the
  // form moves to another folder.
  const uint32_t work = Send(form);
  site_.Post("dan", [&] {
    const uint32_t folder = WorkFlowCreateFolder({"Folder"});
    WorkFlowSetFormName(form, {"Trip", folder, "why"});
    WorkFlowSetFormDetail(form, "memo");
    WorkFlowRemoveFormStep(form, GetStep(WorkFlowGetForm(form), 0).GetOID());
    AddArguments("Name=Fare&Unit=yen&Default=12.50");
    WorkFlowModifyFormItem(form, item, "Number");
    EXPECT_EQ(WorkFlowGetForm(form).GetProperty("RenewUID").GetDWord(), Id("dan"));
    // Only the decision step with bob is left. The item has become a number but keeps the Size of
    // its time as a string, and its default is written with six decimals.
    EXPECT_EQ(Describe(WorkFlowGetForm(form)),
              "Detail=memo Explain=why Name=Trip (Decision=1 ForceUseDefault=0 Name=Step "
              "ParallelType=0 (Default=" +
                  Text(Id("bob")) +
                  " ))(Default=12.500000 Name=Fare Size=8 Type=Number Unit=yen )");

    EXPECT_FALSE(WorkFlowIsWorkManager(work));
    // The form enters a folder that dan manages, which gives him the work sent earlier. He is
    // named twice but must be listed once.
    WorkFlowModifyFolder(folder, {"His", {&form, 1}, Ids{Id("dan"), Id("dan")}});
    EXPECT_TRUE(WorkFlowIsWorkManager(work));
    EXPECT_EQ(ListIds(WorkFlowGetFolder(folder).GetObject("Managers")), Ids{Id("dan")});
    EXPECT_EQ(ErrorOf([&] { WorkFlowSetFormName(form, {}); }), 10204);
    EXPECT_EQ(ErrorOf([&] { WorkFlowModifyFormItem(form, item, "Memo"); }), 10201);
  });
}

TEST_F(Forms, AreImportedFromEveryOlderFormat) {
  const HString bob = Text(Id("bob"));
  const std::string member = "(Default=" + Text(Id("bob")) + " )";
  // One case for each format, the first without a header line. Unknown ids such as 999 are
  // dropped, the first item number of a block is only a reference within the import, and older
  // spellings are converted, so "1200.000" becomes 1200 and "2001/2/3" becomes da.2001.2.3.
  const std::pair<Blocks, std::string> cases[] = {
      {{{"F", "", "why", "1", "2001/2/3 4:05", "1", ""},
        {"a", bob, "", "7", "b", "999"},
        {"5", "D", "Date", "", "c", "x"},
        {"6", "S", "Select", "2", "p", "q", "c"}},
       "Explain=why Name=F (Name=a ParallelType=0 " + member +
           ")(Decision=1 Name=b ParallelType=0 )"
           "(Comment=c Current=1 Name=D Necessary=1 Type=Date )(Comment=c Name=S Type=Select "
           "p;q;)"},
      {{{"Tarvex QX WorkFlow", ""},
        {" F ", "", "", "memo"},
        {"s", "", "x"},
        {"a", "2", bob},
        {"b", "4", "0"},
        {"[Items]", ""},
        {"5", "N", "Number", "1200.000", "yen", "x"},
        {"6", "T", "string", "100"}},
       "Detail=memo Name=F SubjectDefault=s SubjectNecessary=1 (Decision=1 Name=a ParallelType=0 " +
           member +
           ")(Name=b ParallelType=4 (Default=0 ))(Default=1200 Name=N Pos=1 Type=Number Unit=yen "
           ")(Name=T Size=20 Type=String )"},
      {{{"Tarvex Plexon WorkFlow 6.5"},
        {"F"},
        {""},
        {"[Items]"},
        {"5", "D", "Date", "2", "2001/2/3"},
        {"6", "B", "Boolean", "x", "c", "x", "-"}},
       "Name=F (Current=2 Default=da.2001.2.3 Name=D Type=Date )(Comment=c Default=1 Follow=1 "
       "Name=B Separator=- Type=Boolean )"},
      {{{"Tarvex Plexon WorkFlow 9"},
        {"F"},
        {""},
        {"a", "4", "1", "", bob},
        {"[Items]"},
        {"5", "W", "RouteSearch", "2"},
        {"6", "C", "Calculation", "", "", "3", "", "Operation", "5", "", "Multi", "", "0.5", "",
         "x"}},
       "Name=F (ForceUseDefault=1 Name=a ParallelType=2 " + member +
           ")(Name=W SearchType=2 Type=RouteSearch )"
           "(CalcType=Operation Decimal=0 Hidden=1 Name=C Number2=0.500000 Operator=Multi "
           "Type=Calculation )"},
  };
  site_.Post("ann", [&] {
    HObject* form = nullptr;
    for (const auto& [blocks, description] : cases) {
      form = &WorkFlowGetForm(WorkFlowImportBegin());
      for (const auto& block : blocks) EXPECT_EQ(WorkFlowImportBlock(block), 0);
      EXPECT_EQ(Describe(*form), description);
    }
    // The form is still that of the last case. Its calculation names its operand by the old number
    // 5, which has to become the new id of the first item, and Describe does not show this.
    const std::vector<HObject*> items = ListMembers(form->GetObject(kItems));
    EXPECT_EQ(items.at(1)->GetProperty("Operand1").GetDWord(), items.at(0)->GetOID());
  });
}

TEST_F(Forms, TheImportTellsWhyItRefusesABlock) {
  // What a block means depends on those before it: after the first list a step is expected, and
  // after the second, which ends with "[Items]", an item.
  const Blocks steps = {{"Tarvex Plexon WorkFlow 9"}, {"F"}, {""}};
  const Blocks items = {{"Tarvex QX WorkFlow"}, {"F"}, {""}, {"[Items]"}};
  // RouteSearch is refused here although the import test accepts it under a later header. The
  // Radio item announces two choices but brings only one.
  const std::tuple<Blocks, std::vector<HString>, int32_t> cases[] = {
      {{}, {"Something else"}, 16323},
      {{steps[0]}, {" "}, 10204},
      {steps, {"", "1", "0"}, 10204},
      {steps, {"a", "1"}, 16323},
      {steps, {"a", "1", "2"}, 16323},
      {items, {"1", "N"}, 16323},
      {items, {"1", "", "String"}, 10204},
      {items, {"1", "N", "Colour"}, 16324},
      {items, {"1", "N", "RouteSearch"}, 16324},
      {items, {"1", "N", "Radio", "2", "one"}, 16325},
      {items, {"1", "N", "Date", "2001/2/30"}, 10401},
      {items, {"1", "N", "Date", "2001/2/300"}, 10401},
      {items, {"1", "N", "Calculation", "", "", "0", "", "Mean"}, 16323},
  };
  site_.Post("ann", [&] {
    for (const auto& [before, block, code] : cases) {
      // Every case begins a new import, so a refused block cannot affect the next one.
      WorkFlowImportBegin();
      for (const auto& sound : before) WorkFlowImportBlock(sound);
      EXPECT_EQ(WorkFlowImportBlock(block), code) << block.back().GetText();
    }
  });
}

}  // namespace
