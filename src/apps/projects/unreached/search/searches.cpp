/*
 * Lets searches look at what an object does not hold as one plain property: its comments, the
 * names of its members and readers, and the values of its project's items. MatchSpecial tests a
 * word and JudgeSpecial a detailed condition, and both answer nullopt for a key they do not
 * handle, which differs from false for no match. JudgeSpecial also remembers which comment met the
 * condition, and the GetProperty of both searches tells it to the page.
 */
#include "apps/projects/unreached/search/searches.h"

#include "apps/comments/comment_thread.h"
#include "apps/projects/store.h"
#include "apps/users/membership.h"
#include "foundation/text/text_checks.h"
#include "foundation/text/text_keys.h"
#include "objectdb/stores/database.h"
#include "server/stored.h"

using namespace projects;

namespace {

using Values = std::vector<HValue>;

// An object without a list of comments counts as having none.
std::vector<uint32_t> ListCommentIds(HObject& document) {
  const auto* list = dynamic_cast<HContainerList*>(document.GetObject(comments::kComments));
  return list ? list->GetOIDs() : std::vector<uint32_t>();
}

// A search keeps no comment in memory that it has loaded itself.
HValue ReadComment(HObject& document, uint32_t comment_id) {
  bool newly_loaded = false;
  HPersist* comment = AsPersist(&document)->GetDatabase()->GetObject(comment_id, &newly_loaded);
  if (!comment) return HValue();
  // The text has to be read before the comment is unloaded. A comment that was in memory already
  // stays there, since others may be using it.
  const HValue text = comment->GetProperty(kContents);
  if (newly_loaded) comment->Unload();
  return text;
}

// Readers who are no longer users, or who have no name, are left out.
Values ListReaderNames(HObject& document) {
  Values names;
  for (const uint32_t id : ListReaders(document)) {
    HObject* user = users::FindUser(id);
    if (user && HasValue(*user, kName)) names.push_back(user->GetProperty(kName));
  }
  return names;
}

Values ListMemberNames(HObject& task) {
  Values names;
  for (HObject* member : ListRelated(task, kMembers)) names.push_back(member->GetProperty(kName));
  return names;
}

Values ListItemValues(HObject& node) {
  HRecord* record = AsRecord(&node);
  // The project is only looked up when the node is a record, so items are listed only where their
  // values can be read. The values lie in the node's record under the object ids of the items.
  HProject* project = record ? HProjectLogic::GetOwnerProject(node) : nullptr;
  Values values;
  for (const HObject* item : ListElements(project ? project->GetObject(kItems) : nullptr)) {
    values.push_back(record->GetValueAt(item->GetOID()));
  }
  return values;
}

// The keys under which an object has several values, of which one must match.
constexpr Named<Values (*)(HObject&)> kLists[] = {{kMembers, ListMemberNames},
                                                  {kItems, ListItemValues}};

// Searches compare with these words and not with the stored status.
constexpr Named<const char*> kStatusTexts[] = {{HProjectTask::kStatusLate, "遅れ"},
                                               {HProjectTask::kStatusOnTime, "順調"},
                                               {HProjectTask::kStatusFinished, "完了"}};

}  // namespace

std::optional<bool> HProjectSearchItem::MatchSpecial(HObject& object, const HString& key,
                                                     const HString& word) {
  const auto has_word = [&](const HValue& value) { return ContainsWord(value.GetString(), word); };
  if (IsSameName(key.View(), comments::kComments)) {
    // Stops at the first comment that has the word, so the later ones need not be loaded.
    return std::ranges::any_of(ListCommentIds(object),
                               [&](uint32_t id) { return has_word(ReadComment(object, id)); });
  }
  const auto* list = FindNamed(kLists, key.View());
  if (!list && !IsSameName(key.View(), kNotify)) return std::nullopt;
  // Without a list the key can only be kNotify here, as the line above has turned away the rest.
  return std::ranges::any_of(list ? (*list)(object) : ListReaderNames(object), has_word);
}

// Each name ends with a line break, which keeps the end of one from running into the start of the
// next. An unknown status or an object without readers gives nullopt, not an empty text.
std::optional<HString> HProjectSearchItem::GetSearchValue(HObject& object, const HString& key) {
  HString text;
  if (IsSameName(key.View(), HProjectTask::kStatus)) {
    const HString status = GetText(object, HProjectTask::kStatus);
    if (const auto* readable = FindNamed(kStatusTexts, status.View())) text = *readable;
  } else if (IsSameName(key.View(), kNotify)) {
    for (const HValue& name : ListReaderNames(object)) text += name.GetString() + "\n";
  }
  return text.IsEmpty() ? std::nullopt : std::optional(text);
}

std::optional<bool> HProjectSearchItem::JudgeSpecial(HObject& object,
                                                     const HDetailedSearchCondition& condition) {
  // Cleared on every call, whatever the key, so that a hit in an object judged earlier is not
  // reported for this one.
  hit_place_ = hit_comment_ = -1;
  const std::string_view key = condition.GetIID().View();
  const auto meets = [&](const HValue& value) { return condition.JudgeValue(value); };
  // An object with an empty list meets no condition, whatever that asks for.
  if (const auto* list = FindNamed(kLists, key)) return std::ranges::any_of((*list)(object), meets);
  if (!IsSameName(key, comments::kComments)) return std::nullopt;

  const std::vector<uint32_t> ids = ListCommentIds(object);
  const auto hit =
      std::ranges::find_if(ids, [&](uint32_t id) { return meets(ReadComment(object, id)); });
  if (hit == ids.end()) return false;
  // Keeps both the place in the list and the id: if the comments are 40, 41, 42 and 41 is the
  // first to meet the condition, "HitPos" is 1 and "FID" is 41.
  hit_place_ = static_cast<int32_t>(hit - ids.begin());
  hit_comment_ = static_cast<int32_t>(*hit);
  return true;
}

// Before any hit both names answer -1; nullopt only means that the name is neither of the two.
std::optional<int32_t> HProjectSearchItem::GetHit(const char* name) const {
  const Named<int32_t> hit[] = {{"HitPos", hit_place_}, {"FID", hit_comment_}};
  const int32_t* number = FindNamed(hit, name);
  return number ? std::optional(*number) : std::nullopt;
}

HValue HProjectMapSearch::GetProperty(const char* name) {
  const std::optional<int32_t> hit = GetHit(name);
  return hit ? HValue(*hit) : HProjectSearch::GetProperty(name);
}

// Names other than the two of the hit give an empty value here, while HProjectMapSearch passes
// them on to HProjectSearch.
HValue HProjectListSearch::GetProperty(const char* name) {
  const std::optional<int32_t> hit = GetHit(name);
  return hit ? HValue(*hit) : HValue();
}
