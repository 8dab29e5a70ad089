#pragma once

#include <cstdint>
#include <vector>

#include "server/arguments.h"

// The request's argument of that name; empty when it was not sent.
inline HValue GetSent(const char* name) { return HCGIArgs::GetInstance().GetValue(name); }
inline HString GetSentText(const char* name) { return GetSent(name).GetString(); }
inline uint32_t GetSentId(const char* name) { return GetSent(name).GetDWord(); }

// The arguments of that name that are numbers, in their order.
std::vector<uint32_t> GetSentIds(const char* name, HCGIArgs& arguments = HCGIArgs::GetInstance());
