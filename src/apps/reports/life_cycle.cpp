/*
 * Creates, edits and deletes reports, and keeps in step what refers to them: the calendar, company
 * cards, deliveries and events. Content comes from the request's draft, which must be filled and
 * checked before Entry, CreateReport or Modify runs. Entry chooses between a plain report and one
 * for an event; both paths meet in CreateOwnReport and then CreateReport. New and edited reports
 * share TakeContent, TakeCompanies and TakeMembers, of which TakeContent comes first because the
 * date it copies decides the links to the cards.
 */
#include "apps/reports/life_cycle.h"

#include <algorithm>

#include "apps/address/cards.h"
#include "apps/address/company_reports.h"
#include "apps/comments/simple_replies.h"
#include "apps/reports/answers.h"
#include "apps/reports/delivery.h"
#include "apps/reports/discussion.h"
#include "apps/reports/draft.h"
#include "apps/reports/event_links.h"
#include "apps/reports/saved_drafts.h"
#include "apps/schedule/access.h"
#include "apps/schedule/events/splitting.h"
#include "apps/users/membership.h"
#include "foundation/values/flag.h"
#include "objectdb/model/map.h"
#include "system/login_user.h"

using namespace reports;
using namespace HReportLogic;

namespace {

HDate GetDate(HReport& report) { return report.GetProperty(kDate).GetDate(); }

// The name is stored beside the id, so the entry stays readable when the user or the card is gone.
// An import passes id 0 for a plain name.
void AppendNamed(HReport& report, const char* list, const char* id_key, uint32_t id,
                 const HValue& name) {
  HObject& entry = AddMember(GetOrCreateList(report, list));
  entry.SetProperty(id_key, id);
  entry.SetProperty(kName, name);
}

void TakeContent(HReport& draft, const FormItems& items, HReport& report) {
  CopyProperties(report, draft, {kSubject, kDate, kDisableSimpleReply, kSimpleReplyName});
  // The source comes first here, but the target in CopyProperties above.
  CopyBuiltInAnswers(draft, report);
  Answers::OfReport(report).TakeFrom(Answers::OfDraft(draft), items, FileUse::kMove);
}

// The report's own file stays where the draft still has the copy of it, so that links to it go on
// leading there, and nobody takes it for another one.
void TakeEditedContent(HReport& draft, HReport& report) {
  FormItems items = ListItemsOf(report);
  std::erase_if(items, [&](const FormItem& item) {
    return item.is_file && HasCopiedFile(draft, item.id, report.GetValueAt(item.id));
  });
  TakeContent(draft, items, report);
}

// Replaces the entries of a list by those that the draft names. A draft cannot name who has left or
// a company whose card is gone, so these stay at the end, with their names of that day.
template <class Names, class Append>
void ReplaceNamed(HReport& report, const char* list, const char* id_key, Names keep_existing,
                  const std::vector<uint32_t>& wanted, Append append) {
  // With entries A, B and C, of which B is gone, and C and D wanted, A and C are removed, C and D
  // are appended, and B moves behind them: C, D, B.
  auto& entries = GetOrCreateChild<HContainerList>(report, list);
  std::vector<uint32_t> gone;
  for (HObject* entry : ListMembers(&entries)) {
    if (keep_existing({GetId(*entry, id_key)}).empty()) {
      gone.push_back(entry->GetOID());
    } else {
      entries.Remove(entry);
    }
  }
  for (const uint32_t id : keep_existing(wanted)) append(id);
  for (const uint32_t entry : gone) entries.MoveToTail(entry);
}

// New members subscribe. An old one who has unsubscribed is left in peace.
void TakeMembers(HReport& draft, HReport& report) {
  // Read before ReplaceNamed rebuilds the list, or all would seem new. With 3 and 5 before and 3
  // and 8 wanted, 8 alone is subscribed.
  const std::vector<uint32_t> before = ListEntryIds(report, kMembers, kUserId);
  ReplaceNamed(report, kMembers, kUserId, KeepUsers, IdList(draft, kMembers).Get(),
               [&](uint32_t id) {
                 AppendNamed(report, kMembers, kUserId, id, users::GetUser(id).GetProperty(kName));
                 if (!HasId(before, id)) IdList(report, kSubscribers).Add(id);
               });
}

// A card keeps its link, and so its order, while the report keeps its date.
void TakeCompanies(HReport& draft, const HDate& old_date, HReport& report) {
  // With the date unchanged, companies 4 and 7 before and 7 and 9 wanted, 4 loses its link, 7
  // keeps it and 9 gets one. With a new date 4 and 7 both lose theirs, and 7 and 9 are linked
  // anew, because a link is made for a date.
  const IdList wanted(draft, kCompanies);
  const HDate date = GetDate(report);
  for (const uint32_t id : ListEntryIds(report, kCompanies, kCompanyId)) {
    if (date != old_date || !wanted.Contains(id)) {
      AddressLogic::RemoveCardReport(id, report.GetOID());
    }
  }
  const std::vector<uint32_t> before = ListEntryIds(report, kCompanies, kCompanyId);
  ReplaceNamed(report, kCompanies, kCompanyId, KeepCompanies, wanted.Get(), [&](uint32_t id) {
    AppendNamed(report, kCompanies, kCompanyId, id,
                AddressLogic::FindCard(id)->GetProperty("LongName"));
    const bool may_be_linked = date == old_date && HasId(before, id);
    if (may_be_linked && AddressLogic::FindCardReport(id, report.GetOID())) return;
    AddressLogic::AddCardReport(id, date, report.GetOID());
  });
}

// DeleteReportsBefore goes by kLastChange, so an edit also puts off that deletion.
void StampEdit(HReport& report) {
  Stamp::Now().Write(report, kLastChange);
  Stamp::Now().Write(report, kLastEdit);
}

uint32_t CreateOwnReport(Privacy privacy) {
  const uint32_t report_id = CreateReport(Stamp::Now(), privacy);
  HReport& report = GetReport(report_id);
  // Done here and not in CreateReport, which an import also uses, with a group from its own text.
  report.SetProperty(kGroup, FindOwnGroupName(report.GetProperty(kGroup).GetString()));
  CleanNotifiedData();
  return report_id;
}

HReport& GetReportToName(uint32_t report_id, const HString& name) {
  if (name.IsEmpty()) throw HServerException(kErrorBlankText);
  return GetReport(report_id);
}

}  // namespace

