#pragma once

#include "foundation/request_context.h"

class HRequest;

// Tells the lower layers about the request that the server serves, as long as it lives.
class HServerContext : public HRequestContext {
 public:
  explicit HServerContext(const HRequest& request) : request_(request) { SetRequestContext(this); }
  ~HServerContext() override { SetRequestContext(nullptr); }

  int32_t GetTimeStamp() const override;
  int32_t GetUserId() const override;
  HString GetUserName() const override;
  HString GetRemoteAddress() const override;
  HString GetUserDirectory() const override;
  bool IsOperationLogEnabled() const override;
  HString GetResourceText(std::string_view name) const override;
  void WriteOutput(std::string_view text) override;
  void FlushOutput() override;

 private:
  const HRequest& request_;
};
