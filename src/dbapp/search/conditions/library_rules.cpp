/*
 * Offers the searches of this folder through the HDBLibraryRules interface. Text and query
 * searches come from the factory as bare pointers, and Borrow wraps them so that the caller owns
 * an ordinary condition whose end also ends the tree in the factory. Conditions for notification
 * rules and formats are built directly and never enter the factory.
 */
#include "dbapp/search/conditions/library_rules.h"

#include "dbapp/core/access/rights.h"
#include "dbapp/core/library.h"
#include "dbapp/schema/formats/condition_formats.h"
#include "dbapp/schema/notices/notification_condition.h"
#include "dbapp/search/conditions/condition_factory.h"
#include "dbapp/search/conditions/rule_conditions.h"

using namespace dbapp;

namespace {

HDBSearchConditionFactory& Factory() { return HDBSearchConditionFactory::GetInstance(); }
HTarget& ReadRoot(uint32_t library) { return GetLibraryRoot(library, LibraryMode::kRead); }
FieldRights ToRights(bool check) { return check ? FieldRights::kCheck : FieldRights::kIgnore; }

// A tree of the factory, which is released with this object.
class BorrowedTree : public HDBSearchCondition {
 public:
  // The root must come from the factory, since the destructor hands it back there.
  explicit BorrowedTree(HDBSearchCondition& root) : root_(&root) {}
  ~BorrowedTree() override { Factory().Release(root_); }
  // A copy would share root_, and the first of the two to go would leave the other with a released
  // tree.
  BorrowedTree(const BorrowedTree&) = delete;
  BorrowedTree& operator=(const BorrowedTree&) = delete;

  bool Evaluate(HObject* record) override { return root_->Evaluate(record); }

 private:
  HDBSearchCondition* root_;
};

// Null stays null, so that callers can still tell a search that says nothing from a real one.
Condition Borrow(HDBSearchCondition* root) {
  return root ? std::make_unique<BorrowedTree>(*root) : nullptr;
}

class LibraryRules : public HDBLibraryRules {
 public:
  Condition CreateFromTextList(uint32_t library, const std::vector<HString>& words,
                               bool check_rights) override {
    return Borrow(Factory().CreateFromTextList(library, words, ToRights(check_rights)));
  }

  Condition CreateFromText(uint32_t library, const HString& text, bool check_rights) override {
    return Borrow(Factory().CreateFromText(library, text, ToRights(check_rights)));
  }

  Condition CreateFromQuery(uint32_t library, HObject* query, bool check_rights) override {
    if (!query) return nullptr;
    return Borrow(Factory().CreateFromQuery(library, *query, ToRights(check_rights)));
  }

  Condition CreateFromNotificationRule(uint32_t library, HObject& rule) override {
    // The cast is to a reference, so a rule of another class raises std::bad_cast rather than
    // giving null.
    return BuildSearchCondition(ReadRoot(library), dynamic_cast<HDBNotificationCondition&>(rule));
  }

  Condition CreateFromConditionFormat(uint32_t library, HObject& format) override {
    return BuildFormatCondition(ReadRoot(library), dynamic_cast<HDBConditionFormat&>(format));
  }

  bool HasEditAccess(uint32_t library) override { return HasEditAccessById(library); }

  std::optional<bool> IsQueryDenied(uint32_t library, uint32_t user) override {
    return IsLimitedToQueries(ReadRoot(library), user);
  }

  // Field rights are checked here in every case, and for the given user rather than the visitor
  // unless that is 0. A query without conditions leaves a null in the list.
  std::vector<Condition> CreatePermittedQueries(uint32_t library, uint32_t user) override {
    std::vector<Condition> permitted;
    for (HDBQuery* query : ListMembers<HDBQuery>(GetLibraryQueriesOf(ReadRoot(library)))) {
      if (query->IsDenied(user)) continue;
      permitted.push_back(
          Borrow(Factory().CreateFromQuery(library, *query, FieldRights::kCheck, user)));
    }
    return permitted;
  }
};

}  // namespace

void RegisterLibraryRules() {
  // Register gets the address of this object, so it has to last as long as the program. A second
  // call passes the same one.
  static LibraryRules rules;
  HDBLibraryRules::Register(&rules);
}
