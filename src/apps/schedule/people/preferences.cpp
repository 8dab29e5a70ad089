#include "apps/schedule/people/preferences.h"

#include "apps/schedule/calendar/days.h"
#include "apps/schedule/stored_data.h"
#include "foundation/system_services.h"
#include "foundation/text/random_id.h"
#include "foundation/text/text_functions.h"
#include "objectdb/trees/string_maps.h"
#include "server/server.h"
#include "server/stored.h"
#include "system/general_system.h"
#include "system/login_user.h"

using namespace schedule;

namespace CalendarLogic {
namespace {

constexpr int32_t kUsualFirstHour = 8;
constexpr int32_t kUsualLastHour = 20;
constexpr char kKey[] = "Key";

void StoreSyncWhere(HObject& settings, int32_t value) {
  settings.SetProperty("SyncWhere", value != 0 ? HValue(value) : HValue());
}

HUniqueStringMap& GetPublicKeys() {
  HTarget& company = Require(GetCurrentGeneralSystem().GetMainRoot());
  return GetOrCreateChild<HUniqueStringMap>(company, "PublicUrlKeyMap");
}

}  // namespace

void SetDayHours(int32_t first_hour, int32_t last_hour) {
  RequireLoginId();
  if (first_hour < 0 || first_hour >= kHoursPerDay) first_hour = kUsualFirstHour;
  if (last_hour < 1 || last_hour > kHoursPerDay) last_hour = kUsualLastHour;
  const bool rise = first_hour < last_hour;
  GetPersonalCalendar().SetPropertyLong("SetHour", rise ? first_hour : kUsualFirstHour);
  GetPersonalCalendar().SetPropertyLong("EndHour", rise ? last_hour : kUsualLastHour);
}

void SetPlaces(const HString& lines, CompanyPlaces company_places) {
  RequireLoginId();
  HTarget& settings = GetPersonalCalendar();
  SetListFromLines(GetOrCreateValues(settings, "Places"), lines);
  settings.SetPropertyLong("HideSystemPlacesMenus", static_cast<int32_t>(company_places));
}

void SetSyncWhere(int32_t value) { StoreSyncWhere(GetCalendarRoot(), value); }

void SetPersonalSyncWhere(int32_t value) { StoreSyncWhere(GetPersonalCalendar(), value); }

HTarget& GetIcalConfig(uint32_t user_id) {
  return GetOrCreateChild(GetOrCreateChild(users::GetUser(user_id), "Config"), "Ical");
}

void SetIcalAllow(uint32_t user_id, int32_t value) {
  GetIcalConfig(user_id).SetPropertyLong("Allow", value);
}

void SetIcalUse(uint32_t user_id, int32_t value) {
  GetIcalConfig(user_id).SetPropertyLong("Use", value);
}

HTarget* GetPublicUrlKey(uint32_t user_id, KeyRenewal renewal) {
  HTarget& config = GetIcalConfig(user_id);
  HMap& keys = GetPublicKeys();
  const HString old_key = config.GetProperty(kKey).GetString();
  if (HTarget* entry = old_key.IsEmpty() ? nullptr : AsTarget(keys.Seek(old_key))) {
    if (renewal == KeyRenewal::kKeep) return entry;
    keys.RemoveByKey(old_key);
  }
  const HString key = MakeRandomHexId();
  HTarget& entry = AddEntry(GetPublicKeys(), key);
  entry.SetPropertyText("App", "ical");
  entry.SetPropertyDWord("UID", user_id);
  config.SetPropertyString(kKey, key);
  config.SetProperty("TimeStamp", GetNow());
  return nullptr;
}

HString GetPublicCalendarUrl() {
  const HString domain = GetCurrentServer().GetSetting("Server", "HostedDomain").GetString();
  HString host;
  GetEnvironment("HTTP_HOST", host);
  const int32_t dot = host.FindChar('.');
  if (domain.IsEmpty() || dot < 1) return HString();
  return HString::Formatted("https://%s.p.%s/o/%s", host.Left(dot), domain,
                            GetIcalConfig(RequireLoginId()).GetProperty(kKey).GetString());
}

}  // namespace CalendarLogic
