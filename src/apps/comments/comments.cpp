/*
 * Sets the system hook through which the message database manager is created.
 */
#include "apps/comments/comments.h"

#include "apps/comments/message_database.h"
#include "system/system_hooks.h"

void RegisterComments() {
  GetSystemHooks().create_message_databases = CreateMessageDatabaseManager;
}
