#include "commands/db/library_request.h"

#include "system/data_system.h"

void dbapp::RequireRecordRights(uint32_t library, uint32_t record, int32_t rights) {
  GetDBDataSystem().CheckDatabaseAccess(rights, library, record, GetVisitorId());
}
