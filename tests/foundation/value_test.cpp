#include "foundation/values/value.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <ctime>
#include <limits>

#include "foundation/exception.h"
#include "foundation/values/archive.h"
#include "foundation/values/hash_map.h"
#include "memory_archive.h"

void PrintTo(const HValue& value, std::ostream* stream) {
  *stream << "type " << value.GetType() << " \"" << value.GetString().View() << '"';
}

namespace {

TEST(Value, ReadsTypedTextAndWritesItBack) {
  struct {
    const char* text;
    HValue value;
  } const kCases[] = {
      {"0", 0},
      {"-5", -5},
      {"999999999", 999999999},
      {"3.500000", "3.500000"},
      {"ts.-1", HValue::TimeStamp(-1)},
      {"ts.1556636400", HValue::TimeStamp(1556636400)},
      {"da.2019.5.1", HDate(2019, 5, 1)},
      {"da.2019.2.31", HDate(2019, 2, 31)},
      {"tm.9.5.7", HTime(9, 5, 7)},
      {"dt.2019.5.1.9.5.7", HDateTime(2019, 5, 1, 9, 5, 7)},
      // Whatever would not come back as it was stays text.
      {"", ""},
      {"00", "00"},
      {"012", "012"},
      {"-0", "-0"},
      {"-", "-"},
      {"1234567890", "1234567890"},
      {"1 ", "1 "},
      {"ts.x", "ts.x"},
      {"ts.", "ts."},
      {"DA.2019.5.1", "DA.2019.5.1"},
  };
  for (const auto& [text, value] : kCases) {
    EXPECT_EQ(HValue::FromText(text), value) << text;
    EXPECT_EQ(value.GetString(), text);
  }
  EXPECT_EQ(HValue(2.0).GetString(), "2.000000");
  EXPECT_EQ(HValue(HDate()).GetString(), "da.-32768.-1.-1");
  EXPECT_EQ(HValue().GetString(), "");
}

TEST(Value, ConvertsToNumbersAsFarAsItCan) {
  constexpr int32_t kMost = std::numeric_limits<int32_t>::max();
  struct {
    HValue value;
    int32_t number;
    double real;
  } const kCases[] = {
      {"12 apples", 12, 12},
      {" -7", -7, -7},
      {"1.9", 1, 1.9},
      {"information", 0, 0},
      {"0x10", 0, 0},
      {"", 0, 0},
      {-1.9, -1, -1.9},
      {1e300, kMost, 1e300},
      {"99999999999", kMost, 99999999999.0},
      {HDate(2019, 5, 1), 0, 0},
      {HValue(), 0, 0},
      {HValue::TimeStamp(60), 60, 60},
      {-1e300, -kMost - 1, -1e300},
  };
  for (const auto& [value, number, real] : kCases) {
    EXPECT_EQ(value.GetLong(), number) << value.GetString();
    EXPECT_EQ(value.GetDouble(), real) << value.GetString();
  }
}

// Ids use all 32 bits, though a value holds them as a signed number.
TEST(Value, CarriesLargeIdsThroughEveryForm) {
  const uint32_t id = 3000000000;
  const HValue value(id);
  EXPECT_EQ(value.GetDWord(), id);
  EXPECT_EQ(HValue(value.GetString()).GetDWord(), id);
  EXPECT_EQ(HValue("3000000000").GetDWord(), id);
  EXPECT_EQ(HValue(3e9).GetDWord(), id);
  EXPECT_EQ(Stored(value), Bytes("01 00 00 00 00 5E D0 B2"));

  HHashMapStringToValue map;
  map[HString::Formatted("%lu", id)] = value;
  EXPECT_EQ(map.GetValue("3000000000").GetDWord(), id);
}

TEST(Value, AnswersMomentsByTheirParts) {
  setenv("TZ", "Asia/Tokyo", 1);
  tzset();
  const HDate date(2019, 5, 1);
  const HTime time(9, 5, 7);
  const HDateTime moment(date, time);
  struct {
    HValue value;
    HDate date;
    HTime time;
    HDateTime moment;
  } const kCases[] = {
      {date, date, HTime(), HDateTime(date, HTime(0, 0))},
      {time, HDate(), time, HDateTime()},
      {moment, date, time, moment},
      {HValue::TimeStamp(1556669107), date, time, moment},
      {20190501, HDate(), HTime(), HDateTime()},
  };
  for (const auto& expected : kCases) {
    EXPECT_EQ(expected.value.GetDate(), expected.date) << expected.value.GetString();
    EXPECT_EQ(expected.value.GetTime(), expected.time) << expected.value.GetString();
    EXPECT_EQ(expected.value.GetDateTime(), expected.moment) << expected.value.GetString();
  }
}

// Each value stands before the next one.
TEST(Value, IsOrderedByTypeAndThenByContents) {
  const HValue kOrdered[] = {
      HValue(),
      std::numeric_limits<int32_t>::min(),
      5,
      std::numeric_limits<int32_t>::max(),
      -1.5,
      1.0,
      "",
      "B",
      "a",
      "\u3042",
      HValue::TimeStamp(-1),
      HValue::TimeStamp(0),
      HDate(2018, 12, 31),
      HDate(2019, 1, 1),
      HTime(9, 59),
      HTime(10, 0),
      HDateTime(2019, 1, 1, 0, 0),
      HDateTime(2019, 1, 1, 0, 0, 1),
  };
  for (size_t i = 0; i < std::size(kOrdered); ++i) {
    for (size_t j = 0; j < std::size(kOrdered); ++j) {
      const int order = kOrdered[i].Compare(kOrdered[j]);
      EXPECT_EQ((order > 0) - (order < 0), (i > j) - (i < j)) << i << " and " << j;
      EXPECT_EQ(kOrdered[i] == kOrdered[j], i == j);
    }
  }
}

TEST(Value, BecomesADoubleOnlyFromDecimalText) {
  for (const char* text :
       {"1.5", "0.5", "-0.5", ".5", "12", "0", "12345678901234", "-12345678901234"}) {
    HValue value(text);
    EXPECT_TRUE(value.ConvertToDouble()) << text;
    EXPECT_EQ(value.GetDouble(), std::atof(text));
  }
  for (const char* text :
       {"", "1.5.1", "-.5", "05", "0.", ".", "-", "1e5", "1,5", "123456789012345"}) {
    HValue value(text);
    EXPECT_FALSE(value.ConvertToDouble()) << text;
    EXPECT_EQ(value, HValue(text));
  }
}

TEST(Value, SharesTextWithItsCopies) {
  HValue value("a text that is long enough to need memory");
  const HValue copy = value;
  EXPECT_EQ(copy.GetStringPointer(), value.GetStringPointer());
  value = value;
  value = HValue(value);
  value.SetString(value.GetStringPointer() + 2, 4);
  EXPECT_EQ(value, HValue("text"));
  EXPECT_EQ(copy.GetStringLength(), 41);
}

TEST(StoredValue, IsTheSameBytesEverywhere) {
  struct {
    HValue value;
    const char* bytes;
  } const kCases[] = {
      {HValue(), "00 00 00 00"},
      {-2, "01 00 00 00 FE FF FF FF"},
      {1.5, "02 00 00 00 00 00 00 00 00 00 F8 3F"},
      {"\u3042!", "03 00 00 00 04 00 FE FF 00 00 E3 81 82 21"},
      {HValue::TimeStamp(1), "04 00 00 00 01 00 00 00"},
      {HDate(2019, 5, 1), "05 00 00 00 E3 07 05 01"},
      {HTime(9, 5, 7, 33), "06 00 00 00 09 05 07 21"},
      {HDateTime(2019, 5, 1, 9, 5, 7), "07 00 00 00 E3 07 05 01 09 05 07 00"},
  };
  for (const auto& [value, bytes] : kCases) {
    EXPECT_EQ(Stored(value), Bytes(bytes)) << value.GetString();
    MemoryArchive archive(Bytes(bytes));
    HValue read("old");
    read.Read(archive);
    EXPECT_EQ(read, value);
    EXPECT_EQ(archive.GetRemaining(), 0);
  }
  EXPECT_EQ(Stored(HValue(static_cast<HObject*>(nullptr))), Bytes("01 10 00 00"));
}

// Old files hold Shift_JIS, with references for what it lacks; damaged text is repaired.
TEST(StoredValue, IsReadFromItsOlderForm) {
  const std::pair<const char*, const char*> kCases[] = {
      {"03 00 00 00 02 00 00 00 61 62", "ab"},
      {"03 00 00 00 02 00 00 00 82 A0", "\u3042"},
      {"03 00 00 00 08 00 00 00 82 A0 26 23 32 33 33 3B", "\u3042\u00E9"},
      {"03 00 00 00 FF FF FF FF", ""},
      {"03 00 00 00 03 00 FE FF 00 00 61 FF 62", "a\uFFFDb"},
  };
  for (const auto& [bytes, text] : kCases) {
    MemoryArchive archive(Bytes(bytes));
    HValue value;
    value.Read(archive);
    EXPECT_EQ(value, HValue(text));
    EXPECT_EQ(archive.GetRemaining(), 0) << bytes;
  }
}

class DamagedValue : public testing::Test {
 protected:
  ~DamagedValue() override {
    SetArchiveChecks(true);
    SetArchiveStringLimit(-1);
  }

