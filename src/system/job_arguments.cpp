#include "system/job_arguments.h"

#include <algorithm>
#include <string_view>
#include <vector>

#include "foundation/error_codes.h"
#include "foundation/values/named_table.h"
#include "foundation/values/vector.h"
#include "script/page_error.h"
#include "server/arguments.h"
#include "server/server.h"

namespace {

// The server takes these itself: the stores that a page writes or reads.
constexpr std::string_view kServersOwn[] = {"rw", "r", "rall"};

struct Word {
  explicit Word(std::string_view word)
      : name(word.substr(0, word.find('='))), rest(word.substr(name.size())) {}
  bool Names(std::string_view other) const { return IsSameName(name, other); }

  std::string_view name;
  std::string_view rest;  // "=" and the value, or nothing
};

}  // namespace

void CheckJobArguments(const HArgs& access) {
  std::vector<HString> taken;
  for (int32_t i = 1; i < access.GetCount(); ++i) taken.push_back(access[i].GetString());

  const std::span<char* const> words = GetCurrentServer().GetCommandLine();
  auto each = std::ranges::find_if(words, [](const char* word) { return Word(word).Names("p"); });
  if (each == words.end()) return;
  while (++each != words.end()) {
    const Word word(*each);
    if (std::ranges::any_of(kServersOwn, [&](auto name) { return word.Names(name); })) continue;
    const auto found = std::ranges::find_if(
        taken, [&](const HString& name) { return word.Names(Word(name.View()).name); });
    if (found == taken.end()) {
      throw PageError(kErrorBadValue, HString::Formatted("unexpected %s", word.name));
    }
    if (word.rest.size() <= 1) {
      if (word.rest.empty() || Word(found->View()).rest.empty()) {
        throw PageError(kErrorBadValue, HString::Formatted("%s is empty", word.name));
      }
      HCGIArgs::GetInstance().SetValue(word.name, "");
    }
    taken.erase(found);
  }
}
