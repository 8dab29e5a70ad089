#include "apps/files/size_limits.h"

#include <algorithm>

#include "apps/files/cabinet.h"
#include "apps/files/errors.h"
#include "foundation/values/properties.h"
#include "server/named_objects.h"
#include "server/system.h"
#include "system/personal_logic.h"

namespace {

constexpr int64_t kKilobyte = 1024;
constexpr int32_t kLargestLimit = 102400;

FileLimit GetLimitOf(HSharedFolder& folder) {
  return folder.IsHidden() ? FileLimit::kAttached : FileLimit::kStandard;
}

void SetLimit(FileLimit limit, const HProperties& form) {
  const int32_t kilobytes = form.GetValue(GetFileLimitKey(limit)).GetLong();
  const auto after_change = [&](FileLimit which) {
    return which == limit ? kilobytes : CabinetGetFileSizeLimit(which) / kKilobyte;
  };
  const int64_t standard = after_change(FileLimit::kStandard);
  const int64_t attached = after_change(FileLimit::kAttached);
  const bool limits_agree = standard == 0 || (attached != 0 && attached <= standard);
  if (kilobytes < 0 || kilobytes > kLargestLimit || !limits_agree) {
    throw HServerException(kErrorBadValue);
  }

  HObject* config = GetOrCreateObject(&GetCurrentSystem(), "Config", kAnyView, HTarget::kClassName);
  GetOrCreateObject(config, "Cabinet", kAnyView, HTarget::kClassName)
      ->SetPropertyLong(GetFileLimitKey(limit), kilobytes);
}

}  // namespace

int64_t CabinetGetFolderSizeLimit(uint32_t folder_id) {
  return CabinetGetFileSizeLimit(GetLimitOf(CabinetGetFolder(folder_id)));
}

void CabinetCheckFileSizeLimit(HSharedFolder& folder, int64_t size) {
  const int64_t limit = CabinetGetFileSizeLimit(GetLimitOf(folder));
  if (limit <= 0 || size <= limit) return;
  throw HQXException(folder.IsHidden() ? cabinet::kErrorAttachmentTooLarge
                                       : cabinet::kErrorFileTooLarge);
}

bool DraftFilesExceedLimit(std::span<const uint32_t> draft_ids, int64_t limit) {
  return limit > 0 && std::ranges::any_of(draft_ids, [limit](uint32_t id) {
           const HTarget& draft = HPersonalLogic::GetDraftFile(id);
           return GetFileSizeUtf8(HPersonalLogic::GetDraftFilePath(draft.GetOID())) > limit;
         });
}

void CabinetSetStandardFileLimit(const HProperties& form) { SetLimit(FileLimit::kStandard, form); }

void CabinetSetAttachedFileLimit(const HProperties& form) { SetLimit(FileLimit::kAttached, form); }
