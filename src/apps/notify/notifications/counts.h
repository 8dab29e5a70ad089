#pragma once

#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

class HObject;

// How many items wait for the user. Several notifications about one item count once.

enum class NotificationCheck {
  // No store but "Personal" is opened. That suffices to leave out messages that are withdrawn,
  // thrown
  // away or closed to the user.
  kNone,
  // Each application is asked whether its notifications still hold, and the others are removed. Its
  // store is only read, and closed again if it was not open before.
  kValidate,
};

// The sum over the modules that are there. With `days` above 0, only what was changed since the
// start of the day that many days ago. It also trims the list, and answers 1000 if that was needed.
int32_t CountNotifications(NotificationCheck check, int32_t days);

// Removes the notifications about what lies in that store ("DB" stands for the libraries), and does
// not hold any more: for a page that has the store open anyway, and counts without validating then.
// Where a store is away, it leaves them.
void CheckNotificationsOfStore(std::string_view store);

// The newest notification of each item, the newest first. Nothing is checked.
std::vector<HObject*> ListNewestNotifications();

struct NotificationFilter {
  NotificationCheck check = NotificationCheck::kNone;
  // The oldest "MTime" that counts.
  std::optional<int32_t> since{};
};

// The count of one application; 0 when it has not filled its row.
int32_t CountLibraryNotifications(const NotificationFilter& filter);
int32_t CountForumNotifications(const NotificationFilter& filter);
int32_t CountMessageNotifications(const NotificationFilter& filter);
int32_t CountReportNotifications(const NotificationFilter& filter);
int32_t CountProjectNotifications(const NotificationFilter& filter);
int32_t CountScheduleNotifications(const NotificationFilter& filter);
int32_t CountPhoneMemoNotifications(const NotificationFilter& filter);
int32_t CountWorkflowNotifications(const NotificationFilter& filter);
