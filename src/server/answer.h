#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "foundation/text/charset.h"
#include "foundation/text/string.h"

// Whether a text holds what no line of a head may.
bool HasControlCharacter(std::string_view text);

// The answer while it is made: the lines of its head and the text of its page. What everybody may
// do with it stands in response.h; this class is for the server that drives the request.
class HAnswer {
 public:
  static HAnswer& GetInstance();

  // Adds a line, or replaces the line that was added for the same slot; an empty slot always adds.
  // Control characters in the name or the value raise kErrorInternal.
  void SetHeaderLine(std::string_view slot, std::string_view name, std::string_view value);
  bool HasHeaderLine(std::string_view name) const;

  // What this request has done to cookies; no value for one that was deleted.
  struct ChangedCookie {
    HString name;
    std::optional<HString> value;
  };
  std::vector<ChangedCookie>& GetCookies() { return cookies_; }

  // The type of the page. Its charset, if it names one, becomes the answer's, unless the request
  // asked for another.
  void SetType(const HString& type);
  bool HasType() const { return !type_.IsEmpty(); }
  // The type of bytes that are sent as they are, whatever charset they may be in.
  void SetRawType(const HString& type);

  // The charset, with ";NCR" behind it when numeric references stand for what it lacks.
  void SetEncoding(const HString& name);
  // The charset and the references that the request asks for; an unknown charset is ignored.
  void SetRequestedEncoding(const HString& name);
  void SetReferences(bool references) { references_ = references; }
  void SetCommandLine() { command_line_ = true; }

  void Write(std::string_view text);
  // From now on text goes there in the place of the page, until this is called with null. Answers
  // where it went so far.
  std::string* Divert(std::string* text) { return std::exchange(diverted_, text); }
  // The text that goes there now: the page's so far, unless it is diverted.
  std::string& GetText() { return diverted_ ? *diverted_ : text_; }
  // Whether the page holds anything but white space.
  bool HasVisibleText() const;

  // Drops the page's text and type. Other lines of the head stay.
  void DropPage();

  // The HTTP status; 0 leaves it to the web server.
  void SetStatus(int32_t status) { status_ = status; }
  int32_t GetStatus() const { return status_; }
  // The next page after this request, as the query of its address. kErrorInternal for one with
  // control characters.
  void SetRedirect(const HString& query);
  const HString& GetRedirect() const { return redirect_; }

  // Sends the head and what is held; from then on text goes straight out. Without a body only the
  // head is sent.
  void Send(bool with_body = true);
  bool IsSent() const { return sent_; }

 private:
  struct HeaderLine {
    std::string slot;
    std::string text;  // "Name: value"
  };

  void OpenCharset();
  void SendText(std::string_view text);
  std::string GetTypeLine() const;

  std::vector<HeaderLine> header_;
  std::vector<ChangedCookie> cookies_;
  int32_t status_ = 0;
  HString redirect_;
  HString type_;
  std::string text_;
  std::string* diverted_ = nullptr;
  bool is_raw_ = false;
  HString charset_ = "UTF-8";
  std::shared_ptr<HConverter::element_type> converter_;  // from the head on; null for UTF-8
  bool references_ = false;
  bool charset_requested_ = false;
  bool command_line_ = false;
  bool sent_ = false;
};
