#include "apps/messages/folders/memos.h"

#include <algorithm>

#include "apps/files/shared_file.h"
#include "apps/messages/attachments.h"
#include "apps/messages/folders/elements.h"
#include "apps/messages/folders/folders.h"
#include "apps/messages/folders/trash.h"
#include "foundation/text/text_checks.h"
#include "objectdb/model/container_list.h"
#include "objectdb/model/relation.h"
#include "server/relations.h"
#include "server/stored.h"
#include "server/system.h"
#include "system/login_user.h"

using namespace messages;

namespace {

constexpr char kMemos[] = "Memos";
constexpr char kSizeOfMemo[] = "TotalSize";
constexpr char kSizeOfAll[] = "MemoTotalSize";
constexpr char kCountedAt[] = "UTime";
constexpr char kFilesChangedAt[] = "FTime";
constexpr char kDefaultLimit[] = "UserLimit";
constexpr char kOwnLimit[] = "MemoLimit";
constexpr char kSettings[] = "MyFolder";
constexpr int64_t kMegabyte = 1024 * 1024;

// The one that was changed last stands last.
HCollection& GetMemos() {
  return GetOrCreateListRelation(GetPersonalCabinet(), kMemos, kMemos, kOneToMany);
}

HObject& GetConfig() { return *GetOrCreateObject(&GetCurrentSystem(), "Config", kAnyView); }

void CheckSubject(const MemoText& text) {
  if (text.subject.IsEmpty()) throw HServerException(kErrorBlankText);
}

void Write(HTarget& memo, const MemoText& text) {
  memo.SetProperty(key::kSubject, text.subject);
  memo.SetProperty(key::kData, text.data);
  memo.SetProperty(key::kHtmlData, text.html_data);
  memo.RemoveRelation(kMemos);
  GetMemos().Add(&memo);
}

MemoText ReadText(const MessageForm& form) {
  return {form.GetText(key::kSubject), form.GetText(key::kData), form.GetText(key::kHtmlData)};
}

// Files may have changed later within the second of the count.
bool NeedsRecount(HObject& counted) {
  HTarget& cabinet = GetPersonalCabinet();
  if (!HasValue(cabinet, kFilesChangedAt)) cabinet.SetProperty(kFilesChangedAt, GetNow());
  return notify::GetSeconds(counted, kCountedAt) <= notify::GetSeconds(cabinet, kFilesChangedAt);
}

void StoreCount(HObject& counted, const char* name, int64_t bytes) {
  counted.SetProperty(name, static_cast<int32_t>(std::min<int64_t>(bytes, INT32_MAX)));
  counted.SetProperty(kCountedAt, GetNow());
}

int32_t GetSize(HObject& element) {
  if (!IsMemoElement(element)) return 0;
  if (NeedsRecount(element)) RecountMemoSize(element);
  return element.GetProperty(kSizeOfMemo).GetLong();
}

}  // namespace

uint32_t AddMemo(const MemoText& text, uint32_t folder_id) {
  CheckSubject(text);
  HFolder& folder = GetPersonalFolder(folder_id);
  if (IsFolder(&folder, FixedFolder::kRoot)) throw HServerException(kErrorInternal);
  HTarget& memo = CreateFolderElement(ElementType::kMemo, GetNow(), GetNow());
  Write(memo, text);
  if (IsFolder(&folder, FixedFolder::kTrash)) {
    MoveElementToTrash(memo, folder_id);  // or it could never leave
  } else {
    FileFolderElement(memo, folder);
  }
  return memo.GetOID();
}

void ModifyMemo(uint32_t id, const MemoText& text) {
  CheckSubject(text);
  HTarget& memo = GetFolderElement(id);
  if (!IsMemoElement(memo)) throw HServerException(kErrorObjectMissing);
  Write(memo, text);
  SetElementChangeTime(memo, GetNow());
}

uint32_t AddMemoFromRequest(const MessageForm& form, uint32_t folder_id) {
  const uint32_t id = AddMemo(ReadText(form), folder_id);
  AttachMemoFiles(GetFolderElement(id), form);
  return id;
}

void ModifyMemoFromRequest(uint32_t id, const MessageForm& form) {
  ModifyMemo(id, ReadText(form));
  AttachMemoFiles(GetFolderElement(id), form);
}

void AttachMemoFiles(HTarget& memo, const MessageForm& form) {
  ForgetRemovedFiles(memo);
  const std::vector<uint32_t> drafts = form.GetDraftIds();
  if (drafts.empty()) return;
  const uint32_t folder_id = cabinet::GetOwnFolderId();
  if (IsMemoLimitExceeded()) throw HQXException(kErrorMemoSpaceUsedUp);
  CheckDraftSizes(drafts, folder_id);
  for (const uint32_t draft : drafts) {
    const uint32_t id = AddDraftToFolder(draft, folder_id, form.GetText(key::kCreatorGroup));
    if (id != 0) AddOnce(GetOrCreateValues(memo, key::kFileIds), id);
  }
}

int32_t GetMemoSize(uint32_t id) { return GetSize(GetFolderElement(id)); }

int32_t GetMemoTotalSize() {
  if (NeedsRecount(GetPersonalCabinet())) RecountAllMemoSizes();
  return GetPersonalCabinet().GetProperty(kSizeOfAll).GetLong();
}

void RecountMemoSize(HObject& memo) {
  if (!IsMemoElement(memo)) return;
  int64_t bytes = 0;
  for (HTarget* file : ListAttachedFiles(memo)) {
    if (CabinetIsFileInHiddenFolder(file->GetOID()))
      bytes += file->GetProperty(cabinet::kSize).GetDWord();
  }
  StoreCount(memo, kSizeOfMemo, bytes);
}

void RecountAllMemoSizes() {
  int64_t bytes = 0;
  for (HListWalk memos(&GetMemos()); HObject* memo = memos.Next();) bytes += GetSize(*memo);
  StoreCount(GetPersonalCabinet(), kSizeOfAll, bytes);
}

int32_t GetMemoLimit(uint32_t user_id) {
  HTarget* user = FindUser(user_id);
  if (user && HasValue(*user, kOwnLimit)) return user->GetProperty(kOwnLimit).GetLong();
  HObject* settings = GetConfig().GetObject(kSettings);
  return settings ? settings->GetProperty(kDefaultLimit).GetLong() : 0;
}

void SetDefaultMemoLimit(int32_t megabytes) {
  GetOrCreateChild(GetConfig(), kSettings).SetProperty(kDefaultLimit, megabytes);
}

void SetUserMemoLimit(uint32_t user_id, int32_t megabytes) {
  if (HTarget* user = FindUser(user_id)) {
    user->SetProperty(kOwnLimit, megabytes < 0 ? HValue() : HValue(megabytes));
  }
}

void ApplyMemoLimitLine(std::span<const HString> fields) {
  if (fields.size() < 3 || !IsDigits(fields[0].View()) || !IsDigits(fields[2].View())) return;
  SetUserMemoLimit(HValue(fields[0]).GetDWord(), HValue(fields[2]).GetLong());
}

bool IsMemoLimitExceeded(int64_t limit) {
  if (limit <= 0) limit = GetMemoLimit(RequireLoginUserId()) * kMegabyte;
  return limit > 0 && GetMemoTotalSize() > limit;
}
