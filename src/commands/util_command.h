#pragma once

#include "commands/command.h"

// "Util" on pages:
//
//   GetMultiVariable(name)   every value that the request carries under the name, as a list of ids
//   GetCSVPreview(text)      its first line, with "..." when there are more
//   GetPrevYear(date)        the same day a year before; of today without a date
//   ValueType(value)         "long", "string", "date" and so on; "undef" for no value
//   Upload(kind)             keeps the upload "File" as a draft file and answers its id. With
//   "Mail"
//                            the limit of mails applies instead of that of attachments
class HUtilCommand : public HCommandBase {
 public:
  HUtilCommand();
};
