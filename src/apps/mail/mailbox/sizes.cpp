#include "apps/mail/mailbox/sizes.h"

#include <algorithm>

#include "apps/mail/errors.h"
#include "apps/mail/layout.h"
#include "apps/mail/mailbox/elements.h"
#include "apps/users/membership.h"
#include "objectdb/trees/map_walk.h"
#include "server/arguments.h"
#include "server/server.h"
#include "server/stored.h"

using namespace mail;

namespace {

constexpr uint64_t kKilobyte = 1024;
constexpr uint64_t kMegabyte = kKilobyte * 1024;
constexpr uint64_t kGigabyte = kMegabyte * 1024;
// The most kilobytes whose bytes fit a number.
constexpr int32_t kHighestLimit = 2097150;

constexpr char kNormalized[] = "_NormalizeTotalSize";
constexpr char kSendLimit[] = "SendLimit";
constexpr char kReceiveLimit[] = "ReceiveLimit";
constexpr char kUserLimit[] = "UserLimit";
constexpr char kOwnLimit[] = "MailLimit";

// A counter is two halves, and a mirror of 31 bits for older readers.
struct CounterKeys {
  const char* low;
  const char* high;
  const char* mirror;
};
constexpr CounterKeys kCounterKeys[] = {
    {"_ReceptSizeLowPart", "_ReceptSizeHighPart", "ReceptSize"},
    {"_SentSizeLowPart", "_SentSizeHighPart", "SentSize"},
    {"_NoteSizeLowPart", "_NoteSizeHighPart", "NoteSize"},
};
constexpr Counter kCounters[] = {Counter::kReceived, Counter::kSent, Counter::kNotes};

uint64_t AddUpToHighest(uint64_t a, uint64_t b) { return a + std::min(b, UINT64_MAX - a); }

int32_t CountUnits(uint64_t bytes, uint64_t unit) {
  return static_cast<int32_t>((bytes + unit - 1) / unit);
}

int32_t ReadLimit(const char* key, int32_t standard) {
  const HValue stored = HMailLogic::GetConfig().GetProperty(key);
  if (stored.IsEmpty()) return standard;
  const int32_t limit = stored.GetLong();
  const int32_t maximum = HMailLogic::GetServerMailMaxSize();
  return maximum > 0 && (limit == 0 || limit > maximum) ? maximum : limit;
}

HString FormatLimit(int32_t kilobytes) {
  if (kilobytes == 0) return "無制限";
  return kilobytes < 1024 ? HString::Formatted("%ldKB", kilobytes)
                          : HString::Formatted("%ldMB", kilobytes / 1024);
}

}  // namespace

void mail::CheckSendLimit(int64_t bytes, int32_t limit) {
  if (limit > 0 && limit <= kHighestLimit && bytes > limit * int64_t{kKilobyte}) {
    throw HQXException(kErrorAboveSendLimit);
  }
}

void mail::CheckUserLimit(int32_t limit) {
  if (HMailLogic::IsWithinUserLimit(limit)) return;
  HCGIArgs::GetInstance().SetValue(kUserLimit, limit);
  throw HQXException(kErrorMailboxFull);
}

