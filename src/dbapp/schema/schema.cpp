#include "dbapp/schema/schema.h"

#include "dbapp/schema/access/access_list.h"
#include "dbapp/schema/access/rights.h"
#include "dbapp/schema/catalogue/library_files.h"
#include "dbapp/schema/catalogue/log_settings.h"
#include "dbapp/schema/catalogue/templates.h"
#include "dbapp/schema/catalogue/upkeep.h"
#include "dbapp/schema/fields/calculator.h"
#include "dbapp/schema/fields/field.h"
#include "dbapp/schema/fields/field_relation.h"
#include "dbapp/schema/fields/time_calculator.h"
#include "dbapp/schema/indexes/index_map.h"
#include "dbapp/schema/records/records.h"
#include "objectdb/model/class_registry.h"
#include "system/system_hooks.h"

void RegisterLibrarySchema() {
  RegisterClasses<HDBDatabase, HDBTemplates, HDBTemplate, HDBLibraryLogConf>();
  RegisterClasses<HDBAccess, HDBCreateAccess, HDBAdvancedAccess, HDBAllAccess>();
  RegisterClasses<HDBFields, HDBField, HDBFieldRelations, HDBFieldRelation, HDBCalculator,
                  HDBTimeCalculator>();
  RegisterClasses<HDBRecords, HDBRecordsRelation, HDBRecord>();
  RegisterClasses<HDBIndexMap, HDBIndexRelation, HDBCompositeIndexMap, HDBCompositeIndexRelation>();

  SystemHooks& hooks = GetSystemHooks();
  hooks.has_database_access = dbapp::HasAccessToRecord;
  hooks.upgrade_steps.push_back(
      {.name = "LibraryFiles", .below_scheme = 9, .run = UpgradeAllLibraryFiles});
  hooks.set_up_installation.push_back([] { dbapp::GetOrCreateLibraries(); });
}
