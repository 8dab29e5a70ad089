#pragma once

// The system's source of random bytes: good enough for keys, tokens and ids that nobody may guess.

#include <cstddef>
#include <cstdint>
#include <string>

namespace platform {

void FillRandom(void* buffer, std::size_t size);
std::uint64_t RandomNumber();

// `bytes` random bytes as twice as many lower-case hexadecimal digits.
std::string RandomHex(std::size_t bytes);

}  // namespace platform
