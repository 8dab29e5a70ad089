#include "apps/mail/mailbox/conditions.h"

#include <algorithm>

#include "apps/mail/layout.h"
#include "server/stored.h"

using namespace filters;
using namespace mail;

namespace {

constexpr const char* kFields[] = {kSubject, kFrom, kTo, kCc};

bool IsForMail(HObject& filter) { return HasFlag(filter, "Mail"); }

}  // namespace

namespace HMailLogic {

bool MatchFilter(HObject& mail, const Rule& rule) {
  const auto holds = [&mail](const Condition& condition) {
    const auto is_its_field = [&](const char* name) { return IsSameName(name, condition.field); };
    return std::ranges::any_of(kFields, is_its_field) &&
           MatchCondition(GetText(mail, condition.field), condition.pattern, condition.operation);
  };
  return IsMet(rule, holds);
}

bool MatchMailFilter(HObject& mail, HObject& filter) {
  return IsForMail(filter) && MatchFilter(mail, ReadRule(filter));
}

bool MatchOldFilter(HObject& mail, HObject& filter) {
  return IsForMail(filter) && MatchFilter(mail, ReadOldRule(filter, kFields));
}

}  // namespace HMailLogic
