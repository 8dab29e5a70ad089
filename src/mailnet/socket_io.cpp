#include "mailnet/socket_io.h"

#include <arpa/inet.h>
#include <netdb.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <map>

#include "foundation/files/directory.h"
#include "foundation/logs/error_log.h"
#include "foundation/page_restart.h"
#include "mailnet/tls_channel.h"
#include "platform/clock.h"

namespace {

constexpr size_t kChunk = 65536;
constexpr size_t kMaxReply = 65536;  // far above what any protocol allows

int64_t GetMilliseconds() { return platform::MonotonicNanoseconds() / 1000000; }

// Waits for an event on the socket. An error on it counts as one: the next call tells more.
bool WaitFor(int socket, short event, int32_t milliseconds) {
  pollfd waiting{socket, event, 0};
  const int64_t end = GetMilliseconds() + milliseconds;
  while (true) {
    const int result = poll(&waiting, 1, std::max(milliseconds, 0));
    if (result >= 0 || errno != EINTR) return result > 0;
    milliseconds = static_cast<int32_t>(end - GetMilliseconds());
  }
}

using AddressList = std::unique_ptr<addrinfo, decltype(&freeaddrinfo)>;

AddressList LookUp(const HString& host, const char* port, int flags) {
  addrinfo wanted{};
  wanted.ai_flags = flags;
  wanted.ai_socktype = SOCK_STREAM;
  addrinfo* found = nullptr;
  const bool is_known = getaddrinfo(host.GetText(), port, &wanted, &found) == 0;
  return {is_known ? found : nullptr, freeaddrinfo};
}

bool ConnectSocket(int socket, const addrinfo& address, int32_t timeout) {
  if (connect(socket, address.ai_addr, address.ai_addrlen) == 0) return true;
  int error = errno;
  socklen_t size = sizeof error;
  return error == EINPROGRESS && WaitFor(socket, POLLOUT, timeout) &&
         getsockopt(socket, SOL_SOCKET, SO_ERROR, &error, &size) == 0 && error == 0;
}

// The connected socket, or -1.
int ConnectTo(const HString& address, uint16_t port, int32_t timeout) {
  const AddressList found =
      LookUp(address, std::to_string(port).c_str(), AI_NUMERICHOST | AI_NUMERICSERV);
  const int made =
      found ? socket(found->ai_family, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0) : -1;
  if (made == -1 || ConnectSocket(made, *found, timeout)) return made;
  close(made);
  return -1;
}

MailError GetSmtpError(int code) {
  constexpr struct {
    int code;
    MailError error;
  } kErrors[] = {
      {421, kSmtpNotAvailable},   {552, kSmtpTooMuchStorage}, {451, kSmtpTryLater},
      {452, kSmtpTryLater},       {450, kSmtpMailboxRefused}, {550, kSmtpMailboxRefused},
      {553, kSmtpMailboxRefused}, {551, kSmtpUserNotLocal},   {554, kSmtpTransactionFailed},
      {432, kSmtpLoginRefused},   {454, kSmtpLoginRefused},   {503, kSmtpLoginRefused},
      {530, kSmtpLoginRefused},   {534, kSmtpLoginRefused},   {535, kSmtpLoginRefused},
      {538, kSmtpLoginRefused},
  };
  if (code >= 200 && code < 400) return kMailNoError;
  const auto* row = std::ranges::find(kErrors, code, [](const auto& r) { return r.code; });
  return row == std::end(kErrors) ? kSmtpRefused : row->error;
}

// The number that a reply line begins with; 0 for none.
int GetSmtpCode(std::string_view line) {
  int code = 0;
  for (const char digit : line.substr(0, 3)) {
    if (digit < '0' || digit > '9') return 0;
    code = code * 10 + (digit - '0');
  }
  return code;
}

}  // namespace

bool IsNotDottedAddress(const HString& text) {
  in_addr address;
  return inet_pton(AF_INET, text.GetText(), &address) != 1;
}

