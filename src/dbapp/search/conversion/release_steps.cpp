/*
 * Rewrites libraries and the catalogue in place, from the layout of one release of the older
 * product to that of the next. The ConversionStep constants at the end bind a version to the
 * functions that run on a library's root, the catalogue's root or a catalogue entry. The steps
 * build on each other: the view list that LibraryToZelto3 fills is where LibraryToZelto4 looks for
 * the default view and where LibraryToZelto5 finds the views it changes. Entries that have been
 * turned into something new are mostly removed, which also keeps them from being converted twice.
 */
#include "dbapp/search/conversion/release_steps.h"

#include <algorithm>

#include "dbapp/core/access/access_list.h"
#include "dbapp/core/fields/field.h"
#include "dbapp/core/library.h"
#include "dbapp/schema/display/customize.h"
#include "dbapp/schema/folders/folder.h"
#include "dbapp/schema/formats/view_format.h"
#include "dbapp/schema/forms/form_view.h"
#include "dbapp/schema/notices/notification_condition.h"
#include "dbapp/schema/notices/notification_settings.h"
#include "dbapp/schema/views/defaults.h"
#include "dbapp/schema/views/format_lookups.h"
#include "dbapp/schema/views/scripts.h"
#include "dbapp/schema/views/view.h"
#include "foundation/text/text_checks.h"

using namespace dbapp;

