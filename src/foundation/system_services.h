#pragma once

#include <cstdint>

#include "foundation/string.h"

// Small services of the process that the rest of the system calls directly.

// Reverses the bytes of a value of 2, 4 or 8 bytes in place; other sizes stay as they are.
void SwapByteOrder(void* value, int32_t size);

// Waits while something that another process holds may become free.
void WaitWithMessagePump(int32_t milliseconds);

// Reads an environment variable as UTF-8 into `value` and answers its text. Null, and an empty
// `value`, when the variable is not set.
const char* GetEnvironment(const char* name, HString& value);
