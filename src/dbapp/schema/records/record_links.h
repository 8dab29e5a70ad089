// What leads to a record from a mail, and from a record to another application.
#pragma once

#include <cstdint>

#include "apps/mailer/system_mail.h"
#include "dbapp/core/fields/field_type.h"

// The address of a record's page, and of a library's list. With a user's id it is the short one
// that his phone logs in at. Empty when the settings tell no address.
HString BuildRecordPageURL(uint32_t library, uint32_t record, mailer::Access access,
                           uint32_t phone_user = 0);
HString BuildViewPageURL(uint32_t library, mailer::Access access, uint32_t phone_user = 0);

// What the value of an AppAddress or AppFile field refers to.
struct AppLinkTarget {
  // The company or the shared file; null when it is gone, and for any other type.
  HObject* object = nullptr;
  // Its address book or folder.
  uint32_t container = 0;
  // By the user who is asked for; 0 is the visitor.
  bool is_readable = true;
};
AppLinkTarget GetAppLinkTarget(HDBFieldType type, uint32_t id, uint32_t user = 0);
