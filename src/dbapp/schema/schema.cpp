#include "dbapp/schema/schema.h"

#include "dbapp/core/access/access_list.h"
#include "dbapp/core/access/rights.h"
#include "dbapp/core/fields/calculator.h"
#include "dbapp/core/fields/field.h"
#include "dbapp/core/fields/field_relation.h"
#include "dbapp/core/fields/time_calculator.h"
#include "dbapp/core/indexes/index_map.h"
#include "dbapp/core/records/records.h"
#include "dbapp/schema/catalogue/library_files.h"
#include "dbapp/schema/catalogue/log_settings.h"
#include "dbapp/schema/catalogue/templates.h"
#include "dbapp/schema/catalogue/upkeep.h"
#include "dbapp/schema/display/links.h"
#include "dbapp/schema/exchange/admitted_senders.h"
#include "dbapp/schema/exchange/mail_record.h"
#include "dbapp/schema/exchange/record_copier.h"
#include "dbapp/schema/folders/folder.h"
#include "dbapp/schema/formats/condition_formats.h"
#include "dbapp/schema/forms/form_view.h"
#include "dbapp/schema/notices/notification_condition.h"
#include "dbapp/schema/reactions/record_comments.h"
#include "dbapp/schema/unreached/feed.h"
#include "dbapp/schema/unreached/totals/graph.h"
#include "dbapp/schema/unreached/totals/totaling.h"
#include "dbapp/schema/views/defaults.h"
#include "dbapp/schema/views/scripts.h"
#include "dbapp/schema/views/view.h"
#include "objectdb/model/class_registry.h"
#include "system/system_hooks.h"
#include "system/upgrade.h"

void RegisterLibrarySchema() {
  RegisterClasses<HDBDatabase, HDBTemplates, HDBTemplate, HDBLibraryLogConf>();
  RegisterClasses<HDBAccess, HDBCreateAccess, HDBAdvancedAccess, HDBAllAccess>();
  RegisterClasses<HDBFields, HDBField, HDBFieldRelations, HDBFieldRelation, HDBCalculator,
                  HDBTimeCalculator>();
  RegisterClasses<HDBRecords, HDBRecordsRelation, HDBRecord>();
  RegisterClasses<HDBIndexMap, HDBIndexRelation, HDBCompositeIndexMap, HDBCompositeIndexRelation>();
  RegisterClasses<HDBFolder, HDBRecordComments, HDBRecordComment, HDBMyLinks, HDBMyLink>();
  RegisterClasses<HDBViews, HDBView, HDBQueries, HDBQuery, HDBScripts, HDBScript, HDBDefault>();
  RegisterClasses<HDBFormViews, HDBFormView, HDBDividers>();
  RegisterClasses<HDBConditionFormats, HDBConditionFormat, HDBRowConditionFormats,
                  HDBRowConditionFormat>();
  RegisterClasses<HDBTotalings, HDBTotaling, HDBGraphs, HDBGraph>();
  RegisterClasses<HDBNotificationConditionList, HDBNotificationCondition>();
  RegisterClasses<HDBRecordCopiers, HDBRecordCopier, HDBFeeds, HDBFeed>();
  RegisterClasses<HDBMailRecordAdmitted, HDBMailRecordAdmittedList, HDBMailRecordConf,
                  HDBMailRecordConfDraft, HDBMailRecordFieldConfList, HDBMailRecordFieldConf>();

  SystemHooks& hooks = GetSystemHooks();
  hooks.has_database_access = dbapp::HasAccessToRecord;
  hooks.upgrade_steps.push_back(
      {.name = "LibraryFiles", .below_scheme = kSchemeOfFileLists, .run = UpgradeAllLibraryFiles});
  hooks.set_up_installation.push_back([] {
    dbapp::GetOrCreateLibraries();
    GetRootFolder();
  });
}
