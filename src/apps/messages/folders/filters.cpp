#include "apps/messages/folders/filters.h"

#include <algorithm>
#include <optional>

#include "apps/messages/folders/elements.h"
#include "apps/messages/folders/folders.h"
#include "apps/messages/folders/trash.h"
#include "objectdb/model/container_list.h"
#include "objectdb/model/relation.h"
#include "server/input.h"
#include "server/relations.h"
#include "server/stored.h"
#include "system/data_system.h"

using namespace messages;

namespace {

constexpr char kFilters[] = "Filters";
constexpr char kAppliesToMessages[] = "Message";
constexpr char kMatchesAny[] = "OR";
constexpr char kConditionCount[] = "ConditionCount";
constexpr char kOlderOperator[] = "SubjectExpr";
constexpr int32_t kMostConditions = 1000;

struct Operator {
  bool (*holds)(std::string_view value, std::string_view text);
  bool is_negated;
};
bool Contains(std::string_view value, std::string_view text) {
  return text.empty() ? value.empty() : value.find(text) != std::string_view::npos;
}
bool BeginsWith(std::string_view value, std::string_view text) {
  return text.empty() ? value.empty() : value.starts_with(text);
}
constexpr Named<Operator> kOperators[] = {
    {"CO", {Contains, false}},   {"NCO", {Contains, true}},   {"SA", {IsSameName, false}},
    {"NSA", {IsSameName, true}}, {"BE", {BeginsWith, false}},
};

HString GetNumberedName(const char* word, int32_t number) {
  return HString::Formatted("%s%ld", word, number);
}

struct Condition {
  HString field;
  HValue text;
  HString op;

  // From a filter or a form.
  template <class Get>
  Condition(int32_t number, Get get)
      : field(get(GetNumberedName("Type", number)).GetString()),
        text(get(GetNumberedName("Text", number))),
        op(get(GetNumberedName("Expr", number)).GetString()) {}

  // What a form sends when nothing was filled in.
  bool IsBlank() const { return field == key::kSubject && text.IsEmpty() && op == "CO"; }
};

// Nothing for an element without a message that has receivers.
std::optional<std::vector<HString>> ListReceiverNames(HObject& element) {
  HTarget* message =
      IsMessageElement(element) ? FindMessageFor(MessageAddress::OfCopy(element)) : nullptr;
  if (!message || !message->GetObject(key::kReceiverIds) ||
      !message->GetObject(key::kReceiverNames)) {
    return std::nullopt;
  }
  std::vector<HString> names;
  for (const uint32_t id : ListIds(message->GetObject(key::kReceiverIds))) {
    names.push_back(RecordValue(*message, key::kReceiverNames, id).GetString());
  }
  return names;
}

bool Holds(const Condition& condition, HObject& element) {
  const Operator* op = FindNamed(kOperators, condition.op.View());
  if (!op || condition.text.GetType() == HValue::kNone) return false;
  const HString text = condition.text.GetString();
  const auto matches = [&](const HString& value) {
    return MatchFilterText(value.View(), text.View(), condition.op.View());
  };
  const std::string_view field = condition.field.View();
  if (IsSameName(field, key::kSubject)) return matches(GetText(element, key::kSubject));
  if (IsSameName(field, "From")) return matches(GetText(element, key::kCreator));
  const auto names = IsSameName(field, "To") ? ListReceiverNames(element) : std::nullopt;
  if (!names) return false;
  return op->is_negated ? std::ranges::all_of(*names, matches)
                        : std::ranges::any_of(*names, matches);
}

void StoreConditions(HTarget& filter, const MessageForm& form, int32_t most) {
  const int32_t count = form.Get(kConditionCount).GetLong();
  const auto get = [&form](const HString& name) { return form.Get(name); };
  if (count == 1 && Condition(0, get).IsBlank()) return;
  if (count > most) throw HQXException(kErrorTooManyConditions);
  for (int32_t number = 0; number < count; ++number) {
    for (const char* word : {"Type", "Text", "Expr"}) {
      const HString name = GetNumberedName(word, number);
      // An empty text is one to compare with, unlike a missing one.
      if (const HValue value = get(name); value.GetType() != HValue::kNone) {
        filter.PutProperty(name, value);
      }
    }
  }
  filter.SetProperty(kConditionCount, count);
}

}  // namespace

HContainerList& GetPersonalFilters() {
  return RequireClass<HContainerList>(
      GetOrCreateObject(&GetPersonalCabinet(), kFilters, kAnyView, HContainerList::kClassName));
}