std::vector<HString> GetHostAddresses(const HString& host) {
  static std::map<std::string, std::vector<HString>, std::less<>> known;
  std::vector<HString>& addresses = known[std::string(host.View())];
  if (!addresses.empty() || host.IsEmpty()) return addresses;
  const AddressList found = LookUp(host, nullptr, 0);
  for (const addrinfo* address = found.get(); address; address = address->ai_next) {
    char text[NI_MAXHOST];
    if (getnameinfo(address->ai_addr, address->ai_addrlen, text, sizeof text, nullptr, 0,
                    NI_NUMERICHOST) != 0)
      continue;
    // An IPv4 address is always written as one, for those who check it.
    std::string_view plain = text;
    constexpr std::string_view kMapped = "::ffff:";
    if (plain.starts_with(kMapped) && plain.find('.') != plain.npos)
      plain.remove_prefix(kMapped.size());
    addresses.push_back(plain);
  }
  return addresses;
}

CSocketIO::CSocketIO() = default;
CSocketIO::~CSocketIO() { Close(); }

bool CSocketIO::Fail(MailError error) {
  error_ = error;
  return false;
}

bool CSocketIO::Lose(MailError error) {
  Close();
  return Fail(error);
}

void CSocketIO::SetDeadline(int32_t milliseconds) { deadline_ = GetMilliseconds() + milliseconds; }

int32_t CSocketIO::GetPatience() const {
  return static_cast<int32_t>(std::clamp<int64_t>(deadline_ - GetMilliseconds(), 0, timeout_));
}

bool CSocketIO::Wait(short event) { return WaitFor(socket_, event, GetPatience()); }

bool CSocketIO::Connect(const HString& proxy_host, uint16_t proxy_port, const HString& host,
                        uint16_t port) {
  Close();
  input_.clear();
  taken_ = 0;
  message_.clear();
  host_ = host;
  port_ = port;
  if (host.IsEmpty()) return Fail(kMailUnknownHost);
  if (proxy_host.IsEmpty()) return OpenTcp(host, port);
  if (!OpenTcp(proxy_host, proxy_port)) return false;
  if (ConnectThroughSocks(host, port)) return true;
  Trace(kTraceNote, "Failed to communicate with the SOCKS server.\r\n");
  return Fail(kSocksFailure);
}

