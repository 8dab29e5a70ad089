/*
 * Serves one request in a forked child that reads its body from a file and writes its answer to
 * another, as a CGI program would through stdin and stdout. The parent waits for the child and
 * reads the answer back.
 */
#include "request_process.h"

#include "foundation/exception.h"
#include "server/arguments.h"

namespace {

const Pages* served_pages = nullptr;

void RunPage(const HString& page, const HProperties& variables) {
  const auto found = served_pages->find(page.GetText());
  if (found == served_pages->end()) throw HServerException(302);
  found->second(variables);
}

}  // namespace

void TestServer::InitPage() { page_ = HCGIArgs::GetInstance().GetValue("p").GetString(); }

std::string Serve(const UserDirectory& directory, const Request& request, const Pages& pages) {
  const std::string input = directory.Path() + "stdin";
  const std::string output = directory.Path() + "stdout";
  std::ofstream(input, std::ios::binary) << request.body;
  const pid_t child = fork();
  if (child == 0) {
    if (!std::freopen(input.c_str(), "rb", stdin) || !std::freopen(output.c_str(), "wb", stdout)) {
      _exit(2);
    }
    // Without a method none of these variables is set here, and the request is a command line.
    if (!request.method.empty()) {
      setenv("REQUEST_METHOD", request.method.c_str(), 1);
      setenv("QUERY_STRING", request.query.c_str(), 1);
      setenv("CONTENT_LENGTH", std::to_string(request.body.size()).c_str(), 1);
      setenv("CONTENT_TYPE", request.type.c_str(), 1);
      setenv("HTTP_HOST", "phone.example", 1);
      setenv("SCRIPT_NAME", "/cgi/mobigate.exe", 1);
    }
    // These come last so that a test can replace a default, such as CONTENT_LENGTH.
    for (const auto& [name, value] : request.variables) setenv(name.c_str(), value.c_str(), 1);
    RegisterObjectDatabaseClasses();
    served_pages = &pages;
    SetPageRunner({RunPage, nullptr});
    {
      TestServer server(directory);
      HSystem system;
      std::vector<std::string> words = request.words;
      words.insert(words.begin(), "mobigate");
      std::vector<char*> arguments;
      for (std::string& word : words) arguments.push_back(word.data());
      server.Run(static_cast<int>(arguments.size()), arguments.data());
    }
    std::fflush(stdout);
    // _exit skips the exit handlers and static destructors copied from the parent, and it does not
    // flush stdio, hence the fflush before it.
    _exit(0);
  }
  int status = 0;
  waitpid(child, &status, 0);
  if (status != 0) return "the process failed";
  return directory.Read("stdout");
}
