// The commands of the databases that choose, match and change, and the rights that they ask for.
#include "dbapp/schema/forms/form_view.h"
#include "dbapp/schema/forms/form_view_changes.h"
#include "dbapp/schema/tasks/task_settings.h"
#include "dbapp/schema/temp_file_key.h"
#include "dbapp/schema/views/defaults.h"
#include "dbapp/schema/views/scripts.h"
#include "dbapp/schema/views/view.h"
#include "dbapp/schema/views/view_changes.h"
#include "dbapp/search/drafts/search_draft.h"
#include "dbapp/values/comments/comment_settings.h"
#include "dbapp/values/editing/record_forms.h"
#include "dbapp/values/relations/relation_changes.h"
#include "support/phone.h"

namespace {

using namespace test_library;

class LibraryCommands : public RecordForms {
 protected:
  // The answer as a text, or "error" and its code. The request is about the library.
  std::string Ask(const char* user, const std::string& form, const std::function<HValue()>& call) {
    // Stays empty if the call ends in an error. The code then takes its place, so one column of a
    // table can hold answers and refusals alike.
    std::string answer;
    const int32_t error =
        ErrorOf([&] { Send(user, form, [&] { answer = call().GetString().View(); }); });
    return error != 0 ? Format("error %ld", error) : answer;
  }

  // Adds a saved query with a single condition, that the field equals the text. It changes the
  // library, so the tests call it inside Edit and carry only its id outside.
  HDBQuery& AddEquals(uint32_t field, const char* text) const {
    HDBQuery& query = GetOrCreateLibraryQueries(library_).AddNew();
    HTarget& condition = query.AddCondition(1);
    condition.SetProperty(HDBQuery::kField, field);
    condition.SetProperty(HDBQuery::kOperator, "EQ");
    condition.SetProperty(HDBQuery::kText, text);
    return query;
  }
  // Gives the list an entry for this one user, which shuts out the others.
  void KeepFromAllBut(HDBAccess& list, uint32_t user) const {
    SetAccessFromValues(list, Form("%lu=15", user));
  }
  // The rights to do without a view, a query or a form view. A user who has such a right may
  // choose "all".
  HDBAllAccess& FreeUse() const { return GetOrCreateLibraryAllAccess(library_); }

