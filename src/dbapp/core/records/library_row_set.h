#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "foundation/text/string.h"
#include "objectdb/trees/btree_collection.h"

// Decides whether a record of a database application (a library) is wanted.
class HDBSearchCondition {
 public:
  virtual ~HDBSearchCondition() = default;
  virtual bool Evaluate(HObject* record) = 0;
};

// What a row set must know about its library. The database applications lie above the maps and
// register themselves when they start; until then no search finds anything.
class HDBLibraryRules {
 public:
  using Condition = std::unique_ptr<HDBSearchCondition>;

  virtual ~HDBLibraryRules() = default;

  // The conditions that words, a text or a stored query stand for; null when they say nothing. With
  // `check_rights`, fields that the user may not read are not looked at.
  virtual Condition CreateFromTextList(uint32_t library, const std::vector<HString>& words,
                                       bool check_rights) = 0;
  virtual Condition CreateFromText(uint32_t library, const HString& text, bool check_rights) = 0;
  virtual Condition CreateFromQuery(uint32_t library, HObject* query, bool check_rights) = 0;
  // The test of one value that a notification rule, or a conditional format, holds in "FID", "Expr"
  // and "Value"; null when they make none.
  virtual Condition CreateFromNotificationRule(uint32_t library, HObject& rule) = 0;
  virtual Condition CreateFromConditionFormat(uint32_t library, HObject& format) = 0;

  // For the visitor of this request.
  virtual bool HasEditAccess(uint32_t library) = 0;
  // Whether the user is kept from searching the library freely; nothing when it has no such
  // setting. User 0 is the visitor, here and below.
  virtual std::optional<bool> IsQueryDenied(uint32_t library, uint32_t user) = 0;
  // One condition for each stored query that the user may use. "Login" in them means that user.
  virtual std::vector<Condition> CreatePermittedQueries(uint32_t library, uint32_t user) = 0;

  // Null before somebody has registered.
  static HDBLibraryRules* Get();
  // The rules must outlive every row set.
  static void Register(HDBLibraryRules* rules);
};

// What a row set of any order shows of its library: the records that the search asks for and the
// user may see. Whoever may not search freely sees only what a stored query open to him finds, on
// plain pages too; whoever may edit the library sees everything.
class HDBRecordFilter {
 public:
  void SetLibrary(uint32_t library);
  uint32_t GetLibrary() const { return library_; }
  void SetCheckRights(bool check) { check_rights_ = check; }

  // The condition is made when the first record is judged, and kept until this.
  void DropCondition() { condition_.reset(); }
  // Whether the record is one that this search asks for.
  bool Matches(HObject* record, const HSearch& search, HObject* query);

  bool IsRestricted() const { return is_query_denied_ && !has_edit_access_; }
  bool MaySee(HObject* record) const;

 private:
  HDBLibraryRules::Condition condition_;
  std::vector<HDBLibraryRules::Condition> permitted_;
  uint32_t library_ = 0;
  bool check_rights_ = false;
  bool is_query_denied_ = false;
  bool has_edit_access_ = false;
};

// The records of a library as pages list and search them, in the order of the map: by number, by a
// field's value or by several. Pages set "DID", the library, before anything else. A search needs
// no "SearchItems" here: the library's own fields are searched. "HitCount" tells how many records
// of the whole map match; it is asked for before the page is read. It too examines no more than
// "SearchNum" of them, and "IsCountPartial" tells whether there were others.
template <class Item>
class HDBBaseRowSet : public HBTreeCollection<Item> {
 public:
  explicit HDBBaseRowSet(HBTreeMap<Item>& map) : HBTreeCollection<Item>(map) { Prepare(); }
  HDBBaseRowSet() { Prepare(); }

  HValue GetProperty(const char* name) override;
  void SetProperty(const char* name, const HValue& value) override;
  // "SearchExpr" takes a stored query. "Fields" is accepted and has no effect.
  bool SetObject(const char* name, HObject* object) override;
  void RemoveAll() override {
    HBTreeCollection<Item>::RemoveAll();
    Prepare();
  }

  void ParseSearchText() override;
  bool Match(HObject* record) override;

 protected:
  bool IsFiltered() override { return this->IsSearching() || filter_.IsRestricted(); }
  bool Accepts(HObject* record) override {
    return this->IsSearching() ? Match(record) : filter_.MaySee(record);
  }
  bool MayBeHead(HObject* record) override { return filter_.MaySee(record); }
  uint32_t GetStoreNumber() override { return filter_.GetLibrary(); }

 private:
  // A search needs a place to look at; the condition knows better.
  void Prepare() {
    this->items_.names.emplace_back(" ");
    this->match_all_ = true;
  }
  int32_t CountHits();

  HDBRecordFilter filter_;
  bool is_count_partial_ = false;
};

template <class Item>
HValue HDBBaseRowSet<Item>::GetProperty(const char* name) {
  if (name && IsSameName(name, "HitCount")) return CountHits();
  if (name && IsSameName(name, "IsCountPartial")) return is_count_partial_ ? HValue(1) : HValue();
  return HBTreeCollection<Item>::GetProperty(name);
}

template <class Item>
void HDBBaseRowSet<Item>::SetProperty(const char* name, const HValue& value) {
  if (name && IsSameName(name, "Access")) return filter_.SetCheckRights(value.GetLong() != 0);
  if (name && IsSameName(name, "DID")) {
    this->DropPage();
    return filter_.SetLibrary(value.GetDWord());
  }
  HBTreeCollection<Item>::SetProperty(name, value);
}

template <class Item>
bool HDBBaseRowSet<Item>::SetObject(const char* name, HObject* object) {
  if (name && IsSameName(name, "Fields")) return true;
  if (!HBTreeCollection<Item>::SetObject(name, object)) return false;
  filter_.DropCondition();
  return true;
}

template <class Item>
void HDBBaseRowSet<Item>::ParseSearchText() {
  HSearch::ParseSearchText();
  if (!this->words_.empty() || !this->expression_.Get()) filter_.DropCondition();
}

template <class Item>
bool HDBBaseRowSet<Item>::Match(HObject* record) {
  return filter_.Matches(record, *this, this->expression_.Get()) && filter_.MaySee(record);
}

template <class Item>
int32_t HDBBaseRowSet<Item>::CountHits() {
  HBTreeMap<Item>* map = this->GetMap();
  if (!map || !this->page_.empty() || this->rows_ < 0 || this->items_.HasNone()) return 0;
  ParseSearchText();
  this->previous_ = this->next_ = this->last_ = {};
  map->SetCanDeactivate(true);
  int32_t hits = 0;
  int32_t examined = 0;
  HBTreeCursor<Item> cursor(*map);
  cursor.SeekStart(map->IsReverse());
  for (; cursor.Get() && !this->IsLimitReached(examined); cursor.Move(map->IsReverse())) {
    bool newly_loaded = false;
    HPersist* record = map->GetDatabase()->GetObject(cursor.Get()->oid, &newly_loaded);
    if (!record) continue;
    ++examined;
    if (Match(record)) ++hits;
    if (newly_loaded) record->Unload();
  }
  is_count_partial_ = cursor.Get() != nullptr;
  return hits;
}
