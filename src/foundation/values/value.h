#pragma once

#include <concepts>
#include <cstdint>
#include <memory>
#include <string_view>
#include <utility>

#include "foundation/text/string.h"
#include "foundation/values/date_time.h"

class HArchive;
class HObject;

// The value of everything that has one: properties of stored objects, arguments and results of page
// scripts, settings, search operands. It holds nothing, a number, text, a moment, or an object.
//
// Values are small and cheap to copy: copies of text share its buffer. An object is only referred
// to; it belongs to its store.
//
// Conversions never fail. A value that does not hold what is asked for answers 0, an empty text, or
// an invalid date or time.
class HValue {
 public:
  // The numbers are stored.
  enum Type : int32_t {
    kNone = 0,
    kLong = 1,  // 32 bits, signed or an unsigned id
    kDouble = 2,
    kString = 3,
    kTimeStamp = 4,  // seconds since 1970-01-01 00:00:00 UTC
    kDate = 5,
    kTime = 6,
    kDateTime = 7,
    kObject = 4097,  // never stored
  };

  constexpr HValue() noexcept : type_(kNone), bits_(0) {}
  // Any integer of up to 32 bits. Wider ones are cast by those who know that they fit.
  template <std::integral T>
  requires(sizeof(T) <= sizeof(int32_t)) HValue(T number)
  noexcept : type_(kLong), long_(static_cast<int32_t>(number)) {}
  HValue(double number) noexcept : type_(kDouble), double_(number) {}
  HValue(const char* text) : type_(kString), string_(text) {}
  HValue(std::string_view text) : type_(kString), string_(text) {}
  HValue(const HString& text) : type_(kString), string_(text) {}
  HValue(HString&& text) noexcept : type_(kString), string_(std::move(text)) {}
  HValue(const HDate& date) noexcept : type_(kDate), moment_(date, HTime(0, 0)) {}
  HValue(const HTime& time) noexcept : type_(kTime), moment_(HDate(), time) {}
  HValue(const HDateTime& moment) noexcept : type_(kDateTime), moment_(moment) {}
  HValue(HObject* object) noexcept : type_(kObject), object_(object) {}
  static HValue TimeStamp(int32_t seconds) {
    HValue value;
    value.SetTimeStamp(seconds);
    return value;
  }
  // The value that a typed text stands for; see Parse.
  static HValue FromText(std::string_view text) {
    HValue value;
    value.Parse(text.data(), static_cast<int32_t>(text.size()));
    return value;
  }

  HValue(const HValue& other) { CopyFrom(other); }
  HValue(HValue&& other) noexcept { MoveFrom(other); }
  HValue& operator=(const HValue& other) {
    if (this != &other) {
      HValue copy(other);  // `other` may live in an object that only this value keeps alive
      Clear();
      MoveFrom(copy);
    }
    return *this;
  }
  HValue& operator=(HValue&& other) noexcept {
    if (this != &other) {
      Clear();
      MoveFrom(other);
    }
    return *this;
  }
  ~HValue() {
    if (type_ == kString) std::destroy_at(&string_);
  }

  void Clear() noexcept {
    if (type_ == kString) std::destroy_at(&string_);
    type_ = kNone;
    long_ = 0;
  }

  void SetLong(int32_t number) { *this = HValue(number); }
  void SetULong(uint32_t number) { *this = HValue(number); }
  void SetDouble(double number) { *this = HValue(number); }
  // `length` bytes of the text, -1 for all up to the NUL. A null text is an empty one.
  void SetString(const char* text, int32_t length = -1) { *this = HValue(HString(text, length)); }
  void SetString(const HString& text) { *this = HValue(text); }
  void SetTimeStamp(int32_t seconds) {
    Clear();
    type_ = kTimeStamp;
    long_ = seconds;
  }
  void SetDate(const HDate& date) { *this = HValue(date); }
  void SetTime(const HTime& time) { *this = HValue(time); }
  void SetDateTime(const HDateTime& moment) { *this = HValue(moment); }
  void SetObject(HObject* object) { *this = HValue(object); }

