/*
 * Deletes messages of all kinds together with what hangs on them. DeleteMessage checks the right,
 * clears files, notices and markers while the message still exists, and removes it last;
 * WithdrawMessage puts a check for the writer before that.
 */
#include "apps/messages/deletion.h"

#include "apps/messages/attachments.h"
#include "apps/messages/personal/change_notices.h"
#include "apps/messages/personal/message_alerts.h"
#include "apps/messages/personal/read_status.h"
#include "apps/messages/stored.h"
#include "objectdb/trees/number_maps.h"
#include "server/stored.h"
#include "system/login_user.h"

using namespace messages;

namespace {

void CheckIsWriter(HObject& message) {
  // An administrator passes before the login user's id is asked for.
  if (!IsAdministrator() && GetId(message, key::kCreatorId) != RequireLoginUserId()) {
    throw HServerException(kErrorNoRight);
  }
}

}  // namespace

namespace messages {

bool DeleteMessage(const MessageAddress& address, MessageActor actor) {
  HTarget* message = FindMessageFor(address);
  // A message that is already gone is no error; the caller learns it from the answer.
  if (!message) return false;
  // The system deletes without this check.
  if (actor == MessageActor::kUser) CheckMessageDeleteRight(*message, address.kind);
  RemoveThreadFiles(*message, address.kind, actor);
  // Entries of the board have neither alerts or notices nor read markers to clear.
  if (!address.IsEntry()) {
    if (address.IsDistributed()) {
      PostMessageAlerts(MessageEvent::kDelete, *message);
    } else {
      PostMessageDeleteNotices(*message);
    }
    HMessageStatusFileManager::GetInstance().RemoveAllMarkers(*message);
  }
  return GetMessageTreeSetFor(address.database, address.kind).RemoveByOID(address.id);
}

bool WithdrawMessage(const MessageAddress& address) {
  // Checks the writer for every kind, while the check inside DeleteMessage covers only the board's
  // entries.
  if (HTarget* message = FindMessageFor(address)) CheckIsWriter(*message);
  return DeleteMessage(address);
}

}  // namespace messages

void CheckMessageDeleteRight(HObject& message, MessageKind kind) {
  if (kind == MessageKind::kBulletin) CheckIsWriter(message);
}
