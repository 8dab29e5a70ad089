#pragma once

#include <memory>
#include <string_view>

#include "foundation/text/string.h"

struct OpenSsl;
struct ssl_ctx_st;
struct ssl_st;

// The client's end of TLS on a connected socket that never blocks.
class CTlsChannel {
 public:
  // What an operation came to, or the event that the socket must be waited for to go on with it.
  enum Result { kDone, kWaitToRead, kWaitToWrite, kClosed, kFailed };

  explicit CTlsChannel(int socket);
  ~CTlsChannel();

  // Shakes hands; the server must prove that it is `host`, a name or a numeric address.
  Result Start(const HString& host);
  // Why the server's certificate was refused; empty when it was not.
  const char* GetRefusal() const;
  // Both answer in `done` how many bytes they moved.
  Result Read(char* buffer, size_t size, size_t& done);
  Result Write(std::string_view data, size_t& done);
  // Tells the peer that nothing more comes.
  Result Stop();

 private:
  bool Prepare(const HString& host);
  Result Interpret(int result);

  int socket_;
  const OpenSsl* ssl_ = nullptr;
  std::unique_ptr<ssl_ctx_st, void (*)(ssl_ctx_st*)> context_;
  std::unique_ptr<ssl_st, void (*)(ssl_st*)> connection_;
};