HTarget& FindFilterFolder(HObject& element) {
  HListWalk filters(AsCollection(GetPersonalCabinet().GetObject(kFilters)));
  while (HObject* filter = filters.Next()) {
    HTarget* folder = FindRelated(filter, key::kFolder);
    if (!folder || (IsFolder(folder, FixedFolder::kTrash) && !IsPersonalTrashUsed())) continue;
    const bool is_older = HasValue(*filter, kOlderOperator);
    if (is_older ? MatchLegacyFilter(element, *filter) : MatchFilterConditions(element, *filter)) {
      return *folder;
    }
  }
  return GetPersonalFixedFolder(FixedFolder::kInbox);
}

void FileElementByFilters(HTarget& element) {
  HTarget& folder = FindFilterFolder(element);
  if (!IsFolder(&folder, FixedFolder::kTrash)) return FileFolderElement(element, folder);
  GetDBDataSystem().TryToWriteStore("Message");  // the message notes who has thrown it away
  MoveElementToTrash(element, GetPersonalFixedFolder(FixedFolder::kInbox).GetOID());
}

bool MatchFilterText(std::string_view value, std::string_view text, std::string_view op) {
  const Operator* found = FindNamed(kOperators, op);
  return found && found->holds(value, text) != found->is_negated;
}

bool MatchFilterConditions(HObject& element, HObject& filter) {
  const int32_t count = filter.GetProperty(kConditionCount).GetLong();
  const auto get = [&filter](const HString& name) { return filter.GetProperty(name); };
  if (!HasFlag(filter, kAppliesToMessages) || count <= 0) return false;
  if (count == 1 && Condition(0, get).IsBlank()) return false;
  const bool needs_any = HasFlag(filter, kMatchesAny);
  for (int32_t number = 0; number < count; ++number) {
    if (Holds(Condition(number, get), element) == needs_any) return needs_any;
  }
  return !needs_any;
}

bool MatchLegacyFilter(HObject& element, HObject& filter) {
  if (!HasFlag(filter, kAppliesToMessages)) return false;
  const HString subject = GetText(filter, key::kSubject);
  const HString op = GetText(filter, kOlderOperator);
  const HString from = GetText(filter, "From");
  const HString to = GetText(filter, "To");
  const bool is_usable = IsSameName(op.View(), "CO") || IsSameName(op.View(), "BE");
  if (!subject.IsEmpty() &&
      !(is_usable && MatchFilterText(GetText(element, key::kSubject), subject, op))) {
    return false;
  }
  if (!from.IsEmpty() && !Contains(GetText(element, key::kCreator), from)) return false;
  if (to.IsEmpty()) return !subject.IsEmpty() || !from.IsEmpty();
  const auto names = ListReceiverNames(element);
  return names && std::ranges::any_of(
                      *names, [&to](const HString& name) { return name.FindNoCase(to) >= 0; });
}

void SaveFilter(HTarget& filter, const MessageForm& form, uint32_t folder_id) {
  const HString name = form.GetText(key::kName);
  RequireNonBlankText(name.View());
  const int32_t most = std::max(kMostConditions, filter.GetProperty(kConditionCount).GetLong());
  filter.RemoveAllProperties();
  filter.SetProperty(key::kName, name);
  form.CopyTo(filter, {kMatchesAny});
  StoreConditions(filter, form, most);
  filter.SetProperty(kAppliesToMessages, true);

  HFolder& folder = GetPersonalFolder(folder_id != 0 ? folder_id : AddPersonalFolder(name, {}, 0));
  if (IsFolder(&folder, FixedFolder::kTrash)) throw HQXException(kErrorFilterIntoTrash);
  if (FindRelated(&filter, key::kFolder) == &folder) return;
  GetOrCreateListRelation(folder, kFilters, key::kFolder, kOneToMany);
  if (!filter.CreateRelation(key::kFolder, &folder, kFilters, kMemberOfList)) {
    throw HServerException(kErrorInternal);
  }
}

uint32_t AddFilter(const MessageForm& form, uint32_t folder_id) {
  HContainerList& filters = GetPersonalFilters();
  HTarget& filter = *filters.GetDatabase()->NewObject<HTarget>();
  if (!filters.Add(&filter)) throw HServerException(kErrorCannotMakeObject);
  SaveFilter(filter, form, folder_id);
  return filter.GetOID();
}

void ModifyFilter(uint32_t filter_id, const MessageForm& form, uint32_t folder_id) {
  SaveFilter(RequireClass<HTarget>(GetPersonalFilters().GetByOID(filter_id)), form, folder_id);
}

bool RemoveFilter(uint32_t filter_id) { return GetPersonalFilters().RemoveByOID(filter_id); }
