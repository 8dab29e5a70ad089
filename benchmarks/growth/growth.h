#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "support/installation.h"
#include "support/phone.h"

// Does a request cost the same with few items and with many? Each application has a file here that
// fills an installation and names its requests; `growth [NAME...]` measures them as whole processes
// and prints one table.

struct Figure {
  std::string name;
  // Makes the request once, and throws when the answer is wrong.
  std::function<void()> run;
  // It grows by design: the ratio is reported, not judged.
  bool is_linear = false;
};

struct Growth {
  const char* name;
  int32_t few;
  int32_t many;
  // Fills a new installation, whose users are "taro", "hanako" and "jiro" of the group "Sales",
  // with so many items.
  std::vector<Figure> (*prepare)(Installation& site, int32_t count);
};

// `const bool kAdded = AddGrowth({"todos", 200, 200000, Prepare});`
bool AddGrowth(const Growth& growth);

// The figure of one request of that user, whose answer must show the text and be no error. The
// redirect behind a form is not followed.
Figure GetPage(const Installation& site, const std::string& account, const std::string& name,
               const std::string& query, const std::string& shown);
Figure PostForm(const Installation& site, const std::string& account, const std::string& name,
                const std::string& form);
