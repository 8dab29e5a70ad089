// What the page scripts cost a request: the list of a day as phones see it, 50 entries long.
//   ninja -C build benchmark_pages && build/benchmarks/pages

#include <benchmark/benchmark.h>

#include <filesystem>
#include <fstream>

#include "../tests/objectdb/memory_database.h"
#include "objectdb/model/container_list.h"
#include "script/page_compiler.h"
#include "script/page_file.h"
#include "script/script.h"
#include "server/answer.h"
#include "server/server.h"
#include "server/system.h"

namespace {

constexpr char kPage[] = R"(% include "inc/_head"
% set Title = "Monday"
<b>{{ Title }}</b><br>
% for Event in Store.Events
%   if Event.Private and Event.UID != UserID
<a href="{{ Link("vsEV", Event.OID) }}">{{ Event.Time }} (private)</a><br>
%   else
<a href="{{ Link("vsEV", Event.OID) }}">{{ Event.Time }} {{ Event.Title }}</a><br>
%   end
% else
Nothing to do.<br>
% end
<a href="{{ Link("vsDL", Date - 1) }}">back</a> <a href="{{ Link("vsDL", Date + 1) }}">on</a>
</body></html>
% sub Link(Page, Value)
%   return System.Server & "?a=" & a & "&p=" & Page & "&Date=" & Value
% end
)";
constexpr char kHead[] = "<html><head><title>{{ Company }}</title></head><body>\n";

class Server : public HGeneralServer {
 public:
  Server() {
    user_directory_setting_ = (std::filesystem::temp_directory_path() / "benchmark-pages").string();
    InitUserDirectory();
    const std::string folder = std::string(GetUserDirectory().View()) + "page/";
    std::filesystem::create_directories(folder + "inc");
    std::ofstream(folder + "day.html") << kPage;
    std::ofstream(folder + "inc/_head.html") << kHead;
  }
  ~Server() override { std::filesystem::remove_all(GetUserDirectory().GetText()); }
  HString GetDefaultPage() const override { return "day"; }
  HString GetPageDirectory() const override { return "page/"; }
  void ShowError(int32_t) override {}
};

class System : public HSystem {
 public:
  System() {
    auto* events = store_.NewObject<HContainerList>();
    store_.SetNamedObject(events, "Events");
    for (int32_t i = 0; i < 50; ++i) {
      HTarget* event = store_.NewObject<HTarget>();
      event->SetProperty("Title", "Meeting about the meeting");
      event->SetProperty("Time", "9:30");
      event->SetProperty("UID", i);
      event->SetProperty("Private", i % 2);
      events->Add(event);
    }
  }
  HObject* GetObject(const char* name) override {
    return IsSameName(name, "Store") ? store_.GetRoot() : nullptr;
  }

 private:
  MemoryDatabase store_;
};

void ReadPage(benchmark::State& state) {
  const Server server;
  for (auto _ : state) benchmark::DoNotOptimize(ReadPageFile("day"));
}
BENCHMARK(ReadPage);

void CompilePage(benchmark::State& state) {
  for (auto _ : state) {
    Page page;
    page.text = kPage;
    PageCompiler(page).Compile();
    benchmark::DoNotOptimize(page.code);
  }
}
BENCHMARK(CompilePage);

void RunPage(benchmark::State& state) {
  const Server server;
  System system;
  for (auto _ : state) {
    HScript::Run("day", HProperties());
    HAnswer::GetInstance().DropPage();
  }
}
BENCHMARK(RunPage);

}  // namespace
