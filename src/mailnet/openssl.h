#pragma once

#include <openssl/err.h>
#include <openssl/ssl.h>
#include <openssl/x509v3.h>

// The functions of the system's OpenSSL that a connection needs, under their own names. Few
// processes make one, and linked to the program the library would slow down the start of all.
struct OpenSsl {
  // Loads the library at the first call. Null when that fails; the error log says what is missing.
  static const OpenSsl* Load();

  decltype(&::ERR_clear_error) ERR_clear_error = Find("ERR_clear_error");
  decltype(&::SSL_CTX_ctrl) SSL_CTX_ctrl = Find("SSL_CTX_ctrl");
  decltype(&::SSL_CTX_free) SSL_CTX_free = Find("SSL_CTX_free");
  decltype(&::SSL_CTX_new) SSL_CTX_new = Find("SSL_CTX_new");
  decltype(&::SSL_CTX_set_default_verify_paths) SSL_CTX_set_default_verify_paths =
      Find("SSL_CTX_set_default_verify_paths");
  decltype(&::SSL_CTX_set_verify) SSL_CTX_set_verify = Find("SSL_CTX_set_verify");
  decltype(&::SSL_connect) SSL_connect = Find("SSL_connect");
  decltype(&::SSL_ctrl) SSL_ctrl = Find("SSL_ctrl");
  decltype(&::SSL_free) SSL_free = Find("SSL_free");
  decltype(&::SSL_get0_param) SSL_get0_param = Find("SSL_get0_param");
  decltype(&::SSL_get_error) SSL_get_error = Find("SSL_get_error");
  decltype(&::SSL_get_verify_result) SSL_get_verify_result = Find("SSL_get_verify_result");
  decltype(&::SSL_new) SSL_new = Find("SSL_new");
  decltype(&::SSL_read_ex) SSL_read_ex = Find("SSL_read_ex");
  decltype(&::SSL_set1_host) SSL_set1_host = Find("SSL_set1_host");
  decltype(&::SSL_set_fd) SSL_set_fd = Find("SSL_set_fd");
  decltype(&::SSL_shutdown) SSL_shutdown = Find("SSL_shutdown");
  decltype(&::SSL_write_ex) SSL_write_ex = Find("SSL_write_ex");
  decltype(&::TLS_client_method) TLS_client_method = Find("TLS_client_method");
  decltype(&::X509_VERIFY_PARAM_set1_ip_asc) X509_VERIFY_PARAM_set1_ip_asc =
      Find("X509_VERIFY_PARAM_set1_ip_asc");
  decltype(&::X509_verify_cert_error_string) X509_verify_cert_error_string =
      Find("X509_verify_cert_error_string");

 private:
  struct Symbol {
    template <class Function>
    operator Function*() const {
      return reinterpret_cast<Function*>(address);
    }
    void* address;
  };
  static Symbol Find(const char* name);
};