  // Reads a typed text, the inverse of GetString: "ts.", "da.", "tm." and "dt." with their numbers
  // are moments, an integer of up to nine digits is a number, anything else is text. An empty text
  // becomes an empty string.
  void Parse(const char* text, int32_t length);
  void SetFromText(const HString& text) { Parse(text.View().data(), text.GetLength()); }

  Type GetType() const { return type_; }
  // Nothing, or text of length 0. A number 0 is not empty.
  bool IsEmpty() const { return type_ == kNone || (type_ == kString && string_.IsEmpty()); }

  // The text itself, which lives as long as this value stays unchanged; null, -1 and an empty view
  // when the value holds no text.
  const char* GetStringPointer() const& { return type_ == kString ? string_.GetText() : nullptr; }
  const char* GetStringPointer() const&& = delete;
  int32_t GetStringLength() const { return type_ == kString ? string_.GetLength() : -1; }
  std::string_view View() const& { return type_ == kString ? string_.View() : std::string_view(); }
  std::string_view View() const&& = delete;

  // The value as text, for every type: "12", "3.500000", "ts.1556636400", "da.2019.5.1",
  // "tm.9.5.7", "dt.2019.5.1.9.5.7". Empty for nothing and for objects.
  HString GetString() const { return type_ == kString ? string_ : FormatText(); }

  // The same 32 bits, signed and unsigned. Text is read as far as it is a number, a double cut
  // towards zero; what does not fit becomes the nearest number that does.
  int32_t GetLong() const { return HoldsLong() ? long_ : ConvertToLong(); }
  uint32_t GetDWord() const {
    return HoldsLong() ? static_cast<uint32_t>(long_) : ConvertToDWord();
  }
  double GetDouble() const;

  // Time stamps answer in local time; a date alone is midnight.
  HDate GetDate() const { return GetDateTime().date; }
  HTime GetTime() const;
  HDateTime GetDateTime() const;

  HObject* GetObject() const { return type_ == kObject ? object_ : nullptr; }

  // Turns text that is a decimal number into a double; false, with nothing changed, for all else.
  bool ConvertToDouble();

  // Negative, 0 or positive. Values of different types are ordered by type, text byte by byte.
  // Objects are only equal or not.
  int Compare(const HValue& other) const;
  bool operator==(const HValue& other) const { return type_ == other.type_ && Compare(other) == 0; }

  // The stored form: the type, then its payload. Objects are stored as a type without payload, and
  // reading one back fails like any unknown type: HFileException kFileErrorBadSeek, or nothing when
  // the archive checks are off. A value whose reading fails is left empty.
  void Write(HArchive& archive) const;
  void Read(HArchive& archive);

 private:
  void CopyFrom(const HValue& other) {
    type_ = other.type_;
    if (type_ == kString) {
      std::construct_at(&string_, other.string_);
    } else {
      CopyPayload(other);
    }
  }
  // Leaves `other` empty, so that nobody destroys the text that is here now.
  void MoveFrom(HValue& other) noexcept {
    type_ = other.type_;
    if (type_ == kString) {
      std::construct_at(&string_, std::move(other.string_));
      other.Clear();
    } else {
      CopyPayload(other);
    }
  }
  void CopyPayload(const HValue& other) noexcept { bits_ = other.bits_; }

  HString FormatText() const;
  bool HoldsLong() const { return type_ == kLong || type_ == kTimeStamp; }
  int64_t ConvertToInteger() const;
  int32_t ConvertToLong() const;
  uint32_t ConvertToDWord() const;

  Type type_;
  union {
    int32_t long_;
    double double_;
    HString string_;
    HDateTime moment_;
    HObject* object_;
    uint64_t bits_;
  };
};

// The value that look-ups refer to when they find nothing.
extern const HValue kEmptyValue;

// Whether a text is an integer as Parse takes it: no leading zeros, no "-0", at most nine digits.
bool StrIsInteger(std::string_view text);
// Whether it is a decimal number: "0.5", "-12", ".5", with at most 14 characters beside a leading
// minus or point.
bool StrIsDecimal(std::string_view text);
