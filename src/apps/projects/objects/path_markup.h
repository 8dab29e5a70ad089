#pragma once

#include "foundation/text/string.h"

class HObject;

// Where a theme or a task lies, as markup: every step is " > ", an icon and a name. The request
// names the icons ("IMG_PATH", "THEME_IMAGE_FILE", "TASK_IMAGE_FILE") and the project of the links
// ("pPID"); "NO_ABSMIDDLE" leaves the icons unaligned. The links carry no session.
namespace projects {

// kErrorObjectMissing without "IMG_PATH".
HString FormatThemePath(HObject& theme);
HString FormatThemeLinkPath(HObject& theme);

// The task alone.
HString FormatTaskLink(HObject& task);
HString FormatTaskPath(HObject& task);
HString FormatTaskLinkPath(HObject& task);

}  // namespace projects
