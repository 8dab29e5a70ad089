#include "dbapp/values/record_events.h"

namespace {

RecordLog no_log;
RecordNotifier no_notifier;

RecordLog* registered_log = nullptr;
RecordNotifier* registered_notifier = nullptr;

}  // namespace

RecordLog& RecordLog::Get() { return registered_log ? *registered_log : no_log; }
void RecordLog::Register(RecordLog* log) { registered_log = log; }

RecordNotifier& RecordNotifier::Get() {
  return registered_notifier ? *registered_notifier : no_notifier;
}
void RecordNotifier::Register(RecordNotifier* notifier) { registered_notifier = notifier; }
