#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/text/string.h"
#include "foundation/values/lists.h"
#include "mailnet/encodings.h"

// Splits one address as people write them into name and address: '"Hanako" <hanako@example.jp>',
// "Hanako <hanako@example.jp>", "hanako@example.jp (Hanako)". A bare address leaves the name as it
// was.
void ParseMailAddress(std::string_view text, HString& name, HString& address);
// The same for an address from a mail's header: the name is decoded, without the quotation marks
// around it, and "\" stands before those within it, and before "\", "(" and ")".
void ParseDecodedAddress(std::string_view text, HString& name, HString& address);

// An address as a mail is sent to it: the text that its header shows, and where in it the address
// proper stands.
class MailAddressEntry {
 public:
  // Reads the entry at the head of a comma-separated list and moves the list behind its comma. The
  // name of a group, and the ";" at its end, belong to none. Nothing when it is none: no address, a
  // quotation, comment or bracket left open, a control character.
  static std::optional<MailAddressEntry> ReadFrom(std::string_view& list);

  const HString& GetText() const { return text_; }
  HString GetAddress() const { return text_.Mid(start_, length_); }
  // What stands behind the address proper.
  HString GetRest() const { return text_.MidFrom(start_ + length_); }
  // The text as a header line carries it; the address itself is never encoded.
  std::string Encode(const CharsetEncoder& charset) const;

 private:
  HString text_;
  int32_t start_ = 0;
  int32_t length_ = 0;
};

// Every valid entry of a comma-separated list.
std::vector<MailAddressEntry> ParseMailAddressList(std::string_view text);

// Appends every valid entry of a comma-separated list, whole or only its address, and answers how
// many. With `unique`, an address that the list holds already is left out.
int32_t SplitMailAddressList(std::string_view text, HStringList& list, bool full_entries,
                             bool unique);

// Whether mail to this text would stay on this machine: it has no "@", or ends in a local host
// name.
bool IsLocalAddress(const HString& text);
// Takes out the entries that would.
void DropLocalAddresses(std::vector<MailAddressEntry>& entries);

// Normalises a text in place; the modes are those of NormalizeUtf8.
void NormalizeUnicodeText(HString& text, int32_t mode);
