/*
 * Tests reading CSV records forward and backward, from the start or from any offset, and writing
 * them. HCSVReader and HCSVWriter work on files, while CsvReadRecord and its backward twin work on
 * any iterator. The main rule is that both directions find the same records and that they are the
 * ones that were written, even when fields contain separators, quotation marks and line ends.
 */
#include "foundation/files/csv.h"

#include <gtest/gtest.h>

#include <random>
#include <vector>

#include "support/temp_directory.h"

namespace {

using Record = std::vector<std::string>;

Record ToRecord(const HStringList& fields) {
  Record record;
  for (const HString& field : fields) record.emplace_back(field.View());
  return record;
}

std::vector<Record> ReadForward(HCSVReader& reader) {
  std::vector<Record> records;
  for (HStringList fields; reader.ReadRecord(fields);) records.push_back(ToRecord(fields));
  return records;
}

// Records arrive last first and are inserted at the front, so the result can be compared with that
// of ReadForward.
std::vector<Record> ReadBackward(HCSVReader& reader) {
  std::vector<Record> records;
  for (HStringList fields; reader.ReadRecordBackward(fields);)
    records.insert(records.begin(), ToRecord(fields));
  return records;
}

TEST(Csv, ReadsTheSameForwardAndBackward) {
  struct Case {
    std::string text;
    std::vector<Record> records;
  };
  // CR, LF and CRLF each end a record, so "1\r\r2" has an empty one in the middle. The last record
  // needs no line end, and an empty file has no records. The row with a NUL byte gives its length,
  // 7, because the literal would otherwise end there; the reader skips the byte.
  const Case cases[] = {
      {"a,\"b,c\",,\"d\"\"e\"\r\n", {{"a", "b,c", "", "d\"e"}}},
      {"1\n2\r3\r\n", {{"1"}, {"2"}, {"3"}}},
      {"1\r\r2", {{"1"}, {""}, {"2"}}},
      {"a,b", {{"a", "b"}}},
      {"a\r\n\"b\"", {{"a"}, {"b"}}},
      {"a\r\nb", {{"a"}, {"b"}}},
      {"a,\r\n,b\r\n", {{"a", ""}, {"", "b"}}},
      {"\"two\r\nlines\"\r\nx\r\n", {{"two\r\nlines"}, {"x"}}},
      {std::string("a\r\n\0b\r\n", 7), {{"a"}, {"b"}}},
      {"", {}},
  };
  const TempDirectory directory;
  for (const Case& c : cases) {
    HCSVReader reader(directory.Write("a.csv", c.text), 0x8001);
    EXPECT_EQ(ReadForward(reader), c.records) << c.text;
    reader.SeekToEnd();
    EXPECT_EQ(ReadBackward(reader), c.records) << c.text;
  }
}

TEST(Csv, RefusesTextBehindAClosingQuotationMark) {
  const TempDirectory directory;
  HCSVReader reader(directory.Write("a.csv", "\"a\"b\r\n"), 0x8001);
  HStringList fields;
  EXPECT_FALSE(reader.ReadRecord(fields));
}

TEST(Csv, TellsWhereTheDataEndsBeforeAClosingQuotationMark) {
  // In the first text the quotation mark is never closed: the rest of the data becomes one field,
  // and the record still counts as read. Only the flag tells that it may be incomplete.
  for (const auto& [text, is_cut] : {std::pair{"a,\"b\nc,d\n", true}, {"a,\"b\"", false}}) {
    const TempDirectory directory;
    HFile file;
    ASSERT_TRUE(file.Open(directory.Write("a.csv", text), 0x8001));
    HFileIterator at;
    at.Attach(&file);
    bool cut = false;
    EXPECT_TRUE(CsvReadRecord(at, nullptr, false, nullptr, &cut));
    EXPECT_EQ(cut, is_cut) << text;
  }
}

TEST(Csv, GoesOnWithTheNextWholeRecordFromAnywhere) {
  const TempDirectory directory;
  HCSVReader reader(directory.Write("a.csv", "one,1\r\ntwo,2\r\nthree,3\r\nfour,4\r\n"), 0x8001);
  HStringList fields;
  // The first two lines take 7 bytes each, so "three" starts at 14. The record that was hit is
  // skipped in both directions: forward gives "four", backward "two".
  reader.Seek(17, SEEK_SET);  // inside "three"
  ASSERT_TRUE(reader.ReadRecord(fields));
  EXPECT_EQ(ToRecord(fields), (Record{"four", "4"}));
  reader.Seek(17, SEEK_SET);
  ASSERT_TRUE(reader.ReadRecordBackward(fields));
  EXPECT_EQ(ToRecord(fields), (Record{"two", "2"}));
}

TEST(Csv, DecodesCharsetAndReferences) {
  const TempDirectory directory;
  HCSVReader reader(directory.Write("a.csv", "\x82\xA0&#8364;\r\n"), 0x8001);
  // The part after the semicolon turns on the decoding of references: &#8364; becomes €.
  reader.SetCharset("Shift_JIS;NCR");
  EXPECT_EQ(ReadForward(reader), (std::vector<Record>{{"あ€"}}));
}

// Files longer than the reader's window, with every character that has a meaning.
TEST(Csv, ReadsBackWhateverItWrote) {
  const TempDirectory directory;
  for (unsigned seed = 1; seed <= 20; ++seed) {
    std::mt19937 random(seed);
    std::vector<Record> records(300);
    HCSVWriter writer(directory / "a.csv", 0x9013);
    for (Record& record : records) {
      record.resize(1 + random() % 4);
      HStringList fields;
      for (std::string& field : record) {
        // Fields of up to 19 characters, drawn mostly from those that need quoting.
        for (size_t i = random() % 20; i > 0; --i) field += "a,\"\r\n b"[random() % 7];
        // Keeps records that consist of one empty field out of this test.
        if (field.empty() && record.size() == 1) field = "x";
        fields.AddTail(field);
      }
      writer.WriteRecord(fields);
    }
    // The file has to be complete before the reader opens it.
    writer.Close();
    HCSVReader reader(directory / "a.csv", 0x8001);
    ASSERT_EQ(ReadForward(reader), records) << "seed " << seed;
    // The seed is enough to repeat a failure, since it determines all records.
    ASSERT_EQ(ReadBackward(reader), records) << "seed " << seed;
  }
}

TEST(Csv, WritesRecordsFieldByField) {
  const TempDirectory directory;
  HCSVWriter writer(directory / "a.csv", 0x9013);
  writer.BeginRecord();
  for (const char* field : {"a", "", "say \"b\""}) writer.WriteField(field);
  writer.EndRecord();
  // A second EndRecord without a field in between adds no empty line.
  writer.EndRecord();
  // Returns the bytes written, with the quotation marks. An empty field, as above, is written
  // without any.
  EXPECT_EQ(writer.WriteQuotedField("c"), 3);
  writer.Close();
  EXPECT_EQ(directory.Read("a.csv"), "\"a\",,\"say \"\"b\"\"\"\r\n\"c\"");
}

TEST(Csv, ReadsRecordsFromAnyIterator) {
  const TempDirectory directory;
  HFile file;
  ASSERT_TRUE(file.Open(directory.Write("a.csv", "\x82\xA0,&#8364;\r\nb\r\n"), kFileRead));
  HFileIterator at;
  at.Attach(&file);
  HStringList fields;
  ASSERT_TRUE(CsvReadRecord(at, GetShiftJisConverter(), false, &fields));
  // The converter decodes the bytes, but the reference stays as text, unlike with ";NCR" above.
  EXPECT_EQ(ToRecord(fields), (Record{"あ", "&#8364;"}));
  // Without a list the record "b" is passed over, which is why the next read finds the end.
  // Reading backward from there returns it.
  EXPECT_TRUE(CsvReadRecord(at, nullptr, false, nullptr));
  EXPECT_FALSE(CsvReadRecord(at, nullptr, false, &fields));
  ASSERT_TRUE(CsvReadRecordBackward(at, nullptr, false, &fields));
  EXPECT_EQ(ToRecord(fields), (Record{"b"}));
}

}  // namespace
