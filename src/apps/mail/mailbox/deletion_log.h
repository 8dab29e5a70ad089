#pragma once

#include "apps/mail/mailbox/subscriptions.h"
#include "foundation/text/string.h"
#include "foundation/values/date_time.h"

class HObject;

// What the operation log says about deleted mail.

namespace mail {

inline constexpr char kLogMovedToTrash[] = "MoveToTrash";
inline constexpr char kLogDeleted[] = "DeleteMail";
inline constexpr char kLogFolderMovedToTrash[] = "MoveFolderMailToTrash";
inline constexpr char kLogFolderDeleted[] = "DeleteFolderMail";

void LogDeletion(const char* operation, const HString& details);

}  // namespace mail

namespace HMailLogic {

HString DescribeFolderForLog(HMyFolder& folder, mail::Reach reach);
// Adds whether the deletion of a folder has left mail for the next request.
void AppendRemainToLog(HString& details, bool remains);
HString DescribeElementForLog(HObject& element);
HString DescribeDeleteDateForLog(const HDate& date);

}  // namespace HMailLogic
