#include "mobile/applications.h"

#include "apps/comments/comments.h"
#include "apps/objects/users.h"

void RegisterApplications() {
  // Upgrade steps and set-up run in this order too.
  RegisterCommonClasses();
  RegisterComments();
}

std::span<const char* const> GetBuiltModules() {
  static constexpr const char* kModules[] = {
      "Basic",
  };
  return kModules;
}
