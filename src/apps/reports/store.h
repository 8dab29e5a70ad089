#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <vector>

#include "apps/notify/stamps.h"
#include "apps/objects/form_ids.h"
#include "apps/reports/errors.h"
#include "apps/reports/report.h"
#include "server/stored.h"

class HMap;

// The ways to the stored objects, and who may read and manage reports. "Get" makes what is missing;
// "Find" makes nothing and answers null.
namespace HReportLogic {

HCollection& GetReports();
HReport* FindReport(uint32_t report_id);
HMap& GetReportCalendar();
// What the login user keeps for himself; kErrorObjectMissing without one.
HTarget& GetPersonalReport();

// The first user of that name, the case of ASCII letters aside.
HTarget* FindUserByName(const HString& name);

// These three are false for a missing report.
bool IsReadable(uint32_t report_id);
bool IsLoginParticipant(uint32_t report_id);
bool IsSubscriber(uint32_t report_id, uint32_t user_id);

// Makes everybody a manager, or only the users "Managers" of the form. The right unlocks nothing.
enum class Management { kOpen, kRestricted };
void SetManagers(Management management, const HProperties& form);
bool IsManager();

// "ReportCount" of the settings.
int32_t GetReportCountLimit();
// kErrorTooManyReports when there are that many.
void CheckReportCount();

}  // namespace HReportLogic

namespace reports {

// The name of the store, of its part of "Personal", and of the folder of its files.
inline constexpr char kStore[] = "Report";

HTarget& GetRoot();
// kErrorObjectMissing for an id that names none.
HReport& GetReport(uint32_t report_id);
// Calls `visit` with every report, and frees each that it leaves unchanged.
void VisitReports(const std::function<void(HReport&)>& visit);

// A child that lists ids, each once. Only writing makes it.
class IdList {
 public:
  IdList(HObject& owner, const char* name) : owner_(owner), name_(name) {}

  std::vector<uint32_t> Get() const { return ListIds(owner_.GetObject(name_)); }
  bool Contains(uint32_t id) const;
  // False when it was there already.
  bool Add(uint32_t id);
  // False when it was not there.
  bool Remove(uint32_t id);
  void Assign(std::span<const uint32_t> ids);
  void Clear() { Assign({}); }

 private:
  HObject& owner_;
  const char* name_;
};

// Those that name a user.
std::vector<uint32_t> KeepUsers(std::vector<uint32_t> ids);

struct Stamp {
  notify::Person person;
  HValue time;

  // The login user, at the request's time.
  static Stamp Now() { return {notify::GetActingPerson(), notify::GetNow()}; }
  static Stamp Read(HObject& object, const StampKeys& keys);
  void Write(HObject& object, const StampKeys& keys) const;
};

}  // namespace reports
