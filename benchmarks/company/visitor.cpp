/*
 * Plays one user who reads pages and sends forms, and keeps a record of what the servers answered.
 * LogIn must come first, since it obtains the session that Ask puts before each target. Work then
 * alternates between Read and Write, whose requests all go through Ask, which counts, times and
 * judges them into visit_. Write adds a promise once all forms of a writing were served, and
 * FindTitles can later collect the titles that a list really shows. The stream operators carry a
 * visit as text, so both must agree on order and tags.
 */
#include "visitor.h"

#include <iomanip>
#include <regex>

#include "apps/mailer/settings.h"
#include "foundation/values/date_time.h"
#include "objectdb/model/target.h"

namespace {

constexpr int32_t kReadsPerForm = 9;
// FindTitles builds its pattern from this, so titles made by Write and titles searched for stay in
// step.
constexpr char kTitleStart[] = "Load-";

// A page, and the kind of link on it that is followed next. "{...}" is filled in by Expand.
struct Reading {
  const char* page;
  // The beginning of the link's target; null when no link is followed.
  const char* item = nullptr;
};

// Read draws each row with equal chance, so a repeated row weighs more: "i" comes up in 3 of 19
// draws. The "&" behind "address/person" keeps out links to "address/persons".
constexpr Reading kReadings[] = {
    {"i"},
    {"i"},
    {"i"},
    {"schedule/day", "schedule/event"},
    {"schedule/day", "schedule/event"},
    {"schedule/week"},
    {"schedule/group"},
    {"folders/list", "messages/view"},
    {"folders/list", "messages/view"},
    {"board/list", "board/view"},
    {"mail/folder&FID=Inbox", "mail/read"},
    {"todos/list"},
    {"address/persons&BID=0&Head=2", "address/person&"},
    {"files/index", "files/folder"},
    {"workflow/box&Box=Sent", "workflow/view"},
    {"projects/index", "projects/view"},
    {"reports/index", "reports/view"},
    {"db/list&DID={library}", "db/record"},
    {"notify/list"},
};

// The forms that store one thing, and the list that then shows its title.
struct Writing {
  // Sent in this order; the first that is not served ends the writing.
  std::vector<const char*> forms;
  const char* list;
  bool is_for_colleague = false;
};

// Each name in braces must be a key of the visitor's values, or Expand throws.
const Writing kWritings[] = {
    {{"todos/edit&Save=1&Priority=2&Name={title}"}, "todos/list"},
    {{"messages/write&Send=1&UID={colleague}&Subject={title}&Data=text"}, "folders/list", true},
    {{"messages/follow&Save=1&BC=1&BID={entry}&Data={title}"}, "board/view&BID={entry}"},
    {{"db/comment&Save=1&DID={library}&RID={record}&NewComment={title}"},
     "db/comment&DID={library}&RID={record}"},
    {{"mail/write&Send=1&MailAccountID={account}&To={address}&Subject={title}&Data=text"},
     "mail/folder&FID=Sent"},
    {{"schedule/dates&Next=1&SID={colleague}&SetDate.Year={year}&SetDate.Month=1&SetDate.Day=9",
      "schedule/texts&Next=1&Detail={title}", "schedule/confirm&Save=1"},
     "schedule/day&Date=da.{year}.1.9",
     true},
    {{"workflow/compose&Next=1&ID={form}&Subject={title}", "workflow/send&Send=1&DRKey={form}-"},
     "workflow/box&Box=Sent"},
    {{"reports/start&Discard=1",  // what a killed request has left
      "reports/write&Next=1&Subject={title}&{items}&SetDate.Year={year}&SetDate.Month=1&"
      "SetDate.Day=9",
      "reports/confirm&Save=1"},
     "reports/index&Box=Sent"},
};

using Values = std::map<std::string, std::string>;

// With year 2030, "da.{year}.1.9" becomes "da.2030.1.9". The search starts again from the front
// after each replacement, so a value must not contain its own name in braces, or the loop would
// not end. An unknown name throws std::out_of_range.
std::string Expand(std::string text, const Values& values) {
  for (size_t open; (open = text.find('{')) != text.npos;) {
    const size_t length = text.find('}', open) - open;
    text.replace(open, length + 1, values.at(text.substr(open + 1, length - 1)));
  }
  return text;
}

// The targets of the links that stand behind that text and begin with the other.
std::vector<std::string> FindLinks(const std::string& page, const std::string& before,
                                   const std::string& beginning) {
  std::vector<std::string> targets;
  for (size_t at = 0; (at = page.find(before, at)) != page.npos; ++at) {
    const size_t start = page.find("&amp;p=", at);
    // The marker "&amp;p=" has 7 characters, and the target begins right behind it.
    if (start == page.npos || page.compare(start + 7, beginning.size(), beginning) != 0) continue;
    std::string target = page.substr(start + 7, page.find_first_of("\"#", start) - start - 7);
    // Turns "&amp;" into "&". Stepping past the ampersand before erasing "amp;" keeps the result
    // from being decoded a second time.
    for (size_t amp = 0; (amp = target.find("&amp;", amp)) != target.npos;) target.erase(++amp, 4);
    targets.push_back(target);
  }
  return targets;
}

// The order matters: an error or the log-in page is a refusal whatever the status. A redirect
// counts as served. A complete page with status 200 serves a GET, but after a POST it means that
// the form was not accepted. Everything else, including status 0 and a page without its end,
// counts as cut off.
Exchange::Outcome Judge(const std::string& method, const Answer& answer) {
  if (answer.error || answer.Shows("name=\"_Login\"")) return Exchange::kRefused;
  if (answer.status == 302) return Exchange::kServed;
  if (answer.status != 200 || !answer.Shows("</html>")) return Exchange::kCutOff;
  return method == "GET" ? Exchange::kServed : Exchange::kRefused;
}

}  // namespace