  // Made anew for each test, as a fixture is constructed per test. The base class is constructed
  // first, so its members can be used here.
  const uint32_t name_ = MakeField("Type=String&Sort=1");
};

// One row for each command that chooses a part of the library. The three follow the same rules and
// differ only in how a part is made, how its free use and its default are set, and in their error
// codes.
struct ChoiceKind {
  const char *command, *method;
  HObject& (*add)(uint32_t library, const char* name);
  HDBAccess& (HDBAllAccess::*get_free_use)();
  void (HDBDefault::*set_default)(const HString&, uint32_t);
  // Null for form views, for which the test leaves out the steps with scripts.
  uint32_t ScriptSettings::*in_script;
  // The first answers a choice that is not allowed, the second the case that nothing was asked for
  // and the user may use nothing.
  const char *denied, *none_usable;
};

const ChoiceKind kChoiceKinds[] = {
    {"View", "CheckViewID",
     [](uint32_t library, const char* name) -> HObject& {
       return GetLibraryView(GetLibraryRoot(library), CreateLibraryView(library, name));
     },
     &HDBAllAccess::GetOrCreateViewAccess, &HDBDefault::SetViewID, &ScriptSettings::view,
     "error 13751", "error 13753"},
    {"Query", "CheckQueryID",
     [](uint32_t library, const char*) -> HObject& {
       return GetOrCreateLibraryQueries(library).AddNew();
     },
     &HDBAllAccess::GetOrCreateQueryAccess, &HDBDefault::SetQueryID, &ScriptSettings::query,
     "error 13741", "error 13742"},
    {"FormView", "CheckFieldLayoutID",
     [](uint32_t library, const char* name) -> HObject& {
       return GetLibraryFormView(GetLibraryRoot(library), CreateFormView(library, name));
     },
     &HDBAllAccess::GetOrCreateFieldLayoutAccess, &HDBDefault::SetFormViewID, nullptr,
     "error 13852", "error 13853"},
};

// Taro may do without, and use the first. Hanako may use the other two, and jiro nothing.
TEST_F(LibraryCommands, ChooseAViewQueryOrFormViewThatTheUserMayUse) {
  // The rules are the same for each kind, and the trace names the one that broke them.
  for (const ChoiceKind& kind : kChoiceKinds) {
    SCOPED_TRACE(kind.method);
    std::vector<uint32_t> parts;
    Edit([&] {
      KeepFromAllBut((FreeUse().*kind.get_free_use)(), taro_);
      for (const auto& [name, user] : {std::pair{"a", "taro"}, {"b", "hanako"}, {"c", "hanako"}}) {
        HObject& part = kind.add(library_, name);
        OpenOnlyTo(part, user);
        parts.push_back(part.GetOID());
      }
    });
    // An empty value means that the caller named no part or no script.
    const auto check = [&](const char* user, const HValue& wanted = {}, const HValue& script = {}) {
      return Ask(user, "", [&] {
        return CallCommand(kind.command, kind.method, {wanted, script});
      });
    };
    const auto id = [&](size_t place) { return std::to_string(parts[place]); };

    // The word is understood in any case of letters, but it asks for free use, which hanako lacks.
    EXPECT_EQ(check("taro", "ALL"), "all");
    EXPECT_EQ(check("hanako", "all"), kind.denied);
    EXPECT_EQ(check("hanako", parts[2]), id(2));
    EXPECT_EQ(check("hanako", parts[0]), kind.denied);
    // The id is that of a field, so it names no part at all. That is a different error from a part
    // that is denied.
    EXPECT_EQ(check("taro", name_), "error 501");
    // With nothing asked for, free use comes first and then the first part that the user may use:
    // "all" for taro, b for hanako, and an error for jiro.
    EXPECT_EQ(check("taro"), "all");
    EXPECT_EQ(check("hanako"), id(1));
    EXPECT_EQ(check("jiro"), kind.none_usable);

    // The default c goes before hanako's first usable part, b. Taro may not use c, and the default
    // is passed over for him without an error.
    Edit([&] { (GetOrCreateLibraryDefault(library_).*kind.set_default)("", parts[2]); });
    EXPECT_EQ(check("hanako"), id(2));
    EXPECT_EQ(check("taro"), "all");
    if (!kind.in_script) continue;

    const auto add_script = [&](uint32_t part) {
      // The id in the name keeps the two scripts of a kind apart, with 0 for the one without a
      // part.
      ScriptSettings settings{.name = HString::Formatted("%s %lu", kind.command, part)};
      settings.*kind.in_script = part;
      return Edit([&] { return AddLibraryScript(library_, settings).GetOID(); });
    };
    // What is asked for goes before the script's part, and that goes before the default: hanako
    // gets b, although the default is c. A script's part that the user may not use is an error and
    // is not replaced. A script without a part asks for "all", so hanako is denied instead of
    // getting her default.
    const uint32_t with_part = add_script(parts[1]), without = add_script(0);
    EXPECT_EQ(check("hanako", "", with_part), id(1));
    EXPECT_EQ(check("hanako", parts[2], with_part), id(2));
    EXPECT_EQ(check("taro", "", with_part), kind.denied);
    EXPECT_EQ(check("taro", "", without), "all");
    EXPECT_EQ(check("hanako", "", without), kind.denied);
    EXPECT_EQ(check("taro", "", parts[0]), "error 501");
  }
}

TEST_F(LibraryCommands, ListAPlainViewForAUserWhoIsLimitedToFormViews) {
  Add(For(name_, "#=apple"));
  const uint32_t view = Edit([&] {
    // Only hanako may now do without a form view, so taro is limited to form views. The list
    // through a plain view has to open for him all the same.
    KeepFromAllBut(FreeUse().GetOrCreateFieldLayoutAccess(), hanako_);
    CreateFormView(library_, "Short");
    const uint32_t id = CreateLibraryView(library_, "Names");
    // The view shows the name, so finding "apple" on the page proves that the record itself was
    // listed.
    AddViewColumn(Root(), GetLibraryView(Root(), id), name_);
    return id;
  });
  Phone phone(site_);
  phone.LogIn("taro");
  const Answer list = phone.Get(Format("p=db/list&DID=%lu&VID=%lu", library_, view));
  EXPECT_EQ(list.error, 0);
  EXPECT_TRUE(list.Shows("apple"));
}

TEST_F(LibraryCommands, MatchARecordByTheFirstSearchThatIsGiven) {
  const uint32_t secret = MakeField("Type=String");
  const uint32_t number = Add(Format("%lu=red+apple&%lu=rotten", name_, secret));
  // From here on taro may not read the field. A search for "rotten" must not match for him, or the
  // answer would tell him what the field holds.
  Edit([&] { OpenOnlyTo(Field(secret), "hanako"); });
  const auto store = [&](uint32_t field, const char* text) {
    return Edit([&] { return AddEquals(field, text).GetOID(); });
  };
  // Stores a draft of a search for the words, and returns the key by which the command finds it.
  const auto save = [&](const char* words) {
    site_.PassTime(1);  // for another key
    return site_.Post("taro", [&] {
      const HString key = HDBTempFileKey().GetText();
      HDBSearchDraft draft;
      draft.SetFromSearchText(words);
      draft.Save(key);
      return key;
    });
  };
  // The saved query goes first, then the words, then the draft, and the first one given decides
  // alone. The query for "red apple" matches although the words say "pear", and the query for
  // "pear" does not match although the words say "apple".
  const struct {
    // The id of a saved query, or 0 for none. One without conditions counts as given and matches
    // nothing.
    uint32_t query;
    // Words may come in any order and case, with a wide space between them, and all have to occur.
    // In quotes they must stand in that order, so "apple red" does not match "red apple". A lone
    // space counts as no words.
    const char* words;
    // The key of a draft, empty for none. A key that leads to no draft matches nothing, and is not
    // treated like a missing search.
    HString draft;
    const char* answer;
  } cases[] = {
      {0, "", "", "1"},
      {store(name_, "red apple"), "pear", "", "1"},
      {store(name_, "pear"), "apple", "", ""},
      {store(secret, "rotten"), "", "", ""},
      {Edit([&] { return GetOrCreateLibraryQueries(library_).AddNew().GetOID(); }), "", "", ""},
      {0, "apple　RED", save("pear"), "1"},
      {0, "apple pear", "", ""},
      {0, "\"apple red\"", "", ""},
      {0, " ", "", "1"},
      {0, "rotten", "", ""},
      {0, "", save("apple"), "1"},
      {0, "", save("pear"), ""},
      {0, "", "../expired", ""},
  };
  for (const auto& test : cases) {
    const auto match = [&] {
      // The query is looked up inside the request that uses it. Id 0 finds none, and an empty
      // value is passed instead.
      HObject* query = GetLibraryQueries(library_)->FindQuery(test.query);
      return CallCommand("Record", "MatchCondition",
                         {number, query ? HValue(query) : HValue(), test.words, test.draft});
    };
    // The loop variable has to stay a reference, as its distance from the start of the array gives
    // the number of the case.
    EXPECT_EQ(Ask("taro", "", match), test.answer) << "case " << &test - cases;
  }
  EXPECT_EQ(Ask("taro", "", [&] { return CallCommand("Record", "MatchCondition", {number + 1}); }),
            "error 13726");
}

// Hanako reads all, and taro reads and writes his own. Boss edits the design, and so reads too.
TEST_F(LibraryCommands, AskTheRightToTheRecordBeforeTheyChangeIt) {
  const TaskFields task{
      .worker = MakeField("Type=User"), .status = MakeField("Type=Select"), .subject = name_};
  // Both records are added before the rights are narrowed below. What counts later is who created
  // them.
  const uint32_t own = Add("", "taro"), foreign = Add("", "jiro");
  Edit([&] {
    ConfigureTask(library_, task);
    SetTaskStatuses(library_, "open", "done");
    ToggleRecordComments(library_);
    // Takes the library from everyone, then gives reading to hanako, and reading and writing to
    // each user for the records that he created.
    SetLibraryAccessEntry(library_, "All", 0);
    SetLibraryAccessEntry(library_, hanako_, HDBRights::kRead);
    SetLibraryAccessEntry(library_, "Creator", HDBRights::kReadWrite);
  });
  const struct {
    const char* user;
    uint32_t record;
    // Commenting asks only for the right to read, so hanako and boss may comment on a record that
    // they may not change. Code 13722 means that the user may not even read it, 13723 that he may
    // read but not write.
    const char *changing, *commenting;
  } cases[] = {
      {"taro", own, "", ""},
      {"taro", foreign, "error 13722", "error 13722"},
      {"hanako", own, "error 13723", ""},
      {"boss", own, "error 13723", ""},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(Format("%s, record %lu", test.user, test.record));
    const std::string form = Format("RID=%lu&IFID=%lu&NewComment=seen", test.record, name_);
    // With the lock in hand, as if the right had been withdrawn during the edit.
    const auto save = [&](const char* command, const char* method) {
      return Ask(test.user, form, [&] {
        Record(test.record).AcquireEditLock("");
        return CallCommand(command, method);
      });
    };
    EXPECT_EQ(save("Record", "Modify"), test.changing);
    EXPECT_EQ(save("Task", "Handle"), test.changing);
    // The record that counts is the one that is given, whichever the request names.
    const auto lock = [&] {
      CallCommand("Record", "Lock", {&Record(test.record)});
      return CallCommand("Record", "Unlock", {&Record(test.record)});
    };
    // The request names taro's own record, which he may change. For the foreign one the refusal
    // therefore shows that the argument decides.
    EXPECT_EQ(Ask(test.user, Format("RID=%lu", own), lock), test.changing);
    // AddComment returns the key of the new comment. It goes into the request as RCID, where
    // DeleteComment looks for it.
    const auto comment = [&] {
      AddArguments({{"RCID", CallCommand("RecordComment", "AddComment")}});
      return CallCommand("RecordComment", "DeleteComment");
    };
    EXPECT_EQ(Ask(test.user, form, comment), test.commenting);
  }

  const std::string key = Ask("taro", Format("RID=%lu&NewComment=mine", own),
                              [] { return CallCommand("RecordComment", "AddComment"); });
  // Names the record and the comment separately, so that a comment can be asked for under a record
  // to which it does not belong.
  const auto remove = [&](const char* user, uint32_t record) {
    return Ask(user, Format("RID=%lu&RCID=%s", record, key),
               [] { return CallCommand("RecordComment", "DeleteComment"); });
  };
  // Jiro may not read taro's record. He may read his own, but the comment is not there, so it is
  // not found. Hanako may read the record, but the comment is not hers.
  EXPECT_EQ(remove("jiro", own), "error 13722");
  EXPECT_EQ(remove("jiro", foreign), "error 501");
  EXPECT_EQ(remove("hanako", own), "error 13738");
}

TEST_F(LibraryCommands, ModifyOnlyTheFieldsThatTheFormNames) {
  const uint32_t second = MakeField("Type=String"), third = MakeField("Type=String");
  const uint32_t number = Add(Format("%lu=a&%lu=b&%lu=c", name_, second, third));
  const auto modify = [&](const std::string& form) {
    Send("taro", Format("RID=%lu&%s", number, form), [&] {
      CallCommand("Record", "Lock", {&Record(number)});
      CallCommand("Record", "Modify");
    });
    return Format("%s,%s,%s", Value(number, name_).GetString(), Value(number, second).GetString(),
                  Value(number, third).GetString());
  };
  // The third field is named but has no value in the form, so it is emptied. The second has the
  // value y but is not named, so it keeps b.
  EXPECT_EQ(modify(Format("IFID=%lu&IFID=%lu&%lu=x&%lu=y", name_, third, name_, second)), "x,b,");
  // No IFID limits this form, so the fields that it leaves out are emptied: x and b are gone, and
  // only z is there.
  EXPECT_EQ(modify(For(third, "#=z")), ",,z");
}

TEST_F(LibraryCommands, LetOnlyTheEditorsOfItsOwnLibraryBreakALock) {
  const uint32_t number = Add("");
  // Makes hanako an editor, but of a library that does not hold the record.
  const uint32_t hanakos = site_.Post("hanako", [] { return MakeLibrary("Hers"); });
  site_.Post("taro", [&] { Record(number).AcquireEditLock(""); });
  const auto stays_locked = [&](const char* user, const char* method, uint32_t library) {
    return site_.Post(user, [&] {
      // The request may name another library than the record's, which is what the third check
      // below is about.
      AddArguments({{"DID", library}});
      CallCommand("Record", method, {&Record(number)});
      return Record(number).IsEditLocked();
    });
  };
  // Unlock does not release the lock of another user, not even for an editor of the library.
  EXPECT_TRUE(stays_locked("boss", "Unlock", library_));
  EXPECT_TRUE(stays_locked("hanako", "ForcedUnlock", library_));
  // She edits the library that the request names, yet the lock stays, as the record lies in
  // another one.
  EXPECT_TRUE(stays_locked("hanako", "ForcedUnlock", hanakos));
  // Has to come last, since it breaks the lock that the checks above need.
  EXPECT_FALSE(stays_locked("boss", "ForcedUnlock", library_));
}

TEST_F(LibraryCommands, FindARelatedRecordOnlyForWhoMayReadWhatItShows) {
  uint32_t other = 0, shown = 0, lookup = 0;
  Edit([&] {
    other = MakeLibrary("Customers");
    const uint32_t key = CreateField(other, Form("Type=String&Name=Key"));
    shown = CreateField(other, Form("Type=String&Name=City"));
    AddRecord(other, {{key, "a"}});
    AddRecord(other, {{key, "b"}});
    // Ties a record of the library to the customer whose key equals its name. The field made next
    // shows that customer's city.
    const uint32_t relation = AddFieldRelation(library_, {.name = "Customer",
                                                          .key_field = name_,
                                                          .related_library = other,
                                                          .related_key_field = key});
    lookup = CreateField(library_, Form("Type=Relation&Name=C&RLID=%lu&RFID=%lu", relation, shown));
  });
  // "b" is the key of the second customer, hence the number 2 below. No customer has the key "c".
  const uint32_t number = Add(For(name_, "#=b")), unmatched = Add(For(name_, "#=c"));
  const auto find = [&](const char* user, uint32_t field, uint32_t record) {
    return Ask(user, "", [&] {
      HObject* related =
          CallCommand("Relation", "RelationRecord", {library_, field, record}).GetObject();
      // Read while the request still runs. No related record gives an empty answer and not an
      // error.
      return related ? related->GetProperty("RNumber") : HValue();
    });
  };
  EXPECT_EQ(find("taro", lookup, number), "2");
  EXPECT_EQ(find("taro", lookup, unmatched), "");
  // Neither a record that does not exist nor, on the next line, a field that is no relation is an
  // error. Both find nothing.
  EXPECT_EQ(find("taro", lookup, unmatched + 1), "");
  EXPECT_EQ(find("taro", name_, number), "");
  // Once the city is closed to taro, the record that it comes from is no longer found for him,
  // though its key still matches.
  Edit([&] { OpenOnlyTo(dbapp::GetField(GetLibraryRoot(other), shown), "hanako"); });
  EXPECT_EQ(find("taro", lookup, number), "");
  EXPECT_EQ(find("hanako", lookup, number), "2");
}

// Where a list begins would else tell how the head's value compares with those that one knows.
TEST_F(LibraryCommands, BeginNoListAtARecordThatTheUserMayNotRead) {
  const uint32_t kind = MakeField("Type=String&Sort=1");
  const auto add = [&](const char* user, const char* name) {
    return Add(Format("%lu=%s&%lu=%s", name_, name, kind, user), user);
  };
  for (const char* name : {"b", "d", "f"}) add("taro", name);
  const uint32_t low = add("jiro", "c"), high = add("jiro", "e");
  // The query picks by kind the records that taro adds himself. In the order of their names these
  // are b (1), the two d (2 and 7) and f (3).
  const uint32_t query = Edit([&] { return AddEquals(kind, "taro").GetOID(); });
  // Has the same name as two of taro's records, so the name alone cannot tell them apart.
  const uint32_t twin = add("jiro", "d");
  add("taro", "d");
  // A list can begin at a record given by its number, its id or both. Number 0 with an empty id
  // begins it at the start.
  const auto open_list = [&](uint32_t head, const HValue& head_id, bool by_query) {
    const HValue search = by_query ? HValue(GetLibraryQueries(library_)->FindQuery(query)) : "";
    HObject* list =
        CallCommand("Record", "GetRowSet", {library_, name_, "n", head, head_id, search})
            .GetObject();
    // With two rows, taro's four records fill two pages.
    list->SetProperty("Rows", 2);
    return list;
  };
  const auto expect_no_difference = [&] {
    for (const bool by_query : {false, true}) {
      site_.Get("taro", [&] {
        HObject* list = open_list(0, "", by_query);
        const Numbers first = ListPage(list);
        // The next page begins where the first one says. Number and id together pick the right one
        // of the two d, so the page holds the d that the first did not show, and then f.
        list = open_list(list->GetProperty("Next").GetDWord(), list->GetProperty("NID"), by_query);
        EXPECT_THAT(ListPage(list), testing::ElementsAre(testing::Ne(first.back()), 3));
        EXPECT_EQ(list->GetProperty("Prev").GetDWord(), 1);
        EXPECT_EQ(ListPage(open_list(3, "", by_query)), Numbers{3});

        // The records c and e lie at different places in the order, but as heads both must give
        // the same first page as no head at all.
        EXPECT_EQ(ListPage(open_list(low, "", by_query)), first);
        EXPECT_EQ(ListPage(open_list(high, Record(high).GetOID(), by_query)), first);
        // Number 2 is taro's own record, but the id is that of jiro's d, and the pair is treated
        // like a head that he may not read.
        EXPECT_EQ(ListPage(open_list(2, Record(twin).GetOID(), by_query)), first);
      });
    }
  };
  // Taro may not do without a query now, so the only one there limits him to his records, even if
  // he asks for no search.
  Edit([&] { KeepFromAllBut(FreeUse().GetOrCreateQueryAccess(), hanako_); });
  expect_no_difference();
  // Now he needs no query, and the rights to the records do the limiting: each user reads only
  // what he created.
  Edit([&] {
    KeepFromAllBut(FreeUse().GetOrCreateQueryAccess(), taro_);
    SetLibraryAccessEntry(library_, "All", 0);
    SetLibraryAccessEntry(library_, "Creator", HDBRights::kRead);
  });
  expect_no_difference();
}

}  // namespace
