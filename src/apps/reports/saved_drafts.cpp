/*
 * Moves report drafts between the request and the login user's collection "DraftReports".
 * SaveDraft hands over the draft object itself, while UpdateSavedDraft and LoadSavedDraft copy
 * content between two drafts through CopyDraft. The property kSavedDraftId ties the request's
 * draft to the saved one it came from and decides whether it may be saved anew or only updated. A
 * draft with an event is also filed in "DraftEventMap" when it is saved, and leaves the map when
 * an update drops the event.
 */
#include "apps/reports/saved_drafts.h"

#include "apps/comments/simple_replies.h"
#include "apps/reports/draft.h"
#include "apps/reports/event_links.h"
#include "objectdb/trees/number_maps.h"
#include "system/data_system.h"

using namespace reports;

namespace {

constexpr char kIsSavedDraft[] = "DraftReport";
// What a draft calls its place in "DraftEventMap".
constexpr char kEventMapPeer[] = "Report";

// UpdateSavedDraft calls this too, so each update renews the creation stamp along with that of the
// last change.
void StampSaved(HReport& saved) {
  Stamp::Now().Write(saved, kCreation);
  Stamp::Now().Write(saved, kLastChange);
  saved.SetProperty(kIsSavedDraft, 1);
}

// The latest draft for an event is the one that is found.
void FileUnderEvent(HReport& saved, uint32_t event_id) {
  auto& map =
      RequireClass<HMap>(GetOrCreateRelation(&HReportLogic::GetPersonalReport(), "DraftEventMap",
                                             kKeyed, kEventMapPeer, HDWordRelation::kClassName));
  // The key is freed first, so that the map holds only the new draft under this event.
  map.RemoveByKey(event_id);
  map.Add(event_id, &saved);
  saved.SetProperty(kEventId, event_id);
}

HReport& GetSavedDraft(uint32_t draft_id) {
  return RequireClass<HReport>(HReportLogic::FindSavedDraft(draft_id));
}

}  // namespace

namespace HReportLogic {

HCollection& GetSavedDrafts() {
  return GetOrCreateChild<HTreeSet>(GetPersonalReport(), "DraftReports");
}

HReport* FindSavedDraft(uint32_t draft_id) {
  return dynamic_cast<HReport*>(GetSavedDrafts().GetByOID(draft_id));
}

uint32_t SaveDraft() {
  HReport& draft = GetReportDraft();
  // A draft loaded with DraftLink::kKeep carries this id; it belongs to UpdateSavedDraft, and
  // saving it here would make a second saved draft.
  if (HasValue(draft, kSavedDraftId)) throw HServerException(kErrorObjectMissing);
  const uint32_t event_id = draft.GetProperty(kDraftEventId).GetDWord();
  if (event_id != 0) {
    // Runs before the draft is detached, so that a refusal leaves it in the request.
    CheckUnreported(GetOccurrence(draft.GetProperty(kDraftEventDate).GetDate(), event_id));
  }
  HQXDataSystem::GetInstance().GetRequestDraft()->DetachObject(kRequestDraft);
  if (!GetSavedDrafts().AddLink(&draft)) throw HServerException(kErrorInternal);
  StampSaved(draft);
  // Until now it named the template.
  draft.RemoveProperty(kEventId);
  // Must follow the removal above, because it writes kEventId anew, now with the event's id.
  if (event_id != 0) FileUnderEvent(draft, event_id);
  return draft.GetOID();
}

void UpdateSavedDraft(uint32_t draft_id) {
  HReport& draft = GetReportDraft();
  if (draft.GetProperty(kSavedDraftId).GetDWord() != draft_id) {
    throw HServerException(kErrorObjectMissing);
  }
  HReport& saved = GetSavedDraft(draft_id);
  CopyDraft(draft, saved, FileUse::kMove);
  // CopyDraft still reads the request's draft, so clearing it has to come second.
  ClearDraftContent(draft);
  StampSaved(saved);
  // CopyDraft has removed kDraftEventId from the saved draft and copied it only if the source has
  // an event. If the draft was filed under event 7 and now has kNoEvent set, the value is gone
  // here, and both kEventId and the map entry go too.
  if (HasValue(saved, kDraftEventId)) return;
  saved.RemoveProperty(kEventId);
  UnfileFromEvent(saved);
}

void LoadSavedDraft(uint32_t draft_id, DraftLink link) {
  // Looked up before anything is cleared, so that an unknown id leaves the request's draft as it
  // was.
  HReport& saved = GetSavedDraft(draft_id);
  HReport& draft = GetReportDraft();
  ClearDraftContent(draft);
  CopyDraft(saved, draft, FileUse::kCopy);
  if (link == DraftLink::kKeep) draft.SetProperty(kSavedDraftId, draft_id);
}

void DeleteSavedDraft(uint32_t draft_id) {
  HReport* saved = FindSavedDraft(draft_id);
  if (!saved) return;
  ClearDraftContent(*saved);
  GetSavedDrafts().Remove(saved);
}

void CopyDraft(HReport& source, HReport& target, FileUse use) {
  // These keys are not in the unconditional copy below, so an old value of the target would
  // survive whenever the source has none.
  for (const char* key : {kPartner, kStartTime, kEndTime, kDraftEventId, kDraftEventDate}) {
    target.RemoveProperty(key);
  }
  CopyProperties(
      target, source,
      {kSubject, kDate, kGroup, kChosenGroup, kPrivate, kDisableSimpleReply, kSimpleReplyName});
  CopyBuiltInAnswers(source, target);
  if (!HasFlag(source, kNoEvent)) CopyProperties(target, source, {kDraftEventId, kDraftEventDate});

  for (const char* list : {kMembers, kNotify}) {
    // A user may have been deleted since the draft was saved, so ids that no longer name one are
    // dropped.
    IdList(target, list).Assign(KeepUsers(IdList(source, list).Get()));
  }
  IdList(target, kCompanies).Assign(KeepCompanies(IdList(source, kCompanies).Get()));
  target.SetProperty(kKeepsNotify, 1);

  Answers answers = Answers::OfDraft(target);
  // The target's old files must go before TakeFrom; in the other order the files just taken would
  // be removed.
  answers.RemoveFiles();
  answers.TakeFrom(Answers::OfDraft(source), ListEnabledItems(), use);
}

}  // namespace HReportLogic

namespace reports {

bool IsSavedDraft(HObject& report) { return HasFlag(report, kIsSavedDraft); }

// Works from the draft's end of the relation and needs no event id, so UpdateSavedDraft can call
// it after removing kEventId.
void UnfileFromEvent(HReport& saved) { saved.RemoveRelation(kEventMapPeer); }

}  // namespace reports
