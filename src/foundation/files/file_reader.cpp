#include "foundation/files/file_reader.h"

#include <unicode/ucnv.h>

#include <algorithm>
#include <utility>

#include "foundation/exception.h"
#include "foundation/text/charset.h"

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
}

int64_t HUcnvFileReader::Seek(int64_t offset, int origin) {
  Require(file_).Seek(offset, origin);
  Reset();
  return GetPosition();
}

void HUcnvFileReader::OpenConverterFor(const char* charset) {
  converter_ = OpenConverter(charset);
  if (!converter_) converter_ = OpenConverter("UTF-8");
}

void HUcnvFileReader::Reset() {
  Require(file_);
  bytes_.clear();
  next_byte_ = 0;
  bytes_start_ = file_->GetPosition();
  put_back_.clear();
  if (converter_) ucnv_reset(converter_.get());
}

int32_t HUcnvFileReader::Next() {
  Require(file_);
  if (!put_back_.empty()) {
    last_position_ = put_back_.back().position;
    const int32_t code_point = put_back_.back().code_point;
    put_back_.pop_back();
    return code_point;
  }
  while (Fill()) {
    last_position_ = GetPosition();
    const char* source = bytes_.data() + next_byte_;
    UErrorCode status = U_ZERO_ERROR;
    const int32_t code_point =
        ucnv_getNextUChar(converter_.get(), &source, bytes_.data() + bytes_.size(), &status);
    next_byte_ = source - bytes_.data();
    if (U_FAILURE(status)) {
      next_byte_ = bytes_.size();
    } else if (code_point != 0xFEFF || last_position_ != 0) {
      return code_point;
    }
  }
  return -1;
}

bool HUcnvFileReader::Unget(int32_t code_point) {
  Require(file_);
  if (code_point < 0 || code_point > 0x10FFFF) return false;
  put_back_.push_back({code_point, std::min(last_position_, GetPosition())});
  return true;
}

int64_t HUcnvFileReader::GetPosition() {
  Require(file_);
  return put_back_.empty() ? bytes_start_ + static_cast<int64_t>(next_byte_)
                           : put_back_.back().position;
}

bool HUcnvFileReader::IsAtEnd() { return put_back_.empty() && !Fill(); }

bool HUcnvFileReader::Fill() {
  // No character reaches further, with all that switches between alphabets before it.
  constexpr size_t kLongestCharacter = 64;
  HFile& file = Require(file_);
  if (bytes_.size() - next_byte_ < kLongestCharacter) {
    bytes_start_ += static_cast<int64_t>(next_byte_);
    bytes_.erase(0, std::exchange(next_byte_, 0));
    const size_t rest = bytes_.size();
    bytes_.resize(rest + kWindow);
    bytes_.resize(rest + file.Read(bytes_.data() + rest, kWindow));
    if (!converter_) OpenConverterFor(DetectCharset(bytes_));
  }
  return next_byte_ < bytes_.size();
}
