#include "system/password_hash.h"

#include "foundation/text/digest.h"

const HPasswordHashPolicy kMd5Passwords{"_md5", Md5Hex};
const HPasswordHashPolicy kSha256Passwords{
    "_sha256", [](std::string_view password) { return Sha256Hex(password); }};
