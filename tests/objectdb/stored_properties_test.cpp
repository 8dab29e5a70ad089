/*
 * Writes named values to bytes, loads them again and checks that nothing depends on whether the
 * loaded set is still packed or has been taken apart by GetAll. Store and Load lead both tests
 * through the same buffer, and Load also demands that no byte is left over. Older forms must be
 * readable, and damaged ones must end in an exception.
 */
#include "objectdb/model/stored_properties.h"

#include <gtest/gtest.h>

#include "foundation/exception.h"
#include "objectdb/stores/serialisation_buffer.h"

namespace {

std::string Store(const HStoredProperties& properties) {
  HDatabaseBuffer buffer;
  properties.Write(buffer);
  return std::string(buffer.GetWritten());
}

HStoredProperties Load(const std::string& bytes) {
  HDatabaseBuffer buffer;
  // The block is only borrowed, while the properties are returned and outlive this buffer.
  buffer.Attach(bytes.data(), static_cast<int32_t>(bytes.size()));
  HStoredProperties properties;
  properties.Read(buffer);
  EXPECT_EQ(buffer.GetRemaining(), 0);
  return properties;
}

TEST(StoredProperties, AreTheSameWhetherTheyWereTakenApartOrNot) {
  // The id is too large for a signed 32-bit number, and "None" has an empty value but must still
  // count as contained.
  const std::pair<const char*, HValue> kValues[] = {
      {"None", HValue()},
      {"Id", 3000000000u},
      {"Double", 0.5},
      {"Text", "\u3042 text"},
      {"Empty", ""},
      {"Stamp", HValue::TimeStamp(5)},
      {"Date", HDate(2019, 11, 2)},
      {"Time", HTime(3, 14)},
      {"Moment", HDateTime(HDate(2019, 11, 2), HTime(3, 14))}};
  HStoredProperties properties;
  for (const auto& [name, value] : kValues) properties.Set(name, value);
  const std::string bytes = Store(properties);

  for (const bool taken_apart : {false, true}) {
    HStoredProperties loaded = Load(bytes);
    // Forces the values out of their packed form; the other round answers from what was loaded.
    if (taken_apart) loaded.GetAll();
    EXPECT_FALSE(loaded.IsEmpty());
    for (const auto& [name, value] : kValues) EXPECT_EQ(loaded.Get(name), value) << name;
    EXPECT_EQ(loaded.Get("moment"), loaded.Get("MOMENT"));
    EXPECT_TRUE(loaded.Contains("none"));
    // The beginning of a stored name must not pass for the name itself.
    EXPECT_FALSE(loaded.Contains("Tex"));
    // Loading and reading leave the stored form as it was, byte for byte.
    EXPECT_EQ(Store(loaded), bytes);
    EXPECT_TRUE(loaded.Remove("text"));
    // Replaces a number by one of another type, so the old bytes cannot simply be kept.
    loaded.Set("id", loaded.Get("Double"));
    EXPECT_EQ(Load(Store(loaded)).Get("Id"), HValue(0.5));
    EXPECT_FALSE(Load(Store(loaded)).Contains("Text"));
  }
}

TEST(StoredProperties, AreReadFromOlderFormsAndRefusedWhenDamaged) {
  // Lengths are stored here as plain four-byte numbers, and the two bytes of text come back as
  // U+3042.
  const std::string older("\1\0\0\0\1\0\0\0N\3\0\0\0\2\0\0\0\x82\xA0", 19);
  EXPECT_EQ(Load(older).Get("N"), HValue("\u3042"));
  const std::string good("\1\0\0\0\1\0\xFE\xFF\0\0N\3\0\0\0\1\0\xFE\xFF\0\0x", 22);
  EXPECT_EQ(Load(good).Get("N"), HValue("x"));
  // Starts behind the count, which promises one property. Each cut has to be noticed, even at 21
  // bytes, where only the last character is missing.
  for (size_t size = 4; size < good.size(); ++size) {
    EXPECT_THROW(Load(good.substr(0, size)), HException) << size;
  }
}

}  // namespace
