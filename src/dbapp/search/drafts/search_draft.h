// A search that is not stored in its library: put together for one request, or kept in a file.
#pragma once

#include <array>
#include <cstdint>
#include <deque>

#include "dbapp/schema/queries/query.h"
#include "dbapp/search/drafts/draft_file.h"
#include "objectdb/model/collection.h"
#include "objectdb/search/search_draft_condition.h"

// The conditions of one group, in the order in which they were added.
class HDBSearchDraftConditions : public HObject, public HCollection, public HIterator {
 public:
  HDBSearchDraftCondition& NewCondition() { return conditions_.emplace_back(); }
  const std::deque<HDBSearchDraftCondition>& GetConditions() const { return conditions_; }

  HView GetInterface(HInterfaceKind kind) override;

  int32_t GetCount() override { return static_cast<int32_t>(conditions_.size()); }
  bool IsEmpty() override { return conditions_.empty(); }
  HObject* GetHead() override { return IsEmpty() ? nullptr : &conditions_.front(); }
  void RemoveAll() override { conditions_.clear(); }

  HIterator* GetIterator() override;
  bool HasNext() override { return position_ < conditions_.size(); }
  // HInvalidArgumentException past the end.
  HObject* Next() override;

 private:
  std::deque<HDBSearchDraftCondition> conditions_;
  size_t position_ = 0;
};

// It answers what a stored query (HDBQuery) does, so whatever takes the one takes the other. Groups
// are numbered from 1 to 3; any other number changes nothing and answers null or false.
class HDBSearchDraft : public HObject {
 public:
  // "OR", "OR2" and "OR3" are 1 or nothing, "Fuzzy1" to "Fuzzy3" 1 or 0.
  HValue GetProperty(const char* name) override;
  // "Conditions", "Conditions2" and "Conditions3".
  HObject* GetObject(const char* name) override;

  HDBSearchDraftConditions* GetGroup(int32_t group);
  // The highest group that holds a condition, or 0.
  int32_t GetLastGroup() const;
  void SetOR(int32_t group, bool on);
  void SetFuzzy(int32_t group, bool on);
  // Its flags stay.
  void ClearGroup(int32_t group);
  void Clear();

  // An empty condition at the end of the group.
  HDBSearchDraftCondition* AddCondition(int32_t group);
  // The field is an id, a word of HDBRecordInfo, or empty for all fields.
  void AddTextCondition(int32_t group, const HValue& field, const HValue& text,
                        const char* operator_name);
  // Both days belong to the range. These two add nothing unless all dates and times are valid.
  void AddDateRange(int32_t group, const HValue& field, const HDate& from, const HDate& to);
  void AddDateTimeEquals(int32_t group, const HValue& field, const HDateTime& moment);

  // The operations below replace all that the draft holds.

  // Records that contain every word of the text, in whatever field.
  void SetFromSearchText(const HString& text);
  // The groups of a query, up to the first that it lacks. The name of the visitor takes the place
  // of "Login".
  void LoadFromObject(HObject& query);
  // The groups of the other draft that hold a condition.
  void CopyFrom(const HDBSearchDraft& source);
  // A missing file gives an empty draft, one that is cut short its whole conditions. Groups are
  // numbered as they come in the file, so those behind an empty one move up.
  void Load(const HString& path);
  // The same for the file of a temporary key (HDBTempFileKey).
  void LoadFromKey(const HString& key);

  // Writes the file of that key; see WriteDraftFileOfKey.
  void Save(const HString& key) const;

 private:
  struct Group {
    bool is_or = false;
    bool is_fuzzy = false;
    HDBSearchDraftConditions conditions;

    bool IsEmpty() const { return conditions.GetConditions().empty(); }
  };

  Group* FindGroup(int32_t group);
  void Parse(const dbapp::DraftLines& lines);

  std::array<Group, HDBQuery::kGroupCount> groups_;
};

// Stores the draft as the query's conditions. The query loses the groups that are empty in the
// draft; its name and its access list stay.
void SetConditionsFromDraft(HDBQuery& query, HDBSearchDraft& draft);
