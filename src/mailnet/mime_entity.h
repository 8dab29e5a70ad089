#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/string.h"
#include "mailnet/encodings.h"

// One MIME entity as it was received: a whole mail, or a part of one. Headers are searched when they
// are asked for, and a multipart body is split one level at a time. Parts share the text of the mail.
//
// Header names ignore case; a ":" after them does no harm.
class CMIMEEntity {
 public:
  // Takes over the text of a mail: header, empty line and body. Without an empty line all of it is
  // body.
  void Load(std::string text);

  std::string_view GetText() const { return text_; }
  std::string_view GetHeaderText() const { return text_.substr(0, header_length_); }
  std::string_view GetBody() const { return text_.substr(header_length_); }

  // The start of a body that was not loaded, at most 512 bytes.
  void SetPreview(std::string_view body) { preview_ = body.substr(0, 512); }
  const std::string& GetPreview() const { return preview_; }

  // The value of a header field as it was sent, folds included; nothing without such a field. From
  // `position` on, when that is given, which then moves behind the field for the next of its name.
  std::optional<std::string_view> FindHeaderField(std::string_view name,
                                                  size_t* position = nullptr) const;
  // The same as readable text.
  std::optional<HString> GetHeader(std::string_view name, size_t* position = nullptr);

  // A parameter of a header field as readable text, such as the "filename" of "Content-Disposition",
  // in any of the ways that it may be written in.
  std::optional<HString> GetParameterValue(std::string_view field, std::string_view name);
  // The same without decoding.
  std::optional<std::string> GetHeaderParameter(std::string_view field, std::string_view name) const;

  // Appends the body without its transfer encoding. False when there is none.
  bool GetRawBody(CByteBuffer& out) const;
  // Appends it as UTF-8 text, from the charset given, or declared, or guessed from the text.
  bool GetDecodedBody(CByteBuffer& out, std::string_view charset = {});

  // The parts of a multipart body, split at the first call; empty for any other.
  std::vector<CMIMEEntity>& GetParts();

  // The charset that was guessed for the body; empty when it was declared.
  const HString& GetDetectedCharset() const { return detected_charset_; }
  // Whether any text so far was not what its charset says.
  bool HasConversionFailure() const { return conversion_failed_; }

 private:
  void SetText(std::string_view text);

  std::shared_ptr<const std::string> buffer_;
  std::string_view text_;
  size_t header_length_ = 0;
  std::string preview_;
  std::optional<std::vector<CMIMEEntity>> parts_;
  int depth_ = 0;
  HString detected_charset_;
  bool conversion_failed_ = false;
};
