/*
 * Keeps the settings a library opens with and answers which of them hold for the current visitor.
 * The members of HDBDefault take an entry name and work on that entry, or on the object itself
 * when there is none. The free functions go through GetEffectiveDefault, which picks one single
 * entry, so a value missing there is not looked up in a broader one. Ids in the map are valid only
 * while the time stamp of the object is newer than the connect time. Whatever renews the stamp
 * must therefore drop a stale map first.
 */
#include "dbapp/schema/views/defaults.h"

#include "dbapp/core/access/rights.h"
#include "dbapp/core/library.h"
#include "dbapp/schema/forms/form_view.h"
#include "dbapp/schema/queries/query.h"
#include "dbapp/schema/unreached/totals/graph.h"
#include "dbapp/schema/unreached/totals/totaling.h"
#include "dbapp/schema/views/view.h"
#include "foundation/text/text_checks.h"
#include "objectdb/trees/number_maps.h"
#include "server/system.h"

using namespace dbapp;

namespace {

constexpr char kDefault[] = "Default";
constexpr char kUser[] = "User";
constexpr char kGuest[] = "Guest";
constexpr char kMap[] = "Map";

// The root, HDBDefault and its entries all use these same keys, which lets GetEffectiveDefault
// hand out any of the three.
constexpr char kSortKey[] = "SID";
constexpr char kReverse[] = "Rev";
constexpr char kQuery[] = "QID";
constexpr char kTotaling[] = "TID";
constexpr char kFirstTab[] = "FirstTab";

// Only these two words may become children by name, so a caller's text cannot create some other
// child such as "Map".
bool IsCommonEntry(const HString& name) {
  return IsSameName(name, kUser) || IsSameName(name, kGuest);
}

// The member of the list whose id the visitor's defaults have under the key, or null.
HObject* FindDefaultPart(uint32_t library, const char* key, HObject* list) {
  // The stored id is looked up in the list and not returned as it is, so the id of a deleted part
  // leads to null.
  return FindMember<HObject>(list, GetEffectiveDefault(library).GetProperty(key).GetDWord());
}

uint32_t GetIdOf(const HObject* part) { return part ? part->GetOID() : 0; }

}  // namespace

HValue HDBDefault::GetProperty(const char* name) {
  if (name && IsSameName(name, "IsUserValid")) return TrueOrEmpty(IsUserValid());
  return HTarget::GetProperty(name);
}

HObject* HDBDefault::GetObject(const char* name) {
  // A name of digits is a key of the map: "57" seeks entry 57. Words, and ids without an entry, go
  // on to the ordinary lookup.
  HObject* entry = name && IsDigits(name) ? FindMapEntry(HValue(name).GetDWord()) : nullptr;
  return entry ? entry : HTarget::GetObject(name);
}

// The answer turns true again as soon as SetDBTimeStamp runs on this object, whatever the map
// holds by then.
bool HDBDefault::IsUserValid() { return IsNewerThanConnectTime(this); }

HValue HDBDefault::GetSortKey(const HString& entry) {
  return GetEntryOrSelf(entry).GetProperty(kSortKey);
}

int32_t HDBDefault::GetReverse(const HString& entry) {
  return GetEntryOrSelf(entry).GetProperty(kReverse).GetLong();
}

uint32_t HDBDefault::GetViewID(const HString& entry) {
  return GetEntryOrSelf(entry).GetProperty(kDefaultViewKey).GetDWord();
}

uint32_t HDBDefault::GetFormViewID(const HString& entry) {
  return GetEntryOrSelf(entry).GetProperty(kDefaultFormViewKey).GetDWord();
}

uint32_t HDBDefault::GetQueryID(const HString& entry) {
  return GetEntryOrSelf(entry).GetProperty(kQuery).GetDWord();
}

// This and the other setters of a single value neither drop a stale map nor stamp the object.
// SetEntry does both around them.
void HDBDefault::SetSortKey(const HString& entry, const HValue& key) {
  GetEntryOrSelf(entry).SetProperty(kSortKey, key);
}

void HDBDefault::SetReverse(const HString& entry, int32_t reverse) {
  GetEntryOrSelf(entry).SetPropertyLong(kReverse, reverse);
}

