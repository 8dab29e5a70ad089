#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "apps/mailer/settings.h"
#include "foundation/text/string.h"
#include "foundation/values/value.h"
#include "foundation/values/vector.h"
#include "objectdb/model/container_list.h"
#include "objectdb/model/property_text.h"
#include "objectdb/model/target.h"
#include "server/stored.h"

class HCGIArgs;

// What the modules of mail share about its stored objects and their files.
namespace mail {

// Of an element: a received mail, a sent mail or a note.
inline constexpr char kElementType[] = "ElementType";
inline constexpr char kCTime[] = "CTime";
inline constexpr char kMTime[] = "MTime";
inline constexpr char kRTime[] = "RTime";
inline constexpr char kTimeStamp[] = "TimeStamp";
inline constexpr char kSize[] = "Size";
inline constexpr char kRead[] = "Read";
inline constexpr char kAccountId[] = "MailAccountID";
inline constexpr char kSubject[] = "Subject";
inline constexpr char kFrom[] = "From";
inline constexpr char kTo[] = "To";
inline constexpr char kCc[] = "CC";
inline constexpr char kBcc[] = "BCC";
inline constexpr char kData[] = "Data";
inline constexpr char kHtmlData[] = "HtmlData";
inline constexpr char kFiles[] = "Files";
inline constexpr char kFileIds[] = "FileIDs";
// Whether it was answered or forwarded.
inline constexpr char kIconType[] = "MailIconType";

// Of a received mail: how its text is kept, and where that lay in the mail.
inline constexpr char kScheme[] = "MailSchemeVer";
inline constexpr char kDataPath[] = "DataPath";
inline constexpr char kHtmlDataPath[] = "HtmlDataPath";
inline constexpr char kCharset[] = "CharSet";
inline constexpr char kConvertFailure[] = "ConvertFailure";
inline constexpr char kContentParts[] = "ContentParts";
// Whether it brings files, as a number; mail of older releases does not tell.
inline constexpr char kBringsFiles[] = "FileAttached";

// What only the system notes on an element. No field of a mail's head is stored under one of these
// names: it would speak for the sender. A new key of the system's own belongs here too.
inline constexpr std::string_view kSystemKeys[] = {
    kElementType,  kCTime,      kMTime,       kRTime,    "DTime",   kTimeStamp,    kRead,
    kAccountId,    kData,       kHtmlData,    kFiles,    kIconType, kScheme,       kDataPath,
    kHtmlDataPath, kCharset,    "Prefix",     "Key",     "Source",  kContentParts, kConvertFailure,
    "Folder",      "WFolder",   "SFolder",    "FFolder", "DFolder", "Flag",        "Histories",
    "FID",         "MessageId", kBringsFiles,
};

// Of an entry in a list of files, beside "Size" and "TimeStamp".
inline constexpr char kFileName[] = "FileName";
inline constexpr char kOrientation[] = "ExifOrientation";

// Of a user: the account that mail without an account of its own came from.
inline constexpr char kOldAccountId[] = "OldMailAccountID";

// The name of a user's own store, and of the folder of its files.
inline constexpr char kPersonal[] = "Personal";

// A stored object has a greatest size, and a stranger must not be able to pass it.
inline constexpr size_t kLongestField = size_t{256} << 10;
inline constexpr size_t kLongestText = size_t{16} << 20;
// The head of a text from outside, without zero bytes and as valid UTF-8, with letters and marks
// joined (ComposeMarks).
HString MakeStorable(std::string_view bytes, size_t limit);

// Where the bytes of an object of the personal store lie, for the user of this moment.
HString GetStoredPath(uint32_t id);
// Nothing when the file cannot be read.
std::optional<std::string> ReadFileBytes(const HString& path);
// Writes the file of an object that is new at once; it goes again if the request fails.
// kErrorInternal when it cannot be made.
void WriteNewBytes(uint32_t id, std::string_view bytes);
// These two take effect with the commit. HFileException when the disk takes no more.
void StoreBytes(uint32_t id, std::string_view bytes);
void RemoveStoredBytes(uint32_t id);

// Whether what is changed in the personal store will be kept.
bool IsPersonalWritten();
// kErrorCannotCommit unless it will.
void RequireWrittenPersonal();

}  // namespace mail
