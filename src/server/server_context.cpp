#include "server/server_context.h"

#include "objectdb/model/target.h"
#include "server/paths.h"
#include "server/request.h"
#include "server/resources.h"
#include "server/response.h"
#include "server/system.h"

int32_t HServerContext::GetTimeStamp() const { return GetCurrentSystem().GetRequestTime(); }

int32_t HServerContext::GetUserId() const {
  const HTarget* user = GetCurrentSystem().GetLoginUser();
  return user ? static_cast<int32_t>(user->GetOID()) : 0;
}

HString HServerContext::GetUserName() const {
  HTarget* user = GetCurrentSystem().GetLoginUser();
  return user ? user->GetProperty("Name").GetString() : HString();
}

HString HServerContext::GetRemoteAddress() const {
  HString address;
  request_.GetRemoteAddress(address);
  return address;
}

HString HServerContext::GetUserDirectory() const { return ::GetUserDirectory(); }

bool HServerContext::IsOperationLogEnabled() const { return !request_.IsHosted(); }

HString HServerContext::GetResourceText(std::string_view name) const {
  return ::GetResourceText("%s", name);
}

void HServerContext::WriteOutput(std::string_view text) { ::WriteOutput(text); }

void HServerContext::FlushOutput() { FlushOutputBuffer(); }
