#include "apps/mail/sending/drafts.h"

#include <algorithm>

#include "apps/mail/layout.h"
#include "apps/mail/sending/mail_text.h"
#include "server/arguments.h"
#include "server/html/html_text.h"
#include "server/sent_arguments.h"
#include "server/stored.h"
#include "system/data_system.h"
#include "system/login_user.h"

using namespace mail;

namespace {

constexpr char kPhoneDraft[] = "Temp";
constexpr const char* kDraftTexts[] = {kTo, kCc, "Bcc", kSubject, kData};
constexpr const char* kQuotingModes[] = {"reply", "replyall", "forward", "note", "notereuse"};

void Copy(HObject& draft, const HProperties& form, std::initializer_list<const char*> names) {
  for (const char* name : names) draft.SetProperty(name, form.GetValue(name));
}

// What every kind of draft keeps.
void CopyEnvelope(HObject& draft, const HProperties& form) {
  Copy(draft, form,
       {kTo, kCc, kSubject, "Signature", "SigID", "MailIconOID", kIconType, kAccountId});
}

void CopyFirstQuote(HObject& draft, const HProperties& form) {
  if (HasValue(draft, kQuote)) return;
  Copy(draft, form, {kQuote});
  if (!HasValue(draft, kHtmlQuote)) Copy(draft, form, {kHtmlQuote});
}

void CopyBody(HObject& draft, const HProperties& form) {
  const HString body = form.GetValue(kData).GetString();
  const bool is_html = form.GetValue(kEditMode).GetLong() != 0;
  draft.SetProperty(kData, is_html ? HtmlToPlainText(body) : body);
  draft.SetProperty(kHtmlData, is_html ? body : HString());
  if (!is_html) draft.RemoveProperty(kHtmlQuote);
}

void CopyIds(HObject& draft, const char* list, HCGIArgs& form, const char* name) {
  HVector& ids = GetOrCreateValues(draft, list);
  ids.RemoveAll();
  for (const uint32_t id : GetSentIds(name, form)) ids.Add(id);
}

HTarget& GetDraftPart(const char* name) {
  RequireLoginId();
  return GetOrCreateChild(RequireClass<HTarget>(GetDBDataSystem().GetRequestDraft()), name);
}

void CopyForm(HObject& draft, HCGIArgs& form) {
  CopyEnvelope(draft, form);
  Copy(draft, form, {kBcc, "References", "InReplyTo"});
  CopyBody(draft, form);
  CopyIds(draft, kSharedFileIds, form, kSharedFileIds);
  CopyIds(draft, kRemovedFileIds, form, kRemovedFileIds);
  CopyIds(draft, kFileIds, form, kUploadIds);
}

bool HasQuote(const HProperties& form) {
  const HString quote = form.GetValue(kQuote).GetString();
  const HString mode = form.GetValue("Mode").GetString();
  return !quote.IsEmpty() && quote != kNoQuote &&
         std::ranges::any_of(kQuotingModes,
                             [&](const char* each) { return IsSameName(each, mode); });
}

HObject* FindPhoneDraft() { return HMailLogic::GetPersonalMail().GetObject(kPhoneDraft); }

HTarget& GetPhoneDraft() { return GetOrCreateChild(HMailLogic::GetPersonalMail(), kPhoneDraft); }

}  // namespace

void mail::SavePhoneDraft(HCGIArgs& form) {
  HTarget& draft = GetPhoneDraft();
  CopyEnvelope(draft, form);
  Copy(draft, form, {"Bcc", kData, "EID", "ETS", "FID", "TDID", "MM", "RS", "Number"});
  CopyIds(draft, kSharedFileIds, form, kSharedFileIds);
  HVector& left_out = GetOrCreateValues(draft, "OutFiles");
  for (const uint32_t id : GetSentIds("out", form)) {
    if (!left_out.Contains(id)) left_out.Add(id);
  }
  for (const uint32_t id : GetSentIds(kUploadIds, form)) left_out.Remove(id);
}

HVector& mail::ResetPhoneDraftFileIds() {
  HVector& ids = GetOrCreateValues(GetPhoneDraft(), kFileIds);
  ids.RemoveAll();
  return ids;
}

bool mail::KeepsDraftFile(uint32_t file_id) {
  HObject* draft = FindPhoneDraft();
  return draft && HasId(ListIds(draft->GetObject(kFileIds)), file_id);
}

bool mail::IsPhoneDraft(HCGIArgs& form) {
  HObject* draft = FindPhoneDraft();
  const auto is_kept = [&](const char* name) {
    return GetText(*draft, name) == form.GetValue(name).GetString();
  };
  return draft && std::ranges::all_of(kDraftTexts, is_kept) &&
         ListIds(draft->GetObject(kFileIds)) == GetSentIds(kUploadIds, form) &&
         ListIds(draft->GetObject(kSharedFileIds)) == GetSentIds(kSharedFileIds, form);
}

namespace HMailLogic {

void SaveComposeDraft(HCGIArgs& form) {
  HTarget& draft = GetDraftPart(kSaveData);
  draft.RemoveAllProperties();
  Copy(draft, form, {"MessageDBID", "MessageMID", "MessageEID"});
  for (const char* name : {kQuote, kHtmlQuote}) {
    draft.SetProperty(name, HasQuote(form) ? form.GetValue(name) : HValue(kNoQuote));
  }
  CopyForm(draft, form);
}

void SavePreviewDraft(HCGIArgs& form) {
  HTarget& draft = GetDraftPart("PreviewData");
  CopyFirstQuote(draft, form);
  CopyForm(draft, form);
}

void CopyComposeValues(HTarget& note, const HProperties& form) {
  CopyEnvelope(note, form);
  Copy(note, form, {kBcc});
  note.SetProperty(kSubject, form.GetValue(kSubject).GetString());
  CopyFirstQuote(note, form);
  CopyBody(note, form);
  note.SetProperty(kData, ApplyPersonalAutoNewLine(GetText(note, kData)));
}

}  // namespace HMailLogic