void HDBDefault::SetViewID(const HString& entry, uint32_t view) {
  GetEntryOrSelf(entry).SetPropertyDWord(kDefaultViewKey, view);
}

void HDBDefault::SetFormViewID(const HString& entry, uint32_t form_view) {
  GetEntryOrSelf(entry).SetPropertyDWord(kDefaultFormViewKey, form_view);
}

void HDBDefault::SetQueryID(const HString& entry, uint32_t query) {
  GetEntryOrSelf(entry).SetPropertyDWord(kQuery, query);
}

void HDBDefault::SetTotalingID(const HString& entry, const HValue& totaling) {
  GetEntryOrSelf(entry).SetProperty(kTotaling, totaling);
}

void HDBDefault::SetFirstTab(const HString& entry, const HString& tab) {
  // Every text but "Totaling" is stored as "View", the empty one included.
  GetEntryOrSelf(entry).SetPropertyString(kFirstTab,
                                          IsSameName(tab, "Totaling") ? tab : HString("View"));
}

void HDBDefault::SetEntry(const HString& entry, const LibraryDefaults& defaults) {
  // What is meant for one user must not land with everybody because his entry has just gone.
  const bool had_entry = &GetEntryOrSelf(entry) != this;
  DropStaleMap();
  // Say "57" has an entry in a stale map. The map goes, entry 57 is made anew, and the setters
  // below find it by name. For a "58" that had no entry nothing is made, and the same setters
  // write to the defaults for everybody.
  if (had_entry) GetOrCreateEntry(entry);

  SetFirstTab(entry, defaults.first_tab);
  SetSortKey(entry, defaults.sort_key);
  SetReverse(entry, defaults.reverse);
  SetViewID(entry, defaults.view);
  SetFormViewID(entry, defaults.form_view);
  SetQueryID(entry, defaults.query);
  SetTotalingID(entry, defaults.totaling);
  // When the values went to this object itself, no entry was made above, and this is the only
  // stamp.
  SetDBTimeStamp(*this);
}

// Digits lead to the map, the two common words to a child of this object. A stale map is gone even
// if the name then turns out to be wrong and throws.
HTarget& HDBDefault::GetOrCreateEntry(const HString& entry) {
  DropStaleMap();
  if (IsDigits(entry)) return GetOrCreateMapEntry(HValue(entry).GetDWord());
  if (!IsCommonEntry(entry)) throw HServerException(kErrorInternal);
  SetDBTimeStamp(*this);
  return GetOrCreateChild<HTarget>(*this, entry);
}

// Unlike GetOrCreateEntry, this ignores a text that names no entry, and then leaves the stamp
// alone.
void HDBDefault::RemoveEntry(const HString& entry) {
  DropStaleMap();
  if (IsDigits(entry)) {
    RemoveMapEntry(HValue(entry).GetDWord());
  } else if (IsCommonEntry(entry)) {
    RemoveObject(entry);
    SetDBTimeStamp(*this);
  }
}

// Makes the map when it is missing, so lookups use FindMapEntry instead, which creates nothing.
HDWordMap& HDBDefault::GetMap() { return GetOrCreateChild<HDWordMap>(*this, kMap); }

HTarget& HDBDefault::GetOrCreateMapEntry(uint32_t id) {
  // This has to come before the stamp. The other way round, the new stamp would make the old ids
  // count again.
  DropStaleMap();
  SetDBTimeStamp(*this);
  // The leading colons are needed because the member GetOrCreateEntry hides the free function of
  // that name.
  return ::GetOrCreateEntry<HTarget>(GetMap(), id);
}

void HDBDefault::RemoveMapEntry(uint32_t id) {
  DropStaleMap();
  GetMap().RemoveByKey(id);
  SetDBTimeStamp(*this);
}

// The whole map goes here, stale or not, so the stamp may follow without a check. Values stored on
// this object itself stay.
void HDBDefault::ResetEntries() {
  for (const char* name : {kUser, kGuest, kMap}) RemoveObject(name);
  SetDBTimeStamp(*this);
}

HObject& HDBDefault::GetVisitorEntry() {
  HTarget* user = GetCurrentLoginUser();
  // FindEntryOfUser does not check the age of the map, so IsUserValid is asked first. With a stale
  // map, a logged-in user gets the "User" entry.
  HObject* own = user && IsUserValid() ? FindEntryOfUser(*user) : nullptr;
  return own ? *own : GetEntryOrSelf(user ? kUser : kGuest);
}

