#include "dbapp/values/values.h"

void RegisterRecordValues() {
  // Stored classes and hooks.
}
