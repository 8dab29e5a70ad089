#include "apps/files/new_files.h"

#include <algorithm>
#include <set>

#include "apps/files/errors.h"
#include "apps/files/file_list.h"
#include "apps/files/folders.h"
#include "apps/files/logs.h"
#include "apps/files/notices.h"
#include "apps/files/size_limits.h"
#include "apps/files/sizes.h"
#include "apps/files/trash.h"
#include "foundation/files/image_file.h"
#include "foundation/text/charset.h"
#include "objectdb/trees/number_maps.h"
#include "platform/file_system.h"
#include "server/arguments.h"
#include "server/file_steps.h"
#include "server/mime_types.h"
#include "server/paths.h"
#include "server/server.h"
#include "server/stored.h"
#include "server/system.h"
#include "server/uploads.h"
#include "system/login_user.h"
#include "system/personal_logic.h"
#include "system/stamps.h"

namespace {

constexpr char kPersonalStore[] = "Personal";
constexpr int64_t kLargestReadText = 10 * 1024 * 1024;

// A file that a queued step takes away is still on the disk, but a second move would fail after the
// commit.
bool IsAvailable(const HString& path) {
  return IsFile(path) && std::ranges::none_of(GetFileSteps().GetSteps(), [&](const auto& step) {
           return step.kind == kFileStepMove && step.source == path;
         });
}

HString GetContentPath(const HObject& file) {
  HString path;
  MakeDataPath(path, cabinet::kStore, file.GetOID());
  return path;
}

HTarget& NewFileIn(HSharedFolder& folder) {
  HTreeSet& files = CabinetGetFiles();
  HTarget& file = *AsTarget(NewObjectLike(HTarget::kClassName, &files));
  if (!files.Add(&file) || !folder.GetFiles().Add(&file)) {
    throw HServerException(kErrorCannotMakeObject);
  }
  return file;
}

void AddToSentFiles(HTarget& file, uint32_t user_id) {
  HObject* sent = GetOrCreateRelation(&CabinetGetUserState(user_id), "Sent", kOneToMany, "User",
                                      HRelationList::kClassName);
  if (!AsCollection(sent)->Add(&file)) throw HServerException(kErrorCannotMakeObject);
}

HTarget& AddFileLike(HObject& object, const HString& group, uint32_t folder_id) {
  HTarget& file = CabinetAddFile({.group = group, .comment = ""},
                                 {.file_name = object.GetProperty(cabinet::kFileName).GetString(),
                                  .size = object.GetProperty(cabinet::kSize).GetDWord()},
                                 folder_id);
  CopyProperties(file, object, {"Type", "SubType"});
  return file;
}

CabinetFileDetails ReadDraftDetails(const HCGIArgs& form, uint32_t draft_id) {
  const HString prefix = form.GetValue(HString::Formatted("FILE_ID%lu", draft_id)).GetString();
  if (prefix.IsEmpty()) throw HServerException(kErrorInternal);
  return {.subject = form.GetValue(prefix + "Subject").GetString(),
          .data = form.GetValue(prefix + "Data").GetString(),
          .group = form.GetValue("Group").GetString(),
          .backs = form.GetValue(prefix + "Backs").GetLong()};
}

}  // namespace

HTarget& CabinetAddFile(const CabinetFileDetails& details, const CabinetFileContent& content,
                        uint32_t folder_id) {
  HTarget& user = RequireLoginUser();
  HSharedFolder& folder = CabinetGetFolder(folder_id);
  const bool is_visible = !folder.IsHidden();
  if (is_visible) CabinetCheckFolderWritable(folder);
  CabinetCheckFileSizeLimit(folder, content.size);
  CabinetCheckFileCount();
  if (is_visible) CabinetCheckDuplicateName(folder.GetFiles(), details.subject, content.file_name);

  HTarget& file = NewFileIn(folder);
  file.SetPropertyString(cabinet::kSubject, details.subject);
  file.SetPropertyString("Data", details.data);
  file.SetPropertyString(cabinet::kFileName, content.file_name);
  file.SetPropertyDWord(cabinet::kSize, content.size);
  file.SetPropertyLong(cabinet::kBacks, details.backs);
  if (content.orientation != 0) file.SetPropertyLong(cabinet::kOrientation, content.orientation);
  StampCreator(file, details.group);
  file.SetProperty("Mail", user.GetProperty("Mail"));

  CabinetAddFileLog(file, cabinet::kLogCreate, details.comment, details.group);
  CabinetAdjustFolderSize(folder, content.size, CabinetSizeChange::kAdd);
  cabinet::AnnounceChange({file, folder});
  AddToSentFiles(file, user.GetOID());
  return file;
}