HObject* HDBDefault::FindMapEntry(uint32_t id) {
  HMap* map = AsMap(HTarget::GetObject(kMap));
  return map ? map->Seek(id) : nullptr;
}

// Users and groups share one map, keyed by object id. If a user without an entry is in groups 20
// and 31, and both have one, the group listed first wins and the other adds nothing.
HObject* HDBDefault::FindEntryOfUser(HTarget& user) {
  if (HObject* entry = FindMapEntry(user.GetOID())) return entry;
  for (const HObject* group : ListMembers<HObject>(user.GetRelation("Groups"))) {
    if (HObject* entry = FindMapEntry(group->GetOID())) return entry;
  }
  return nullptr;
}

HObject& HDBDefault::GetEntryOrSelf(const HString& name) {
  HObject* entry = name.IsEmpty() ? nullptr : GetObject(name);
  return entry ? *entry : *this;
}

void HDBDefault::DropStaleMap() {
  if (!IsUserValid()) RemoveObject(kMap);
}

HDBDefault* GetDefaultOf(HTarget& root) { return FindChild<HDBDefault>(root, kDefault); }

HDBDefault* GetLibraryDefault(uint32_t library) {
  return GetDefaultOf(GetLibraryRoot(library, LibraryMode::kAsOpen));
}

// The old values are moved only when the object is first made; one that is present is returned
// untouched. Each key is removed from the root after copying, so that a value has one home.
HDBDefault& GetOrCreateDefaultOf(HTarget& root) {
  if (HDBDefault* present = GetDefaultOf(root)) return *present;
  auto& defaults = GetOrCreateChild<HDBDefault>(root, kDefault);
  // The empty entry name means the new object itself. The sort key is passed on as an HValue,
  // while the keys below are read as numbers.
  defaults.SetSortKey({}, root.GetProperty(kSortKey));
  root.RemoveProperty(kSortKey);
  for (const char* key : {kReverse, kDefaultViewKey, kDefaultFormViewKey, kQuery}) {
    defaults.SetPropertyLong(key, root.GetProperty(key).GetLong());
    root.RemoveProperty(key);
  }
  return defaults;
}

HDBDefault& GetOrCreateLibraryDefault(uint32_t library) {
  return GetOrCreateDefaultOf(GetLibraryRoot(library));
}

HObject& GetEffectiveDefault(uint32_t library) {
  HTarget& root = GetLibraryRoot(library, LibraryMode::kAsOpen);
  HDBDefault* defaults = GetDefaultOf(root);
  return defaults ? defaults->GetVisitorEntry() : root;
}

HString GetDefaultFirstTab(uint32_t library) {
  return GetEffectiveDefault(library).GetProperty(kFirstTab).GetString();
}

HValue GetDefaultSortKey(uint32_t library) {
  return GetEffectiveDefault(library).GetProperty(kSortKey);
}

int32_t GetDefaultReverse(uint32_t library) {
  return GetEffectiveDefault(library).GetProperty(kReverse).GetLong();
}

// Of the parts looked up here, only the view is also checked against its access list. For the form
// view, the query and the totaling it is enough that they exist.
uint32_t GetDefaultViewID(uint32_t library) {
  HObject* view = FindDefaultPart(library, kDefaultViewKey, GetLibraryViews(library));
  return view && IsPartFullyPermitted(*view) ? view->GetOID() : 0;
}

uint32_t GetDefaultFormViewID(uint32_t library) {
  return GetIdOf(FindDefaultPart(library, kDefaultFormViewKey, GetLibraryFormViews(library)));
}

uint32_t GetDefaultQueryID(uint32_t library) {
  return GetIdOf(FindDefaultPart(library, kQuery, GetLibraryQueries(library)));
}

uint32_t GetDefaultTotalingID(uint32_t library) {
  // One key holds the id of either kind, so the graphs are searched first and the totalings only
  // if no graph has the id.
  const HObject* graph = FindDefaultPart(library, kTotaling, GetLibraryGraphs(library));
  return GetIdOf(graph ? graph : FindDefaultPart(library, kTotaling, GetLibraryTotalings(library)));
}
