#include "dbapp/search/drafts/draft_file.h"

#include "dbapp/schema/temp_file_key.h"
#include "foundation/error_codes.h"
#include "foundation/files/file.h"
#include "foundation/text/one_line.h"

namespace {

constexpr char kLineEnd[] = "\r\n";

}  // namespace

dbapp::DraftLines dbapp::ReadDraftFile(const HString& path) {
  HStdioFile file;
  if (!file.Open(path, kFileRead | kFileText)) return {};
  DraftLines lines;
  try {
    for (HString line; file.ReadStringUtf8(line);) lines.push_back(line);
  } catch (const HFileException&) {
    return {};
  }
  return lines;
}

dbapp::DraftLines dbapp::ReadDraftFileOfKey(const HString& key) {
  const std::optional<HString> path = HDBTempFileKey(key).GetPath();
  return path ? ReadDraftFile(*path) : DraftLines();
}

void dbapp::WriteDraftFileOfKey(const HString& key_text, const DraftLines& lines) {
  const HDBTempFileKey key(key_text);
  const std::optional<HString> path = key.GetPath();
  if (!path) return;
  if (!key.MakeDirectories()) throw HServerException(kErrorInternal);

  HString text;
  for (const HString& line : lines) text += ToOneLine(line) + kLineEnd;
  HFile file;
  if (!file.Open(*path, kFileWrite | kFileCreate)) return;
  try {
    file.Write(text.GetText(), text.GetLength());
    file.Close();
  } catch (const HFileException&) {
    // A search that has lost its last conditions would select too much.
    RemoveFile(*path);
  }
}