  static int32_t ReadCode(const char* bytes) {
    MemoryArchive archive(Bytes(bytes));
    HValue value;
    try {
      value.Read(archive);
    } catch (const HToolsException& error) {
      EXPECT_TRUE(value.IsEmpty());
      return error.GetCode();
    } catch (const HFileException& error) {
      return -error.GetCause();
    }
    return 0;
  }
};

TEST_F(DamagedValue, IsRefusedBeforeItTakesMemory) {
  const char* const kUnknownType = "08 00 00 00";
  const char* const kHugeText = "03 00 00 00 00 C2 FE FF EB 0B 41";
  const char* const kShortText = "03 00 00 00 05 00 FE FF 00 00 41 41";
  const char* const kShortNumber = "01 00 00 00 05 00";
  EXPECT_EQ(ReadCode(kUnknownType), -kFileErrorBadSeek);
  EXPECT_EQ(ReadCode(kHugeText), 5);
  EXPECT_EQ(ReadCode(kShortText), 3);
  EXPECT_EQ(ReadCode(kShortNumber), 3);
  SetArchiveStringLimit(1);
  EXPECT_EQ(ReadCode("03 00 00 00 02 00 FE FF 00 00 41 41"), 3);
  EXPECT_EQ(ReadCode("03 00 00 00 01 00 FE FF 00 00 41"), 0);

  SetArchiveChecks(false);
  for (const char* bytes : {kUnknownType, kHugeText, kShortText, kShortNumber})
    EXPECT_EQ(ReadCode(bytes), 0);
}

// An archive with an answer of its own to what is not there, as files have.
class EndingArchive final : public HArchive {
 public:
  explicit EndingArchive(std::string bytes) : bytes_(std::move(bytes)) {
    cursor_ = bytes_.data();
    limit_ = cursor_ + bytes_.size();
  }

