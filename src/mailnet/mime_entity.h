#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/text/string.h"
#include "mailnet/encodings.h"

// One MIME entity as it was received: a whole mail, or a part of one. Headers are searched when
// they are asked for, and a multipart body is split one level at a time. Parts share the text of
// the mail.
//
// Names of fields and parameters ignore case; a ":" after a field's name does no harm.
class CMIMEEntity {
 public:
  // Takes over the text of a mail: header, empty line and body. Without an empty line all of it is
  // body.
  void Load(std::string text);
  // The same for a text that begins at `start` in the buffer. A length of 0 reaches to the next NUL
  // or the end.
  void Attach(std::string buffer, size_t start, size_t length = 0);

  std::string_view GetText() const { return text_; }
  void AppendText(CByteBuffer& out) const { out += text_; }
  std::string_view GetHeaderText() const { return text_.substr(0, header_length_); }
  std::string_view GetBody() const { return text_.substr(header_length_); }

  // The start of a body that was not loaded, at most 512 bytes.
  void SetPreview(std::string_view body) { preview_ = body.substr(0, 512); }
  const std::string& GetPreview() const { return preview_; }

  // The value of a header field as it was sent, folds included; nothing without such a field. When
  // a position is given, the search begins there, and goes on from it for the next field of that
  // name.
  std::optional<std::string_view> FindHeaderField(std::string_view name,
                                                  size_t* position = nullptr) const;
  // The same as readable text.
  std::optional<HString> GetHeader(std::string_view name, size_t* position = nullptr);

  // A parameter of a header field, such as the "filename" of "Content-Disposition", as readable
  // text, whichever way it is written in. A "=" after its name does no harm. The position is that
  // of FindHeaderField.
  std::optional<HString> GetParameterValue(std::string_view field, std::string_view name,
                                           size_t* position = nullptr);
  // The same as it was sent, without decoding.
  std::optional<std::string> GetHeaderParameter(std::string_view field, std::string_view name,
                                                size_t* position = nullptr) const;
  // That of a header value, also when it is spread over "name*0", "name*1" and so on.
  static std::optional<std::string> GetParameter(std::string_view value, std::string_view name);
  // One piece of it, without quotation marks and blanks around: "name", or "name*2" for an index,
  // and with a "*" behind when `extended`.
  static std::optional<std::string> GetParameterRaw(std::string_view value, std::string_view name,
                                                    int32_t index = -1, bool extended = false);

  // Appends the body without its transfer encoding. False when nothing is loaded.
  bool GetRawBody(CByteBuffer& out) const;
  // Appends it as UTF-8 text: from the charset given, or else declared, or else guessed.
  bool GetDecodedBody(CByteBuffer& out, std::string_view charset = {});

  // The parts of a multipart body, split at the first call; none for any other body. They keep the
  // mail's text alive by themselves.
  std::vector<CMIMEEntity>& GetParts();

  // The charset that was guessed for the body; empty when it was declared.
  const HString& GetDetectedCharset() const { return detected_charset_; }
  // Whether any text so far was not what its charset says.
  bool HasConversionFailure() const { return conversion_failed_; }

 private:
  void SetText(std::string_view text);
  std::vector<CMIMEEntity> Split() const;
  std::optional<HString> GetExtendedParameter(std::string_view value, std::string_view name);

  std::shared_ptr<const std::string> buffer_;
  // How many parts the whole mail has been split into so far.
  std::shared_ptr<size_t> part_count_;
  std::string_view text_;
  size_t header_length_ = 0;
  std::string preview_;
  std::optional<std::vector<CMIMEEntity>> parts_;
  int32_t depth_ = 0;
  HString detected_charset_;
  bool conversion_failed_ = false;
};
