#pragma once

#include "objectdb/search/detailed_search.h"
#include "objectdb/trees/btree_collection.h"

// A search over any map, which comes in as the child "Content", a page at a time. It finds a
// "SearchText" in the "SearchItems" or, once it has a "SearchExpr", what meets that object's
// conditions: any of them, or all with "SearchAND". Without either it finds nothing.
//
// "HitTest"(object) answers 1 for an object that the search would find.
template <class Item>
class HBTreeSearch : public HBTreeCollection<Item>, public HDetailedJudgeLogic {
 public:
  using Base = HBTreeCollection<Item>;

  // False when there is one already; Reset forgets it.
  bool SetTargetMap(HBTreeMap<Item>* map) {
    if (!map || this->GetMap()) return false;
    this->SetMap(map);
    return true;
  }
  // Forgets the map, the page and what was searched for.
  void Reset() {
    this->RemoveAll();
    this->SetMap(nullptr);
    this->expression_.Set(nullptr);
    SetConditionsSource(nullptr);
  }

  void SetProperty(const char* name, const HValue& value) override {
    Base::SetProperty(name, value);
    if (name && IsSameName(name, "SearchText")) ParseSearchText();
  }

  bool SetObject(const char* name, HObject* object) override {
    if (name && IsSameName(name, "Content")) {
      return SetTargetMap(dynamic_cast<HBTreeMap<Item>*>(object));
    }
    if (!Base::SetObject(name, object)) return false;
    // The page is only built for a search that has a place to look at.
    this->items_.names.emplace_back(" ");
    SetConditionsSource(object);
    return true;
  }

  HValue CallMethod(const char* name, const HArgs& arguments) override {
    HObject* const object = arguments[0].GetObject();
    return name && IsSameName(name, "HitTest") && object && Match(object) ? HValue(1) : HValue();
  }

  void ParseSearchText() override {
    Base::ParseSearchText();
    LoadMissingConditions();
  }

  bool Match(HObject* object) override {
    if (!HasConditionsSource()) return HSearch::Match(object);
    SetMatchAll(Base::match_all_);
    return JudgeConditions(object);
  }

 protected:
  void BuildPage() override {
    if (this->IsSearching()) Base::BuildPage();
  }

  // Words and conditions read an object in the same way.
  HValue GetItemValue(HObject* object, uint32_t index) override {
    return HSearch::GetItemValue(object, index);
  }
  HValue GetPropertyValue(HObject* object, const HString& name) override {
    return HSearch::GetPropertyValue(object, name);
  }
};
