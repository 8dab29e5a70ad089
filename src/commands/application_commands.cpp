/*
 * Makes the command classes known under the names by which pages ask for them. The headers are
 * needed in full, because each registration names its class as a template argument. A class that
 * is not registered here is not made known by this function, and a changed string breaks the pages
 * that still use the former name.
 */
#include "commands/address_command.h"
#include "commands/alert_command.h"
#include "commands/calendar_command.h"
#include "commands/command.h"
#include "commands/db/choice_commands.h"
#include "commands/db/db_command.h"
#include "commands/db/field_command.h"
#include "commands/db/record_commands.h"
#include "commands/file_command.h"
#include "commands/history_command.h"
#include "commands/mail_command.h"
#include "commands/message_command.h"
#include "commands/my_folder_command.h"
#include "commands/personal_command.h"
#include "commands/project_command.h"
#include "commands/report_command.h"
#include "commands/todo_command.h"
#include "commands/workflow_command.h"

void RegisterApplicationCommands() {
  // By the names under which pages ask "Command" for them.
  RegisterCommand<HAddressCommand>("Address");
  // In this first group the name is that of the class without its "H" and "Command".
  RegisterCommand<HAlertCommand>("Alert");
  RegisterCommand<HCalendarCommand>("Calendar");
  RegisterCommand<HHistoryCommand>("History");
  RegisterCommand<HFileCommand>("File");
  RegisterCommand<HMailCommand>("Mail");
  RegisterCommand<HMessageCommand>("Message");
  RegisterCommand<HMyFolderCommand>("MyFolder");
  RegisterCommand<HPersonalCommand>("Personal");
  RegisterCommand<HProjectCommand>("Project");
  RegisterCommand<HReportCommand>("Report");
  RegisterCommand<HToDoCommand>("ToDo");
  RegisterCommand<HWorkFlowCommand>("WorkFlow");

  // Here the name mostly drops "HDB" and "Command", but "DB" and "DBFolder" keep the "DB", and
  // "Database" is a command apart from "DB".
  RegisterCommand<HDBCommand>("DB");
  RegisterCommand<HDBDatabaseCommand>("Database");
  RegisterCommand<HDBFolderCommand>("DBFolder");
  RegisterCommand<HDBFieldCommand>("Field");
  RegisterCommand<HDBFormViewCommand>("FormView");
  RegisterCommand<HDBLibraryLogCommand>("LibraryLog");
  RegisterCommand<HDBQueryCommand>("Query");
  RegisterCommand<HDBRecordCommand>("Record");
  RegisterCommand<HDBRecordCommentCommand>("RecordComment");
  RegisterCommand<HDBRelationCommand>("Relation");
  RegisterCommand<HDBTaskCommand>("Task");
  RegisterCommand<HDBViewCommand>("View");
}
