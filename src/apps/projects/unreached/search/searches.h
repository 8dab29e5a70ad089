#pragma once

#include <optional>

#include "objectdb/search/btree_search.h"
#include "objectdb/search/list_search.h"
#include "objectdb/trees/number_maps.h"

// What searches know of projects, themes, tasks and documents beyond their properties:
//
//   Comments   the texts of a document's comments
//   Notify     the names of those who are told of it
//   Members    the names of a task's members
//   Items      its values for the project's own items
//   Status     its status, as people read it
class HProjectSearchItem {
 public:
  // Whether the word occurs under a key of the first four; nothing for any other key.
  static std::optional<bool> MatchSpecial(HObject& object, const HString& key, const HString& word);
  // The text that stands for "Status" or "Notify"; nothing for any other key, and without a text.
  static std::optional<HString> GetSearchValue(HObject& object, const HString& key);

 protected:
  // The same as MatchSpecial for a condition. It notes the comment that has met it.
  std::optional<bool> JudgeSpecial(HObject& object, const HDetailedSearchCondition& condition);
  // "FID" is the id of that comment and "HitPos" its place, from 0; -1 without one.
  std::optional<int32_t> GetHit(const char* name) const;

 private:
  int32_t hit_place_ = -1;
  int32_t hit_comment_ = -1;
};

// A search with that knowledge.
template <class Search>
class HProjectSearch : public Search, public HProjectSearchItem {
 public:
  HValue GetValue(HObject& object, const HString& key) {
    const std::optional<HString> text = GetSearchValue(object, key);
    return text ? HValue(*text) : object.GetProperty(key.GetText());
  }

  bool MatchProperty(HObject* object, const HString& key, const HString& word) override {
    const std::optional<bool> matches = MatchSpecial(*object, key, word);
    return matches ? *matches : Search::MatchProperty(object, key, word);
  }

  bool JudgeCondition(HObject* object, const HDetailedSearchCondition& condition,
                      bool members = false) override {
    const std::optional<bool> holds = JudgeSpecial(*object, condition);
    return holds ? *holds : Search::JudgeCondition(object, condition, members);
  }

 protected:
  HValue GetPropertyValue(HObject* object, const HString& key) override {
    return GetValue(*object, key);
  }
};

class HProjectMapSearch : public HProjectSearch<HBTreeSearch<HDWordItem>> {
 public:
  HValue GetProperty(const char* name) override;
};

// It tells no property but its hit.
class HProjectListSearch : public HProjectSearch<HListSearch> {
 public:
  HValue GetProperty(const char* name) override;
};
