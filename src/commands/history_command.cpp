#include "commands/history_command.h"

#include "apps/notify/history/histories.h"

namespace {

HValue AddPersonalNoticeHistory(const HArgs& arguments) {
  if (arguments.IsEmpty()) return HValue();
  HObject* entry = AddNoticeHistory(arguments[0].GetString(), {.id = arguments[1].GetDWord(),
                                                               .second_id = arguments[2].GetDWord(),
                                                               .third_id = arguments[3].GetDWord(),
                                                               .time = arguments[3]});
  return entry ? HValue(entry) : HValue();
}

constexpr Named<HCommandBase::Method> kMethods[] = {
    {"AddPersonalNoticeHistory", AddPersonalNoticeHistory},
};

}  // namespace

HHistoryCommand::HHistoryCommand() : HCommandBase(kMethods) {}
