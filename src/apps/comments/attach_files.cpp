/*
 * Turns a user's draft file into an entry of an owner's list and a file step for its bytes. The
 * entry is made first, because its object id names the stored file. Copies, moves and removals are
 * handed to the system's file transaction, so they take effect with the commit and not at the
 * call. RemoveAttachFiles hands over the files alone and leaves the entries in the list.
 */
#include "apps/comments/attach_files.h"

#include <algorithm>

#include "foundation/error_codes.h"
#include "objectdb/model/container_list.h"
#include "objectdb/model/target.h"
#include "server/stored.h"
#include "server/system.h"
#include "system/personal_logic.h"

namespace {

constexpr char kFileName[] = "FileName";
constexpr char kSize[] = "Size";
constexpr char kOrientation[] = "ExifOrientation";

}  // namespace

HString AttachFileArea::GetPath(uint32_t entry_id) const {
  HString path;
  if (!MakeDataPath(path, folder_, entry_id)) throw HInvalidArgumentException();
  return path;
}

HTarget& AttachDraftFile(HObject& owner, uint32_t draft_id, const AttachFileArea& area,
                         DraftUse use) {
  HTarget& draft = HPersonalLogic::GetDraftFile(draft_id);
  const int32_t size = draft.GetProperty(kSize).GetLong();
  // Checked before the entry is made, so that a file above the limit leaves the owner's list
  // unchanged.
  HPersonalLogic::CheckAttachedFileSize(size);
  HTarget& entry = AddAttachFileEntry(owner, draft.GetProperty(kFileName).GetString(), size,
                                      draft.GetProperty(kOrientation).GetLong());

  HFileTransaction& steps = GetCurrentSystem().GetFileTransaction();
  const HString source = HPersonalLogic::GetDraftFilePath(draft_id);
  if (use == DraftUse::kCopy) {
    steps.AddCopy(source, area.GetPath(entry.GetOID()));
  } else {
    steps.AddMove(source, area.GetPath(entry.GetOID()));
    HPersonalLogic::ForgetDraftFile(draft_id);
  }
  return entry;
}

void AttachDraftFilesTo(HObject& owner, std::span<const uint32_t> draft_ids,
                        const AttachFileArea& area, DraftUse use) {
  // Each id is searched for in the part of the span before it. With 7, 9, 7 the last search stops
  // at the first 7, so that id is skipped and the order of the others stays.
  for (auto id = draft_ids.begin(); id != draft_ids.end(); ++id) {
    // A file that a form names twice could not be moved the second time.
    if (std::find(draft_ids.begin(), id, *id) == id) AttachDraftFile(owner, *id, area, use);
  }
}

HTarget& AddAttachFileEntry(HObject& owner, const HString& name, int32_t size,
                            int32_t orientation) {
  HTarget& entry = AddMember(GetOrCreateList(owner, kAttachFiles));
  entry.SetPropertyString(kFileName, name);
  entry.SetPropertyLong(kSize, size);
  // An orientation of 0 is not stored; such an entry has no property for it.
  if (orientation != 0) entry.SetPropertyLong(kOrientation, orientation);
  return entry;
}

void RemoveAttachFiles(HObject& owner, const AttachFileArea& area) {
  HListWalk files(AsCollection(owner.GetObject(kAttachFiles)));
  while (HObject* file = files.Next()) {
    GetCurrentSystem().GetFileTransaction().AddRemove(area.GetPath(file->GetOID()));
  }
}

HString GetFirstAttachFileName(HObject& owner) {
  HObject* file = HListWalk(AsCollection(owner.GetObject(kAttachFiles))).Next();
  return file ? file->GetProperty(kFileName).GetString() : HString();
}
