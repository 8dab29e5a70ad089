#include "apps/mailer/outbox.h"

#include <algorithm>
#include <iterator>
#include <map>
#include <memory>
#include <set>
#include <vector>

#include "apps/mailer/errors.h"
#include "apps/mailer/job_round.h"
#include "apps/mailer/mailer.h"
#include "foundation/logs/error_log.h"
#include "foundation/page_state.h"
#include "foundation/text/text_checks.h"
#include "server/commit_queues.h"
#include "server/server.h"
#include "server/thrown.h"
#include "system/data_system.h"

using namespace mailer;

namespace {

constexpr int32_t kPatience = 30'000;

struct QueuedMail {
  SmtpServer server;
  COutgoingMessage message;
  FailureHandler on_failure;
};

struct Outbox {
  std::vector<QueuedMail> waiting;
  std::vector<QueuedMail> released;
};

// One round of sending, which learns about the servers as it goes.
class Round {
 public:
  // Answers what has gone wrong, with each recipient who was refused.
  std::vector<SendFailure> Send(QueuedMail& mail) {
    const SmtpServer& server = mail.server;
    const HString name = HString::Formatted("%s:%d", server.host, server.port);
    if (silent_servers_.contains(name)) return {silent_servers_.at(name)};
    std::vector<SendFailure> failures;
    auto failure = LogInOnce(server);
    if (!failure) failure = TrySend(server, std::move(mail.message), 0, kPatience, &failures);
    if (failure && IsSilence(*failure)) silent_servers_.emplace(name, *failure);
    // Where nobody was left, each refusal tells of itself.
    const bool is_told = !failures.empty() && failure && failure->error == kSmtpNoRecipient;
    if (failure && !is_told) failures.push_back(*failure);
    return failures;
  }

 private:
  std::optional<SendFailure> LogInOnce(const SmtpServer& server) {
    if (!server.pop_before) return std::nullopt;
    const Pop3Mailbox& mailbox = *server.pop_before;
    const HString name = HString::Formatted("%s@%s:%d", mailbox.user, mailbox.host, mailbox.port);
    if (logged_in_.contains(name)) return std::nullopt;
    auto failure = TryPopBeforeSmtp(server, kPatience);
    if (!failure) logged_in_.insert(name);
    return failure;
  }

  std::map<HString, SendFailure> silent_servers_;
  std::set<HString> logged_in_;
};

// The request has committed by now: whatever goes wrong is only logged.
void Attempt(const std::function<void()>& step) {
  try {
    step();
  } catch (...) {
    LogUnsentMail(GetErrorCode(std::current_exception()));
  }
}

void DropWaiting() { GetPageState<Outbox>().waiting.clear(); }

void ReleaseWaiting() {
  Outbox& outbox = GetPageState<Outbox>();
  std::ranges::move(outbox.waiting, std::back_inserter(outbox.released));
  outbox.waiting.clear();
}

void Send(std::vector<QueuedMail>& mails) {
  Round round;
  std::vector<std::function<void()>> reports;
  for (QueuedMail& mail : mails) {
    Attempt([&] {
      for (const SendFailure& failure : round.Send(mail)) {
        LogUnsentMail(failure.code, failure.reply);
        if (mail.on_failure) reports.push_back(std::bind(mail.on_failure, failure));
      }
    });
  }
  if (reports.empty()) return;
  std::ranges::for_each(reports, Attempt);
  Attempt([] { GetDBDataSystem().CloseStores(); });  // those that the handlers have read
}

void SendReleased() {
  auto mails =
      std::make_shared<std::vector<QueuedMail>>(std::exchange(GetPageState<Outbox>().released, {}));
  if (!mails->empty()) GetCurrentServer().DoAfterAnswer([mails] { Send(*mails); });
}

}  // namespace

void mailer::QueueMail(const SmtpServer& server, COutgoingMessage message,
                       FailureHandler on_failure) {
  GetPageState<Outbox>().waiting.push_back({server, std::move(message), std::move(on_failure)});
}

void mailer::LogUnsentMail(int32_t code, const HString& reply) {
  HString line = HString::Formatted("SystemMail Error: ErrorCode=%d", code);
  std::string words(TrimmedView(reply));
  std::ranges::replace_if(words, IsAsciiControl, ' ');
  if (!words.empty()) line.AppendFormat(", Reply=%s", HString(words));
  WriteErrorLog(line);
}

void RegisterMailer() {
  GetCommitQueues().push_back(
      {.name = "system mail",
       .drop = DropWaiting,
       .committed = ReleaseWaiting,
       .stores_closed = SendReleased,
       .is_waiting = [] { return !GetPageState<Outbox>().waiting.empty(); }});
}
