#pragma once

#include <cstdint>

#include "foundation/values/value.h"

class HInternalAlertData;
class HNoticeHistory;
class HNoticeHistoryList;
class HObject;
class HProperties;

// What notifications need to know of the applications. Each fills its row once, at start-up:
//
//   notify::GetRow(notify::Application::kReport) = {
//       .is_valid = IsReportNotificationValid,
//       .add_notification_history = AddReportNotificationHistory,
//       .add_history = AddReportHistory,
//   };
//
// An empty row counts no notifications and records no history, and its alerts become private ones.
namespace notify {

enum class Application {
  kMessage,
  kForum,
  kFile,
  kSchedule,
  kPhoneMemo,
  kMail,
  kWorkFlow,
  kReport,
  kProject,
  kLibrary,
  // These three are this folder's own.
  kMention,
  kSimpleReply,
  kExternal,
  kApplicationCount,  // of those above
};

// Folds one alert into the data of its recipient, who is the user of this moment. It writes
// "Personal" alone, and may meet the same alert twice: after a crash, or from a second phone.
//
// True when the alert is dealt with. Otherwise it is kept as a private alert, which also gets the
// properties left in `properties`; an alert that ends its item removes that private alert instead.
using SpoolHandler = bool (*)(const HInternalAlertData& alert, HProperties& properties);

// By the codes of the files that they get.
struct SpoolHandlers {
  SpoolHandler create = nullptr;     // "c", "ee", "ra", "sa", "ta"
  SpoolHandler modify = nullptr;     // "m", "em", "rm", "rf"
  SpoolHandler remove = nullptr;     // "d", "ed", "rd", "sd", "td"
  SpoolHandler add = nullptr;        // "a"
  SpoolHandler fix = nullptr;        // "ex"
  SpoolHandler terminate = nullptr;  // "et"
  SpoolHandler library = nullptr;    // "rb"
  SpoolHandler remind = nullptr;     // "rr"
  // Runs after a reading that took files.
  void (*finish)() = nullptr;
};

// The item that a page has opened, by the ids that it gave after the application's name.
struct OpenedItem {
  uint32_t id = 0;
  uint32_t second_id = 0;
  uint32_t third_id = 0;
  HValue time{};
};

// Records an opened item in the list if it was news to the user. Answers the entry, or null.
using HistoryBuilder = HNoticeHistory* (*)(HNoticeHistoryList& list, const OpenedItem& item);

struct Row {
  // Messages, the schedule and libraries have alerts of their own.
  SpoolHandlers spool{};

  // Whether the item of a notification still exists and still concerns the user. It only reads.
  // The properties of a notification are told in notifications/registry.h.
  bool (*is_valid)(HObject& notification) = nullptr;
  // Records a notification that has been read in the mention history. Answers the entry, or null.
  HNoticeHistory* (*add_notification_history)(HObject& notification) = nullptr;

  HistoryBuilder add_history = nullptr;
  // The schedule's second builder, for the name "CalendarFollow".
  HistoryBuilder add_follow_history = nullptr;
};

Row& GetRow(Application application);

}  // namespace notify
