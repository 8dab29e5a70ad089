#include "mailnet/tls_channel.h"

#include "mailnet/openssl.h"

CTlsChannel::CTlsChannel(int socket)
    : socket_(socket), context_(nullptr, nullptr), connection_(nullptr, nullptr) {}

CTlsChannel::~CTlsChannel() = default;

bool CTlsChannel::Prepare(const HString& host) {
  ssl_ = OpenSsl::Load();
  if (!ssl_) return false;
  context_ = {ssl_->SSL_CTX_new(ssl_->TLS_client_method()), ssl_->SSL_CTX_free};
  if (!context_ || ssl_->SSL_CTX_set_default_verify_paths(context_.get()) != 1) return false;
  ssl_->SSL_CTX_set_verify(context_.get(), SSL_VERIFY_PEER, nullptr);
  ssl_->SSL_CTX_ctrl(context_.get(), SSL_CTRL_MODE,
                     SSL_MODE_ENABLE_PARTIAL_WRITE | SSL_MODE_ACCEPT_MOVING_WRITE_BUFFER, nullptr);

  connection_ = {ssl_->SSL_new(context_.get()), ssl_->SSL_free};
  SSL* const connection = connection_.get();
  if (!connection || ssl_->SSL_set_fd(connection, socket_) != 1) return false;
  const char* const name = host.GetText();
  if (ssl_->X509_VERIFY_PARAM_set1_ip_asc(ssl_->SSL_get0_param(connection), name) == 1) return true;
  return ssl_->SSL_set1_host(connection, name) == 1 &&
         ssl_->SSL_ctrl(connection, SSL_CTRL_SET_TLSEXT_HOSTNAME, TLSEXT_NAMETYPE_host_name,
                        const_cast<char*>(name)) == 1;
}

CTlsChannel::Result CTlsChannel::Start(const HString& host) {
  if (!connection_ && !Prepare(host)) return kFailed;
  ssl_->ERR_clear_error();
  return Interpret(ssl_->SSL_connect(connection_.get()));
}

const char* CTlsChannel::GetRefusal() const {
  const long result = connection_ ? ssl_->SSL_get_verify_result(connection_.get()) : X509_V_OK;
  return result == X509_V_OK ? "" : ssl_->X509_verify_cert_error_string(result);
}

CTlsChannel::Result CTlsChannel::Read(char* buffer, size_t size, size_t& done) {
  ssl_->ERR_clear_error();
  return Interpret(ssl_->SSL_read_ex(connection_.get(), buffer, size, &done));
}

CTlsChannel::Result CTlsChannel::Write(std::string_view data, size_t& done) {
  ssl_->ERR_clear_error();
  return Interpret(ssl_->SSL_write_ex(connection_.get(), data.data(), data.size(), &done));
}

CTlsChannel::Result CTlsChannel::Stop() {
  ssl_->ERR_clear_error();
  const int result = ssl_->SSL_shutdown(connection_.get());
  return result == 0 ? kDone : Interpret(result);  // 0: the peer has not said the same yet
}

CTlsChannel::Result CTlsChannel::Interpret(int result) {
  if (result == 1) return kDone;
  switch (ssl_->SSL_get_error(connection_.get(), result)) {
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
