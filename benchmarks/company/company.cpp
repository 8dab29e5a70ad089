/*
 * Builds installations with staff, shared things and a year of dated items, and hands them out as
 * a Company. SetUp must come first, AddYear then enters the item kinds under a stopped clock, and
 * CatchUp follows once the board is full. The filling runs in a child process, so whatever the
 * parent needs later has to pass through the installation's files, as CommonThings does.
 */
#include "company.h"

#include <cstdio>
#include <cstring>
#include <filesystem>
#include <stdexcept>

#include "apps/users/user_logic.h"
#include "items.h"
#include "server/arguments.h"
#include "server/system.h"
#include "support/processes.h"
#include "support/program.h"
#include "system/smart_logic.h"

namespace fs = std::filesystem;

namespace {

constexpr int32_t kStaffPerGroup = 15;
constexpr int32_t kItemsPerRequest = 2000;
constexpr int32_t kSecondsPerYear = 365 * 86400;
constexpr char kThingsFile[] = "common-things";

// A new group starts at each number divisible by 15, so 293 people make 20 groups, "Team 0" to
// "Team 285", the last with 8 members.
void AddStaff(Installation& site, int32_t count) {
  site.Post("", [&] {
    uint32_t group = 0;
    for (int32_t number = 0; number < count; ++number) {
      if (number % kStaffPerGroup == 0) {
        group = UserLogic::AddGroup({.name = HString::Formatted("Team %d", number)});
      }
      const HString account(NameStaff(number)), password = HString("demo-") + account;
      UserLogic::UserForm form{.profile = {.name = account,
                                           .account = account,
                                           .mail = account + "@aoba.example",
                                           .password = password,
                                           .retype = password}};
      form.groups.assign(1, group);
      form.top_group = group;
      SmartLogic::SetMobileAccount(UserLogic::AddUser(form),
                                   {.name = account, .skip_current = true});
    }
  });
  site.ReadIds();
}

// The order matters: the approver among the common things is user1, and each workplace needs the
// mail server found with them.
CommonThings SetUp(Installation& site, int32_t staff_count) {
  AddStaff(site, staff_count);
  const CommonThings things = MakeCommonThings(site);
  for (int32_t number = 0; number < staff_count; ++number) {
    site.Post(NameStaff(number), [&] { SetUpWorkplace(NameStaff(number), things); });
  }
  // These are the raw bytes of the struct, so a kept directory fits only a program with the same
  // layout of CommonThings.
  site.Write(kThingsFile, std::string(reinterpret_cast<const char*>(&things), sizeof things));
  return things;
}

// Spreads the items evenly over the year that ends now, and the staff over the time from one item
// to the next. Colleagues lie half of it apart, so that whoever takes part in the events of both
// has one on every day.
void AddYear(const Installation& site, const ItemKind& kind, const Worker& worker, int32_t number,
             int32_t count) {
  // With 300 items this is 105120 seconds, about 29 hours. The count must be neither zero nor
  // above the seconds of a year.
  const int32_t interval = kSecondsPerYear / count;
  // Stays below 1: user0 gets 0, user1 about 0.502, user291 about 0.997. As count * interval never
  // exceeds the year, no item is dated after now.
  const double share = (number % 2 + number / double{kStaffCount}) / 2;
  const int32_t start =
      CurrentTimeStamp() - kSecondsPerYear - static_cast<int32_t>(interval * share);
  for (int32_t done = 0; done < count; done += kItemsPerRequest) {
    site.Post(kind.is_by_colleague ? worker.colleague_id : worker.id, [&] {
      for (int32_t i = done; i < std::min(count, done + kItemsPerRequest); ++i) {
        StopClock(start + i * interval);
        GetCurrentSystem().SetTimeStamp(0);  // the request takes its "now" from the clock anew
        // The add functions read their form from these arguments, and those of the item before are
        // still there.
        HCGIArgs::GetInstance().RemoveAll();
        kind.add(worker, i);
      }
      DropAlerts();
    });
  }
}

// The last one's colleague is user0, so everybody has one.
Worker DescribeWorker(const Installation& site, int32_t number, int32_t staff_count,
                      const CommonThings& things) {
  return {site.GetUserId(NameStaff(number)), site.GetUserId(NameStaff((number + 1) % staff_count)),
          things};
}

// In a process of its own: the peak memory of a program counts that of whoever starts it.
void RunApart(Installation& site, const std::function<void()>& work) {
  // Variables that the work changes keep their old values in this process, which is why the ids
  // are read again afterwards.
  if (!RunInParallel(1, [&](int) { work(); })) throw std::runtime_error("cannot fill the company");
  site.ReadIds();
}

void FillLarge(Installation& site) {
  const CommonThings things = SetUp(site, kStaffCount);
  for (const ItemKind& kind : ListItemKinds()) {
    std::fprintf(stderr, "entering %d %s\n", kind.per_year * kStaffCount, kind.name);
    for (int32_t number = 0; number < kStaffCount; ++number) {
      AddYear(site, kind, DescribeWorker(site, number, kStaffCount, things), number, kind.per_year);
    }
  }
  for (int32_t number = 0; number < kStaffCount; ++number) site.Post(NameStaff(number), CatchUp);
}

}  // namespace

std::string NameStaff(int32_t number) { return "user" + std::to_string(number); }

// An existing directory is only copied from, so that later changes such as AddNews do not reach
// it.
Company Company::MakeLarge(const std::string& kept_directory) {
  if (fs::exists(kept_directory)) {
    auto copy = std::make_unique<Installation>(CopyOf{kept_directory});
    // The pages must be those of the program that is measured.
    fs::copy(GetProgram("installation/xn5"), copy->GetPath() + "xn5",
             fs::copy_options::recursive | fs::copy_options::overwrite_existing);
    return Company(std::move(copy));
  }
  auto site = std::make_unique<Installation>(SampleData());
  RunApart(*site, [&] { FillLarge(*site); });
  if (!kept_directory.empty())
    fs::copy(site->GetPath(), kept_directory, fs::copy_options::recursive);
  return Company(std::move(site));
}

// Here the kinds' yearly numbers are ignored: each gets the same count, all for user0.
Company Company::MakeForOne(int32_t items) {
  auto site = std::make_unique<Installation>(SampleData());
  RunApart(*site, [&] {
    const CommonThings things = SetUp(*site, 2);
    const Worker worker = DescribeWorker(*site, 0, 2, things);
    for (const ItemKind& kind : ListItemKinds()) {
      std::fprintf(stderr, "entering %d %s\n", items, kind.name);
      AddYear(*site, kind, worker, 0, items);
    }
    site->Post(worker.id, CatchUp);
  });
  return Company(std::move(site));
}

void Company::AddNews() const {
  // The 2 makes user1 the colleague in the large company as well.
  RunApart(*site_, [&] { LeaveNews(*site_, DescribeWorker(*site_, 0, 2, GetThings())); });
}

CommonThings Company::GetThings() const {
  const std::string bytes = site_->Read(kThingsFile);
  CommonThings things;
  if (bytes.size() != sizeof things) throw std::runtime_error("this is no kept company");
  std::memcpy(&things, bytes.data(), sizeof things);
  return things;
}
