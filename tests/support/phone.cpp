#include "support/phone.h"

#include <algorithm>
#include <cstdlib>
#include <ctime>
#include <sstream>

#include "foundation/text/charset.h"
#include "foundation/text/text_functions.h"

namespace {

std::string FindBetween(const std::string& text, const std::string& begin, const std::string& end) {
  const size_t start = text.find(begin);
  if (start == std::string::npos) return "";
  const size_t from = start + begin.size();
  return text.substr(from, std::min(text.find_first_of(end, from), text.size()) - from);
}

}  // namespace

Answer ReadAnswer(const std::string& text) {
  Answer answer;
  const size_t end = text.find("\r\n\r\n");
  std::istringstream head(text.substr(0, end));
  for (std::string line; std::getline(head, line);) {
    if (line.ends_with('\r')) line.pop_back();
    const size_t colon = line.find(": ");
    if (colon != std::string::npos)
      answer.head.emplace(line.substr(0, colon), line.substr(colon + 2));
  }
  const std::string status = answer.GetHead("Status");
  if (!status.empty()) answer.status = std::stoi(status);
  answer.error = std::atoi(answer.GetHead("X-Tarvex-Error").c_str());
  if (end != std::string::npos) answer.bytes = text.substr(end + 4);
  answer.page = ShiftJisToUtf8(answer.bytes).GetText();
  return answer;
}

std::string Answer::GetHead(const std::string& name) const {
  const auto line = head.find(name);
  return line == head.end() ? "" : line->second;
}

std::string Encode(const std::string& text) { return UrlEncodeForm(text).GetText(); }

std::map<std::string, std::string> Phone::MakeEnvironment(const std::string& method) const {
  std::map<std::string, std::string> environment = {
      {"X_TARVEX_PLEXON_USER_DIR", installation_->GetPath()},
      {"REQUEST_METHOD", method},
      {"HTTP_HOST", "phone.example"},
      {"SCRIPT_NAME", "/mobigate.exe"},
  };
  if (!user_agent_.empty()) environment["HTTP_USER_AGENT"] = user_agent_;
  for (const auto& [name, value] : cookies) {
    std::string& line = environment["HTTP_COOKIE"];
    line += (line.empty() ? "" : "; ") + name + "=" + value;
  }
  return environment;
}

std::string Phone::AddSession(const std::string& values) const {
  return session.empty() ? values : values + (values.empty() ? "a=" : "&a=") + session;
}

RunningProgram Phone::Start(const std::string& method, const std::string& values,
                            std::vector<std::string> words) const {
  words.push_back(GetProgram("mobigate"));
  const std::string query = AddSession(values);
  std::map<std::string, std::string> environment = MakeEnvironment(method);
  if (method == "POST") {
    const std::string form = query + "&_End=1";  // the last field of a page's form
    environment["CONTENT_TYPE"] = "application/x-www-form-urlencoded";
    environment["CONTENT_LENGTH"] = std::to_string(form.size());
    return RunningProgram(words, environment, form);
  }
  environment["QUERY_STRING"] = query;
  return RunningProgram(words, environment, "");
}

Answer Phone::Send(const std::string& method, const std::string& values) {
  return Receive(Start(method, values));
}

Answer Phone::Upload(const std::string& form, const std::vector<SentFile>& files) {
  const std::string boundary = "--boundary-of-the-parts";
  std::string body;
  for (const SentFile& file : files) {
    const std::string name = file.name.empty() ? "" : "; filename=\"" + file.name + "\"";
    body += "--" + boundary + "\r\nContent-Disposition: form-data; name=\"" + file.field + "\"" +
            name + "\r\n\r\n" + file.bytes + "\r\n";
  }
  body += "--" + boundary + "\r\nContent-Disposition: form-data; name=\"_End\"\r\n\r\n1\r\n";
  body += "--" + boundary + "--\r\n";
  std::map<std::string, std::string> environment = MakeEnvironment("POST");
  environment["QUERY_STRING"] = AddSession(form + "&UseIFrame=1");
  environment["CONTENT_TYPE"] = "multipart/form-data; boundary=" + boundary;
  environment["CONTENT_LENGTH"] = std::to_string(body.size());
  return Follow(Receive(RunningProgram({GetProgram("mobigate")}, environment, body)));
}

Answer Phone::Receive(RunningProgram program) {
  const Answer answer = ReadAnswer(program.Wait());
  for (auto [line, end] = answer.head.equal_range("Set-Cookie"); line != end; ++line) {
    const std::string& cookie = line->second;
    const size_t equals = cookie.find('=');
    const std::string name = cookie.substr(0, equals);
    cookies[name] = FindBetween(cookie, "=", ";");
    if (cookie.find("1970") != std::string::npos) cookies.erase(name);
    std::tm expiry{};
    if (strptime(FindBetween(cookie, "expires=", ";").c_str(), "%a, %d %b %Y %H:%M:%S", &expiry))
      cookie_ends[name] = timegm(&expiry);
  }
  std::string next = FindBetween(answer.page + answer.GetHead("Location"), "?a=", "&\"");
  if (next.empty()) next = FindBetween(answer.page, "name=\"a\" value=\"", "\"");
  if (!next.empty()) session = next;
  return answer;
}

Answer Phone::Follow(Answer answer) {
  for (int i = 0; i < 4 && answer.status == 302; ++i) {
    const std::string address = answer.GetHead("Location");
    session.clear();  // the address carries it
    answer = Send("GET", address.substr(address.find('?') + 1));
  }
  return answer;
}

Answer Phone::Get(const std::string& query) { return Follow(Send("GET", query)); }
Answer Phone::Post(const std::string& form) { return Follow(Send("POST", form)); }

Answer Phone::LogIn(const std::string& account, const std::string& password) {
  session.clear();
  return Post("p=Login&r=Plexon&_Login=1&_Name=" + account + "&Password=" + password);
}
