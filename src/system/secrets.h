#pragma once

#include "foundation/text/string.h"

// Secrets that the system must be able to read again, such as the passwords of mail accounts, are
// sealed with the installation's own key. The key lies outside the data, in
// "xn5p/installation.key", so that a copy of the data gives nothing away.

// The text as it may be stored; an empty text stays empty.
HString SealSecret(const HString& text);
// The text that was sealed. One that was stored before there was a seal comes back as it is; what
// does not open is empty, and the error log says so.
HString OpenSecret(const HString& stored);

// The same for a text that a link carries to a browser and back. Nothing that was stored opens in
// this way, and what does not open is empty.
HString SealForLink(const HString& text);
HString OpenFromLink(const HString& sealed);

// 64 hexadecimal digits that only this installation can make of a text. Different purposes give
// different digits.
HString KeyedDigest(const char* purpose, const HString& text);
