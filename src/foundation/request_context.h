#pragma once

#include <cstdint>
#include <string_view>

#include "foundation/string.h"

// What this floor wants to know of the request that it works for, and where a page's output goes.
// The page server answers it; before there is one, and in tools and tests, the defaults hold.
class HRequestContext {
 public:
  virtual ~HRequestContext() = default;

  // The moment of the request as a time stamp, the same throughout. By default the time now.
  virtual int32_t GetRequestTime() const;

  // The id of the logged-in user, 0 for nobody, and that user's name.
  virtual uint32_t GetUserId() const { return 0; }
  virtual HString GetUserName() const { return HString(); }

  // Where the request comes from, as the server's settings have it. Empty by default.
  virtual HString GetRemoteAddress() const { return HString(); }

  // Whether the server lets operations be logged at all.
  virtual bool IsOperationLogOn() const { return true; }

  // A text of the installation's resources by its key, such as "Logger.Mail.Send"; "0" for a
  // missing one.
  virtual HString GetResourceText(std::string_view /*key*/) const { return "0"; }

  // Adds UTF-8 text to the page's output, in the charset of the page. By default it goes to
  // standard output as it is.
  virtual void WriteOutput(std::string_view text);

  // Sends what output is held back and holds none from now on, for those who write bytes to
  // standard output themselves.
  virtual void EndOutputBuffering();
};

// The context of this process's request.
HRequestContext& GetRequestContext();

// Puts another context in place, which must live until the next call; null brings the defaults
// back.
void SetRequestContext(HRequestContext* context);
