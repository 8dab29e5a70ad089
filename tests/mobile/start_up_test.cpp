#include "mobile/start_up.h"

#include <gtest/gtest.h>

#include <iterator>
#include <sstream>
#include <string>
#include <vector>

#include "foundation/page_state.h"
#include "mobile/mobile_command.h"
#include "objectdb/stores/sqlite_database.h"
#include "support/temp_directory.h"

namespace {

// The names under which existing stores hold their objects. None may ever be dropped or changed.
constexpr char kStoredClasses[] =
    "UniqueTimeStampMap Users User Groups Group Object Items Record List Relation TimeStampMap "
    "TimeStampNode TimeStampRelation StringMap StringNode DateMap DateNode DateRelation DWordMap "
    "DWordNode TreeSet RelationSet DWordRelation Agent DBPortlet DBWexPortlets HDBAppLink "
    "DBAppLinks Access MyGroups MyGroup UniqueStringMap UniqueStringRelation LargeRecord "
    "LargeRecordNode CalendarMap SpotNode RegularNode SharedCalendarMap CalendarEvent "
    "CalendarNotifyList AnniversaryMap BannerMap BannerNode TimeCardMap TimeCard MyFolder "
    "MyFolderMap MyFolderRelation MyFolderElement Message MessageCategoryMap Mail SentMail "
    "MailDWordRelation SharedFolder FileList ToDoRelation ToDoItem ToDoHistoryRelation "
    "AddressCompany AddressPerson AddressNode AddressStringRelation AddressCompanyRelation "
    "AddressCompanyList AddressPersonList AddressDateList AddressSignRelation WorkFlowWork "
    "WorkFlowCollection ProjectList ProjectRelationList ProjectObject Project ProjectTheme "
    "ProjectTask ProjectThemeSet ProjectTaskSet ProjectDoc ProjectDocSet ProjectTaskRelation "
    "ProjectValues Report ReportDateRelation ReportRelationList RecycleList NoticeHistoryList "
    "NoticeHistory DBFolder DBDatabase DBFields DBField DBRecords DBRecord RecordsRelation "
    "DBViews DBView DBQueries DBQuery DBIndexMap DBIndexNode DBIndexRelationNode IndexRelation "
    "DBAccess DBCreateAccess DBAdvancedAccess DBFieldRelations DBFieldRelation DBTotalings "
    "DBTotaling DBGraphs DBGraph DBFormViews DBFormView DBDividers DBCalculator DBTimeCalculator "
    "DBMyLinks DBMyLink DBScripts DBScript DBDefault DBNotificationCondition "
    "DBNotificationConditionList DBTemplates DBTemplate DBLibraryLogConf DBMailRecordConf "
    "DBMailRecordConfDraft DBMailRecordFieldConf DBMailRecordFieldConfList DBMailRecordAdmitted "
    "DBMailRecordAdmittedList DBConditionFormat DBConditionFormats DBAllAccess DBRecordCopier "
    "DBRecordCopiers DBFeed DBFeeds HDBRecordComments HDBRecordComment DBCompositeIndexMap "
    "DBCompositeIndexNode DBCompositeIndexRelationNode CompositeIndexRelation "
    "DBRowConditionFormat DBRowConditionFormats MailSource";

// The names under which existing pages ask "Command" for its objects.
constexpr char kCommands[] =
    "Mail Message MyFolder Calendar ToDo File Address WorkFlow Report Project Alert History "
    "Personal String MobileString DateTime Util Math DB LibraryLog DBFolder Database Field Query "
    "View Record Relation FormView RecordComment Task ";

std::vector<std::string> Words(const char* text) {
  std::istringstream words(text);
  return {std::istream_iterator<std::string>(words), {}};
}

TEST(StartUp, EveryStoredClassComesBackFromItsRecord) {
  const PersistentClassRegisters registers;
  const TempDirectory directory;
  HSQLiteDatabase store;
  ASSERT_TRUE(store.Create(HString(directory.Path() + "/all.odbx"), HDatabase::kReadWrite));
  for (const std::string& name : Words(kStoredClasses)) {
    SCOPED_TRACE(name);
    HPersist* object = store.CreateObject(name.c_str());
    EXPECT_TRUE(object && object->MakePersistent());
    if (!object) continue;
    const uint32_t id = object->GetOID();
    ASSERT_TRUE(store.CommitAndReload());
    object = store.GetObject(id);
    EXPECT_EQ(object ? object->GetClassName() : "", name);
  }
  for (const char* name : {"Folder", "SpotMap", "RegularMap", "MultiDWordMap", "MultiDWordRelation",
                           "DBAppLink", "object"}) {
    EXPECT_EQ(store.CreateObject(name), nullptr) << name;
  }
}

TEST(StartUp, EveryCommandObjectIsOfferedToPages) {
  const PersistentClassRegisters registers;
  HMobileCommand root;
  for (const std::string& name : Words(kCommands)) {
    EXPECT_NE(root.GetObject(name.c_str()), nullptr) << name;
  }
  ResetPageState();
}

}  // namespace
