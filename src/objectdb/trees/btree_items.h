#pragma once

#include <algorithm>
#include <compare>
#include <cstdint>
#include <utility>
#include <vector>

#include "foundation/text/string.h"
#include "foundation/values/date_time.h"
#include "foundation/values/value.h"
#include "objectdb/stores/serialisation_buffer.h"

// The entries of the stored trees, one type for each kind of key.
//
// An item is a plain value: in a leaf the id of a stored object under its key, in an inner node the
// id of a child node under a lower bound of that child's keys. It keeps no pointer; whoever wants
// the object asks the store, which has it at hand once it is loaded. Each type says how its key is
// stored (`kMinimumSize` is the least that a stored item takes), how it becomes a value and is made
// from one, and which keys a map of it takes.
template <class Key>
struct HTreeItem {
  uint32_t oid = 0;
  Key key{};

  // Below, equal or above 0. Maps may order keys in another way.
  int Compare(const HTreeItem& other) const {
    const auto order = key <=> other.key;
    return order < 0 ? -1 : order > 0;
  }
};

// An unsigned number.
struct HDWordItem : HTreeItem<uint32_t> {
  static constexpr int32_t kMinimumSize = 8;

  void Read(HDatabaseBuffer& buffer) { oid = buffer.ReadDWord(), key = buffer.ReadDWord(); }
  void Write(HDatabaseBuffer& buffer) const { buffer.WriteDWord(oid), buffer.WriteDWord(key); }
  HValue GetKey() const { return key; }
  void SetKey(const HValue& value) { key = value.GetDWord(); }
  static bool IsKey(const HValue& value) { return value.GetType() == HValue::kLong; }
};

// A time stamp. A value that is none counts as 0.
struct HTimeStampItem : HTreeItem<int32_t> {
  static constexpr int32_t kMinimumSize = 8;

  void Read(HDatabaseBuffer& buffer) { oid = buffer.ReadDWord(), key = buffer.ReadLong(); }
  void Write(HDatabaseBuffer& buffer) const { buffer.WriteDWord(oid), buffer.WriteLong(key); }
  HValue GetKey() const { return HValue::TimeStamp(key); }
  void SetKey(const HValue& value) { key = IsKey(value) ? value.GetLong() : 0; }
  static bool IsKey(const HValue& value) { return value.GetType() == HValue::kTimeStamp; }
};

struct HDateItem : HTreeItem<HDate> {
  static constexpr int32_t kMinimumSize = 8;

  void Read(HDatabaseBuffer& buffer) { oid = buffer.ReadDWord(), key.Read(buffer); }
  void Write(HDatabaseBuffer& buffer) const { buffer.WriteDWord(oid), key.Write(buffer); }
  HValue GetKey() const { return key; }
  void SetKey(const HValue& value) { key = value.GetDate(); }
  static bool IsKey(const HValue& value) { return value.GetType() == HValue::kDate; }
};

// A text, in the order of its bytes.
struct HStringItem : HTreeItem<HString> {
  static constexpr int32_t kMinimumSize = 8;  // an empty text of the older form takes 4 bytes

  void Read(HDatabaseBuffer& buffer) { oid = buffer.ReadDWord(), buffer.ReadString(key); }
  void Write(HDatabaseBuffer& buffer) const { buffer.WriteDWord(oid), buffer.WriteString(key); }
  HValue GetKey() const { return key; }
  void SetKey(const HValue& value) { key = value.GetString(); }
  static bool IsKey(const HValue& value) { return value.GetType() == HValue::kString; }
};

// A text of the address book's index, which has an order of its own: byte by byte with the bytes
// signed, a space before everything else, and a text before every longer one that it begins.
struct HAddressItem : HStringItem {
  int Compare(const HAddressItem& other) const;
};

// Any value: the value of a field in a record of a database application.
struct HDBIndexItem : HTreeItem<HValue> {
  static constexpr int32_t kMinimumSize = 8;

  void Read(HDatabaseBuffer& buffer) { oid = buffer.ReadDWord(), key.Read(buffer); }
  void Write(HDatabaseBuffer& buffer) const { buffer.WriteDWord(oid), key.Write(buffer); }
  HValue GetKey() const { return key; }
  void SetKey(const HValue& value) { key = value; }
  static bool IsKey(const HValue&) { return true; }
  int Compare(const HDBIndexItem& other) const { return key.Compare(other.key); }
};

// The values of several fields. No plain value can hold them: the maps of such items turn keys into
// items and back themselves.
struct HDBCompositeIndexItem : HTreeItem<std::vector<HValue>> {
  static constexpr int32_t kMinimumSize = 8;

  void Read(HDatabaseBuffer& buffer);
  void Write(HDatabaseBuffer& buffer) const;
  HValue GetKey() const { return HValue(); }
  void SetKey(const HValue&) {}
  static bool IsKey(const HValue&) { return true; }
  int Compare(const HDBCompositeIndexItem& other) const;
};

// The days from a first to a last one, both included. In an inner node they span all that lies
// below.
struct HBannerItem : HTreeItem<std::pair<HDate, HDate>> {
  static constexpr int32_t kMinimumSize = 12;

  void Read(HDatabaseBuffer& buffer) {
    oid = buffer.ReadDWord();
    key.first.Read(buffer);
    key.second.Read(buffer);
  }
  void Write(HDatabaseBuffer& buffer) const {
    buffer.WriteDWord(oid);
    key.first.Write(buffer);
    key.second.Write(buffer);
  }
  HValue GetKey() const { return HValue(); }
  void SetKey(const HValue&) {}
  static bool IsKey(const HValue& value) { return value.GetType() == HValue::kDate; }

  bool Covers(const HDate& day) const { return key.first <= day && day <= key.second; }
  bool Widen(const HBannerItem& other) {
    const auto before = key;
    key = {std::min(key.first, other.key.first), std::max(key.second, other.key.second)};
    return key != before;
  }
};

// A value under a number, as large records keep them. Its object id is only used in inner nodes,
// which hold no values.
struct HRecordValueItem : HTreeItem<int32_t> {
  static constexpr int32_t kMinimumSize = 12;

  HValue value;

  void Read(HDatabaseBuffer& buffer) {
    oid = buffer.ReadDWord();
    key = buffer.ReadLong();
    value.Read(buffer);
  }
  void Write(HDatabaseBuffer& buffer) const {
    buffer.WriteDWord(oid);
    buffer.WriteLong(key);
    value.Write(buffer);
  }
};
