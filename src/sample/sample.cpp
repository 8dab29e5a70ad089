/*
 * Runs pieces of sample work as local requests by a chosen account at a chosen moment, and finds
 * the ids that were noted under a name. Moments and dates count from now_, read once when the
 * Company is made, so a run past midnight keeps its dates.
 */
#include "sample/sample.h"

#include <algorithm>
#include <stdexcept>
#include <utility>

namespace sample {

namespace {

constexpr std::string_view kMarkup = "<q>\"'&";

uint32_t FindId(const auto& ids, std::string_view name) {
  // The maps compare with std::less<>, so a string_view is looked up without making a string of
  // it.
  const auto found = ids.find(name);
  if (found == ids.end()) throw std::runtime_error("the company has no " + std::string(name));
  return found->second;
}

}  // namespace

Company::Company(std::string directory, bool with_markup)
    : directory_(std::move(directory)), with_markup_(with_markup) {}

void Company::Act(std::string_view account, const When& when,
                  const std::function<void()>& work) const {
  const int32_t moment = HDateTime(Day(when.days), HTime(when.hour, when.minute)).GetTime();
  RunLocalRequest({.directory = directory_,
                   .user_id = account.empty() ? 0 : User(account),
                   .time_stamp = std::min(moment, now_)},
                  work);
}

void Company::Act(std::string_view account, const std::function<void()>& work) const {
  // Tomorrow at 9:00 is later than now_ at any hour of today, so the other Act cuts it down to
  // now_.
  Act(account, {.days = 1}, work);
}

void Company::Administer(const std::function<void()>& work) const { Act("", {.days = -60}, work); }

uint32_t Company::User(std::string_view account) const { return FindId(users_, account); }

uint32_t Company::Group(std::string_view name) const { return FindId(groups_, name); }

HDate Company::Day(int32_t days) const {
  HDate date = HDateTime::FromTimeStamp(now_).date;
  // Goes day by day and leaves the ends of months and years to HDate.
  for (; days > 0; --days) date.NextDay();
  for (; days < 0; ++days) date.PrevDay();
  return date;
}

HString Company::Text(std::string_view text) const {
  HString result(text);
  if (with_markup_) result += kMarkup;
  return result;
}

HString Company::Secret(std::string_view text) const { return Text(text) + "【秘】"; }

}  // namespace sample
