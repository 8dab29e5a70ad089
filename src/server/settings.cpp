#include <cstdio>
#include <cstdlib>

#include "foundation/error_codes.h"
#include "foundation/exception.h"
#include "foundation/files/config_file.h"
#include "foundation/values/named_table.h"
#include "server/paths.h"
#include "server/request.h"

namespace {

constexpr const char* kServer = "Server";
constexpr const char* kUpperLimit = "UpperLimit";

struct Limit {
  const char* section;
  int32_t standard;
};

// What one installation may hold, unless its settings say otherwise.
constexpr Named<Limit> kLimits[] = {
    {"ScheduleCount", {kUpperLimit, 1500000}},
    {"MessageCount", {kUpperLimit, 1500000}},
    {"FileCount", {kUpperLimit, 1500000}},
    {"MailCount", {kUpperLimit, 1500000}},
    {"DivuzizodRecordCount", {kUpperLimit, 1500000}},
    {"BulletinCount", {kUpperLimit, 500000}},
    {"ServerMailCount", {kUpperLimit, 500000}},
    {"ReportCount", {kUpperLimit, 500000}},
    {"WorkFlowCount", {kUpperLimit, 500000}},
    {"DivuzizodTaskDatabaseCount", {kUpperLimit, 150}},
    {"FormTextSize", {kUpperLimit, 8 << 20}},  // in bytes as they are sent, without uploads
    {"FormFieldCount", {kUpperLimit, 10000}},
    {"FormFileCount", {kUpperLimit, 100}},
    {"MAKE_INDEX_UNIT", {"Limit", 1000}},
    {"SessionExpires", {kServer, 86400}},
    {"MailSendAndReceiveMaxSize", {kServer, 0}},  // in megabytes, "10M"
};

HString JoinName(const char* section, const char* key) {
  return HString::Formatted("%s.%s", section, key);
}

}  // namespace

void HRequest::ApplySettings(const HString& path) {
  HConfigFile file;
  if (!file.Load(path)) return;
  for (const auto& section : file.GetSections()) {
    for (const auto& entry : *section) {
      settings_.SetValue(JoinName(section->GetName(), entry.key), entry.value);
    }
  }
}

void HRequest::LoadMainConfig(const HString& path) {
  ApplySettings(path);
  user_directory_setting_ = GetSetting(kServer, "UserDir").GetString();
  shared_file_directory_ = GetSetting(kServer, "SharedFileDir").GetString();
  if (!shared_file_directory_.IsEmpty() && shared_file_directory_.GetLastChar() != '/') {
    shared_file_directory_ += '/';
  }
}

void HRequest::LoadDebugConfig(const HString& path) { ApplySettings(path); }

HValue HRequest::GetSetting(const char* section, const char* key) const {
  return settings_.GetValue(JoinName(section, key));
}

bool HRequest::IsForwarded() const {
  return GetSetting(kServer, "ForwardedAddress").GetLong() != 0;
}

bool HRequest::IsHosted() const { return GetSetting(kServer, "Hosted").GetLong() != 0; }

void HRequest::ReportPageSlip(const HString& slip) {
  if (GetSetting("Debug", "CheckPages").GetLong() == 0) return;
  LogError(slip);
  throw HServerException(kErrorObjectMissing);
}

int32_t HRequest::GetLimit(const char* key) const {
  const Limit* limit = FindNamed(kLimits, key);
  if (!limit) throw HServerException(kErrorInternal);
  const HValue value = GetSetting(limit->section, key);
  return value.IsEmpty() ? limit->standard : value.GetLong();
}

HString HRequest::GetMailLogPath(uint32_t user_id) const {
  if (GetSetting("Debug", "MailLog").GetLong() != 1) return HString();
  return HString::Formatted("%sxn5/log/mail/%lu.log", GetUserDirectory(), user_id);
}
