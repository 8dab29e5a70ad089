#include "server/unreached/http_client.h"

#include <algorithm>
#include <charconv>

#include "foundation/error_codes.h"
#include "foundation/exception.h"
#include "foundation/values/named_table.h"
#include "server/header_lines.h"
#include "server/system.h"

namespace {

constexpr int32_t kTimeout = 30000;
constexpr size_t kMaxBody = 16 << 20;
constexpr size_t kMaxHead = 65536;
constexpr size_t kMaxPort = 65535;

// Reads a whole text as a number.
bool ReadNumber(std::string_view text, int base, size_t& number) {
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number, base);
  return error == std::errc() && end == text.data() + text.size();
}

}  // namespace

struct HHttpClient::Address {
  bool secure = false;
  HString host;
  std::string host_line;  // host and port, as the address names them
  uint16_t port = 0;
  std::string path = "/";  // with the query

  explicit Address(std::string_view address) {
    const size_t scheme = std::min(address.find("://"), address.size());
    secure = IsSameName(address.substr(0, scheme), "https");
    if (!secure && !IsSameName(address.substr(0, scheme), "http"))
      throw HServerException(kErrorInternal);
    address.remove_prefix(scheme + 3);
    address = address.substr(0, address.find('#'));
    const size_t end = std::min(address.find_first_of("/?"), address.size());
    SetHost(address.substr(0, end));
    SetPath(address.substr(end));
  }

 private:
  void SetHost(std::string_view text) {
    host_line = text;
    const size_t bracket = text.find(']');  // around a numeric address with colons
    const size_t colon = text.find(':', bracket == text.npos ? 0 : bracket);
    size_t number = secure ? 443 : 80;
    if (colon != text.npos) {
      if (!ReadNumber(text.substr(colon + 1), 10, number) || number > kMaxPort) {
        throw HServerException(kErrorInternal);
      }
      text = text.substr(0, colon);
    }
    port = static_cast<uint16_t>(number);
    host = bracket == text.npos ? text : text.substr(1, bracket - 1);
    if (host.IsEmpty()) throw HServerException(kErrorInternal);
    for (const char c : host) {
      if (c <= ' ' || c == 127) throw HServerException(kErrorInternal);
    }
  }

  // What no request line can hold is written in the way that addresses have for it.
  void SetPath(std::string_view text) {
    if (text.starts_with('/')) text.remove_prefix(1);
    for (const char c : text) {
      const auto code = static_cast<unsigned char>(c);
      if (code > 32 && code < 127) {
        path += c;
      } else {
        path += HString::Formatted("%%%02X", static_cast<int>(code)).View();
      }
    }
  }
};

HHttpClient::HHttpClient() { SetTimeout(kTimeout); }

HHttpResponse HHttpClient::Get(std::string_view text, std::string_view header) {
  const Address address(text);
  HHttpResponse response;
  if (!Exchange(address, header, response)) {
    response = {};
    // What is no answer was nothing that the connection could notice.
    const MailError error = GetLastError();
    response.client_error_ = error == kMailNoError ? kMailNetworkFailure : error;
  }
  Close();
  return response;
}

bool HHttpClient::Exchange(const Address& address, std::string_view header,
                           HHttpResponse& response) {
  if (!ConnectDirect(address.host, address.port) || (address.secure && !StartTls())) return false;
  const std::string request = "GET " + address.path + " HTTP/1.1\r\nHost: " + address.host_line +
                              "\r\nAccept: */*\r\nConnection: close\r\n" + std::string(header) +
                              "\r\n";
  if (!Write(request)) return false;
  std::string head;
  do {
    if (!ReadHead(head)) return false;
    const std::string_view status = std::string_view(head).substr(0, head.find("\r\n"));
    size_t code = 0;
    if (!status.starts_with("HTTP/1.") || status.size() < 12 ||
        !ReadNumber(status.substr(9, 3), 10, code)) {
      return false;
    }
    response.status_ = static_cast<int32_t>(code);
  } while (response.status_ < 200);  // the answer is still to come
  return response.status_ == 204 || response.status_ == 304 || ReadBody(head, response.body_);
}

// Up to the empty line.
bool HHttpClient::ReadHead(std::string& head) {
  head.clear();
  std::string line;
  do {
    if (!ReadLine(line) || head.size() + line.size() > kMaxHead) return false;
    head += line + "\r\n";
  } while (!line.empty());
  return head.size() > 12;
}

// Without its end.
bool HHttpClient::ReadLine(std::string& line) {
  size_t end;
  while ((end = GetInput().find('\n')) == std::string_view::npos) {
    if (GetInput().size() > kMaxHead || !Read()) return false;
  }
  line = GetInput().substr(0, end);
  if (line.ends_with('\r')) line.pop_back();
  TakeInput(end + 1);
  return true;
}

bool HHttpClient::ReadBody(std::string_view head, std::string& body) {
  if (IsSameName(FindHeaderLine(head, "Transfer-Encoding"), "chunked")) return ReadChunks(body);
  const std::string_view length = FindHeaderLine(head, "Content-Length");
  if (length.empty()) return ReadToEnd(body);
  size_t size = 0;
  return ReadNumber(length, 10, size) && ReadPiece(size, body);
}

bool HHttpClient::ReadChunks(std::string& body) {
  std::string line;
  for (size_t size = 1; size > 0;) {
    if (!ReadLine(line)) return false;
    const std::string_view digits = std::string_view(line).substr(0, line.find_first_of("; \t"));
    if (!ReadNumber(digits, 16, size) || !ReadPiece(size, body)) return false;
    if (size > 0 && (!ReadLine(line) || !line.empty())) return false;
  }
  return true;
}

bool HHttpClient::ReadPiece(size_t size, std::string& body) {
  if (size > kMaxBody - body.size()) return false;
  while (size > 0) {
    if (GetInput().empty() && !Read(false)) return false;
    const std::string_view piece = GetInput().substr(0, size);
    body += piece;
    size -= piece.size();
    TakeInput(piece.size());
  }
  return true;
}

bool HHttpClient::ReadToEnd(std::string& body) {
  do {
    if (!ReadPiece(GetInput().size(), body)) return false;
  } while (Read(false));
  return HasPeerClosed();
}

HHttpResponse HSystem::RequestWithoutCache(const HString& address) {
  return HHttpClient().Get(address.View(),
                           "Cache-Control: no-cache\r\nPragma: no-cache\r\nExpires: -1\r\n");
}

void HSystem::SetHttpErrorInfo(const HHttpResponse& response) {
  const int32_t status = response.GetStatusCode();
  SetErrorInfo(status ? HString::Formatted("HTTP_STATUS_%d", status)
                      : HString::Formatted("HTTP_CLIENT_%d",
                                           static_cast<int32_t>(response.GetClientError())));
}