// The colleague is the next in the crowd, and the last one's is the first: of 50, number 49 gets
// 0. The number also seeds the random choices, so a visitor draws the same sequence in each run.
Visitor::Visitor(const Servers& servers, const Company& company, int32_t number, int32_t crowd)
    : servers_(servers), number_(number), colleague_((number + 1) % crowd), random_(number) {
  const CommonThings things = company.GetThings();
  using std::to_string;
  const uint32_t account = company.GetSite().Get(
      NameStaff(number), [] { return HMailLogic::GetLoginFirstMailAccount().GetOID(); });
  values_ = {{"account", to_string(account)},
             {"colleague", to_string(company.GetSite().GetUserId(NameStaff(colleague_)))},
             {"address", NameStaff(colleague_) + "%40aoba.example"},
             {"library", to_string(things.library)},
             {"record", to_string(things.record)},
             {"entry", to_string(things.entry)},
             {"form", to_string(things.work_form)},
             {"items", to_string(things.report_item) + "=text"},
             {"year", to_string(HDateTime::FromTimeStamp(CurrentTimeStamp()).date.year + 2)}};
}

void Visitor::LogIn() {
  const std::string account = NameStaff(number_);
  const std::string address =
      servers_
          .Ask(number_, "POST",
               "p=Login&r=Plexon&_Login=1&_Name=" + account + "&Password=demo-" + account)
          .GetHead("Location");
  const size_t start = address.find("?a=");
  if (start == address.npos) throw std::runtime_error(account + " cannot log in");
  // Keeps "a=" with its value: from "?a=12&p=i" it takes "a=12", ready to stand at the front of a
  // query or form.
  session_ = address.substr(start + 1, address.find('&', start) - start - 1);
  Ask("GET", "i");  // which looks for mail on the server
  // Drops the record of that first page, so that the visit holds only what follows the log-in.
  visit_ = {};
}

void Visitor::Work(int64_t end_nanoseconds) {
  reads_ = static_cast<int32_t>(random_() % kReadsPerForm);  // or all would write in step
  while (platform::MonotonicNanoseconds() < end_nanoseconds) {
    // With no form sent yet, reading goes on until 9 requests, with two forms until 27. Each step
    // of a writing counts as a form, so one of three steps is followed by about 27 reads. The time
    // is looked at only between calls, so a writing that has begun is carried on beyond the end.
    reads_ < (forms_ + 1) * kReadsPerForm ? Read() : Write();
  }
}

