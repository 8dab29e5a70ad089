/*
 * Reads and writes two separate sets of settings: the company's, with its list of allowed domains,
 * and the current user's own. The finders answer null for a missing step of the company's path,
 * and only adding a domain creates that path. Both adding and changing a domain pass through the
 * same check before anything is written. The user's numbers share one small type that puts the
 * default in place of unusable values.
 */
#include "apps/notify/notifications/external_settings.h"

#include "apps/notify/errors.h"
#include "apps/notify/storage.h"
#include "foundation/exception.h"
#include "server/stored.h"
#include "server/system.h"
#include "system/personal_logic.h"

using namespace notify;

namespace {

constexpr char kSettings[] = "Notify";
constexpr char kDomains[] = "AllowDomains";
constexpr char kNotUsed[] = "NoUseNotify";

// A number of the user's configuration with its default. The rule applies on reading and on
// writing, so setting the days to 0 or -3 stores 5, and a stored 0 still reads as 5.
struct NumberSetting {
  const char* key;
  int32_t standard;

  int32_t OrStandard(int32_t number) const { return number > 0 ? number : standard; }
  int32_t Get() const {
    return OrStandard(HPersonalLogic::GetPersonalConfig().GetProperty(key).GetLong());
  }
  void Set(int32_t number) const {
    HPersonalLogic::GetPersonalConfig().SetProperty(key, OrStandard(number));
  }
};
constexpr NumberSetting kSaveDays{"NotifySaveDays", 5};
constexpr NumberSetting kSaveMaxNum{"NotifySaveMaxNum", 1000};

HObject* FindSettings() {
  HObject* config = GetCurrentSystem().GetObject("Config");
  return config ? config->GetObject(kSettings) : nullptr;
}

HObject* FindDomains() {
  HObject* settings = FindSettings();
  return settings ? settings->GetObject(kDomains) : nullptr;
}

// Compares protocol and domain as one joined text, so the same domain may stand once for each
// protocol. The entry with own_id is left out, which lets a change keep its own text; a new entry
// passes 0. The two refusals throw different exception classes, which matters to whoever catches
// them.
void CheckDomain(const HString& protocol, const HString& domain, uint32_t own_id) {
  if (domain.IsEmpty()) throw HServerException(kErrorEmptyDomain);
  for (HObject* other : ListMembers(FindDomains())) {
    if (other->GetOID() != own_id && IsSameName(GetAllowDomainText(*other), protocol + domain)) {
      throw HQXException(kErrorDomainExists);
    }
  }
}

void SetDomain(HObject& entry, const HString& protocol, const HString& domain) {
  entry.SetProperty("Protocol", protocol);
  entry.SetProperty("Domain", domain);
}

}  // namespace

bool IsExternalNotifyAllowed() {
  HObject* settings = FindSettings();
  // Without any company settings the notifications are allowed; it takes a set flag to deny them.
  return !settings || !HasFlag(*settings, "DenyUse");
}

uint32_t AddAllowDomain(const HString& protocol, const HString& domain) {
  // Checked before the containers are made, so a refused domain leaves nothing behind.
  CheckDomain(protocol, domain, 0);
  HTarget& settings = GetOrCreateChild(GetOrCreateChild(GetCurrentSystem(), "Config"), kSettings);
  HContainerList& domains = GetOrCreateChild<HContainerList>(settings, kDomains);
  HTarget& entry = AddMember(domains);
  SetDomain(entry, protocol, domain);
  return entry.GetOID();
}

void ModifyAllowDomain(uint32_t id, const HString& protocol, const HString& domain) {
  // The check runs before the entry is looked up, so a bad domain is reported first even when the
  // id is unknown.
  CheckDomain(protocol, domain, id);
  SetDomain(*GetCollectionOf(FindDomains(), id, kAnyView), protocol, domain);
}

void RemoveAllowDomain(uint32_t id) {
  // When no domain was ever added there is no collection, and nothing happens.
  if (HCollection* domains = AsCollection(FindDomains())) domains->RemoveByOID(id);
}

HString GetAllowDomainText(HObject& entry) {
  return entry.GetProperty("Protocol").GetString() + entry.GetProperty("Domain").GetString();
}

// The stored flag has the opposite sense: a user who has never chosen has no flag and so uses
// notifications. SetUseNotify turns its argument round for the same reason.
bool IsNotifyUsed() { return !HasFlag(HPersonalLogic::GetPersonalConfig(), kNotUsed); }

void SetUseNotify(bool use) { SetFlag(HPersonalLogic::GetPersonalConfig(), kNotUsed, !use); }

int32_t GetNotifySaveDays() { return kSaveDays.Get(); }
void SetNotifySaveDays(int32_t days) { kSaveDays.Set(days); }
int32_t GetNotifySaveMaxNum() { return kSaveMaxNum.Get(); }
void SetNotifySaveMaxNum(int32_t count) { kSaveMaxNum.Set(count); }

// These texts have the same joined form that CheckDomain compares.
std::vector<HString> notify::ListAllowDomainTexts() {
  std::vector<HString> texts;
  for (HObject* entry : ListMembers(FindDomains())) texts.push_back(GetAllowDomainText(*entry));
  return texts;
}