namespace HMailLogic {

uint64_t GetSize(Counter counter) {
  const CounterKeys& keys = kCounterKeys[static_cast<int>(counter)];
  HTarget& mailbox = GetPersonalMail();
  const HValue low = mailbox.GetProperty(keys.low);
  const HValue high = mailbox.GetProperty(keys.high);
  if (!low.IsEmpty() && !high.IsEmpty()) return uint64_t{high.GetDWord()} << 32 | low.GetDWord();
  const uint32_t mirror = mailbox.GetProperty(keys.mirror).GetDWord();
  SetSize(counter, mirror);
  return mirror;
}

void SetSize(Counter counter, uint64_t bytes) {
  const CounterKeys& keys = kCounterKeys[static_cast<int>(counter)];
  HTarget& mailbox = GetPersonalMail();
  mailbox.SetPropertyDWord(keys.low, static_cast<uint32_t>(bytes));
  mailbox.SetPropertyDWord(keys.high, static_cast<uint32_t>(bytes >> 32));
  mailbox.SetPropertyLong(keys.mirror, static_cast<int32_t>(std::min<uint64_t>(bytes, INT32_MAX)));
}

void AdjustSize(Counter counter, int64_t change) {
  const uint64_t size = GetSize(counter);
  const uint64_t amount = std::abs(change);
  SetSize(counter, change < 0 ? size - std::min(size, amount) : AddUpToHighest(size, amount));
}

uint64_t GetTotalSize() {
  uint64_t total = 0;
  for (const Counter counter : kCounters) total = AddUpToHighest(total, GetSize(counter));
  return total;
}

HString FormatTotalSize() {
  const uint64_t size = GetTotalSize();
  if (size < kKilobyte) return HString::Formatted("%ldbyte", CountUnits(size, 1));
  if (size < kMegabyte) return HString::Formatted("%ldKB", CountUnits(size, kKilobyte));
  if (size < kGigabyte) return HString::Formatted("%ldMB", CountUnits(size, kMegabyte));
  return HString::Formatted("%.2fGB", static_cast<double>(size) / kGigabyte);
}

bool NeedsNormalizeTotalSize() {
  return !HasFlag(GetPersonalMail(), kNormalized) &&
         std::ranges::any_of(kCounters, [](Counter each) { return GetSize(each) >= INT32_MAX; });
}

bool NormalizeTotalSize() {
  HMyFolderMap* elements = FindElements();
  if (!elements) return false;
  uint64_t sums[std::size(kCounters)] = {};
  for (HMapWalk walk(elements); HObject* element = walk.Next();) {
    if (const auto counter = GetCounterOf(*element)) {
      sums[static_cast<int>(*counter)] += element->GetProperty(kSize).GetDWord();
    }
    AsPersist(element)->Unload();
  }
  for (const Counter counter : kCounters) SetSize(counter, sums[static_cast<int>(counter)]);
  GetPersonalMail().SetPropertyLong(kNormalized, 1);
  return true;
}

int32_t GetServerMailMaxSize() {
  const int32_t megabytes = GetCurrentGeneralServer().GetLimit("MailSendAndReceiveMaxSize");
  return megabytes >= 1 && megabytes <= kHighestLimit ? megabytes * 1024 : 0;
}

void SetMailLimit(const char* kind, int32_t limit) {
  static constexpr Named<const char*> kKeys[] = {
      {"send", kSendLimit}, {"recv", kReceiveLimit}, {"all", kUserLimit}};
  const auto* key = FindNamed(kKeys, kind);
  if (!key) return;
  const int32_t maximum = GetServerMailMaxSize();
  if (!IsSameName(kind, "all") && maximum > 0 && limit > maximum) {
    throw HQXException(kErrorAboveServerMaximum);
  }
  GetConfig().SetPropertyLong(*key, std::max(limit, 0));
}

SendReceiveLimits GetSendReceiveLimits() {
  return {.send = ReadLimit(kSendLimit, 512), .receive = ReadLimit(kReceiveLimit, 1024)};
}

void FormatSendReceiveLimits(HProperties& arguments) {
  const SendReceiveLimits limits = GetSendReceiveLimits();
  arguments.SetValue(kSendLimit, FormatLimit(limits.send));
  arguments.SetValue(kReceiveLimit, FormatLimit(limits.receive));
}

int32_t GetMailUserLimit(uint32_t user_id) {
  HObject* user = users::FindUser(user_id);
  const HValue own = user ? user->GetProperty(kOwnLimit) : HValue();
  return (own.IsEmpty() ? GetConfig().GetProperty(kUserLimit) : own).GetLong();
}

void SetUserMailLimit(uint32_t user_id, int32_t limit) {
  if (HObject* user = users::FindUser(user_id)) {
    user->SetProperty(kOwnLimit, limit < 0 ? HValue() : HValue(limit));
  }
}

void ImportUserMailLimit(const HStringList& row) {
  const HValue limit = row.GetAtOrEmpty(2);
  if (limit.IsEmpty() || limit.GetLong() == -1) return;
  SetUserMailLimit(HValue(row.GetAtOrEmpty(0)).GetDWord(), limit.GetLong());
}

bool IsWithinUserLimit(int32_t limit) { return limit <= 0 || GetTotalSize() <= limit * kMegabyte; }

void CheckElementLimit() {
  if (GetElements().GetEntryCount() >= GetCurrentGeneralServer().GetLimit("MailCount")) {
    throw HQXException(kErrorTooManyElements);
  }
}

}  // namespace HMailLogic