// Counts the request before its outcome is known, so refused and cut-off ones count too. The time
// runs from before the connection until the whole answer is read. Targets are recorded up to the
// first "&", which groups requests by page whatever their arguments.
bool Visitor::Ask(const std::string& method, const std::string& target) {
  ++(method == "GET" ? reads_ : forms_);
  const int64_t start = platform::MonotonicNanoseconds();
  answer_ = servers_.Ask(number_, method,
                         session_ + "&p=" + target + (method == "GET" ? "" : "&r=Plexon&_End=1"));
  visit_.exchanges.push_back({method + " " + target.substr(0, target.find('&')),
                              static_cast<double>(platform::MonotonicNanoseconds() - start) / 1e6,
                              Judge(method, answer_), answer_.error});
  return visit_.exchanges.back().outcome == Exchange::kServed;
}

void Visitor::Read() {
  const Reading& reading = kReadings[random_() % std::size(kReadings)];
  // Links are looked for only in a page that was served; answer_ still holds that page.
  if (!Ask("GET", Expand(reading.page, values_)) || !reading.item) return;
  const std::vector<std::string> links = FindLinks(answer_.page, "href=\"", reading.item);
  if (!links.empty()) Ask("GET", links[random_() % links.size()]);
}

void Visitor::Write() {
  const Writing& writing = kWritings[random_() % std::size(kWritings)];
  // Visitor 3 after 41 forms writes "Load-3000041-". Each request of a writing raises forms_, so
  // the next title differs, and the closing "-" keeps one title from being the beginning of
  // another.
  const std::string title = kTitleStart + std::to_string(number_ * 1'000'000 + forms_) + "-";
  values_["title"] = title;
  for (const char* form : writing.forms) {
    if (!Ask("POST", Expand(form, values_))) return;
  }
  // Reached only when all forms were served, so a writing that broke off promises nothing.
  visit_.promises.push_back(
      {title, writing.is_for_colleague ? colleague_ : number_, Expand(writing.list, values_)});
}

// Goes through the list and the pages its pagers lead to, in both directions. The set of seen
// targets ends the walk, as neighbouring pages may link back to each other. A page that is not
// served throws, since an incomplete set would look like lost titles.
std::set<std::string> Visitor::FindTitles(const std::string& list) {
  static const std::regex title(std::string(kTitleStart) + "[0-9]+-");
  std::set<std::string> titles;
  std::set<std::string> seen{list};
  for (std::vector<std::string> pages{list}; !pages.empty();) {
    const std::string page = pages.back();
    pages.pop_back();
    if (!Ask("GET", page)) throw std::runtime_error("cannot read " + page);
    // The iterator points into answer_.page, so the titles must be copied before the next Ask
    // replaces it.
    const std::sregex_token_iterator first(answer_.page.begin(), answer_.page.end(), title);
    titles.insert(first, {});
    // Behind the titles lies the year's data; before them only the open to-dos.
    if (first == std::sregex_token_iterator() && page != list) continue;
    // The empty beginning accepts whatever target the pager has.
    for (const char* pager : {"class=\"next\"", "class=\"previous\""}) {
      for (const std::string& link : FindLinks(answer_.page, pager, "")) {
        if (seen.insert(link).second) pages.push_back(link);
      }
    }
  }
  return titles;
}

std::ostream& operator<<(std::ostream& stream, const Visit& visit) {
  for (const auto& [kind, milliseconds, outcome, error] : visit.exchanges) {
    // The kind contains a space, as in "GET folders/list", and needs the quotes to be read back as
    // one word. The other fields are read up to the next blank.
    stream << "E " << std::quoted(kind) << ' ' << milliseconds << ' ' << outcome << ' ' << error
           << '\n';
  }
  for (const auto& [title, reader, list] : visit.promises) {
    stream << "P " << title << ' ' << reader << ' ' << list << '\n';
  }
  return stream;
}

std::istream& operator>>(std::istream& stream, Visit& visit) {
  // The loop ends when no further tag can be read, so the stream is left in a failed state even
  // after complete input. A tag other than "P" is taken for an exchange.
  for (char tag; stream >> tag;) {
    if (tag == 'P') {
      Promise& promise = visit.promises.emplace_back();
      stream >> promise.title >> promise.reader >> promise.list;
      continue;
    }
    Exchange& exchange = visit.exchanges.emplace_back();
    // The stream has no operator for reading an enum, so the outcome passes through an int.
    int outcome = 0;
    stream >> std::quoted(exchange.kind) >> exchange.milliseconds >> outcome >> exchange.error;
    exchange.outcome = static_cast<Exchange::Outcome>(outcome);
  }
  return stream;
}
