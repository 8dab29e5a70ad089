#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "apps/notify/alerts/alert_data.h"

// Each user's folder of alert files. A file is named after its event and its item
// ("c-Message-3-17.msg"), so a later alert of the same kind replaces one that still waits.

// What has happened, with the code that begins the file's name. The numbers are fixed.
enum class AlertEvent : int32_t {
  kMessageCreated = 0,           // "c"
  kMessageModified = 1,          // "m"; also kFollow
  kMessageDeleted = 2,           // "d"
  kMessageReceiversChanged = 3,  // "a"; kAdd or kOut
  kEventEntered = 4,             // "ee"
  kEventModified = 5,            // "em"; also kFollow
  kEventFixed = 6,               // "ex"
  kEventDeleted = 7,             // "ed"
  kEventTerminated = 8,          // "et"
  kRecordAdded = 9,              // "ra"
  kRecordModified = 10,          // "rm"
  kRecordDeleted = 11,           // "rd"
  kLibraryChanged = 12,          // "rb": many records at once; kAdd, kModify, or else deleted
  kRecordCommented = 13,         // "rf"
  kSimpleReplyAdded = 14,        // "sa"
  kSimpleReplyRemoved = 15,      // "sd"
  kMentionAdded = 16,            // "ta"
  kMentionRemoved = 17,          // "td"
  kRecordReminded = 18,          // "rr"
};

// Chooses among the names of an event that has several.
enum class AlertSubtype : int32_t { kNone = 0, kFollow = 1, kAdd = 2, kOut = 3, kModify = 4 };

// Posts an alert to these users, each once; the files are written after the commit. False, and
// nothing posted, without users, an item id or an application's name, and for an unknown event.
// kErrorCannotCreateFolder when a user's folder cannot be made.
bool WriteAlertSpoolFile(AlertEvent event, AlertSubtype subtype, const HInternalAlertData& alert,
                         std::span<const uint32_t> users);

// The same for notifications from outside, as "NA" and "ND" files, which another program reads. One
// that is added also needs its link.
bool WriteExternalNotifySpool(const HAlertData& alert, std::span<const uint32_t> users);
bool WriteExternalNotifyAddSpool(const HExternalAddAlertData& alert,
                                 std::span<const uint32_t> users);
bool WriteExternalNotifyDeleteSpool(const HString& unique_id, const HString& app_name, int32_t time,
                                    std::span<const uint32_t> users);

// Takes in what waits for the user of this moment, of all applications or of one ("Message",
// "Mention", "Calendar", "Library", "SimpleReply"), the oldest first. The files are removed after
// the commit. One that cannot be handled is logged and waits for an hour; the others are taken in.
// After a second it stops, and answers that there is more for the next page.
//
// It marks "Personal" for writing, and takes nothing when that store can only be read. Without
// files it changes nothing. kErrorNobodyLoggedIn when nobody is logged in.
bool ReadNotifySpool(const HString& application = {});

// Whether it is one of those five names, in any case.
bool IsSpoolApplication(const HString& name);

// The steps of that reading.
struct SpoolFile {
  AlertEvent event;
  HString name;
  std::string bytes;
  HInternalAlertData alert;
};

// The folder of the user of this moment, with "/" at its end.
HString GetNotifySpoolDirectory();
// The files that come next, in the order in which they must be handled. Those that cannot be read
// and those that this request has handled are passed over.
std::vector<SpoolFile> ScanNotifySpool(const HString& application = {});
// Hands each valid alert to its application, and has the files removed after the commit, but for
// those that could not be handled. False when it stops at the deadline, a moment of
// platform::MonotonicNanoseconds; it handles the first hundred in any case.
bool ProcessNotifySpoolFiles(std::span<const SpoolFile> files, int64_t deadline = INT64_MAX);
// The number that the third part of a file's name begins with, or 0: for a record, its library.
uint32_t GetSpoolFileItemID(const HString& file_name);