 private:
  bool ReadMore(void*, int32_t) override { throw HFileException(kFileErrorEndOfFile); }
  bool WriteMore(const void*, int32_t) override { return false; }

  std::string bytes_;
};

TEST(ShortArchive, RefusesTextsAndListsAsItDoesNumbers) {
  const std::pair<const char*, void (*)(HArchive&)> kCases[] = {
      {"05 00", [](HArchive& archive) { archive.ReadLong(); }},
      {"05 00 FE FF 00 00 41", [](HArchive& archive) { archive.ReadString(); }},
      {"05 00 00 00 41", [](HArchive& archive) { archive.ReadString(); }},
      {"05 00 00 00 41", [](HArchive& archive) { archive.ReadCount(4); }},
  };
  for (const auto& [bytes, read] : kCases) {
    EndingArchive archive(Bytes(bytes));
    EXPECT_THROW(read(archive), HFileException) << bytes;
  }
}

TEST_F(DamagedValue, TextBeyondTheLimitIsStoredEmpty) {
  SetArchiveStringLimit(3);
  EXPECT_EQ(Stored(HValue("abc")), Bytes("03 00 00 00 03 00 FE FF 00 00 61 62 63"));
  EXPECT_EQ(Stored(HValue("abcd")), Bytes("03 00 00 00 00 00 00 00"));
}

}  // namespace
