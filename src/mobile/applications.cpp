#include "mobile/applications.h"

#include "apps/address/address_book.h"
#include "apps/comments/comments.h"
#include "apps/files/files.h"
#include "apps/mail/mail.h"
#include "apps/mailer/mailer.h"
#include "apps/messages/messages.h"
#include "apps/notify/notify.h"
#include "apps/objects/users.h"
#include "apps/projects/projects.h"
#include "apps/schedule/schedule.h"
#include "apps/todos/todos.h"
#include "apps/users/user_list.h"
#include "apps/workflow/workflow.h"
#include "dbapp/schema/schema.h"

void RegisterApplications() {
  // Upgrade steps and set-up run in this order too.
  RegisterCommonClasses();
  RegisterUsers();
  RegisterNotify();
  RegisterMailer();
  RegisterFiles();
  RegisterComments();
  RegisterAddressBook();
  RegisterMessages();
  RegisterToDos();
  RegisterWorkFlow();
  RegisterSchedule();
  RegisterMail();
  RegisterLibrarySchema();
  RegisterProjects();
}

std::span<const char* const> GetBuiltModules() {
  static constexpr const char* kModules[] = {
      "Basic",                 // the start page and shared files
      "Address",  "UserList",  // address book
      "MyFolder", "Bulletin",  // messages
      "ToDo",                  // to-dos
      "Mail",                  // mail
      "WorkFlow",              // workflow
      "Schedule", "Where",     // schedule
      "Basic",    "Address",  "UserList", "MyFolder", "Bulletin", "ToDo",
      "Mail",     "WorkFlow", "Schedule", "Where",    "Project",
  };
  return kModules;
}
