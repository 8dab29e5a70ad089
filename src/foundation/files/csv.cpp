#include "foundation/files/csv.h"

#include <algorithm>
#include <string>

#include "foundation/text/character_references.h"

namespace {

constexpr int kMaxFields = 10240;

enum class FieldEnd { kComma, kRecord, kData, kMalformed };

bool IsLineEnd(uint8_t byte) { return byte == '\r' || byte == '\n'; }

void SkipLineEnd(HFileIterator& at) {
  if (at.GetCurrent() == '\r') at.Next();
  if (at.GetCurrent() == '\n') at.Next();
}

// What stands behind a field, which is then passed.
FieldEnd PassSeparator(HFileIterator& at) {
  if (at.IsAtEnd()) return FieldEnd::kRecord;
  if (at.GetCurrent() == ',') {
    at.Next();
    return FieldEnd::kComma;
  }
  if (!IsLineEnd(at.GetCurrent())) return FieldEnd::kMalformed;
  SkipLineEnd(at);
  return FieldEnd::kRecord;
}

FieldEnd ReadField(HFileIterator& at, std::string& bytes) {
  bytes.clear();
  if (at.GetCurrent() != '"') {
    for (; !at.IsAtEnd() && at.GetCurrent() != ',' && !IsLineEnd(at.GetCurrent()); at.Next())
      bytes += static_cast<char>(at.GetCurrent());
    return PassSeparator(at);
  }
  for (at.Next(); !at.IsAtEnd(); at.Next()) {
    if (at.GetCurrent() == '"' && at.Next() != '"') return PassSeparator(at);
    bytes += static_cast<char>(at.GetCurrent());
  }
  return FieldEnd::kData;
}

// The same leftwards: what stands before a field. A line end belongs to the record before it and
// stays.
FieldEnd PassSeparatorBackward(HFileIterator& at) {
  if (at.IsAtBegin() || IsLineEnd(at.PeekPrevious()) || at.PeekPrevious() == 0)
    return FieldEnd::kRecord;
  if (at.PeekPrevious() != ',') return FieldEnd::kMalformed;
  at.Previous();
  return FieldEnd::kComma;
}

FieldEnd ReadFieldBackward(HFileIterator& at, std::string& bytes) {
  bytes.clear();
  FieldEnd end = FieldEnd::kRecord;
  if (at.IsAtBegin() || at.PeekPrevious() != '"') {
    while ((end = PassSeparatorBackward(at)) == FieldEnd::kMalformed)
      bytes += static_cast<char>(at.Previous());
  } else {
    at.Previous();
    while (!at.IsAtBegin()) {
      if (at.Previous() == '"') {
        if (at.IsAtBegin() || at.PeekPrevious() != '"') {
          end = PassSeparatorBackward(at);
          break;
        }
        at.Previous();
      }
      bytes += static_cast<char>(at.GetCurrent());
    }
  }
  std::ranges::reverse(bytes);
  return end;
}

// Moves to where the next record begins: from inside a record, to the one after it.
void AlignForward(HFileIterator& at) {
  if (at.IsAtBegin()) return;
  const uint8_t previous = at.PeekPrevious();
  if (previous == '\r') {
    if (at.GetCurrent() == '\n') at.Next();
  } else if (previous != '\n' && previous != 0) {
    while (!at.IsAtEnd() && !IsLineEnd(at.GetCurrent())) at.Next();
    SkipLineEnd(at);
  }
  while (!at.IsAtEnd() && at.GetCurrent() == 0) at.Next();
}

// Moves to where the previous record ends, before its line end: from inside a record, to the one
// before it. False when there is none.
bool AlignBackward(HFileIterator& at) {
  if (!at.IsAtEnd())
    while (!at.IsAtBegin() && !IsLineEnd(at.PeekPrevious()) && at.PeekPrevious() != 0)
      at.Previous();
  if (at.IsAtBegin()) return false;
  while (!at.IsAtBegin() && at.PeekPrevious() == 0) at.Previous();
  if (at.PeekPrevious() == '\n') at.Previous();
  if (at.PeekPrevious() == '\r') at.Previous();
  return true;
}

HString Decode(std::string_view bytes, UConverter* converter, bool decode_references) {
  HString text;
  AssignFromCharset(text, converter ? converter : GetUtf8Converter(), bytes);
  if (decode_references) DecodeNumericCharRefs(text, true);
  return text;
}

}  // namespace

