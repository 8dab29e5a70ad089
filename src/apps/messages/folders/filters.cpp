/*
 * Chooses a folder for an incoming message and stores the user's copy there. FindFilterFolder
 * walks the filters in list order and takes the first that matches; the conditions are tested on a
 * draft, which supplies subject and writer, while receivers are read from the message itself.
 * FileCopyByFilters then turns the draft into a stored element. Saving goes through SaveFilter for
 * new and changed filters alike, and it sets the flag without which neither kind of filter
 * matches.
 */
#include "apps/messages/folders/filters.h"

#include <algorithm>
#include <optional>

#include "apps/messages/folders/elements.h"
#include "apps/messages/folders/folders.h"
#include "apps/messages/folders/trash.h"
#include "apps/objects/filter_rules.h"
#include "objectdb/model/container_list.h"
#include "objectdb/model/relation.h"
#include "server/input.h"
#include "server/relations.h"
#include "server/stored.h"
#include "system/data_system.h"

using namespace filters;
using namespace messages;

namespace {

constexpr char kFilters[] = "Filters";
constexpr char kAppliesToMessages[] = "Message";

// Nothing for an element without a message that has receivers.
std::optional<std::vector<HString>> ListReceiverNames(HObject& element) {
  HTarget* message =
      IsMessageElement(element) ? FindMessageFor(MessageAddress::OfCopy(element)) : nullptr;
  if (!message || !message->GetObject(key::kReceiverIds) ||
      !message->GetObject(key::kReceiverNames)) {
    return std::nullopt;
  }
  std::vector<HString> names;
  // The names are stored under the receivers' ids, so they are looked up one by one in the order
  // of the ids.
  for (const uint32_t id : ListIds(message->GetObject(key::kReceiverIds))) {
    names.push_back(RecordValue(*message, key::kReceiverNames, id).GetString());
  }
  return names;
}

bool Holds(const Condition& condition, HObject& element) {
  const auto matches = [&condition](const HString& value) {
    return MatchCondition(value, condition.pattern, condition.operation);
  };
  if (IsSameName(condition.field, key::kSubject)) return matches(GetText(element, key::kSubject));
  if (IsSameName(condition.field, "From")) return matches(GetText(element, key::kCreator));
  // An unknown operation is refused here, before the question whether it is negative picks between
  // all and any.
  if (!IsSameName(condition.field, "To") || !IsKnownOperation(condition.operation)) return false;
  const auto names = ListReceiverNames(element);
  if (!names) return false;
  // With receivers Anna and Bert, a condition that excludes Anna must fail although Bert passes
  // it, so a negative operation has to hold for both. For an empty list of receivers a negative
  // condition holds and a positive one does not.
  return IsNegativeOperation(condition.operation) ? std::ranges::all_of(*names, matches)
                                                  : std::ranges::any_of(*names, matches);
}

}  // namespace

HContainerList& GetPersonalFilters() {
  return GetOrCreateChild<HContainerList>(GetPersonalCabinet(), kFilters);
}

HTarget& FindFilterFolder(HObject& element) {
  HListWalk filters(AsCollection(GetPersonalCabinet().GetObject(kFilters)));
  while (HObject* filter = filters.Next()) {
    HTarget* folder = FindRelated(filter, key::kFolder);
    // A filter that has lost its folder is skipped, and the search goes on with the next one.
    if (!folder || (IsFolder(folder, FixedFolder::kTrash) && !IsPersonalTrashUsed())) continue;
    // The mere presence of the old operation property marks an older filter, whatever its value.
    const bool is_older = HasValue(*filter, kOldOperation);
    if (is_older ? MatchLegacyFilter(element, *filter) : MatchFilterConditions(element, *filter)) {
      return *folder;
    }
  }
  return GetPersonalFixedFolder(FixedFolder::kInbox);
}

HTarget& FileCopyByFilters(HTarget& draft) {
  HTarget& folder = FindFilterFolder(draft);
  const bool is_thrown_away = IsFolder(&folder, FixedFolder::kTrash);
  if (is_thrown_away) {
    GetDBDataSystem().TryToWriteStore("Message");  // the message notes who has thrown it away
    // The result is not needed. The lookup is made here so that a store which cannot be read is
    // noticed before the copy exists.
    FindMessageFor(MessageAddress::OfCopy(draft));
  }
  HTarget& copy = CreateFolderElement(ElementType::kMessage, draft.GetProperty(key::kCreated),
                                      draft.GetProperty(key::kModified));
  draft.CopyPropertiesTo(&copy);
  if (is_thrown_away) {
    MoveElementToTrash(copy, GetPersonalFixedFolder(FixedFolder::kInbox).GetOID());
  } else {
    FileFolderElement(copy, folder);
  }
  return copy;
}

bool MatchFilterConditions(HObject& element, HObject& filter) {
  return HasFlag(filter, kAppliesToMessages) &&
         IsMet(ReadRule(filter, NoPattern::kNeverHolds),
               [&element](const Condition& condition) { return Holds(condition, element); });
}

bool MatchLegacyFilter(HObject& element, HObject& filter) {
  static constexpr const char* kFields[] = {key::kSubject, "From"};
  const Rule rule = ReadOldRule(filter, kFields);
  const auto holds = [&element](const Condition& condition) { return Holds(condition, element); };
  // In an older filter the conditions on subject and writer must all hold, and the receiver is an
  // additional demand below.
  if (!HasFlag(filter, kAppliesToMessages) || !std::ranges::all_of(rule.conditions, holds)) {
    return false;
  }
  const HString to = GetText(filter, "To");
  // Without a receiver text, a filter with no conditions at all would match every message, as
  // all_of is true for an empty list. With one, the receiver alone may decide.
  if (to.IsEmpty()) return !rule.conditions.empty();
  const auto names = ListReceiverNames(element);
  return names && std::ranges::any_of(
                      *names, [&to](const HString& name) { return name.FindNoCase(to) >= 0; });
}

void SaveFilter(HTarget& filter, const MessageForm& form, uint32_t folder_id) {
  const HString name = form.GetText(key::kName);
  RequireNonBlankText(name.View());
  StoreNamedRule(
      filter, name, form.GetFields(),
      ReadChangedRule(form.GetFields(), filter, kErrorTooManyConditions, NoPattern::kNeverHolds));
  filter.SetProperty(kAppliesToMessages, true);

  // Folder 0 makes a new folder with the filter's name directly under the root, since parent 0
  // means the root there.
  HFolder& folder = GetPersonalFolder(folder_id != 0 ? folder_id : AddPersonalFolder(name, {}, 0));
  if (IsFolder(&folder, FixedFolder::kTrash)) throw HQXException(kErrorFilterIntoTrash);
  LinkFolder(filter, folder);
}

uint32_t AddFilter(const MessageForm& form, uint32_t folder_id) {
  HTarget& filter = AddMember(GetPersonalFilters());
  SaveFilter(filter, form, folder_id);
  return filter.GetOID();
}

void ModifyFilter(uint32_t filter_id, const MessageForm& form, uint32_t folder_id) {
  SaveFilter(RequireClass<HTarget>(GetPersonalFilters().GetByOID(filter_id)), form, folder_id);
}

bool RemoveFilter(uint32_t filter_id) { return GetPersonalFilters().RemoveByOID(filter_id); }
