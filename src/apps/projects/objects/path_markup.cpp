/*
 * Builds the HTML of icons, links and paths for themes and tasks, from the node and from what the
 * request says of images. A label is icon and name, a link wraps a label, and AppendStep puts
 * either behind the path of the parent. Names and image settings are escaped as they enter a
 * label, so the later steps take finished markup.
 */
#include "apps/projects/objects/path_markup.h"

#include "apps/projects/store.h"
#include "foundation/error_codes.h"
#include "foundation/text/text_functions.h"
#include "server/arguments.h"
#include "server/server.h"

namespace projects {
namespace {

// What an icon that is not aligned says instead.
constexpr char kPlain[] = "";
constexpr char kBorderless[] = " border=\"0\"";

HString EscapeSentText(const char* name) {
  const HString text = HCGIArgs::GetInstance().GetValue(name).GetString();
  return EscapeHtmlText(text.View());
}

// The icon has to arrive escaped, since only the name is escaped here. Any text in "NO_ABSMIDDLE"
// replaces the alignment by the caller's attribute.
HString FormatLabel(HObject& node, const HString& icon, const char* unaligned) {
  const HString name = GetText(node, kName);
  return HString::Formatted(
      "<img src=\"%s/%s\"%s>%s", EscapeSentText("IMG_PATH"), icon,
      EscapeSentText("NO_ABSMIDDLE").IsEmpty() ? " align=\"absmiddle\"" : unaligned,
      EscapeHtmlText(name.View()));
}

HString FormatThemeLabel(HObject& theme, const char* unaligned) {
  // A theme's label cannot be made without the image path, so the request fails here.
  if (EscapeSentText("IMG_PATH").IsEmpty()) throw HServerException(kErrorObjectMissing);
  const HString icon = EscapeSentText("THEME_IMAGE_FILE");
  return FormatLabel(theme, icon.IsEmpty() ? HString("theme16.png") : icon, unaligned);
}

HString FormatTaskLabel(HObject& task, const char* unaligned) {
  return FormatLabel(task, EscapeSentText("TASK_IMAGE_FILE"), unaligned);
}

// Ids and label go in as they are: a finished piece of query and finished markup. "pPID" is read
// as a number, so no other text from it gets into the address.
HString FormatLink(const char* page, const HString& ids, const HString& label) {
  return HString::Formatted("<a href=\"%s?page=%s&ppid=%ld&%s&cp=plv&sp=\">%s</a>",
                            GetCurrentServer().GetProgramName(), page,
                            HCGIArgs::GetInstance().GetValue("pPID").GetLong(), ids, label);
}

HString LinkToTask(HObject& task, const char* unaligned) {
  return FormatLink("ProjectTaskView", HString::Formatted("pkid=%lu", task.GetOID()),
                    FormatTaskLabel(task, unaligned));
}

HString AppendStep(HObject& node, const char* path_key, const HString& step) {
  // The parent computes its path under the same key, so the steps add up from the top down. The
  // separator is written even when nothing stands before it.
  HObject* parent = FindParent(node);
  return HString::Formatted("%s &gt; %s", parent ? GetText(*parent, path_key) : HString(), step);
}

}  // namespace

HString FormatThemePath(HObject& theme) {
  return AppendStep(theme, "Path", FormatThemeLabel(theme, kPlain));
}

HString FormatThemeLinkPath(HObject& theme) {
  // The theme's id is sent twice, under both names.
  const HString ids = HString::Formatted("pos=%lu&ptid=%lu", theme.GetOID(), theme.GetOID());
  return AppendStep(theme, "LinkPath",
                    FormatLink("ProjectThemeView", ids, FormatThemeLabel(theme, kBorderless)));
}

HString FormatTaskLink(HObject& task) { return LinkToTask(task, kPlain); }

HString FormatTaskPath(HObject& task) {
  return AppendStep(task, "Path", FormatTaskLabel(task, kBorderless));
}

HString FormatTaskLinkPath(HObject& task) {
  return AppendStep(task, "LinkPath", LinkToTask(task, kBorderless));
}

}  // namespace projects
