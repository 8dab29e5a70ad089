#include "server/uploads.h"

#include <algorithm>

#include "foundation/error_codes.h"
#include "foundation/exception.h"
#include "foundation/page_restart.h"
#include "foundation/text/collation.h"
#include "foundation/text/text_checks.h"
#include "foundation/text/text_functions.h"
#include "foundation/values/named_table.h"
#include "server/paths.h"
#include "server/refused_field.h"

// Browsers may send a whole path.
void HFileItem::SetFileName(const HString& sent) {
  // No system has longer names.
  constexpr int kMaxCharacters = 255;
  HString composed = sent;
  ComposeMarks(composed);
  std::string name(composed.View().substr(composed.View().find_last_of("/\\") + 1));
  std::erase_if(name, IsAsciiControl);
  const int excess = std::max(CountCharacters(name) - kMaxCharacters, 0);
  ShortenTextPiece(name, excess, kMaxCharacters, file_name, 0);
}

void HFileItem::Append(std::string_view bytes) {
  size += static_cast<uint32_t>(bytes.size());
  if (failure != kFileErrorNone) return;
  try {
    file.Write(bytes.data(), static_cast<int32_t>(bytes.size()));
  } catch (const HFileException& error) {
    failure = error.GetCause();
    file = HUploadTempFile();
  }
}

HMultiPart& HMultiPart::GetInstance() {
  static HMultiPart uploads;
  return uploads;
}

HFileItem* HMultiPart::Find(std::string_view name) const {
  for (HFileItem& item : items_) {
    if (IsSameName(item.name.View(), name)) return &item;
  }
  return nullptr;
}

HFileItem* HMultiPart::GetFileItemByNumber(uint32_t number) const {
  return Find(std::to_string(number));
}

HFileItem& HMultiPart::Require(std::string_view name) const {
  HFileItem* item = Find(name);
  if (!item) throw HServerException(kErrorFileMissing);
  return *item;
}

HFileItem& HMultiPart::AddFile(const HString& name, const HString& file_name, const HString& type) {
  HFileItem& item = *items_.NewItem();
  item.name = name;
  item.file_name = file_name;
  const HString plain_type = type.SpanExcluding("; \t");
  const int32_t slash = plain_type.FindChar('/');
  if (slash > 0) {
    item.main_type = plain_type.Left(slash);
    item.subtype = plain_type.MidFrom(slash + 1);
  }
  MakePrivateDirectory(GetTempDirectory());
  HFileException error;
  if (!item.file.Open(GetTempDirectory(), 0, &error)) item.failure = error.GetCause();
  return item;
}

void HMultiPart::FinishFile() {
  HFileItem& item = items_.GetTailPosition()->element;
  item.file.Close();
  const bool is_lost = !item.IsBlank() && item.failure != kFileErrorNone;
  if (is_lost) {
    failure_ = item.failure;
    failed_name_ = item.name;
  }
  if (is_lost || item.IsBlank()) items_.RemoveAt(items_.GetTailPosition());
}

void HMultiPart::CheckWritten() const {
  if (!HasFailed()) return;
  if (failure_ != kFileErrorDiskFull) throw HFileException(failure_);
  NameRefusedField(failed_name_);
  throw HServerException(kErrorDiskFull);
}

void HMultiPart::RemoveAll() {
  if (!items_.IsEmpty()) ForbidRestart();
  items_.RemoveAll();
  failure_ = kFileErrorNone;
}

void HMultiPart::Restore(std::span<const HFileItemHead> heads) {
  while (items_.GetCount() > std::ssize(heads)) items_.RemoveAt(items_.GetTailPosition());
  auto head = heads.begin();
  for (HFileItem& item : items_) {
    static_cast<HFileItemHead&>(item) = *head++;
    item.file.Close();
  }
}
