#include "commands/report_command.h"

#include <algorithm>

#include "apps/reports/delivery.h"
#include "apps/reports/discussion.h"
#include "apps/reports/draft.h"
#include "apps/reports/event_links.h"
#include "apps/reports/life_cycle.h"
#include "apps/reports/searches.h"
#include "apps/users/membership.h"
#include "foundation/values/flag.h"
#include "script/script.h"
#include "server/sent_arguments.h"
#include "server/uploads.h"
#include "system/login_user.h"

using namespace reports;
using namespace HReportLogic;

namespace {

// Fields of the request, which the draft keeps under the same names.
constexpr char kReportField[] = "RID";
constexpr char kTemplateField[] = "SID";
constexpr char kEventField[] = "EID";
constexpr char kCompanyField[] = "CID";

HCGIArgs& GetForm() { return HCGIArgs::GetInstance(); }
bool IsSent(const char* field) { return !GetSent(field).IsEmpty(); }

enum class Right { kNone, kRead, kTakePart, kDelete };

bool MayDelete(HReport& report) {
  const uint32_t author_id = report.GetProperty(kUserId).GetDWord();
  return users::FindUser(author_id) ? author_id == FindLoginUserId()
                                    : IsLoginParticipant(report.GetOID());
}

// Answers the id. What a missing report means is left to the operation.
uint32_t Require(Right right, const HValue& id) {
  HReport* report = right == Right::kNone ? nullptr : FindReport(id.GetDWord());
  if (!report) return id.GetDWord();
  if (right == Right::kRead && !report->IsReadable()) throw HQXException(kErrorNotReadable);
  if ((right == Right::kTakePart && !IsLoginParticipant(report->GetOID())) ||
      (right == Right::kDelete && !MayDelete(*report))) {
    throw HQXException(kErrorNotParticipant);
  }
  return report->GetOID();
}

template <auto kOperation>
HValue Do(const HArgs&) {
  kOperation();
  return HValue();
}

template <auto kOperation>
HValue DoWithForm(const HArgs&) {
  kOperation(GetForm());
  return HValue();
}

template <Right kRight, auto kOperation>
HValue DoWithReport(const HArgs&) {
  kOperation(Require(kRight, GetSent(kReportField)));
  return HValue();
}

template <auto kOperation>
HValue ChangeNotify(const HArgs&) {
  kOperation(Require(Right::kTakePart, GetSent(kReportField)), GetForm());
  return HValue();
}

void ForgetDraft() {
  ClearDraft();
  for (const char* key :
       {"BUID", "GID", "BD", kCompanyField, kReportField, kTemplateField, "RR", "BP"}) {
    GetReportDraft().RemoveProperty(key);
  }
}

// So that pages can lead back to where the report was begun.
void NoteOrigin(HReport& draft) {
  const auto keep = [&](const char* field) { draft.SetProperty(field, GetSent(field)); };
  if (IsSent(kEventField) || IsSent(kCompanyField)) draft.SetProperty("BUID", GetSent("ID"));
  if (IsSent(kEventField)) keep("GID"), keep("BD");
  for (const char* field : {kCompanyField, kReportField, kTemplateField, "RR", "BP"}) keep(field);
}

void BeginDraft() {
  if (IsSent(kReportField)) {
    InitDraftFromReport(Require(Right::kRead, GetSent(kReportField)), DraftPurpose::kChange);
  } else if (IsSent(kTemplateField)) {
    InitDraftFromReport(Require(Right::kRead, GetSent(kTemplateField)), DraftPurpose::kTemplate);
  } else if (IsSent(kEventField)) {
    InitDraftFromEvent(GetSent(kEventField).GetDWord(), GetSent("Date").GetDate());
  } else {
    InitDraft(GetSent(kCompanyField).GetDWord());
  }
  NoteOrigin(GetReportDraft());
}

void FillDraft() {
  const DraftHead head{.subject = GetSent(kSubject).GetString(),
                       .partner = GetSent(kPartner).GetString(),
                       .date = HScript::GetValue(kDate).GetDate(),
                       .start = HScript::GetValue(kStartTime).GetTime(),
                       .end = HScript::GetValue(kEndTime).GetTime()};
  // These were chosen on other pages.
  HReport& draft = GetReportDraft();
  for (const uint32_t id : IdList(draft, kCompanies).Get()) GetForm().AddValue("Company", id);
  for (const uint32_t id : IdList(draft, kMembers).Get()) GetForm().AddValue("Member", id);
  SetDraft(head, GetForm(), HMultiPart::GetInstance());
}

void CheckWholeDraft() { CheckDraft(MemberRule::kNecessary); }

void EditDraftList(const char* name, const std::vector<uint32_t>& added) {
  IdList list(GetReportDraft(), name);
  for (const uint32_t id : ListFormIds(GetForm(), "OUT")) list.Remove(id);
  for (const uint32_t id : added) list.Add(id);
}

void EditMembers() { EditDraftList(kMembers, ListFormIds(GetForm(), "SUID")); }

void EditNotify() {
  EditDraftList(kNotify, ListFormIds(GetForm(), "SUID"));
  GetReportDraft().SetProperty(kKeepsNotify, 1);
}

void EditCompanies() {
  const IdList listed(GetReportDraft(), kCompanies);
  std::vector<uint32_t> added = ListFormIds(GetForm(), "SCID");
  std::erase_if(added, [&](uint32_t id) { return !listed.Contains(id) && !MayNameCompany(id); });
  EditDraftList(kCompanies, added);
}

HValue RenewFile(const HArgs& args) {
  TakeDraftFile(Require(Right::kRead, GetSent(kReportField)), args[0].GetDWord());
  return HValue();
}

HValue EnterDraft(const HArgs&) {
  CheckWholeDraft();
  const Privacy privacy = IsSent(kPrivate) ? Privacy::kPrivate : Privacy::kPublic;
  if (IsSent(kTemplateField) || !IsSent(kEventField)) return Entry(privacy);
  return EntryFromEvent(GetSent(kEventField).GetDWord(), GetSent("Date").GetDate(), privacy);
}

void WriteDraftBack(uint32_t report_id) {
  if (GetReportDraft().GetProperty(kReportField).GetDWord() != report_id) {
    throw HServerException(kErrorObjectMissing);
  }
  CheckWholeDraft();
  Modify(report_id);
}

void Comment(uint32_t report_id) {
  AddComment(report_id, {.contents = GetSent("Comment"), .group = GetSent(kGroup).GetString()});
}

void DeleteOwnComment(uint32_t report_id) {
  const uint32_t comment_id = GetSent("CommentID").GetDWord();
  comments::RequireOwnComment(GetReport(report_id), comment_id);
  DeleteComment(report_id, comment_id);
}

void KeepSearch() {
  SetSearchCondition(
      {.any_suffices = GetSent("OR").GetLong() != 0, .count = GetSent("CC").GetLong()}, GetForm());
}

HValue AskException(const HArgs& args) {
  return TrueOrEmpty(args.GetCount() >= 2 && IsException(args[0].GetDate(), args[1].GetDWord()));
}

HValue GetArgument(const HArgs& args) {
  return args.IsEmpty() ? HValue() : GetPersonalArg(args[0].GetString());
}

HValue SetArgument(const HArgs& args) {
  if (args.GetCount() >= 2) SetPersonalArg(args[0].GetString(), args[1]);
  return HValue();
}

HValue RequireReadable(const HArgs& args) {
  if (args.IsEmpty()) return false;
  if (!IsReadable(args[0].GetDWord())) throw HQXException(kErrorNotReadable);
  return HValue();
}

HValue AskMayDelete(const HArgs& args) {
  HReport* report = FindReport(args[0].GetDWord());
  return TrueOrEmpty(report && MayDelete(*report));
}

HValue FindEventDay(const HArgs& args) {
  HReport* report = FindReport(Require(Right::kRead, args[0]));
  const std::optional<HDate> day = report ? SearchScheduleDate(*report) : std::nullopt;
  return day ? HValue(*day) : HValue();
}

constexpr Named<HCommandBase::Method> kMethods[] = {
    {"GetDraft", [](const HArgs&) { return HValue(&GetReportDraft()); }},
    {"ClearDraft", Do<ForgetDraft>},
    {"HasDraftContent", [](const HArgs&) { return TrueOrEmpty(HasDraftContent()); }},
    {"InitDraft", Do<BeginDraft>},
    {"SetDraft", Do<FillDraft>},
    {"CheckDraft", Do<CheckWholeDraft>},
    {"SetDraftMember", Do<EditMembers>},
    {"SetDraftNotify", Do<EditNotify>},
    {"SetDraftCompany", Do<EditCompanies>},
    {"TakeDraftFile", RenewFile},
    {"Entry", EnterDraft},
    {"Modify", DoWithReport<Right::kTakePart, WriteDraftBack>},
    {"Public", DoWithReport<Right::kTakePart, Public>},
    {"Delete", DoWithReport<Right::kDelete, Delete>},
    {"AddNotify", ChangeNotify<AddNotify>},
    {"RemoveNotify", ChangeNotify<RemoveNotify>},
    {"AddComment", DoWithReport<Right::kRead, Comment>},
    {"DeleteComment", DoWithReport<Right::kRead, DeleteOwnComment>},
    // It asks for itself, and must find the store unopened.
    {"Read", DoWithReport<Right::kNone, Read>},
    {"Subscribe", DoWithReport<Right::kRead, Subscribe>},
    {"Unsubscribe", DoWithReport<Right::kNone, Unsubscribe>},
    {"CleanNotifiedData", Do<CleanNotifiedData>},
    {"IsNoUpdateNotify",
     [](const HArgs& args) { return TrueOrEmpty(IsReportUpdated(args[0].GetDWord())); }},
    {"AccessRead", RequireReadable},
    {"IsAccess", [](const HArgs& args) { return HValue(IsReadable(args[0].GetDWord())); }},
    {"IsParticipant",
     [](const HArgs& args) { return TrueOrEmpty(IsLoginParticipant(args[0].GetDWord())); }},
    {"MayDelete", AskMayDelete},
    {"SearchScheduleDate", FindEventDay},
    {"SetException", DoWithForm<SetException>},
    {"IsException", AskException},
    {"SetPersonalView", DoWithForm<SetPersonalView>},
    {"GetPersonalArg", GetArgument},
    {"SetPersonalArg", SetArgument},
    {"ClearPersonalArgs", Do<ClearPersonalArgs>},
    {"SetSearchCondition", Do<KeepSearch>},
};

}  // namespace

HReportCommand::HReportCommand() : HCommandBase(kMethods) {}
