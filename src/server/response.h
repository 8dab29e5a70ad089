#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "foundation/text/string.h"

// The answer of the request. Page text is collected as UTF-8 and held back until the request has
// committed; then it is converted to the page's charset once and sent.

// Appends text to the page.
void WriteOutput(std::string_view text);
void WriteOutputUtf8(const char* text);

// For taking back what was written since the page had that size.
size_t GetOutputSize();
void CutOutput(size_t size);

// While it lives, what is written for the page is collected here instead.
class OutputCapture {
 public:
  OutputCapture();
  ~OutputCapture();
  OutputCapture(const OutputCapture&) = delete;
  OutputCapture& operator=(const OutputCapture&) = delete;

  const std::string& GetText() const { return text_; }

 private:
  std::string text_;
  std::string* outer_;
};

// Adds a line to the answer's head, also after the page began. Control characters in the name or
// the value raise kErrorInternal.
void AddHeaderLine(std::string_view name, std::string_view value);

// Writes the head for a page of this type, such as "text/html"; nothing when it is written.
void WriteResponseHead(const HString& type);
bool IsResponseHeadWritten();
// "X-Content-Type-Options" and its sisters, once each.
void WriteSecurityHeaders();

// The charset that the page is sent in. With ";NCR" behind it, characters that the charset lacks
// become numeric references.
void SetOutputEncoding(const HString& name);

// Ends the holding back, for callers that write raw bytes themselves as the last thing that their
// page does: finishes the request (commit, stores and session closed) and sends what is held; from
// then on everything written goes straight out. A failed commit raises kErrorCannotCommit and sends
// nothing.
void FlushOutputBuffer();
// Switching the buffering off is the same as FlushOutputBuffer; switching it on changes nothing.
void SetOutputBuffering(bool enable, int32_t size);

// Sends a stored file as the whole answer, or tells the browser that it has the file already. The
// parts are joined below the folder of attached files; the type comes from the file's name.
// kErrorFileMissing for a path that is missing or leads elsewhere. The page asks for the right to
// read before.
void SendStoredFile(std::span<const HString> path_parts, const HString& file_name);
// The same with bytes from memory. Neither argument may belong to a stored object: those end first.
void SendBytesAsFile(std::string_view bytes, const HString& file_name);

// Writes bytes as they are, behind all that is held back; see FlushOutputBuffer.
void WriteBufferToStdout(std::string_view bytes);
