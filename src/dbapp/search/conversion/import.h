// Libraries and templates that come in as the file of a library's store, from this installation or
// another, and of any release. Neither operation asks for a right. The file is copied and
// converted; if the request fails, the copy goes and the file stays.
//
// kErrorCannotOpenStore for a file that is no store, kErrorObjectMissing for a store that holds no
// library, kErrorNewerFormat for a version that cannot be converted.
#pragma once

#include <cstdint>

#include "foundation/text/string.h"

class HDBTemplate;

struct LibraryImport {
  HString file;
  // The directory whose sub-directory "Files" holds the attachments, if there is one.
  HString attachments = {};
  // The file and the attachments stay, and these lie in the directory itself, as an installation
  // keeps them. Otherwise both go from where they were with the commit.
  bool keep_source = false;
  // The file is a backup: its attachments come along, and if this installation has made it, all
  // that it says about users and other libraries stays right. Any other file loses that, and is
  // open to everybody afterwards, or to the designer alone if there is one.
  bool check_same_system = false;
  // Who may change the design, which no file tells. 0 for everybody.
  uint32_t designer = 0;
  // The rules for notices stay, without the users and addresses that they name. Outside hosted mode
  // reminders always go.
  bool keep_notifications = false;
  // The relations to other libraries stay, and the settings for copying records.
  bool keep_relations = false;
  // 0 for the root folder.
  uint32_t folder = 0;
};

// Answers the id of the new library, which has the name in the file, or the first free one like it.
// kErrorCannotOpenStore also for a missing file, kErrorCannotCreateStore when it cannot be copied;
// kErrorCannotMoveAttachments for the attachments.
uint32_t ImportLibraryFile(const LibraryImport& import);

// A template with the design in the file, which may be a template's or a library's and stays where
// it is. It is named as a library would be. kErrorCannotMakeObject when the file cannot be copied,
// kErrorBlankText for a name that is not UTF-8.
HDBTemplate& ImportTemplate(const HString& file);
