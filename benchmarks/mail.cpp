// How a mail of 20 MB with attachments is taken apart, beside Python's parser with the same mail.
// The memory is the most that was held at once, as a multiple of the mail's size, the mail
// included.

#include <benchmark/benchmark.h>
#include <malloc.h>

#include <cstdio>
#include <fstream>
#include <string>

#include "mailnet/mime_entity.h"
#include "mailnet/outgoing_message.h"

namespace {

// A line of what the system knows of this process's memory, in bytes.
double GetMemory(const std::string& name) {
  std::ifstream status("/proc/self/status");
  for (std::string line; std::getline(status, line);)
    if (line.starts_with(name)) return std::stod(line.substr(name.size() + 1)) * 1024;
  return 0;
}

std::string MakeMail() {
  COutgoingMessage message;
  message.SetFrom("山田 花子 <hanako@example.jp>");
  message.SetSubject("山の写真");
  std::string text;
  for (int i = 0; i < 2000; ++i) text += "写真を送ります。 line " + std::to_string(i) + "\n";
  message.SetBody(text, "text/plain");
  for (int i = 0; i < 5; ++i) {
    std::string photo(3 << 20, '\0');
    for (size_t j = 0; j < photo.size(); ++j) photo[j] = static_cast<char>(j * j >> 7);
    message.AddAttachment(std::move(photo), "image/jpeg", "写真.jpg");
  }
  std::string mail;
  message.WriteMessage("localhost", [&mail](std::string_view piece) {
    mail += piece;
    return true;
  });
  mail.shrink_to_fit();
  return mail;
}

void ReadMail(benchmark::State& state) {
  const std::string mail = MakeMail();
  for (auto _ : state) {
    state.PauseTiming();
    malloc_trim(0);
    std::ofstream("/proc/self/clear_refs") << 5;  // forgets the peak
    const double before = GetMemory("VmRSS");
    state.ResumeTiming();
    CMIMEEntity entity;
    entity.Load(mail);
    benchmark::DoNotOptimize(entity.GetHeader("Subject"));
    for (CMIMEEntity& part : entity.GetParts()) {
      std::string body;
      if (part.GetParameterValue("Content-Disposition", "filename")) {
        part.GetRawBody(body);
      } else {
        part.GetDecodedBody(body);
      }
      benchmark::DoNotOptimize(body);
    }
    state.PauseTiming();
    state.counters["memory"] = (GetMemory("VmHWM") - before) / static_cast<double>(mail.size());
    state.ResumeTiming();
  }
  state.SetBytesProcessed(state.iterations() * static_cast<int64_t>(mail.size()));
}
BENCHMARK(ReadMail)->Unit(benchmark::kMillisecond);

void ReadMailWithPython(benchmark::State& state) {
  char path[] = "/tmp/mail-XXXXXX";
  std::FILE* file = fdopen(mkstemp(path), "wb");
  const std::string mail = MakeMail();
  std::fwrite(mail.data(), 1, mail.size(), file);
  std::fclose(file);
  const std::string command =
      std::string(
          "/usr/bin/python3 -c '"
          "import email, sys, time\n"
          "from email import policy\n"
          "data = open(sys.argv[1], \"rb\").read()\n"
          "start = time.perf_counter()\n"
          "mail = email.message_from_bytes(data, policy=policy.default)\n"
          "mail[\"Subject\"]\n"
          "[(part.get_filename(), part.get_payload(decode=True)) for part in mail.walk()]\n"
          "print(time.perf_counter() - start)' ") +
      path;
  for (auto _ : state) {
    std::FILE* output = popen(command.c_str(), "r");
    double seconds = 0;
    if (std::fscanf(output, "%lf", &seconds) != 1) state.SkipWithError("Python failed");
    pclose(output);
    state.SetIterationTime(seconds);
  }
  std::remove(path);
}
BENCHMARK(ReadMailWithPython)->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(3);

}  // namespace
