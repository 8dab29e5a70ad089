#pragma once

#include <cstdint>
#include <cstdio>
#include <string_view>

#include "foundation/exception.h"
#include "foundation/files/file.h"
#include "foundation/files/file_reader.h"
#include "foundation/text/charset.h"
#include "foundation/text/string.h"
#include "foundation/values/lists.h"

// Comma-separated text. Records end with CR LF, LF or CR, the last one also with the file. A field
// that begins with a quotation mark runs to the closing one: commas and line ends inside belong to
// it, and a doubled mark stands for one. One read gives at most 10240 fields; the next goes on
// there.

// Wraps the text in quotation marks and doubles those inside. An empty text stays empty.
void CsvQuote(HString& text);

// Reads the next record, or the one before, from where the iterator stands, also inside a record:
// the rest of that is then left out. The fields are decoded by the converter, by default from
// UTF-8, and put into the list if there is one. False when there is no record, or when it is
// malformed; the fields before the fault are in the list then.
//
// `cut` tells that the read stopped within a record: at the limit of fields, where the next read
// goes on, or where the data ends before a closing quotation mark.
bool CsvReadRecord(HFileIterator& at, UConverter* converter, bool decode_references,
                   HStringList* fields, bool* cut = nullptr);
bool CsvReadRecordBackward(HFileIterator& at, UConverter* converter, bool decode_references,
                           HStringList* fields, bool* cut = nullptr);

// Reads a CSV file record by record, forward or backward, so that the newest lines of a log can be
// had without reading the rest.
class HCSVReader {
 public:
  HCSVReader() = default;
  // Opens the file; throws HFileException with the cause when that fails.
  HCSVReader(const HString& path, int32_t flags);
  HCSVReader(const HCSVReader&) = delete;
  HCSVReader& operator=(const HCSVReader&) = delete;

  // The charset of the fields, UTF-8 by default and when the name is unknown. With ";NCR" after the
  // name, numeric character references in them are decoded.
  void SetCharset(const char* name);

  bool Open(const HString& path, int32_t flags, HFileException* error = nullptr);
  void Close();

  // Moves to a byte offset, also inside a record: the next read then leaves out the rest of it.
  // Answers the new offset, 0 when no file is open.
  int64_t Seek(int64_t offset, int origin);
  int64_t SeekToEnd() { return Seek(0, SEEK_END); }
  int64_t GetPosition() const { return iterator_.GetPosition(); }
  int64_t GetLength() const { return iterator_.GetLength(); }

  // The two functions above, from the current offset.
  bool ReadRecord(HStringList& fields) { return Read(CsvReadRecord, &fields); }
  bool ReadRecordBackward(HStringList& fields) { return Read(CsvReadRecordBackward, &fields); }
  bool SkipRecord() { return Read(CsvReadRecord, nullptr); }

 private:
  bool Read(decltype(CsvReadRecord) read, HStringList* fields) {
    return read(iterator_, converter_.get(), decode_references_, fields, &record_cut_);
  }

  HFile file_;
  HFileIterator iterator_;
  HConverter converter_{nullptr, nullptr};
  bool decode_references_ = false;
  bool record_cut_ = false;  // the last read stopped at the limit, not at a line end
};

// Writes a CSV file in UTF-8; every field that is not empty is quoted.
class HCSVWriter {
 public:
  HCSVWriter() = default;
  HCSVWriter(const HString& path, int32_t flags);
  HCSVWriter(const HCSVWriter&) = delete;
  HCSVWriter& operator=(const HCSVWriter&) = delete;

  bool Open(const HString& path, int32_t flags, HFileException* error = nullptr);
  void Close();

  // A record field by field. Nothing is written outside of an open record but by WriteRecord, which
  // writes a whole one.
  void BeginRecord();
  void WriteField(const HString& text);
  void EndRecord(bool flush = false);
  void WriteRecord(const HStringList& fields);
  // Writes a quoted text and nothing around it; answers the number of bytes.
  int32_t WriteQuotedField(const HString& text);

 private:
  void Write(std::string_view bytes);

  HFile file_;
  bool record_open_ = false;
  int32_t field_count_ = 0;
};
