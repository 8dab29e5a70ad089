#include "apps/messages/messages.h"

#include "apps/messages/board/categories.h"
#include "apps/messages/folders/folders.h"
#include "apps/messages/maintenance.h"
#include "apps/messages/message.h"
#include "apps/messages/notifications/histories.h"
#include "apps/messages/notifications/mention_alerts.h"
#include "apps/messages/personal/change_notices.h"
#include "apps/messages/personal/message_alerts.h"
#include "apps/messages/personal/read_status.h"
#include "objectdb/model/class_registry.h"
#include "server/commit_queues.h"
#include "system/system_hooks.h"
#include "system/upgrade.h"

namespace {

// Notices of changes stay until their user clears them, and every look at his messages goes through
// them all.
void TakeInOlderChanges() {
  ReceiveStoredMessages();
  ClearUserMessageProfile();
}

void FillHooks(SystemHooks& hooks) {
  GetCommitQueues().push_back(
      {.name = "read marks",
       .drop = [] { HMessageStatusFileManager::GetInstance().DropQueued(); },
       .committed = CommitMessageStatusFiles});
  hooks.set_up_user.push_back([] { GetPersonalFixedFolder(FixedFolder::kInbox); });
  hooks.upgrade_steps.push_back({.name = "ConvertStoreFollowFileIDs",
                                 .below_scheme = kSchemeOfFileLists,
                                 .run = ConvertStoreFollowFileIDs});
  hooks.upgrade_steps.push_back({.name = "ConvertMemberFollowFileIDs",
                                 .below_scheme = kSchemeOfFileLists,
                                 .run = ConvertMemberFollowFileIDs});
  hooks.upgrade_steps.push_back({.name = "TakeInMessageChanges",
                                 .below_scheme = kSchemeOfStepMembers,
                                 .run = TakeInOlderChanges,
                                 .for_each_user = true});
}

}  // namespace

void RegisterMessages() {
  RegisterClasses<HMessage, HMessageCategoryMap>();
  FillHooks(GetSystemHooks());
  notify::GetRow(notify::Application::kMessage) = {
      .spool = {.create = OnMessageCreated,
                .modify = OnMessageModified,
                .remove = OnMessageDeleted,
                .add = OnMessageReceiversChanged},
      .is_valid = IsMessageNotificationValid,
      .add_notification_history = AddMessageNotificationHistory,
      .add_history = AddMessageHistory,
  };
  notify::GetRow(notify::Application::kForum) = {
      .is_valid = IsForumNotificationValid,
      .add_notification_history = AddForumNotificationHistory,
      .add_history = AddForumHistory,
  };
}
