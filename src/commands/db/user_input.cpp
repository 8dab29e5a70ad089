#include "commands/db/user_input.h"

#include "apps/users/membership.h"
#include "dbapp/core/fields/field.h"
#include "dbapp/core/library.h"
#include "dbapp/core/records/record.h"
#include "server/arguments.h"
#include "server/html/html_writer.h"
#include "server/response.h"
#include "server/stored.h"
#include "server/system.h"

namespace dbapp {
namespace {

HString GetName(HObject& user_or_group) { return user_or_group.GetProperty("Name").GetString(); }

void WriteUser(HObject* user) {
  if (user) WriteOption(GetName(*user));
}

HTarget* FindOfferedVisitor(HDBField& field) {
  HTarget* visitor = GetCurrentLoginUser();
  return visitor && FieldUsersContain(field, *visitor) ? visitor : nullptr;
}

// A record holds a name. A default is a user's id, or "login".
void WritePresentUser(const FieldInput& input, bool ids_count) {
  const HString text = input.value.GetString();
  if (input.record && !input.StartsAfresh()) return WriteOption(text);
  if (input.value.GetLong() > 0 && !input.is_from_draft) {
    if (ids_count) WriteUser(FindUser(input.value.GetDWord()));
  } else if (!IsSameName(text.View(), "login")) {
    WriteOption(text);
  } else if (ids_count) {
    WriteUser(FindOfferedVisitor(input.field));
  }
}

// False for a group without members, which is left out.
bool WriteGroup(HTarget& group) {
  const auto members = ListMembers<HTarget>(group.GetRelation("Users"));
  if (members.empty()) return false;
  WriteOutput("<option value=\"\">--(");
  WriteHtmlEscaped(GetName(group).View());
  WriteOutput(")\n");
  for (HTarget* member : members) WriteUser(member);
  return true;
}

void WriteOfferedUsers(HDBField& field) {
  WriteUser(FindOfferedVisitor(field));
  bool follows_group = false;
  for (const uint32_t id : ListIds(field.GetObject(HDBField::kUsers))) {
    if (HTarget* user = FindUser(id)) {
      if (id == GetVisitorId()) continue;
      if (std::exchange(follows_group, false)) WriteHtmlOption("", "--------");
      WriteUser(user);
    } else if (HTarget* group = users::FindGroup(id); group && WriteGroup(*group)) {
      follows_group = true;
    }
  }
}

void WriteCreator(const FieldInput& input) {
  if (!input.field.IsUsedByTasks() || !input.record) return;
  const HString name = input.record->GetProperty(HDBRecord::kCreatorName).GetString();
  if (input.purpose == InputPurpose::kReuse || name.IsEmpty()) return;
  const HString caption = HCGIArgs::GetInstance().GetValue("RegisterCaption").GetString();
  WriteHtmlOption("", "--");
  const HString label = HString::Formatted("%s(%s)", name, caption);
  WriteHtmlOption(name.View(), label);
}

}  // namespace

void WriteUserSelect(const FieldInput& input) {
  const bool ids_count = IsNewerThanConnectTime(&input.field);
  WriteOutput(HString::Formatted("<select name=%lu>\n", input.GetId()).View());
  if (!input.value.IsEmpty()) WritePresentUser(input, ids_count);
  WriteHtmlOption("", "--");
  if (ids_count) WriteOfferedUsers(input.field);
  WriteCreator(input);
  WriteHtmlEndTag("select");
}

}  // namespace dbapp