namespace {

constexpr char kAdvancedAccess[] = "AdvancedAccess";
constexpr char kFormViews[] = "FormViews";
constexpr char kQueries[] = "Queries";
constexpr char kMenus[] = "Menus";
constexpr char kOn[] = "on";

// Older switches are numbers, or the text that a form sent.
bool IsSet(const HValue& value) { return !value.IsEmpty() && value.GetString() != "0"; }

// Answers an empty value when the format lacks the part, so callers can read nested settings
// without creating them.
HValue GetPartProperty(HObject& format, const char* part, const char* key) {
  HObject* holder = format.GetObject(part);
  return holder ? holder->GetProperty(key) : HValue();
}

void AddMenu(HObject& customize, const char* menu) {
  AddOnce(GetOrCreateChild<HValues>(customize, kMenus), menu);
}

// Turns the older graded codes into bits, so 30 becomes read, write and create together. What 100
// stands for depends on the object, hence the mask from the caller. A code that is not listed, an
// empty one included, comes back unchanged.
HValue ConvertRightsCode(const HValue& code, int32_t full_mask) {
  switch (code.GetLong()) {
    case 10:
      return HDBRights::kRead;
    case 20:
      return HDBRights::kReadWrite;
    case 30:
      return HDBRights::kReadWrite | HDBRights::kCreate;
    case 100:
      return full_mask;
    default:
      return code;
  }
}

// The list keeps its "MTime": a stamp would let ids count that have lost their meaning. Nor is it
// asked whether it names anybody, since its users may not be the groupware's yet.
void ConvertAccessRights(HDBBaseAccess* list, int32_t full_mask = HDBRights::kFull) {
  // Callers pass the result of a lookup straight in, so an object without a list of its own is
  // passed over here.
  if (!list) return;
  for (const char* subject : {list->kAll, list->kUser, list->kGuest}) {
    list->SetProperty(subject, ConvertRightsCode(list->GetProperty(subject), full_mask));
  }
  // Loops over a copy, because SetValueAt changes the very values that are being walked.
  for (const HValueItem& entry : std::vector(list->GetValues())) {
    list->SetValueAt(entry.index, ConvertRightsCode(entry.value, full_mask));
  }
}

void ConvertRightsOfMembers(HObject* members, int32_t full_mask = HDBRights::kFull) {
  for (HObject* member : ListMembers<HObject>(members)) {
    ConvertAccessRights(GetDBAccess(*member), full_mask);
  }
}

// Ids that are no fields follow the others.
void PutIntoOrderOfFields(HTarget& root, HValues& ids) {
  const std::vector<HDBField*> fields = ListFields(root);
  // Without fields there is no order to follow, and the list is emptied instead of keeping its
  // unknown ids.
  if (fields.empty()) return ids.RemoveAll();
  std::vector<HValue> ordered = ListValues(&ids);
  // The sort key is a field's position, and an id that is not found gets the number of fields,
  // which is past every position. With fields 5, 3, 9 and ids 9, 77, 5 the keys are 2, 3, 0,
  // giving 5, 9, 77. Being stable, the sort leaves several unknown ids in the order they had.
  std::ranges::stable_sort(ordered, {}, [&fields](const HValue& id) {
    return std::ranges::find(fields, id.GetDWord(), &HDBField::GetOID) - fields.begin();
  });
  ReplaceValues(ids, ordered);
}

// Where Lumbrix kept its only view or form view, and where they are kept since.
struct SinglePart {
  const char* child;
  const char* list;
  const char* default_key;
  const char* standard_name;
};
constexpr SinglePart kSingleView = {"View", kViewsKey, kDefaultViewKey, "標準ビュー"};
constexpr SinglePart kSingleFormView = {"FormView", kFormViews, kDefaultFormViewKey,
                                        "標準入力ビュー"};

// The object itself moves. A copy would lack the older entries of its formats, which later steps
// still read.
template <class Part, class List>
void MoveIntoList(HTarget& root, const SinglePart& single) {
  // A library without the single object is left alone, and no empty list is made for it.
  if (!root.GetObject(single.child)) return;
  auto* part = dynamic_cast<Part*>(root.DetachObject(single.child));
  if (!part || !GetOrCreateChild<List>(root, single.list).AddLink(part)) {
    throw HServerException(kErrorInternal);
  }
  // A name that was given by a user is kept; only a nameless part gets the standard one.
  if (part->GetName().IsEmpty()) part->SetPropertyText(kPartName, single.standard_name);
  PutIntoOrderOfFields(root, GetOrCreateChild<HValues>(*part, kFieldIdsKey));
  // From here on the root names the moved part as its default, which
  // MoveFormatsOfDefaultViewIntoFields relies on in the next step.
  root.SetPropertyDWord(single.default_key, part->GetOID());
}

void LibraryToZelto3(HTarget& root) {
  // The moves come first, so that the loop over form views and the conversion of the views' rights
  // below also reach the objects that have just been put into the lists.
  MoveIntoList<HDBView, HDBViews>(root, kSingleView);
  MoveIntoList<HDBFormView, HDBFormViews>(root, kSingleFormView);
  for (HObject* form_view : ListMembers<HObject>(root.GetObject(kFormViews))) {
    for (const char* item : HDBFormView::kBuiltinItems) SetFlag(*form_view, item, true);
  }

  ConvertAccessRights(GetDBAccess(root));
  ConvertAccessRights(FindChild<HDBBaseAccess>(root, kAdvancedAccess));
  // Fields know no more than reading and writing, so a code of 100 means kReadWrite here and not
  // the full mask.
  ConvertRightsOfMembers(root.GetObject(kFieldsKey), HDBRights::kReadWrite);
  ConvertRightsOfMembers(root.GetObject(kQueries));
  ConvertRightsOfMembers(root.GetObject(kViewsKey));

  CopyProperties(GetOrCreateCustomize(root), root, {"TotalCount"});
}

void CatalogueToZelto3(HTarget& catalogue) {
  // Folders carry rights of their own, which are converted along with the catalogue and not with a
  // library.
  ConvertRightsOfMembers(&GetAllFolders());
  SetDBTimeStamp(catalogue, "StartTime");
}

void EntryToZelto3(HTarget& entry) {
  ConvertAccessRights(GetAccessChild(entry, HDBDatabase::kEditAccess));
}

// Which entries move depends on the field's type; those of other types are not touched. A moved
// entry leaves the format, so the field is the one place that holds it afterwards. For files the
// field's own "Inline" wins, and the format then keeps its entry.
void MoveFormatIntoField(HObject& format, HDBField& field) {
  using enum HDBFieldType;
  const auto move = [&](const char* from, const char* to) {
    field.SetProperty(to, format.GetProperty(from));
    format.RemoveProperty(from);
  };
  const HDBFieldType type = field.GetTypeCode();
  if (FieldTypes{kNumber, kCalc}.Has(type)) {
    move("Comma", "Comma");
    move("Minus", "Minus");
  } else if (FieldTypes{kDate, kTime, kDateTime}.Has(type)) {
    move("Type", "ViewFormat");
  } else if (type == kFile && field.GetProperty("Inline").IsEmpty()) {
    move("Inline", "Inline");
  }
}

// The fields that a view shows, as far as they exist.
std::vector<HDBField*> ListColumnFields(HTarget& root, HDBView& view) {
  std::vector<HDBField*> fields;
  for (const uint32_t id : ListIds(view.GetObject(kFieldIdsKey))) {
    if (HDBField* field = FindLibraryField(root, id)) fields.push_back(field);
  }
  return fields;
}

void MoveFormatsOfDefaultViewIntoFields(HTarget& root) {
  auto* view =
      FindMember<HDBView>(root.GetObject(kViewsKey), root.GetProperty(kDefaultViewKey).GetDWord());
  // A field can take over the format of one view only, and that is the default view, provided it
  // is a plain one. The formats of other views stay where they are.
  if (!view || view->GetKind() != HDBView::Kind::kPlain) return;
  for (HDBField* field : ListColumnFields(root, *view)) {
    MoveFormatIntoField(view->GetOrCreateFieldFormat(*field), *field);
  }
}

// GetOrCreateAdvancedAccess would keep of a plain list only those whom the groupware knows, and the
// older product's users may not be among them yet.
HDBAdvancedAccess& UpgradeAdvancedAccess(HTarget& root) {
  // Finds a list of the plain kind. If there is none, GetOrCreateAdvancedAccess has nothing to
  // filter and can be used.
  HDBAccess* older = GetAccessChild(root, kAdvancedAccess);
  if (!older) return GetOrCreateAdvancedAccess(root);
  // Frees the key for the new list. The old object is only detached, because its flags, ids and
  // stamp are still read below; Remove comes last for the same reason.
  root.DetachObject(kAdvancedAccess);
  auto& list = GetOrCreateChild<HDBAdvancedAccess>(root, kAdvancedAccess);
  for (const char* subject : {list.kAll, list.kUser, list.kGuest}) {
    // A plain list only says yes or no, so a yes becomes kFirstAdvanced and a no becomes 0.
    list.SetProperty(subject, HasFlag(*older, subject) ? HDBRights::kFirstAdvanced : 0);
  }
  for (const uint32_t id : ListIds(older->GetObject("IDs"))) {
    list.SetValueAt(id, HDBRights::kFirstAdvanced);
  }
  // The ids are copied either way, but the stamp goes along only if the old list is still current.
  if (older->IsCurrent()) CopyProperties(list, *older, {"MTime"});
  older->Remove();
  return list;
}

void SplitAdvancedMenu(HTarget& root) {
  constexpr char kAdvanced[] = "Advanced";
  HTarget& customize = GetOrCreateCustomize(root);
  if (!customize.GetProperty(kAdvanced).IsEmpty()) {
    // One switch used to stand for all four of these menus, so each of them is now entered by
    // name. AddOnce in AddMenu keeps a menu that is listed already from appearing twice.
    for (const char* menu : {"csv", "replace", "delete", "lookup"}) AddMenu(customize, menu);
    customize.RemoveProperty(kAdvanced);
  }
  // Set for every library, whether or not it had the older switch.
  customize.SetPropertyText("FieldLayout", kOn);
}

// The three events of which Zelto 3 could send a mail, each with a switch.
struct OlderEvent {
  const char* key;
  const char* rule_name;
  NotificationRuleType type;
};
constexpr OlderEvent kOlderEvents[] = {
    {"AddRecord", "レコード追加", NotificationRuleType::kAdded},
    {"ModifyRecord", "レコード編集", NotificationRuleType::kEdited},
    {"DeleteRecord", "レコード削除", NotificationRuleType::kDeleted},
};
constexpr char kOlderAddresses[] = "Addresses";

// The rule takes the stamp along with the ids, so that they stop counting when they lose their
// meaning.
void TakeRecipients(HDBNotificationCondition& rule, HObject& settings) {
  CopyProperties(rule, settings, {"MTime"});
  for (const HValue& entry : ListValues(settings.GetObject(kOlderAddresses))) {
    if (const HString text = entry.GetString(); IsDigits(text)) {
      AddOnce(rule.GetUIDs(), entry.GetDWord());
    } else if (!text.IsEmpty()) {
      AddOnce(rule.GetAddresses(), text);
    }
  }
}

// Each rule gets its own copy of the shared settings, so a library with two events switched on
// ends up with two rules of the same footer, recipients and fields.
void FillRule(HDBNotificationCondition& rule, const OlderEvent& event, HObject& settings) {
  rule.SetName(event.rule_name);
  rule.SetType(event.type);
  rule.SetEvent(IsSet(settings.GetProperty("Event")));
  rule.SetURL(IsSet(settings.GetProperty("URL")));
  // A rule for deleted records is left without the setting for the record.
  if (event.type != NotificationRuleType::kDeleted) {
    rule.SetRecord(IsSet(settings.GetProperty("Record")));
  }
  rule.SetSubject("[Plexon] %L - %E");
  const HString footer = settings.GetProperty("Footer").GetString();
  if (!footer.IsEmpty()) rule.SetFooter(footer);
  // With settings that are not newer than the connect time the rule is still made, but without
  // recipients, plain addresses included.
  if (IsNewerThanConnectTime(&settings)) TakeRecipients(rule, settings);
  for (const uint32_t field : ListIds(settings.GetObject(kFieldIdsKey))) rule.AddFID(field);
}

void TurnNotificationIntoRules(HTarget& root) {
  HObject* settings = root.GetObject(kNotificationKey);
  if (!settings) return;
  HDBNotificationConditionList& rules = GetOrCreateLibraryNotificationConditions(root);
  // The switch of each event can go at once, but "Event", "Footer" and the other shared entries
  // must outlast the loop, since FillRule reads them anew for each event.
  for (const OlderEvent& event : kOlderEvents) {
    if (IsSet(settings->GetProperty(event.key))) FillRule(rules.AddNew(), event, *settings);
    settings->RemoveProperty(event.key);
  }
  for (const char* key : {"Event", "URL", "Record", "Footer", "MTime"}) {
    settings->RemoveProperty(key);
  }
  settings->RemoveObject(kOlderAddresses);
  settings->RemoveObject(kFieldIdsKey);
}

void LibraryToZelto4(HTarget& root) {
  // Reading the default view's id needs kDefaultViewKey on the root, so this has to precede
  // GetOrCreateDefaultOf.
  MoveFormatsOfDefaultViewIntoFields(root);  // while the root still names that view
  GetOrCreateDefaultOf(root);
  UpgradeAdvancedAccess(root);
  SplitAdvancedMenu(root);
  TurnNotificationIntoRules(root);
}

void CatalogueToZelto4(HTarget&) {
  constexpr char kKeepsGuestsOut[] = "CreateAccess";
  HTarget& settings = GetCatalogueSettings();
  // Read before the access list is made under the same settings. The flag decides who gets the
  // right to create folders and libraries: users if it is set, everybody if not.
  const bool keeps_guests_out = HasFlag(settings, kKeepsGuestsOut);
  GetOrCreateCreateAccess(settings).SetProperty(
      keeps_guests_out ? HDBAccess::kUser : HDBAccess::kAll,
      HDBRights::kCreateFolders | HDBRights::kCreateLibraries);
  if (keeps_guests_out) settings.RemoveProperty(kKeepsGuestsOut);
}

// The form views keep their ids, by which defaults and views name them.
void RegroupFormViews(HTarget& root) {
  HObject* older = root.GetObject(kFormViews);
  // Does nothing if the form views are in the present kind of list already, so running it again is
  // harmless to them.
  if (!older || GetFormViewsOf(root)) return;
  const std::vector<HObject*> form_views = ListMembers<HObject>(older);
  // They are detached one by one before the container is removed, or they would go with it. The
  // vector made above keeps hold of them in their order until they are linked into the new list.
  for (HObject* form_view : form_views) AsCollection(older)->Detach(form_view);
  root.RemoveObject(kFormViews);
  HDBFormViews& list = GetOrCreateFormViewsOf(root);
  for (HObject* form_view : form_views) list.AddLink(form_view);
}

void GiveValueRulesOperators(HTarget& root) {
  for (auto* rule : ListMembers<HDBNotificationCondition>(GetLibraryNotificationConditions(root))) {
    HDBField* field = FindLibraryField(root, rule->GetFieldId());
    // Only value rules compare anything, and the type of the field decides on the operator, so a
    // rule whose field is gone stays as it is.
    if (rule->GetType() != NotificationRuleType::kValue || !field) continue;
    if (!rule->GetProperty(HDBQuery::kOperator).IsEmpty()) continue;
    if (field->GetTypeCode() == HDBFieldType::kBoolean) {
      // For a yes/no field the operator says it all: an empty value becomes "NO", any other "ON".
      // The value has to be read before the next line clears it.
      rule->SetOperator(rule->GetValue().IsEmpty() ? "NO" : "ON");
      rule->SetValue(HValue());
    } else {
      rule->SetOperator("EQ");
    }
  }
}

void TurnRedNegativesIntoRule(HDBView& view, HDBField& field) {
  constexpr char kRed[] = "Red";
  HTarget* format = view.FindFieldFormat(field);
  // Uses Find and not GetOrCreate, so views without a format for this field do not get an empty
  // one.
  if (!format || !IsSet(format->GetProperty(kRed))) return;
  // The rule matches values below 0, so -1 turns red and 0 does not. Background, size and style
  // are taken from the format itself, so that the rule states the same look apart from the colour.
  // Parts that the format lacks give empty values.
  GetOrCreateConditionFormats(*format).AddNew().CopyFrom({
      .name = "マイナスは赤字にする",
      .field = field.GetOID(),
      .value = 0,
      .operator_name = "LT",
      .background = GetPartProperty(*format, "Cell", "BgColor").GetString(),
      .color = "#ff0000",
      .size = GetPartProperty(*format, "Font", "Size").GetDWord(),
      .bold = IsSet(GetPartProperty(*format, "Style", "Bold")),
      .italic = IsSet(GetPartProperty(*format, "Style", "Italic")),
      .underline = IsSet(GetPartProperty(*format, "Style", "Underline")),
  });
  // Taking the switch away keeps a second pass from adding the same rule again.
  format->RemoveProperty(kRed);
}

// Columns of record information get the setting whatever their width. Columns of fields get it
// only where no width is set, which GetLong reads as 0.
void KeepColumnNamesOnOneLine(HTarget& root, HDBView& view) {
  const auto keep = [](HObject& format) { SetFormatNumber(format, "FieldName", "NoWrap", 1); };
  for (const HValue& column : ListValues(view.GetObject(HDBView::kInfoColumns))) {
    // Names that are no known record information are skipped, so no format is created for them.
    if (HDBRecordInfo::GetInfoCode(column.View()) == HDBRecordInfo::kNone) continue;
    keep(view.GetOrCreateRecordInfoFormatByName(column.GetString()));
  }
  for (HDBField* field : ListColumnFields(root, view)) {
    HTarget& format = view.GetOrCreateFieldFormat(*field);
    if (GetPartProperty(format, "Cell", "Width").GetLong() == 0) keep(format);
  }
}

void ClearDeadScriptReferences(HTarget& root) {
  const auto is_gone = [&root](const char* list, uint32_t id) {
    // An id of 0 means that the script names nothing, which is not a dead reference.
    return id != 0 && !FindMember<HObject>(root.GetObject(list), id);
  };
  for (auto* script : ListMembers<HDBScript>(GetScriptsOf(root))) {
    if (is_gone(kViewsKey, script->GetViewID())) script->SetViewID(0);
    if (is_gone(kQueries, script->GetQueryID())) script->SetQueryID(0);
  }
}

void OfferRecordCopying(HTarget& root) {
  // A library without customizing gets no menu list here, as none is created.
  if (HObject* customize = root.GetObject(kCustomizeKey)) AddMenu(*customize, "recordcopy");
  if (!root.GetObject(kAdvancedAccess)) return;
  // The copy right is a bit of the advanced list, so a list that is still plain has to be upgraded
  // before the bit can be added. The other rights of kAll are kept by the "or".
  HDBAdvancedAccess& list = UpgradeAdvancedAccess(root);
  list.SetProperty(list.kAll, list.GetProperty(list.kAll).GetLong() | HDBRights::kCopyRecords);
}

void LibraryToZelto5(HTarget& root) {
  using enum HDBFieldType;
  GiveValueRulesOperators(root);
  for (auto* view : ListMembers<HDBView>(root.GetObject(kViewsKey))) {
    // Relations are included because they too can show numbers, besides number and calculated
    // fields.
    for (HDBField* field : ListFields(root, {kNumber, kCalc, kRelation})) {
      TurnRedNegativesIntoRule(*view, *field);
    }
    KeepColumnNamesOnOneLine(root, *view);
  }
  ClearDeadScriptReferences(root);
  OfferRecordCopying(root);
}

void LibraryToZelto51(HTarget& root) {
  HObject* customize = root.GetObject(kCustomizeKey);
  // Only a library that has a list of menus gets the new entry; a list made just for it would hold
  // "feed" alone.
  if (customize && customize->GetObject(kMenus)) AddMenu(*customize, "feed");
}

void LibraryToZelto8(HTarget& root) {
  constexpr char kDetails[] = "LibDetail";
  HObject* customize = root.GetObject(kCustomizeKey);
  // Details are switched on only where "Memo" is filled, and a value of "LibDetail" that is there
  // already is kept.
  if (!customize || customize->GetProperty("Memo").IsEmpty()) return;
  if (customize->GetProperty(kDetails).IsEmpty()) customize->SetPropertyText(kDetails, kOn);
}

}  // namespace

namespace dbapp {

// These constants have external linkage only because the header declares them extern first; a
// const at namespace scope would otherwise be local to its source file.
const ConversionStep kToZelto3 = {.version = 3,
                                  .library_root = LibraryToZelto3,
                                  .catalogue_root = CatalogueToZelto3,
                                  .catalogue_entry = EntryToZelto3};
const ConversionStep kToZelto4 = {
    .version = 4, .library_root = LibraryToZelto4, .catalogue_root = CatalogueToZelto4};
// RegroupFormViews has to come before the steps of earlier versions, because LibraryToZelto3 asks
// for an HDBFormViews list under the same key.
const ConversionStep kToZelto5 = {
    .version = 5, .before_earlier_steps = RegroupFormViews, .library_root = LibraryToZelto5};
const ConversionStep kToZelto51 = {.version = 5.1, .library_root = LibraryToZelto51};
const ConversionStep kToZelto6 = {.version = 6};
const ConversionStep kToZelto61 = {.version = 6.1};
const ConversionStep kToZelto7 = {.version = 7};
const ConversionStep kToZelto8 = {.version = 8, .library_root = LibraryToZelto8};

}  // namespace dbapp
