#pragma once

#include <cstdint>

#include "foundation/text/string.h"

// The texts of the installation by dotted names, such as "Logger.Mail.Delete.FID". They lie in
// "resource.ini": section "Logger.Mail.Delete", key "FID". ASCII case does not matter.

// Where the file is looked for, and where else when it is not there. It is read at first use.
void SetResourceDirectory(const HString& directory, const HString& fallback = {});

// A place in the names, whose texts are read by their last part.
class HResourceNode {
 public:
  explicit HResourceNode(const HString& name) : name_(name) {}
  // The text; "0" when there is none.
  HString GetString(const char* key) const;

 private:
  HString name_;
};

// The sentence for an error's number, from the files in "errors/" beside "resource.ini", where an
// installation's own come before those that it shares; empty without one.
HString FindErrorText(int32_t code);

// The place or the text whose name is made like printf does.
HString FindResourceText(const HString& name);
template <class... Parts>
HResourceNode FindResourceNode(const char* format, const Parts&... parts) {
  return HResourceNode(HString::Formatted(format, parts...));
}
template <class... Parts>
HString GetResourceText(const char* format, const Parts&... parts) {
  return FindResourceText(HString::Formatted(format, parts...));
}