uint32_t CabinetAddUploadedFile(const CabinetFileDetails& details, HFileItem& upload,
                                uint32_t folder_id) {
  const int32_t orientation = GetJpegExifOrientation(upload.file.GetTempPath());
  HTarget& file =
      CabinetAddFile(details, {upload.GetFileName(), upload.GetSize(), orientation}, folder_id);
  GetFileSteps().AddNew(&upload.file, GetContentPath(file));
  return file.GetOID();
}

uint32_t CabinetAddStoredFile(const CabinetFileDetails& details, const CabinetStoredFile& source,
                              uint32_t folder_id) {
  HString path;
  if (!MakeDataPath(path, source.store, source.id, source.second_id) || !IsAvailable(path))
    return 0;
  const auto size = static_cast<uint32_t>(GetFileSizeUtf8(path));
  HTarget& file =
      CabinetAddFile(details, {source.file_name, size, GetJpegExifOrientation(path)}, folder_id);
  GetFileSteps().AddMove(path, GetContentPath(file));
  return file.GetOID();
}

uint32_t CabinetAddFileFromObject(const HString& group, HObject& object, uint32_t folder_id) {
  RequireLoginUser();
  if (HPersonalLogic::GetPersonalRoot().AsNeighbour(&object)) {
    const HString path = HPersonalLogic::GetDraftFilePath(object.GetOID());
    if (object.GetOID() == 0 || !IsAvailable(path)) return 0;
    HTarget& file = AddFileLike(object, group, folder_id);
    GetFileSteps().AddMove(path, GetContentPath(file));
    return file.GetOID();
  }

  HSession* session = GetCurrentSystem().GetSession();
  const HPersist* stored = AsPersist(&object);
  if (!session || !stored || !session->OwnsObject(*stored)) return 0;
  HTarget& file = AddFileLike(object, group, folder_id);
  if (session->MoveStoredFile(object.GetOID(), GetContentPath(file))) return file.GetOID();
  CabinetDeleteFileCompletely(file);
  return 0;
}

void CabinetAddDraftFiles(HCGIArgs& form, uint32_t folder_id) {
  const uint32_t user_id = RequireLoginUserId();
  HDWordArray drafts;
  if (CollectArgIDs("File", form, drafts) == 0) throw HServerException(kErrorBlankText);

  std::set<HString> names;
  for (const uint32_t draft_id : drafts) {
    const HString file_name =
        HPersonalLogic::GetDraftFile(draft_id).GetProperty(cabinet::kFileName).GetString();
    const CabinetFileDetails details = ReadDraftDetails(form, draft_id);
    if (!names.insert(details.subject.IsEmpty() ? file_name : details.subject).second) {
      throw HQXException(cabinet::kErrorNameTaken);
    }
    if (!CabinetAddStoredFile(details, {kPersonalStore, user_id, draft_id, file_name}, folder_id)) {
      throw HServerException(kErrorFileMissing);
    }
    HPersonalLogic::ForgetDraftFile(draft_id);
  }
}

void CabinetCheckFileCount() {
  if (CabinetGetFiles().GetCount() >= GetCurrentGeneralServer().GetLimit("FileCount")) {
    throw HQXException(cabinet::kErrorTooManyFiles);
  }
}

bool ReadAttachedTextFile(HString& text, std::span<const HString> path_parts, HObject& attachment,
                          int64_t size) {
  text = HString();
  HMIMEFile type;
  type.SetFileName(attachment.GetProperty(cabinet::kFileName).GetString());
  if (type.GetType() != "text/plain" || size > kLargestReadText) return false;

  HString path;
  std::string bytes;
  if (!MakeAttachedFilePath(path, path_parts) || !IsFile(path)) return false;
  if (platform::ReadWholeFile(ToSystemPath(path), bytes)) return false;
  AssignDetected(text, bytes);
  return true;
}
