/*
 * Reads and changes the comment settings that hang under a library's root. The functions that
 * write go through GetRecordCommentConfig, which makes the settings object when it is missing,
 * while CanReadRecordComments only looks it up and so leaves the root as it was. Access from a
 * request ends in SetCommentAccessEntry, one call for each subject.
 */
#include "dbapp/values/comments/comment_settings.h"

#include "apps/comments/simple_replies.h"
#include "dbapp/core/access/access_list.h"
#include "dbapp/core/access/access_settings.h"
#include "dbapp/core/access/rights.h"
#include "dbapp/core/library.h"
#include "dbapp/core/records/records.h"
#include "server/stored.h"

using namespace dbapp;

HTarget& GetRecordCommentConfig(HTarget& root) {
  return GetOrCreateChild<HTarget>(root, kCommentSettingsKey);
}

bool CanReadRecordComments(HTarget& root, uint32_t user) {
  return IsReadPermitted(Require(root.GetObject(kCommentSettingsKey)), user);
}

void ToggleRecordComments(uint32_t library) {
  HTarget& root = GetLibraryRoot(library);
  SetFlag(GetRecordCommentConfig(root), kCommentsAreOn, !IsRecordCommentEnabled(root));
}

void ApplyCommentSimpleReplyConfig(uint32_t library, const HProperties& arguments) {
  ApplySimpleReplyConfig(GetRecordCommentConfig(GetLibraryRoot(library)), arguments,
                         ItemAge::kExisting);
}

void SetCommentAccessFromRequest(uint32_t library, const HProperties& arguments) {
  // The name may come more than once, so a match does not end the loop: UID=5 and UID=7 lead to
  // two entries.
  for (const auto& [name, subject] : arguments) {
    if (!IsSameName(name, "UID")) continue;
    SetCommentAccessEntry(library, subject, HDBRights::kRead | HDBRights::kWrite);
  }
}

void SetCommentAccessEntry(uint32_t library, const HValue& subject, int32_t rights) {
  SetAccessEntry(GetRecordCommentConfig(GetLibraryRoot(library)), subject, rights);
}
