#pragma once

#include <cstdint>
#include <functional>
#include <string_view>
#include <vector>

#include "foundation/text/string.h"
#include "foundation/values/arrays.h"
#include "foundation/values/properties.h"
#include "server/multipart_reader.h"

// Reads the arguments of the request into HCGIArgs and its files into HMultiPart.
//
// Pages reach phones in Shift_JIS, while smartphones send their forms in UTF-8, which code writes
// into links too. No browser tells which of the two has come. So the bytes themselves decide, unless
// the argument "encoding" names a charset.
class HArgumentReader {
 public:
  // Gives an argument its value.
  using SetText = std::function<void(HProperty& argument, const HString& text)>;
  // Whether such an argument names a living session.
  using NamesSession = std::function<bool(const HString& name, const HString& text)>;
  HArgumentReader(SetText set_text, NamesSession names_session, const FormLimits& limits)
      : set_text_(std::move(set_text)), names_session_(std::move(names_session)), limits_(limits) {}

  // "name=value"; a word without "=" is the name of the value 1, and an empty value is left out.
  void ReadCommandLine(int argument_count, char** arguments);
  // The address's arguments, then the body's, which replace those of the address: a form is sent to
  // the address that it was opened by, and anybody can have made that. kErrorBadForm for a form
  // beyond the limits, and for a body that ends early or cannot be understood.
  void ReadRequest(bool with_body);

 private:
  struct Field {
    HString name;
    HString text;  // the bytes as they were sent
  };

  std::vector<Field> SplitForm(std::string_view form);
  // Files are taken only behind the name of a session, so that strangers cannot fill the disk.
  std::vector<Field> ReadBody(const std::vector<Field>& address);
  void AddAddressFields(std::vector<Field> fields);
  void AddBodyFields(std::vector<Field> fields);
  void Add(const Field& field);
  // The boxes that one field stands for.
  void AddTickedBoxes(std::string_view words);

  SetText set_text_;
  NamesSession names_session_;
  FormLimits limits_;
  std::vector<HString> file_fields_;
  HString charset_;  // as the request names it
};