bool CSocketIO::OpenTcp(const HString& host, uint16_t port) {
  error_ = kMailNoError;
  const std::vector<HString> addresses = GetHostAddresses(host);
  if (addresses.empty()) return Fail(kMailUnknownHost);
  for (const HString& address : addresses) {
    socket_ = ConnectTo(address, port, GetPatience());
    if (socket_ == -1) continue;
    ForbidRestart();
    // Commands are short and each waits for its answer.
    const int on = 1;
    setsockopt(socket_, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
    Trace(kTraceNote, HString::Formatted("Connection established(%s:%u).\r\n", host, port));
    return true;
  }
  return Fail(kMailNetworkFailure);
}

// RFC 1928, without log-in. Nothing here goes into the trace.
bool CSocketIO::ConnectThroughSocks(const HString& host, uint16_t port) {
  using std::string_view_literals::operator""sv;
  if (host.GetLength() > 255) return false;
  if (!Write("\x05\x01\x00"sv, false) || !ReadAtLeast(2) || GetInput().substr(0, 2) != "\x05\x00"sv)
    return false;
  TakeInput(2);

  std::string request("\x05\x01\x00"sv);
  in_addr address;
  if (inet_pton(AF_INET, host.GetText(), &address) == 1) {
    request += '\x01';
    request.append(reinterpret_cast<const char*>(&address), sizeof address);
  } else {
    request += '\x03';
    request += static_cast<char>(host.GetLength());
    request += host.View();
  }
  request += static_cast<char>(port >> 8);
  request += static_cast<char>(port);
  if (!Write(request, false) || !ReadAtLeast(5) || GetInput().substr(0, 2) != "\x05\x00"sv)
    return false;

  // The reply names an address of its own kind; what follows it is the server's greeting already.
  const std::string_view reply = GetInput();
  const size_t address_size = reply[3] == 1   ? 4
                              : reply[3] == 4 ? 16
                                              : 1 + static_cast<uint8_t>(reply[4]);
  if (!ReadAtLeast(4 + address_size + 2)) return false;
  TakeInput(4 + address_size + 2);
  return true;
}

bool CSocketIO::StartTls() {
  if (!IsConnected()) return Fail(kMailNotConnected);
  input_.clear();
  taken_ = 0;
  auto channel = std::make_unique<CTlsChannel>(socket_);
  while (true) {
    const CTlsChannel::Result result = channel->Start(host_);
    if (result == CTlsChannel::kDone) break;
    const bool waits = result == CTlsChannel::kWaitToRead || result == CTlsChannel::kWaitToWrite;
    if (!waits || !Wait(result == CTlsChannel::kWaitToRead ? POLLIN : POLLOUT)) {
      if (const HString reason = channel->GetRefusal(); !reason.IsEmpty()) {
        WriteErrorLog(HString::Formatted("certificate of %s:%u refused: %s", host_, port_, reason));
      }
      return Lose(kMailTlsFailure);
    }
  }
  tls_ = std::move(channel);
  error_ = kMailNoError;
  return true;
}

bool CSocketIO::Close() {
  if (!IsConnected()) return true;
  bool clean = !tls_ || tls_->Stop() == CTlsChannel::kDone;
  tls_.reset();
  clean = shutdown(socket_, SHUT_RDWR) == 0 && clean;
  clean = close(std::exchange(socket_, -1)) == 0 && clean;
  Trace(kTraceNote, "Connection Closed.\r\n");
  return clean;
}

bool CSocketIO::Read(bool trace) {
  if (!IsConnected()) return Fail(kMailNotConnected);
  if (GetPatience() == 0) return Lose(kMailNetworkFailure);
  error_ = kMailNoError;
  short event = POLLIN;
  size_t size;
  while ((size = Receive(event)) == 0) {
    if (error_ != kMailNoError) return Lose(error_);
    if (!Wait(event)) return Lose(kMailNetworkFailure);
  }
  if (trace) Trace(kTraceReceived, std::string_view(input_).substr(input_.size() - size));
  return true;
}

size_t CSocketIO::Receive(short& event) {
  // What was taken makes room here, not at every taking.
  input_.erase(0, std::exchange(taken_, 0));
  const size_t before = input_.size();
  input_.resize(before + kChunk);
  size_t size = 0;
  if (tls_) {
    const CTlsChannel::Result result = tls_->Read(input_.data() + before, kChunk, size);
    event = result == CTlsChannel::kWaitToWrite ? POLLOUT : POLLIN;
    peer_closed_ = result == CTlsChannel::kClosed;
    if (peer_closed_) Fail(kMailNetworkFailure);
    if (result == CTlsChannel::kFailed) Fail(kMailTlsFailure);
  } else {
    const ssize_t received = recv(socket_, input_.data() + before, kChunk, 0);
    if (received > 0) size = static_cast<size_t>(received);
    peer_closed_ = received == 0;
    if (peer_closed_ || (received < 0 && errno != EAGAIN && errno != EINTR))
      Fail(kMailNetworkFailure);
  }
  input_.resize(before + size);
  return size;
}

void CSocketIO::TakeInput(size_t size) { taken_ = std::min(taken_ + size, input_.size()); }

bool CSocketIO::Write(std::string_view data, bool trace) {
  if (!IsConnected()) return Fail(kMailNotConnected);
  error_ = kMailNoError;
  for (std::string_view rest = data; !rest.empty();) {
    short event = POLLOUT;
    size_t size = 0;
    if (tls_) {
      const CTlsChannel::Result result = tls_->Write(rest, size);
      if (result == CTlsChannel::kWaitToRead) event = POLLIN;
      if (result == CTlsChannel::kClosed || result == CTlsChannel::kFailed)
        return Lose(kMailTlsFailure);
    } else {
      const ssize_t sent = send(socket_, rest.data(), rest.size(), MSG_NOSIGNAL);
      if (sent >= 0) size = static_cast<size_t>(sent);
      if (sent < 0 && errno != EAGAIN && errno != EINTR) return Lose(kMailNetworkFailure);
    }
    rest.remove_prefix(size);
    if (size == 0 && !Wait(event)) return Lose(kMailNetworkFailure);
  }
  if (trace) Trace(kTraceSent, data);
  return true;
}

bool CSocketIO::WriteData(std::string_view command, bool trace) {
  if (!IsConnected()) return Fail(kMailNotConnected);
  error_ = kMailNoError;
  size_t dropped = 0;
  short event;
  do {
    dropped += GetInput().size();
    if (dropped > kMaxReply) return Lose(kMailNetworkFailure);  // it would never stop
    TakeInput(GetInput().size());
  } while (Receive(event) > 0);
  return error_ == kMailNoError ? Write(command, trace) : Lose(error_);
}

bool CSocketIO::AppendMessage(std::string_view data) {
  message_ += data;
  return message_.size() < kChunk || FlushMessage();
}

bool CSocketIO::FlushMessage() { return Write(std::exchange(message_, {}), false); }

bool CSocketIO::ReadAtLeast(size_t size) {
  while (GetInput().size() < size)
    if (!Read(false)) return false;
  return true;
}

size_t CSocketIO::ReadLine(size_t start, size_t limit, bool trace) {
  for (size_t searched = start;;) {
    const std::string_view input = GetInput();
    const size_t end = input.find('\n', searched);
    if (end != input.npos) return end + 1 - start;
    searched = input.size();
    if (input.size() - start >= limit || !Read(trace)) return 0;
  }
}

bool CSocketIO::ReadReply(bool trace) {
  error_ = kMailNoError;
  const size_t length = ReadLine(0, kMaxReply, trace);
  reply_ = GetInput().substr(0, length ? length : kMaxReply);
  TakeInput(length);
  if (!length) return Lose(kPop3NoReply);
  return reply_.GetFirstChar() == '+' || Fail(kPop3Refused);
}

bool CSocketIO::ReadSmtpReply(bool trace) {
  error_ = kMailNoError;
  size_t length = 0;
  bool last = false;
  while (!last) {
    const size_t line = ReadLine(length, kMaxReply - std::min(length, kMaxReply), trace);
    const std::string_view text = GetInput().substr(length, line);
    length += line;
    // "250" is a whole reply. What is shorter cannot tell whether the reply goes on.
    if (text.size() < 4) {
      reply_ = GetInput().substr(0, kMaxReply);
      return Fail(kSmtpRefused);
    }
    last = text[3] != '-';
  }
  reply_ = GetInput().substr(0, length);
  TakeInput(length);
  error_ = GetSmtpError(GetSmtpCode(reply_));
  return error_ == kMailNoError;
}

bool CSocketIO::ReadMultiLine(size_t limit, const LineTaker& take) {
  bool in_body = false;
  while (true) {
    const size_t length = ReadLine(0, limit, false);
    if (!length) return error_ == kMailNoError ? Lose(kPop3NoReply) : false;
    const std::string_view line = GetInput().substr(0, length);
    TakeInput(length);
    if (line == ".\r\n") return true;
    if (length > limit) return Lose(kPop3NoReply);
    limit -= length;
    if (in_body) {
      take(line.starts_with('.') && line != ".\n" ? line.substr(1) : line);
      continue;
    }
    in_body = line == "\r\n";
    std::string header_line(line);
    std::ranges::replace(header_line, '\0', ' ');
    take(header_line);
  }
}

std::optional<size_t> CSocketIO::FindInBuffer(std::string_view text, size_t length,
                                              size_t start) const {
  const size_t position = GetInput().substr(0, length).find(text, start);
  return position == text.npos ? std::nullopt : std::optional(position);
}

bool CSocketIO::OpenTrace(const HString& path) {
  trace_.Close();
  HString directory;
  if (GetParentPath(path, directory) && !CreateDirectoryPath(directory)) return false;
  constexpr int32_t kFlags =
      kFileReadWrite | kFileDenyAll | kFileCreate | kFileKeepContents | kFileAppend | kFileBinary;
  return trace_.Open(path, kFlags);
}

// A conversation goes on when its trace cannot be written.
void CSocketIO::Trace(TraceKind kind, std::string_view text) {
  if (!trace_.IsOpen()) return;
  constexpr const char* kMarkers[] = {"---", "<--", "-->"};
  const std::tm now = platform::LocalTime(platform::Now().seconds);
  char time[32];
  std::strftime(time, sizeof time, "%a %b %e %H:%M:%S %Y", &now);
  std::string entry = std::string(kMarkers[kind]) + time + "\r\n";
  entry.append(text).append("\r\n");
  try {
    trace_.Write(entry.data(), static_cast<int32_t>(entry.size()));
  } catch (const HFileException&) {
    trace_.Close();
  }
}
