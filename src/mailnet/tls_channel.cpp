#include "mailnet/tls_channel.h"

#include <openssl/err.h>
#include <openssl/ssl.h>
#include <openssl/x509v3.h>
#include <sys/socket.h>

#include <cerrno>

namespace {

int GetSocket(BIO* bio) { return static_cast<int>(reinterpret_cast<intptr_t>(BIO_get_data(bio))); }

// Passes on what a call on the socket answered.
int Report(BIO* bio, ssize_t result, void (*set_retry)(BIO*)) {
  BIO_clear_retry_flags(bio);
  if (result < 0 && (errno == EAGAIN || errno == EINTR)) set_retry(bio);
  return static_cast<int>(result);
}

int WriteSocket(BIO* bio, const char* data, int size) {
  return Report(bio, send(GetSocket(bio), data, size, MSG_NOSIGNAL),
                [](BIO* b) { BIO_set_retry_write(b); });
}

int ReadSocket(BIO* bio, char* data, int size) {
  return Report(bio, recv(GetSocket(bio), data, size, 0), [](BIO* b) { BIO_set_retry_read(b); });
}

long ControlSocket(BIO*, int command, long, void*) { return command == BIO_CTRL_FLUSH; }

// The library's own way to a socket raises a signal when the peer has gone.
BIO* OpenSocketBio(int socket) {
  static BIO_METHOD* const method = [] {
    BIO_METHOD* made = BIO_meth_new(BIO_get_new_index() | BIO_TYPE_SOURCE_SINK, "socket");
    BIO_meth_set_write(made, WriteSocket);
    BIO_meth_set_read(made, ReadSocket);
    BIO_meth_set_ctrl(made, ControlSocket);
    return made;
  }();
  BIO* bio = BIO_new(method);
  BIO_set_data(bio, reinterpret_cast<void*>(static_cast<intptr_t>(socket)));
  BIO_set_init(bio, 1);
  return bio;
}

}  // namespace

CTlsChannel::CTlsChannel(int socket)
    : socket_(socket), context_(nullptr, SSL_CTX_free), connection_(nullptr, SSL_free) {}

CTlsChannel::~CTlsChannel() = default;

bool CTlsChannel::Prepare(const HString& host) {
  context_.reset(SSL_CTX_new(TLS_client_method()));
  if (!context_ || SSL_CTX_set_default_verify_paths(context_.get()) != 1) return false;
  SSL_CTX_set_verify(context_.get(), SSL_VERIFY_PEER, nullptr);
  SSL_CTX_set_mode(context_.get(),
                   SSL_MODE_ENABLE_PARTIAL_WRITE | SSL_MODE_ACCEPT_MOVING_WRITE_BUFFER);

  connection_.reset(SSL_new(context_.get()));
  if (!connection_) return false;
  BIO* bio = OpenSocketBio(socket_);
  SSL_set_bio(connection_.get(), bio, bio);

  if (X509_VERIFY_PARAM_set1_ip_asc(SSL_get0_param(connection_.get()), host.GetText()) == 1)
    return true;
  return SSL_set1_host(connection_.get(), host.GetText()) == 1 &&
         SSL_set_tlsext_host_name(connection_.get(), host.GetText()) == 1;
}

CTlsChannel::Result CTlsChannel::Start(const HString& host) {
  if (!connection_ && !Prepare(host)) return kFailed;
  ERR_clear_error();
  return Interpret(SSL_connect(connection_.get()));
}

const char* CTlsChannel::GetRefusal() const {
  const long result = connection_ ? SSL_get_verify_result(connection_.get()) : X509_V_OK;
  return result == X509_V_OK ? "" : X509_verify_cert_error_string(result);
}

CTlsChannel::Result CTlsChannel::Read(char* buffer, size_t size, size_t& done) {
  ERR_clear_error();
  return Interpret(SSL_read_ex(connection_.get(), buffer, size, &done));
}

CTlsChannel::Result CTlsChannel::Write(std::string_view data, size_t& done) {
  ERR_clear_error();
  return Interpret(SSL_write_ex(connection_.get(), data.data(), data.size(), &done));
}

CTlsChannel::Result CTlsChannel::Stop() {
  ERR_clear_error();
  const int result = SSL_shutdown(connection_.get());
  return result == 0 ? kDone : Interpret(result);  // 0: the peer has not said the same yet
}

CTlsChannel::Result CTlsChannel::Interpret(int result) {
  if (result == 1) return kDone;
  switch (SSL_get_error(connection_.get(), result)) {
    case SSL_ERROR_WANT_READ:
      return kWaitToRead;
    case SSL_ERROR_WANT_WRITE:
      return kWaitToWrite;
    case SSL_ERROR_ZERO_RETURN:
      return kClosed;
    default:
      return kFailed;
  }
}
