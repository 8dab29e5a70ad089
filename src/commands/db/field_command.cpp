/*
 * Lets pages list the fields of a library, write inputs for them, show their values and test
 * values against their choices. Most methods take a field object as their first argument and
 * answer an empty result when it is something else. ViewInputField is called for its effect and
 * answers nothing, while the others return what they find. Lists of choices are kept in the page's
 * state, because the page goes on using them after the call.
 */
#include "commands/db/field_command.h"

#include <algorithm>
#include <deque>

#include "commands/db/field_input.h"
#include "commands/db/library_request.h"
#include "dbapp/core/fields/field.h"
#include "dbapp/core/fields/time_calculator.h"
#include "dbapp/core/records/request_values.h"
#include "dbapp/core/text/number_text.h"
#include "dbapp/core/text/shown_value.h"
#include "dbapp/schema/fields/field_iterator.h"
#include "foundation/page_state.h"
#include "objectdb/model/record.h"
#include "server/stored.h"

using namespace dbapp;

namespace {

HValue ViewNumber(const HArgs& arguments) {
  // A call with more than four arguments answers nothing. The third argument is a switch that is
  // on when it is not blank.
  if (arguments.GetCount() > 4) return HValue();
  return DBFormatNumberText(arguments[0], arguments[1].GetLong(), !arguments[2].IsEmpty(),
                            arguments[3]);
}

HValue ViewFieldIterator(const HArgs& arguments) {
  HTarget& root = GetRootToRead(arguments[0].GetDWord());
  // A third argument other than 0 also lists the fields that the user may not read.
  const FieldChoice choice =
      arguments[2].GetLong() != 0 ? FieldChoice::kAll : FieldChoice::kReadable;
  return IsAll(arguments[1]) ? &NewAllFieldIterator(root, choice)
                             : &NewViewFieldIterator(root, arguments[1].GetDWord(), choice);
}

HValue ViewInputField(const HArgs& arguments) {
  static constexpr Named<InputPurpose> kPurposes[] = {
      {"Add", InputPurpose::kAdd},
      {"Reuse", InputPurpose::kReuse},
      {"Pre", InputPurpose::kPrefilled},
  };
  auto* field = GetArgument<HDBField>(arguments, 0);
  if (!field) return HValue();
  // A purpose that is not in the table, a blank one included, means editing. A misspelt "Add"
  // therefore gives an edit input and no error.
  const InputPurpose* purpose = FindNamed(kPurposes, arguments[2].GetString().View());
  WriteFieldInput({.field = *field,
                   .record = GetArgument<HRecord>(arguments, 1),
                   .purpose = purpose ? *purpose : InputPurpose::kEdit,
                   .value = arguments[3]});
  return HValue();
}

// Presents a finished vector of values as an object that pages can walk through. It answers only
// to the vector interface, and its contents do not change after construction.
class ChoiceList : public HObject, public HVector {
 public:
  explicit ChoiceList(std::vector<HValue> choices) : choices_(std::move(choices)) {}

  HView GetInterface(HInterfaceKind kind) override {
    return kind == HInterfaceKind::kVector ? HView(static_cast<HVector*>(this)) : HView();
  }
  int32_t GetCount() const override { return static_cast<int32_t>(choices_.size()); }
  // An index of -1 turns into a huge size_t, so at() throws std::out_of_range for it just as for
  // one past the end.
  HValue GetAt(int32_t index) const override { return choices_.at(static_cast<size_t>(index)); }

 private:
  std::vector<HValue> choices_;
};

HValue ListChoices(const HArgs& arguments) {
  auto* field = GetArgument<HDBField>(arguments, 0);
  if (!field) return HValue();
  // The answer points into the container. A deque leaves its elements in place when it grows at
  // the end, so lists handed out earlier stay valid; a std::vector could move them. Each call adds
  // another list.
  return &GetPageState<std::deque<ChoiceList>>().emplace_back(
      ListOfferedChoices(*field, arguments[1]));
}

HValue SentValue(const HArgs& arguments) {
  auto* field = GetArgument<HDBField>(arguments, 0);
  try {
    return field ? ReadSentInput(*field, arguments[1]) : HValue();
  } catch (const HException&) {
    return HValue();  // what was typed is no value, and no input can show it
  }
}

HValue ShownValue(const HArgs& arguments) {
  auto* field = GetArgument<HDBField>(arguments, 0);
  return field ? GetShownValue(*field, arguments[1]) : HValue();
}

// The number of arguments selects the form: a field alone, a library with a field id, or a library
// with two operands and the text of an operator.
HDBFieldType FindResultKind(const HArgs& arguments) {
  if (arguments.GetCount() < 2) {
    auto* field = GetArgument<HDBField>(arguments, 0);
    return field ? GetTimeCalcValueKindOf(*field) : HDBFieldType::kUnknown;
  }
  HTarget& root = GetRootToRead(arguments[0].GetDWord());
  if (arguments.GetCount() == 2) return GetTimeCalcValueKindById(root, arguments[1].GetDWord());
  return GetTimeCalcResultKind(root, arguments[1], arguments[2],
                               GetOperatorIndex(arguments[3].GetString().View()));
}

HValue TimeCalcResultType(const HArgs& arguments) {
  const HDBFieldType kind = FindResultKind(arguments);
  // Date spans are named here and do not go through GetFieldTypeName. An unknown kind gives an
  // empty text.
  if (kind == HDBFieldType::kDateSpan) return "DateSpan";
  return kind == HDBFieldType::kUnknown ? "" : GetFieldTypeName(kind);
}

HValue ContainsMenu(const HArgs& arguments) {
  const HString text = arguments[1].GetString();
  // Both sides are compared as texts, so a choice stored as the number 5 matches the text "5".
  return TrueOrEmpty(std::ranges::any_of(ListValues(arguments[0].GetObject()),
                                         [&](auto& choice) { return choice.GetString() == text; }));
}

HValue ContainsUserMenu(const HArgs& arguments) {
  auto* field = GetArgument<HDBField>(arguments, 0);
  // A blank user is answered before the lookup, so it is never compared with the field's users as
  // an empty name.
  if (!field || arguments[1].IsEmpty()) return HValue();
  auto* user = GetArgument<HTarget>(arguments, 1);
  // A user object is looked for among the field's users; any other value is taken as a name.
  return TrueOrEmpty(user ? FieldUsersContain(*field, *user)
                          : FieldUsersContainName(*field, arguments[1].GetString()));
}

constexpr Named<HCommandBase::Method> kMethods[] = {
    {"ViewNumber", ViewNumber},         {"ViewFieldIterator", ViewFieldIterator},
    {"ViewInputField", ViewInputField}, {"TimeCalcResultType", TimeCalcResultType},
    {"ContainsMenu", ContainsMenu},     {"ContainsUserMenu", ContainsUserMenu},
    {"Choices", ListChoices},           {"SentValue", SentValue},
    {"ShownValue", ShownValue},
};

}  // namespace

// The table has static storage, so the span that the base class keeps stays valid as long as the
// command exists.
HDBFieldCommand::HDBFieldCommand() : HCommandBase(kMethods) {}