namespace HReportLogic {

uint32_t Entry(Privacy privacy) {
  HReport& draft = GetReportDraft();
  // A draft whose link was marked as broken is entered without the event.
  if (!HasValue(draft, kDraftEventId) || HasFlag(draft, kNoEvent)) return CreateOwnReport(privacy);
  return EntryFromEvent(draft.GetProperty(kDraftEventId).GetDWord(),
                        draft.GetProperty(kDraftEventDate).GetDate(), privacy);
}

uint32_t EntryFromEvent(uint32_t event_id, const HDate& day, Privacy privacy) {
  ScheduledEvent event = GetOccurrence(day, event_id);
  // Tested before the split, so that a refusal leaves the series whole.
  if (CalendarLogicAccess::IsChangeDenied(*event.event)) throw HQXException(kErrorEventClosed);
  if (event.entry.IsRegular()) {
    // The split gives the occurrence an event of its own under a new id, so it is located again;
    // the report must be linked to that one and not to the whole series.
    event = GetOccurrence(event.day, CalendarLogic::SplitOffOccurrence(event.day, event.GetId()));
  }
  CheckUnreported(event);
  const uint32_t report_id = CreateOwnReport(privacy);
  // Both directions are needed: SearchScheduleDate takes a link for broken when the event does not
  // name the report.
  GetReport(report_id).SetProperty(kEventId, event.GetId());
  event->SetProperty(HCalendarEvent::kReportId, report_id);
  return report_id;
}

uint32_t CreateReport(const Stamp& creation, Privacy privacy) {
  CheckReportCount();
  HReport& draft = GetReportDraft();
  auto& report = RequireClass<HReport>(NewObjectLike(HReport::kClassName, &GetRoot()));
  if (!GetReports().Add(&report)) throw HServerException(kErrorCannotMakeObject);

  creation.Write(report, kCreation);
  creation.Write(report, kLastChange);
  report.SetProperty(kVersion, creation.time);
  report.SetProperty(kPrivate, TrueOrEmpty(privacy == Privacy::kPrivate));
  CopyProperties(report, draft, {kGroup});
  TakeContent(draft, ListEnabledItems(), report);
  // Needs the date that TakeContent has just copied.
  if (!GetReportCalendar().Add(GetDate(report), &report)) throw HServerException(kErrorBadDate);

  const uint32_t author_id = creation.person.id;
  // The id is 0 for an author who is no user, as an import allows; nobody is subscribed or filed
  // for him.
  if (author_id != 0) {
    IdList(report, kSubscribers).Add(author_id);
    FileWithAuthor(report, author_id);
  }
  TakeMembers(draft, report);
  // The empty old date differs from the report's own, so no link is taken for an existing one.
  TakeCompanies(draft, HDate(), report);
  ReplaceNotify(report, IdList(draft, kNotify).Get());
  // Comes after TakeMembers, which adds the members to the subscribers. The author is passed over,
  // since FileWithAuthor has already dealt with him.
  for (const uint32_t id : IdList(report, kSubscribers).Get()) {
    if (id != author_id) Deliver(report, id);
  }

  if (HasValue(draft, kSavedDraftId)) DeleteSavedDraft(draft.GetProperty(kSavedDraftId).GetDWord());
  // The draft may be used again, and must not lead to a saved draft that is gone.
  draft.RemoveProperty(kSavedDraftId);
  return report.GetOID();
}

bool Modify(uint32_t report_id) {
  HReport& report = GetReport(report_id);
  HReport& draft = GetReportDraft();
  // Kept before the new content overwrites it, for the calendar key and the card links.
  const HDate old_date = GetDate(report);
  StampEdit(report);
  report.SetProperty(kVersion, notify::GetNow());
  report.SetProperty(kPrivate, TrueOrEmpty(draft.IsPrivate()));
  TakeEditedContent(draft, report);
  GetReportCalendar().ChangeKey(old_date, report_id, GetDate(report));
  TakeCompanies(draft, old_date, report);
  TakeMembers(draft, report);
  ReplaceNotify(report, IdList(draft, kNotify).Get());
  // Runs once privacy, members and the users to notify are up to date, so that it goes by the new
  // state.
  WithdrawFromStrangers(report);
  DeliverToSubscribers(report);
  // The edit itself can change this answer, since it replaces both the privacy and the members.
  return report.IsReadable();
}

void Public(uint32_t report_id) {
  HReport& report = GetReport(report_id);
  report.RemoveProperty(kPrivate);
  StampEdit(report);
}

void MakePrivate(uint32_t report_id) {
  HReport& report = GetReport(report_id);
  if (report.IsPrivate()) return;
  if (!IsLoginParticipant(report_id)) throw HQXException(kErrorNotParticipant);
  report.SetProperty(kPrivate, 1);
  WithdrawFromStrangers(report);
  StampEdit(report);
}

void Delete(uint32_t report_id) {
  HReport* report = FindReport(report_id);
  if (!report) return;
  // Comes first, while the report's own lists can still be read.
  RemoveReportData(*report);
  GetReports().Remove(report);
}

void RemoveReportData(HReport& report) {
  for (const uint32_t id : ListEntryIds(report, kCompanies, kCompanyId)) {
    AddressLogic::RemoveCardReport(id, report.GetOID());
  }
  WithdrawFromAll(report);
  Answers::OfReport(report).RemoveFiles();
  comments::RemoveFilesOfComments(kReportThreads, report);
  ReleaseEvent(report);
}

void DeleteReportsBefore(int32_t time) {
  // Collected first, because deleting during the visit would change the list being walked.
  std::vector<uint32_t> old;
  VisitReports([&](HReport& report) {
    // A report last changed exactly at the given time stays.
    if (notify::GetSeconds(report, kLastChange.time) < time) old.push_back(report.GetOID());
  });
  for (const uint32_t id : old) Delete(id);
}

bool AddReportCompany(uint32_t report_id, uint32_t company_id, const HString& name) {
  HReport& report = GetReportToName(report_id, name);
  AppendNamed(report, kCompanies, kCompanyId, company_id, name);
  // The company is listed in the report even when this answers false.
  return AddressLogic::AddCardReport(company_id, GetDate(report), report_id);
}

void AddReportMember(uint32_t report_id, uint32_t user_id, const HString& name) {
  // Unlike TakeMembers, this does not subscribe the user.
  AppendNamed(GetReportToName(report_id, name), kMembers, kUserId, user_id, name);
}

}  // namespace HReportLogic
