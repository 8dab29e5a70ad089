#pragma once

#include <cstdint>
#include <string_view>

#include "foundation/text/string.h"

// What this layer asks of the request that the process serves. The page server derives its own and
// registers it at start-up; without one, as in tests and tools, the answers are those given here.
class HRequestContext {
 public:
  HRequestContext() = default;
  HRequestContext(const HRequestContext&) = delete;
  HRequestContext& operator=(const HRequestContext&) = delete;
  virtual ~HRequestContext();

  // The moment that the whole request goes by.
  virtual int32_t GetTimeStamp() const;

  // The user who is logged in; id 0 and no name for nobody.
  virtual int32_t GetUserId() const { return 0; }
  virtual HString GetUserName() const { return HString(); }

  // The client's address; empty when unknown.
  virtual HString GetRemoteAddress() const;

  // The directory that holds "xn5", with a separator at its end; empty when there is none.
  virtual HString GetUserDirectory() const { return HString(); }

  // Whether operations of users are logged at all.
  virtual bool IsOperationLogEnabled() const { return true; }

  // The text of a dotted resource name, "0" when there is none.
  virtual HString GetResourceText(std::string_view) const { return HString("0"); }

  // Adds UTF-8 text to the answer.
  virtual void WriteOutput(std::string_view text);

  // Finishes the request and sends the answer held so far, because its rest is written straight to
  // standard output.
  virtual void FlushOutput();
};

// The registered context, or the default one. Never null.
HRequestContext& GetRequestContext();

// Null returns to the default one. The context must outlive its registration.
void SetRequestContext(HRequestContext* context);
