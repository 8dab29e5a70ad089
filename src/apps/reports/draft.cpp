/*
 * Fills, changes and checks the one report draft that belongs to a request's draft. An Init
 * function clears it and fills it from defaults, an event or a report; SetDraft then stores what a
 * page sends, without judging whether it is complete, which is left to CheckDraft. Two kinds of
 * marks steer this: kKeepsNotify says whether the users to notify are still derived from members
 * and companies, and a kFileOrigin property for each file item tells a file copied from the report
 * from one the user has changed.
 */
#include "apps/reports/draft.h"

#include <algorithm>

#include "apps/address/cards.h"
#include "apps/comments/simple_replies.h"
#include "apps/reports/answers.h"
#include "apps/reports/event_links.h"
#include "apps/schedule/access.h"
#include "apps/schedule/errors.h"
#include "apps/schedule/events/split_family.h"
#include "apps/schedule/stored_data.h"
#include "foundation/values/flag.h"
#include "server/refused_field.h"
#include "server/uploads.h"
#include "system/data_system.h"
#include "system/login_user.h"

using namespace reports;
using namespace HReportLogic;

namespace {

// Of a company's card.
constexpr char kUsersInCharge[] = "Users";

// A time of which nothing was chosen is not stored.
HValue ToStoredTime(const HTime& time) {
  // Both parts must be negative. An hour without a minute is stored as it is, so that CheckTimes
  // can refuse it.
  return time.hour < 0 && time.minute < 0 ? HValue() : HValue(time);
}

void SetTimes(HReport& draft, const HTime& start, const HTime& end) {
  draft.SetProperty(kStartTime, ToStoredTime(start));
  draft.SetProperty(kEndTime, ToStoredTime(end));
}

HReport& BeginDraft() {
  ClearDraft();
  return GetReportDraft();
}

void SetDefaults(HReport& draft) {
  for (const FormItem& item : ListEnabledItems()) draft.SetValueAt(item.id, item.default_answer);
}

// Adds to what the list holds already. IdList works on the stored list, so the draft changes
// although the argument is passed by value.
void AddOthers(IdList list, std::span<const uint32_t> user_ids) {
  for (const uint32_t id : user_ids) {
    if (id != FindLoginUserId()) list.Add(id);
  }
}

void SetMembersAndCompanies(HReport& draft, const HProperties& form) {
  const std::vector<uint32_t> members = KeepUsers(ListFormIds(form, "Member"));
  IdList(draft, kMembers).Assign(members);

  IdList listed(draft, kCompanies);
  std::vector<uint32_t> companies = KeepCompanies(ListFormIds(form, "Company"));
  // Must run before Assign, while the list still holds the old companies. If 7 is listed and the
  // form sends 7, 8 and 9, of which just 8 has a readable card, 7 and 8 remain: a company already
  // named is not lost because this user may not read its card.
  std::erase_if(companies,
                [&](uint32_t id) { return !listed.Contains(id) && !MayNameCompany(id); });
  listed.Assign(companies);

  if (HasFlag(draft, kKeepsNotify)) return;
  IdList notify(draft, kNotify);
  // Built anew each time, so that the users of a company that was taken out disappear. With the
  // login user 1, members 1 and 4, and a company whose users are 4 and 6, the list becomes 4 and
  // 6.
  notify.Clear();
  AddOthers(notify, members);
  // KeepCompanies has dropped ids without a card, so the pointer is not null here.
  for (const uint32_t id : companies) AddCompanyUsersToNotify(notify, *AddressLogic::FindCard(id));
}

// Item 12 has its origin under "File12".
HString GetOriginKey(uint32_t item_id) { return HString::Formatted("%s%lu", kFileOrigin, item_id); }

void SetFileOrigin(HReport& draft, uint32_t item_id, const HValue& origin) {
  draft.SetProperty(GetOriginKey(item_id).GetText(), origin);
}

// False when the form brings no file for the item.
bool TakeSentFile(Answers& answers, uint32_t item_id, const HProperties& form,
                  const HMultiPart& uploads) {
  // A file in this request goes before one uploaded earlier as a draft file.
  if (HFileItem* upload = uploads.GetFileItemByNumber(item_id)) {
    answers.Upload(item_id, *upload);
    return true;
  }
  const std::vector<uint32_t> drafts =
      ListFormIds(form, HString::Formatted("Draft%lu", item_id).View());
  // The highest id is taken as the latest: of 31 and 34 it is 34. The test for an empty list is
  // needed, since max must not be called on one.
  if (!drafts.empty()) answers.CopyDraftFile(item_id, std::ranges::max(drafts));
  return !drafts.empty();
}

void SetAnswers(HReport& draft, const HProperties& form, const HMultiPart& uploads) {
  Answers answers = Answers::OfDraft(draft);
  const std::vector<uint32_t> removed = ListFormIds(form, "Remove");
  // Removing comes before storing, so a form that removes a file and sends another for the same
  // item ends with the new one.
  for (const FormItem& item : ListAllItems()) {
    if (std::ranges::count(removed, item.id) == 0) continue;
    // Another answer may be a number that happens to be the id of a file.
    if (item.is_file) {
      answers.Remove(item.id);
      // A removal is the user's own choice too. With the report's id left here, the item would
      // still pass for an unchanged copy.
      SetFileOrigin(draft, item.id, kOwnFile);
    }
    draft.RemoveValueAt(item.id);
  }
  for (const FormItem& item : ListItemsOf(draft)) {
    if (!item.is_file) {
      draft.SetValueAt(item.id, form.GetValueByNumber(item.id));
    } else if (TakeSentFile(answers, item.id, form, uploads)) {
      SetFileOrigin(draft, item.id, kOwnFile);
    }
  }
}

void Require(bool holds, int32_t error) {
  if (!holds) throw HServerException(error);
}

void CheckTimes(HReport& draft, ItemUse use) {
  const HTime start = draft.GetProperty(kStartTime).GetTime();
  const HTime end = draft.GetProperty(kEndTime).GetTime();
  for (const HTime& time : {start, end}) {
    // A time that was not chosen passes; one that is half chosen or out of range does not.
    Require(time.IsValid() || ToStoredTime(time).IsEmpty(), kErrorBadTime);
  }
  // Compared when both are there: 14:00 alone passes, 14:00 to 14:00 passes, and 14:00 to 13:00 is
  // refused.
  Require(!start.IsValid() || !end.IsValid() || start <= end, kErrorBadTime);
  // One of the two is enough for a necessary time.
  Require(use != ItemUse::kNecessary || start.IsValid() || end.IsValid(), kErrorBlankText);
}

}  // namespace

