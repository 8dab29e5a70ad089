#pragma once

class HCGIArgs;
class HProperties;
class HTarget;
class HVector;

// Where a mail is kept while it is being written: the values of its form, under their own names.

namespace mail {

// The uploads that a form names, the shared files, and those of them that were removed again.
inline constexpr char kUploadIds[] = "File";
inline constexpr char kSharedFileIds[] = "AttachedFileIDs";
inline constexpr char kRemovedFileIds[] = "DeleteFileIDs";

inline constexpr char kEditMode[] = "EditMode";
inline constexpr char kQuote[] = "QuotedMessage";
inline constexpr char kHtmlQuote[] = "QuotedHtmlMessage";
// The child of a request draft that SaveComposeDraft fills.
inline constexpr char kSaveData[] = "SaveData";

// A phone keeps its one mail as Personal "Mail" "Temp", with "BCC" as "Bcc". The list "OutFiles"
// there collects the ids sent as "out", until they are sent as "File" again. "Number" tells the
// form that it belongs to.
void SavePhoneDraft(HCGIArgs& form);
// The list "FileIDs" there, emptied.
HVector& ResetPhoneDraftFileIds();
// Whether that list holds the file.
bool KeepsDraftFile(uint32_t file_id);
// Whether the form says just what is kept there.
bool IsPhoneDraft(HCGIArgs& form);

}  // namespace mail

namespace HMailLogic {

// Into the request draft (HQXDataSystem::GetRequestDraft), with the three lists of ids; the uploads
// as "FileIDs". With "EditMode", "Data" is HTML: it is kept as "HtmlData", and as plain text.
// kErrorNobodyLoggedIn when nobody is logged in, kErrorObjectMissing for a request that names no
// draft.
//
// "SaveData" keeps nothing of before, and the quote only in a "Mode" that has one.
void SaveComposeDraft(HCGIArgs& form);
// "PreviewData" keeps the quote of its first saving.
void SavePreviewDraft(HCGIArgs& form);

// The same onto a note, whose text is wrapped by the user's settings.
void CopyComposeValues(HTarget& note, const HProperties& form);

}  // namespace HMailLogic