bool CsvReadRecord(HFileIterator& at, UConverter* converter, bool decode_references,
                   HStringList* fields, bool* cut) {
  if (fields) fields->RemoveAll();
  if (!cut || !*cut) AlignForward(at);
  if (at.IsAtEnd()) return false;
  std::string bytes;
  FieldEnd end = FieldEnd::kComma;
  for (int count = 0; end == FieldEnd::kComma && count < kMaxFields; ++count) {
    end = ReadField(at, bytes);
    if (fields) fields->AddTail(Decode(bytes, converter, decode_references));
  }
  if (cut) *cut = end == FieldEnd::kComma || end == FieldEnd::kData;
  return end != FieldEnd::kMalformed;
}

bool CsvReadRecordBackward(HFileIterator& at, UConverter* converter, bool decode_references,
                           HStringList* fields, bool* cut) {
  if (fields) fields->RemoveAll();
  if ((!cut || !*cut) && !AlignBackward(at)) return false;
  std::string bytes;
  FieldEnd end = FieldEnd::kComma;
  for (int count = 0; end == FieldEnd::kComma && count < kMaxFields; ++count) {
    end = ReadFieldBackward(at, bytes);
    if (fields) fields->AddHead(Decode(bytes, converter, decode_references));
  }
  if (cut) *cut = end == FieldEnd::kComma;
  return end != FieldEnd::kMalformed;
}

void CsvQuote(HString& text) {
  if (text.IsEmpty()) return;
  text.Replace("\"", "\"\"");
  text = HString("\"") + text + '"';
}

HCSVReader::HCSVReader(const HString& path, int32_t flags) {
  HFileException error;
  if (!Open(path, flags, &error)) throw error;
}

void HCSVReader::SetCharset(const char* name) {
  std::string charset = name ? name : "";
  const size_t end = charset.find(';');
  decode_references_ = end != charset.npos && charset.find(";NCR", end) != charset.npos;
  charset.resize(std::min(end, charset.size()));
  converter_ = OpenConverter(charset.c_str());
}

bool HCSVReader::Open(const HString& path, int32_t flags, HFileException* error) {
  Close();
  if (!file_.Open(path, flags, error)) return false;
  Seek(0, SEEK_SET);
  return true;
}

void HCSVReader::Close() {
  iterator_.Attach(nullptr);
  file_.Close();
}

int64_t HCSVReader::Seek(int64_t offset, int origin) {
  if (!file_.IsOpen()) return 0;
  file_.Seek(offset, origin);
  iterator_.Attach(&file_);
  record_cut_ = false;
  return iterator_.GetPosition();
}

HCSVWriter::HCSVWriter(const HString& path, int32_t flags) {
  HFileException error;
  if (!Open(path, flags, &error)) throw error;
}

bool HCSVWriter::Open(const HString& path, int32_t flags, HFileException* error) {
  Close();
  return file_.Open(path, flags, error);
}

void HCSVWriter::Close() {
  file_.Close();
  record_open_ = false;
}

void HCSVWriter::BeginRecord() {
  record_open_ = true;
  field_count_ = 0;
}

void HCSVWriter::WriteField(const HString& text) {
  HString field = text;
  CsvQuote(field);
  if (field_count_++ > 0) field = HString(",") + field;
  Write(field);
}

void HCSVWriter::EndRecord(bool flush) {
  if (!record_open_) return;
  record_open_ = false;
  Write("\r\n");
  if (flush) file_.Commit();
}

void HCSVWriter::Write(std::string_view bytes) {
  file_.Write(bytes.data(), static_cast<int32_t>(bytes.size()));
}

void HCSVWriter::WriteRecord(const HStringList& fields) {
  HString line;
  const char* separator = "";
  for (HString field : fields) {
    CsvQuote(field);
    line += separator;
    line += field;
    separator = ",";
  }
  Write(line + "\r\n");
}

int32_t HCSVWriter::WriteQuotedField(const HString& text) {
  HString field = text;
  CsvQuote(field);
  Write(field);
  return field.GetLength();
}
