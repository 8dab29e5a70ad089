#pragma once

// Errors that keep the service from starting or going on.

#include <stdexcept>

struct XN_Exception : std::runtime_error {
  using runtime_error::runtime_error;
};

// The configuration is missing or says too little.
struct XN_ExceptionIniError : XN_Exception {
  using XN_Exception::XN_Exception;
};
