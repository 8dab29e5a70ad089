/*
 * Keeps an object's named properties as the bytes they were stored in, and makes members of them
 * only when a call needs them all. Read scans the bytes to find where the properties end and keeps
 * them packed; Get and Contains can search that form. Set, Remove and GetAll go through Unpack,
 * which moves everything into members_, so even the const GetAll changes the form. Write relies on
 * only one of packed_ and members_ holding properties.
 */
#include "objectdb/model/stored_properties.h"

#include <cstring>

#include "foundation/values/named_table.h"
#include "objectdb/stores/serialisation_buffer.h"

namespace {

constexpr int32_t kSmallestProperty = 8;  // an empty name in its older form, and no value

// Goes from property to property in their bytes.
class Scanner {
 public:
  explicit Scanner(std::string_view bytes) : rest_(bytes) {}

  // Steps over the next property. False for anything but the present forms of texts and values,
  // which is left to those who read it field by field.
  bool Next() {
    if (!SkipText(name_)) return false;
    const char* const start = rest_.data();
    uint32_t type;
    if (!Take(&type, sizeof type)) return false;
    std::string_view text;
    // A text carries its own length; the other types have a fixed one. With a size of 4 the value
    // spans 8 bytes, type included. A type beyond the table ends the scan.
    const bool is_whole =
        type == HValue::kString ? SkipText(text) : type < std::size(kSizes) && Skip(kSizes[type]);
    value_ = {start, static_cast<size_t>(rest_.data() - start)};
    return is_whole;
  }
  std::string_view GetName() const { return name_; }
  // The stored value, its type first.
  std::string_view GetValue() const { return value_; }
  std::string_view GetRest() const { return rest_; }

 private:
  // What follows the type, by type.
  static constexpr size_t kSizes[] = {
      0, 4, 8, 0, 4, sizeof(HDate), sizeof(HTime), sizeof(HDateTime)};

  bool Skip(size_t size) {
    if (size > rest_.size()) return false;
    rest_.remove_prefix(size);
    return true;
  }
  bool Take(void* field, size_t size) {
    if (size > rest_.size()) return false;
    std::memcpy(field, rest_.data(), size);
    return Skip(size);
  }
  bool SkipText(std::string_view& text) {
    if (rest_.size() < kTextHeadSize) return false;
    const int64_t length = ReadTextHead(rest_.data());
    if (length < 0) return false;
    rest_.remove_prefix(kTextHeadSize);
    // substr stops at the end of the bytes, so a length that is too large fails in the Skip below.
    text = rest_.substr(0, static_cast<size_t>(length));
    return Skip(static_cast<size_t>(length));
  }

  std::string_view rest_;
  std::string_view name_;
  std::string_view value_;
};

// Finds a property in packed bytes; its value, or nothing.
std::string_view FindPacked(const HByteString& packed, std::string_view name) {
  if (packed.IsEmpty()) return {};
  Scanner property(packed.View().substr(sizeof(int32_t)));
  while (!property.GetRest().empty() && property.Next()) {
    if (IsSameName(property.GetName(), name)) return property.GetValue();
  }
  // A value that is found has at least the bytes of its type, so an empty view can only mean a
  // missing name.
  return {};
}

}  // namespace

bool HStoredProperties::Contains(std::string_view name) const {
  return !FindPacked(packed_, name).empty() || members_.Contains(name);
}

HValue HStoredProperties::Get(std::string_view name) const {
  const HValue* member = members_.Find(name);
  if (member) return *member;
  HValue value;
  if (const std::string_view bytes = FindPacked(packed_, name); !bytes.empty()) {
    HDatabaseBuffer buffer;
    buffer.Attach(bytes.data(), static_cast<int32_t>(bytes.size()));
    value.Read(buffer);
  }
  return value;
}

void HStoredProperties::Set(const char* name, const HValue& value) {
  // The value may be one of these, which adding a property moves.
  const HValue copy = value;
  Unpack().FindOrAdd(name) = copy;
}

bool HStoredProperties::Remove(std::string_view name) { return Unpack().Remove(name); }

void HStoredProperties::Clear() {
  packed_.Release();
  members_.Clear();
}

const HNamedMembers<HValue>& HStoredProperties::GetAll() const { return Unpack(); }

HNamedMembers<HValue>& HStoredProperties::Unpack() const {
  if (packed_.IsEmpty()) return members_;
  // Taken out first: the local keeps the bytes alive while the buffer reads from them.
  const HByteString packed = std::exchange(packed_, {});
  HDatabaseBuffer buffer;
  buffer.Attach(packed.GetText(), packed.GetLength());
  ReadMembers(buffer, buffer.ReadLong());
  return members_;
}

void HStoredProperties::ReadMembers(HDatabaseBuffer& buffer, int32_t count) const {
  members_.Reserve(count);
  for (; count > 0; --count) members_.FindOrAdd(buffer.ReadName()).Read(buffer);
}

// Expects a cleared object: Write would leave out older members once packed_ is filled.
void HStoredProperties::Read(HDatabaseBuffer& buffer) {
  const std::string_view stored = buffer.GetRest();
  const int32_t count = buffer.ReadCount(kSmallestProperty);
  // packed_ stays empty here, since a stored zero in it would make IsEmpty answer false.
  if (count == 0) return;
  Scanner properties(buffer.GetRest());
  int32_t scanned = 0;
  while (scanned < count && properties.Next()) ++scanned;
  // The scanner moved only its own view, so the buffer still stands right behind the count.
  if (scanned < count) return ReadMembers(buffer, count);
  // With 100 bytes stored and 60 left after the scan, packed_ gets 40, and the buffer skips 36
  // because the count's 4 are read already.
  packed_ = stored.substr(0, stored.size() - properties.GetRest().size());
  buffer.Skip(packed_.GetLength() - static_cast<int32_t>(sizeof count));
}

void HStoredProperties::Write(HDatabaseBuffer& buffer) const {
  if (!packed_.IsEmpty()) {
    buffer.WriteBytes(packed_.GetText(), packed_.GetLength());
    return;
  }
  buffer.WriteLong(members_.GetCount());
  for (const auto& member : members_) {
    buffer.WriteString(member.name);
    member.value.Write(buffer);
  }
}
