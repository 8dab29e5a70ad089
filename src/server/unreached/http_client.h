#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "foundation/text/string.h"
#include "mailnet/socket_io.h"

// What a web server answered.
class HHttpResponse {
 public:
  // 0 when there was no answer, or none that is whole. GetClientError then tells why.
  int32_t GetStatusCode() const { return status_; }
  // The body as it was sent, up to 16 MiB.
  const std::string& GetBody() const { return body_; }
  MailError GetClientError() const { return client_error_; }

 private:
  friend class HHttpClient;
  int32_t status_ = 0;
  std::string body_;
  MailError client_error_ = kMailNoError;
};

// Fetches a page from a web server. With https, the server must prove who it is.
class HHttpClient : private CSocketIO {
 public:
  HHttpClient();

  // `header` is whole lines, each with its end. kErrorInternal for an address that is neither http
  // nor https.
  HHttpResponse Get(std::string_view address, std::string_view header);

 private:
  struct Address;
  bool Exchange(const Address& address, std::string_view header, HHttpResponse& response);
  bool ReadHead(std::string& head);
  bool ReadLine(std::string& line);
  bool ReadBody(std::string_view head, std::string& body);
  bool ReadChunks(std::string& body);
  bool ReadPiece(size_t size, std::string& body);
  bool ReadToEnd(std::string& body);
};