namespace reports {

bool HasCopiedFile(HReport& draft, uint32_t item_id, const HValue& file_id) {
  // If the draft copied file 88, its origin is 88 and the answer for 88 is true, until an upload
  // or a removal puts kOwnFile there. The test for 0 keeps an item without a file from matching an
  // origin that was never set.
  return file_id.GetDWord() != 0 && draft.GetProperty(GetOriginKey(item_id).GetText()) == file_id;
}

std::vector<uint32_t> KeepCompanies(std::vector<uint32_t> ids) {
  std::erase_if(ids, [](uint32_t id) { return !AddressLogic::FindCard(id); });
  return ids;
}

bool MayNameCompany(uint32_t company_id) {
  bool is_readable = true;
  // Id 0 stands for no company, so InitDraft can pass on its default and nothing is added.
  return company_id != 0 && AddressLogic::FindCard(company_id, nullptr, &is_readable) &&
         is_readable;
}

}  // namespace reports

namespace HReportLogic {

HReport& GetReportDraft() {
  HTarget* request_draft = HQXDataSystem::GetInstance().GetRequestDraft();
  if (!request_draft) throw HServerException(kErrorInternal);
  return GetOrCreateChild<HReport>(*request_draft, kRequestDraft);
}

bool HasDraftContent() {
  HReport& draft = GetReportDraft();
  const auto is_entered = [&draft](const FormItem& item) {
    const HValue answer = draft.GetValueAt(item.id);
    // An answer equal to the form's default does not count, so a draft fresh from InitDraft has no
    // content. Date, times and members are not looked at.
    return !answer.IsEmpty() && answer != item.default_answer;
  };
  return HasValue(draft, kSubject) || HasValue(draft, kPartner) ||
         std::ranges::any_of(ListItemsOf(draft), is_entered);
}

void ClearDraftContent(HReport& draft) {
  // The values of file items are the ids of their files, so the files have to go while the values
  // are still there.
  Answers::OfDraft(draft).RemoveFiles();
  draft.RemoveAllValues();
  for (const char* list : {kCompanies, kMembers, kNotify}) IdList(draft, list).Clear();
  for (const char* key :
       {kGroup, kSubject, kPartner, kDate, kStartTime, kEndTime, kPrivate, kKeepsNotify,
        kChosenGroup, kDraftEventId, kDraftEventDate, kSavedDraftId, kSimpleReplyName}) {
    draft.RemoveProperty(key);
  }
  // Takes in disabled items as well, because a draft that changes a report records origins for
  // those too.
  for (const FormItem& item : ListAllItems()) SetFileOrigin(draft, item.id, HValue());
}

void ClearDraft() { ClearDraftContent(GetReportDraft()); }

void InitDraft(uint32_t company_id) {
  HReport& draft = BeginDraft();
  // Also adds the company's users to those to notify, so it has to follow the clearing in
  // BeginDraft.
  AddDraftCompany(company_id);
  IdList(draft, kMembers).Add(FindLoginUserId());
  draft.SetProperty(kDate, schedule::GetToday());
  SetDefaults(draft);
}

void InitDraftFromEvent(uint32_t event_id, const HDate& day) {
  const std::optional<ScheduledEvent> found = CalendarLogic::LocateEvent(day, event_id);
  // Decided before the draft is touched; InitDraft does its own clearing.
  if (!found || CalendarLogicAccess::IsChangeDenied(*found->event)) return InitDraft();
  HCalendarEvent& event = *found->event;
  HReport& draft = BeginDraft();

  const HDateTime start = found->entry.GetStartOn(found->day);
  const HDateTime end = found->entry.GetEndOn(found->day);
  draft.SetProperty(kDate, start.date);
  if (found->entry.IsRegular() || IsBuiltInEnabled(kTimeItem)) {
    // A report has one date, so an end on another day is dropped. An event from 22:00 to 1:00
    // gives a start of 22:00 and no end; with both, CheckTimes would refuse the draft because the
    // end lies before the start.
    SetTimes(draft, start.time, end.date == start.date ? end.time : HTime());
  }
  AddDraftCompany(event.GetNumber(HCalendarEvent::kCompanyId));
  const std::vector<uint32_t> members = KeepUsers(IdList(event, HCalendarEvent::kUsers).Get());
  IdList(draft, kMembers).Assign(members);
  // Joins the members to the company's users, whom AddDraftCompany has just put on the list.
  AddOthers(IdList(draft, kNotify), members);
  SetDefaults(draft);
  draft.SetProperty(kPrivate, TrueOrEmpty(event.IsPrivate()));
  draft.SetProperty(kDraftEventId, found->GetId());
  draft.SetProperty(kDraftEventDate, found->day);
}

void InitDraftFromReport(uint32_t report_id, DraftPurpose purpose) {
  HReport* report = FindReport(report_id);
  if (!report) return InitDraft();
  HReport& draft = BeginDraft();
  const bool is_change = purpose == DraftPurpose::kChange;

  CopyProperties(draft, *report,
                 {kSubject, kDate, kPrivate, kDisableSimpleReply, kSimpleReplyName});
  // The group is taken over when the report is the login user's own.
  if (report->GetProperty(kUserId).GetDWord() == FindLoginUserId()) {
    CopyProperties(draft, *report, {kGroup});
  }
  CopyBuiltInAnswers(*report, draft);
  Answers::OfDraft(draft).TakeFrom(Answers::OfReport(*report),
                                   is_change ? ListAllItems() : ListEnabledItems(), FileUse::kCopy);
  for (const FormItem& item : ListAllItems()) {
    // Lets HasCopiedFile recognize a file that the user has left alone. In a template the copies
    // get no origin, so they do not pass for the report's files.
    if (is_change && item.is_file) SetFileOrigin(draft, item.id, report->GetValueAt(item.id));
  }

  std::vector<uint32_t> companies = KeepCompanies(ListEntryIds(*report, kCompanies, kCompanyId));
  // A change keeps companies whose cards the login user may not read, so that saving does not
  // strip them from the report. A template names them afresh and has to follow MayNameCompany.
  if (!is_change) std::erase_if(companies, std::not_fn(MayNameCompany));
  IdList(draft, kCompanies).Assign(companies);
  IdList(draft, kMembers).Assign(KeepUsers(ListEntryIds(*report, kMembers, kUserId)));
  IdList(draft, kNotify).Assign(KeepUsers(IdList(*report, kNotify).Get()));
  // Without this the next SetDraft would replace the report's own list by one derived from members
  // and companies.
  draft.SetProperty(kKeepsNotify, 1);
}

void TakeDraftFile(uint32_t report_id, uint32_t item_id) {
  HReport& report = GetReport(report_id);
  HReport& draft = GetReportDraft();
  FormItems items = ListAllItems();
  // Leaves the one item, or none if the id is not that of a file item.
  std::erase_if(items, [=](const FormItem& item) { return item.id != item_id || !item.is_file; });
  Answers::OfDraft(draft).TakeFrom(Answers::OfReport(report), items, FileUse::kCopy);
  // Undoes an earlier kOwnFile, so the file counts as the report's again.
  SetFileOrigin(draft, item_id, report.GetValueAt(item_id));
}

void SetDraft(const DraftHead& head, const HProperties& form, const HMultiPart& uploads) {
  HReport& draft = GetReportDraft();
  draft.SetProperty(kSubject, head.subject);
  draft.SetProperty(kDate, head.date);
  // A disabled partner or time is left alone, so what the draft took from a report or an event
  // survives a form without these fields.
  if (IsBuiltInEnabled(kPartnerItem)) draft.SetProperty(kPartner, head.partner);
  if (IsBuiltInEnabled(kTimeItem)) SetTimes(draft, head.start, head.end);
  SetMembersAndCompanies(draft, form);
  SetAnswers(draft, form, uploads);
  for (const char* key : {kGroup, kChosenGroup, kPrivate}) {
    draft.SetProperty(key, form.GetValue(key));
  }
  const bool has_source = form.GetValue("RID").GetLong() > 0 || form.GetValue("SID").GetLong() > 0;
  ApplySimpleReplyConfig(draft, form, has_source ? ItemAge::kExisting : ItemAge::kNew);
}

void SetDraftNotify(const HProperties& form) {
  HReport& draft = GetReportDraft();
  IdList(draft, kNotify).Assign(ListFormIds(form, kNotify));
  // From here on SetDraft leaves the list alone, until ClearDraftContent removes the mark.
  draft.SetProperty(kKeepsNotify, 1);
}

void AddDraftCompany(uint32_t company_id) {
  HReport& draft = GetReportDraft();
  // Nothing happens for a company already listed, so users taken off the list by hand do not come
  // back. For a new one the users are added even when kKeepsNotify is set.
  if (MayNameCompany(company_id) && IdList(draft, kCompanies).Add(company_id)) {
    AddCompanyUsersToNotify(IdList(draft, kNotify), *AddressLogic::FindCard(company_id));
  }
}

void RemoveDraftCompany(uint32_t company_id) {
  HReport& draft = GetReportDraft();
  IdList companies(draft, kCompanies);
  HRecord* card = AddressLogic::FindCard(company_id);
  // Remove runs first, so a company whose card is gone still leaves the draft; there are just no
  // users to take off with it.
  if (!companies.Remove(company_id) || !card) return;
  for (const uint32_t id : IdList(*card, kUsersInCharge).Get()) {
    // The list no longer holds the removed company here. If company 3 has users 4 and 6, and 5 has
    // user 6, removing 3 takes 4 off unless he is a member, and keeps 6 because of 5.
    if (IdList(draft, kMembers).Contains(id) || IsUserInCompanies(id, companies.Get())) continue;
    IdList(draft, kNotify).Remove(id);
  }
}

bool IsUserInCompanies(uint32_t user_id, std::span<const uint32_t> company_ids) {
  return std::ranges::any_of(company_ids, [=](uint32_t company_id) {
    HRecord* card = AddressLogic::FindCard(company_id);
    return card && IdList(*card, kUsersInCharge).Contains(user_id);
  });
}

void AddCompanyUsersToNotify(IdList notify, HObject& card) {
  AddOthers(notify, KeepUsers(IdList(card, kUsersInCharge).Get()));
}

// Stops at the first thing that fails, so the order of the tests decides which error the user
// sees.
void CheckDraft(MemberRule members) {
  HReport& draft = GetReportDraft();
  Require(HasValue(draft, kSubject), kErrorBlankText);
  Require(members == MemberRule::kOptional || !IdList(draft, kMembers).Get().empty(),
          kErrorBlankText);
  Require(draft.GetProperty(kDate).GetDate().IsValid(), kErrorBadDate);
  Require(GetBuiltInUse(kPartnerItem) != ItemUse::kNecessary || HasValue(draft, kPartner),
          kErrorBlankText);
  if (IsBuiltInEnabled(kTimeItem)) CheckTimes(draft, GetBuiltInUse(kTimeItem));
  for (const FormItem& item : ListItemsOf(draft)) {
    // A necessary item that takes a file is not demanded here.
    if (item.is_file || !item.is_necessary || !draft.GetValueAt(item.id).IsEmpty()) continue;
    // Has to come before the throw. The id serves as the name because the form sends each answer
    // under its item's id.
    NameRefusedField(HString::Formatted("%lu", item.id));
    throw HServerException(kErrorBlankText);
  }
}

}  // namespace HReportLogic
