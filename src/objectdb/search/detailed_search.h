#pragma once

#include <cstdint>
#include <deque>

#include "foundation/values/properties.h"
#include "foundation/values/search_condition.h"
#include "foundation/values/value.h"
#include "objectdb/model/collection.h"
#include "objectdb/model/object.h"
#include "objectdb/search/search.h"

// One condition of a detailed search, as pages fill it in: "IID", the name of a property or the
// number of a record's value; "Expr", the number of an HSearchCondition::Operator; and "Text", what
// to compare with.
class HDetailedSearchCondition : public HObject {
 public:
  HValue GetProperty(const char* name) override;
  // Takes the value as it is given.
  void SetProperty(const char* name, const HValue& value) override;
  // "Set" with the three values, "Load" and "Save" with the object. Nothing is answered when it
  // fails, 1 when it is done.
  HValue CallMethod(const char* name, const HArgs& args) override;

  // Takes a condition as people write it and turns the text into what the operator compares: a
  // number, or for properties with "Time" or "Date" in their names a moment such as "2019/5/1 9:30"
  // or "2019/5/1". False, with an empty text, when it is none; nothing changes when there is no
  // such operator.
  bool Set(const HValue& iid, const HValue& text, const HValue& expr);
  // Reads the three properties of a stored condition as they are. False, with nothing changed, when
  // there is no such operator; 0 is allowed and is never met.
  bool Load(HObject* object);
  // Sets the three properties of the object, with the text turned into what is compared as in Set,
  // whose answer this is.
  bool Save(HObject* object) const;
  void CopyFrom(const HDetailedSearchCondition& other);

  const HValue& GetIID() const { return iid_; }
  const HValue& GetText() const { return text_; }
  int32_t GetExpr() const { return expr_; }

  // Whether a value meets the condition.
  bool JudgeValue(const HValue& value) const;

 private:
  HValue iid_;
  HValue text_;
  int32_t expr_ = 0;
};

using HDetailedSearchConditionItems = std::deque<HDetailedSearchCondition>;

// Conditions as pages collect them before a search. Adding an object adds a condition with that
// object's values.
class HDetailedSearchConditionColl : public HObject, public HCollection, public HIterator {
 public:
  HView GetInterface(HInterfaceKind kind) override;

  int32_t GetCount() override { return static_cast<int32_t>(conditions_.size()); }
  bool IsEmpty() override { return conditions_.empty(); }
  bool Add(HObject* object) override;
  void AddCopy(const HDetailedSearchCondition& condition);
  void RemoveAll() override;

  HIterator* GetIterator() override;
  bool HasNext() override { return position_ < conditions_.size(); }
  HObject* Next() override;

 private:
  HDetailedSearchConditionItems conditions_;
  size_t position_ = 0;
};

// What a page asks for in a detailed search: values under names of its own choice, and the child
// "Conditions". It is handed to list searches as their "SearchExpr".
class HDetailedSearchQuery : public HObject {
 public:
  // The one of this page. Who begins a new query empties the conditions first.
  static HDetailedSearchQuery& GetInstance();

  HValue GetProperty(const char* name) override;
  void SetProperty(const char* name, const HValue& value) override;
  void RemoveProperty(const char* name) override;
  HObject* GetObject(const char* name) override;

 private:
  HProperties properties_;
  HDetailedSearchConditionColl conditions_;
};

// Judges objects by a list of conditions. Searches contain one and may read values, or judge some
// conditions, in their own way.
class HDetailedJudgeLogic {
 public:
  virtual ~HDetailedJudgeLogic() = default;

  // Takes the conditions from the child "Conditions" of the object: a collection, a map or a single
  // one. Those that cannot be loaded are left out. Null ends the detailed search.
  void SetConditionsSource(HObject* source);
  // The same, for those who want an answer: always true.
  bool SetConditionsSourceAndLoad(HObject* source) {
    SetConditionsSource(source);
    return true;
  }
  // Takes the conditions from there in the same way, and keeps the source that was set.
  void LoadConditions(HObject* source);
  bool HasConditionsSource() const { return source_.Get() != nullptr; }
  // Loads them again when there are none.
  void LoadMissingConditions();

  // These two answer false, and leave no condition, when one cannot be set.
  bool AddCondition(const HValue& iid, const HValue& text, const HValue& expr);
  // The conditions of a search form: "IID0", "Text0", "Expr0" and so on. "OR" says how they
  // combine.
  bool LoadFromArgs(int32_t count, const HProperties& args);

  int32_t GetConditionCount() const { return static_cast<int32_t>(conditions_.size()); }
  // Whether all conditions must be met, as at the start, or any one.
  void SetMatchAll(bool all) { match_all_ = all; }

  // Whether the object meets the conditions. Without any it does not.
  bool JudgeConditions(HObject* object);
  // With `members`, the objects in a collection or a map are judged in its place.
  virtual bool JudgeCondition(HObject* object, const HDetailedSearchCondition& condition,
                              bool members = false);
  // Of several values or members one must contain the text; everything else is met when all of them
  // meet it. Null counts as one that is missing.
  virtual bool JudgeVector(const HVector* values, const HDetailedSearchCondition& condition);
  virtual bool JudgeCollection(HCollection* collection, const HDetailedSearchCondition& condition);
  virtual bool JudgeMap(HMap* map, const HDetailedSearchCondition& condition);

 protected:
  virtual HValue GetItemValue(HObject* object, uint32_t index);
  virtual HValue GetPropertyValue(HObject* object, const HString& name);

 private:
  HDetailedSearchConditionItems conditions_;
  bool match_all_ = true;
  HObjectPointer source_;
};

// A search for text or, once it has a source of conditions, by those alone.
class HDetailedSearch : public HSearch, public HDetailedJudgeLogic {
 public:
  void ParseSearchText() override;
  bool Match(HObject* object) override;

 protected:
  HValue GetItemValue(HObject* object, uint32_t index) override {
    return HSearch::GetItemValue(object, index);
  }
  HValue GetPropertyValue(HObject* object, const HString& name) override {
    return HSearch::GetPropertyValue(object, name);
  }
};
