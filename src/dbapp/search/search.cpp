#include "dbapp/search/search.h"

void RegisterRecordSearch() {
  // Stored classes and hooks.
}
