#pragma once

#include <cstdint>
#include <list>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

#include "foundation/memory_pool.h"
#include "foundation/values/named_table.h"
#include "foundation/values/vector.h"
#include "script/page.h"
#include "script/page_names.h"
#include "script/page_objects.h"
#include "server/absent_stores.h"

// Carries out one page with all that it includes.
class PageRun {
 public:
  // `failure` learns where the page failed and, for faults of the page itself, why; then the nearest
  // few calls that led there, since most pages are refused by the same line of their kit.
  PageRun(PageNames& names, HString& failure) : names_(names), failure_(failure) {}

  // Compiles the text of the page before it writes anything.
  void Run(const HString& name, std::string text) { RunPage(Compile(name, std::move(text))); }

 private:
  struct Sub {
    Page* page = nullptr;
    Page::Sub* sub = nullptr;
  };

  // How things stood before a "try".
  struct Try {
    uint32_t next;
    size_t stack_size;
    size_t walks;
    size_t output_size;
    OptionalReading reading = {};
  };

  Page& Compile(const HString& name, std::string text);
  // A page that another one includes; compiled at its first use.
  Page& Load(const HString& name);
  // The first instruction of a sub, which is compiled at its first call.
  uint32_t LoadSub(const Sub& sub);
  template <class Work>
  void CompileWith(Page& page, const Work& work);

  // These answer false when the page has stopped.
  bool Include(const HString& name);
  bool RunFrom(const Page& page, uint32_t next);
  bool RunSteps(const Page& page, uint32_t& next);
  bool RunPage(Page& page);
  bool CallSub(const char* name, uint32_t argument_count);

  // Kits bring over a hundred subs, each under its name in the text of its page.
  struct NameHash {
    size_t operator()(std::string_view name) const {
      size_t hash = name.size();
      for (const char letter : name)
        hash = hash * 31 + (static_cast<unsigned char>(letter) | 0x20u);
      return hash;
    }
  };
  struct SameName {
    bool operator()(std::string_view a, std::string_view b) const { return IsSameName(a, b); }
  };

  // Everything but what decides what comes next.
  void Do(const Page& page, const Instruction& step);
  void BeginWalk();
  void BeginTry(uint32_t next);
  // Takes back what the innermost "try" has written and answers where the page goes on.
  uint32_t LeaveOut(const HException& error);
  void CallMethod(const char* name, uint32_t argument_count);
  void JoinTexts();
  Ordering Compare();
  void SetTruth(bool truth) { hand_ = HValue(truth ? 1 : 0); }
  HObject& PopObject(const char* name);
  PageValue Pop();

  void NoteFailure(const Page& page, uint32_t line, const HString& reason);

  PageNames& names_;
  HString& failure_;
  int32_t callers_ = 0;  // how many it names
  std::vector<std::unique_ptr<Page>> pages_;
  std::unordered_map<std::string_view, Sub, NameHash, SameName,
                     HPoolAllocator<std::pair<const std::string_view, Sub>>>
      subs_{256};
  PageValue hand_;
  std::vector<KeptValue> stack_;
  std::vector<ListWalk> walks_;
  std::list<Try> tries_;
  HArgs arguments_;
  int32_t depth_ = 0;
};
