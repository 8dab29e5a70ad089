#include "foundation/file_reader.h"

#include <unicode/ucnv.h>
#include <unicode/utf16.h>

#include <algorithm>

#include "foundation/charset.h"
#include "foundation/exception.h"

namespace {

constexpr int32_t kWindow = 4095;

HFile& Require(HFile* file) {
  if (!file) throw HFileException(kFileErrorInvalidFile);
  return *file;
}

}  // namespace

void HFileIterator::Attach(HFile* file) {
  file_ = file;
  length_ = window_start_ = 0;
  index_ = 0;
  window_.Release();
  if (!file) return;
  length_ = file->GetLength();
  const int64_t position = std::min(file->GetPosition(), length_);
  if (position < length_) {
    Fill(position, kWindow);
  } else {
    // At the end, what comes before is wanted next.
    Fill(std::max<int64_t>(length_ - kWindow, 0), kWindow);
    index_ = window_.GetLength();
  }
}

void HFileIterator::Fill(int64_t start, int32_t count) {
  HFile& file = Require(file_);
  file.Seek(start, SEEK_SET);
  char* buffer = window_.GetBuffer(count);
  window_.SetLength(file.Read(buffer, count));
  window_start_ = start;
  index_ = 0;
}

uint8_t HFileIterator::GetCurrent() const {
  Require(file_);
  return IsValid() ? static_cast<uint8_t>(window_.GetText()[index_]) : kNone;
}

uint8_t HFileIterator::PeekAt(int64_t position) {
  HFile& file = Require(file_);
  if (position < 0 || position >= length_) return kNone;
  const int64_t index = position - window_start_;
  if (index >= 0 && index < window_.GetLength())
    return static_cast<uint8_t>(window_.GetText()[index]);
  uint8_t byte = kNone;
  const int64_t before = file.GetPosition();
  file.Seek(position, SEEK_SET);
  file.Read(&byte, 1);
  file.Seek(before, SEEK_SET);
  return byte;
}

uint8_t HFileIterator::PeekNext() { return PeekAt(GetPosition() + 1); }
uint8_t HFileIterator::PeekPrevious() { return PeekAt(GetPosition() - 1); }

uint8_t HFileIterator::Next() {
  Require(file_);
  if (GetPosition() >= length_) return kNone;
  if (++index_ >= window_.GetLength() && GetPosition() < length_) {
    Fill(GetPosition(), kWindow);
    if (window_.IsEmpty()) length_ = window_start_;  // the file was cut meanwhile
  }
  return GetCurrent();
}

uint8_t HFileIterator::Previous() {
  Require(file_);
  if (index_ < 0) return kNone;
  if (--index_ < 0 && window_start_ > 0) {
    const int64_t end = window_start_;
    const int32_t count = static_cast<int32_t>(std::min<int64_t>(end, kWindow));
    Fill(end - count, count);
    if (window_.GetLength() < count) throw HFileException(kFileErrorBadSeek);
    index_ = count - 1;
  }
  return GetCurrent();
}

HUcnvFileReader::~HUcnvFileReader() = default;

void HUcnvFileReader::Attach(HFile* file, const char* charset) {
  if (file_) Detach();
  file_ = &Require(file);
  if (charset) OpenConverterFor(charset);
  Reset();
}

void HUcnvFileReader::Detach() {
  if (!file_) return;
  file_->Seek(GetPosition(), SEEK_SET);
  file_ = nullptr;
  converter_.reset();
  characters_.clear();
}

int64_t HUcnvFileReader::Seek(int64_t offset, int origin) {
  Require(file_).Seek(offset, origin);
  Reset();
  return end_position_;
}

void HUcnvFileReader::OpenConverterFor(const char* charset) {
  converter_ = OpenConverter(charset);
  if (!converter_) converter_ = OpenConverter("UTF-8");
}

// Two placeholders leave room for characters that are put back before anything was read.
void HUcnvFileReader::Reset() {
  end_position_ = file_->GetPosition();
  characters_.assign(2, {0, end_position_});
  next_ = 2;
  if (converter_) ucnv_reset(converter_.get());
}

int32_t HUcnvFileReader::Next() {
  while (Fill()) {
    const Character& character = characters_[next_++];
    if (character.code_point != 0xFEFF || character.position != 0) return character.code_point;
  }
  return -1;
}

bool HUcnvFileReader::Unget(int32_t code_point) {
  Require(file_);
  if (code_point < 0 || code_point > 0x10FFFF || next_ == 0) return false;
  characters_[--next_].code_point = code_point;
  return true;
}

int64_t HUcnvFileReader::GetPosition() {
  Require(file_);
  return next_ < characters_.size() ? characters_[next_].position : end_position_;
}

bool HUcnvFileReader::IsAtEnd() { return !Fill(); }

bool HUcnvFileReader::Fill() {
  HFile& file = Require(file_);
  while (next_ == characters_.size()) {
    char bytes[kWindow];
    const int64_t start = file.GetPosition();
    const int32_t size = file.Read(bytes, kWindow);
    if (size == 0 && start == end_position_) return false;
    if (!converter_) OpenConverterFor(DetectCharset(std::string_view(bytes, size)));

    // A character that was cut by the end of the last read begins there.
    const int64_t cut_character = end_position_;
    char16_t units[2 * kWindow];
    int32_t offsets[2 * kWindow];
    const char* source = bytes;
    char16_t* target = units;
    UErrorCode status = U_ZERO_ERROR;
    ucnv_toUnicode(converter_.get(), &target, units + std::size(units), &source, bytes + size,
                   offsets, size == 0, &status);
    if (U_FAILURE(status)) {
      file.Seek(0, SEEK_END);
      Reset();
      return false;
    }
    // The last two stay, to be put back.
    characters_.erase(characters_.begin(), characters_.end() - 2);
    next_ = 2;
    const int32_t count = static_cast<int32_t>(target - units);
    for (int32_t i = 0; i < count;) {
      const int64_t position = offsets[i] < 0 ? cut_character : start + offsets[i];
      UChar32 code_point;
      U16_NEXT(units, i, count, code_point);
      characters_.push_back({code_point, position});
    }
    end_position_ = start + size - (size ? ucnv_toUCountPending(converter_.get(), &status) : 0);
  }
  return true;
}
