/*
 * Logs in to a server over control_, arranges a data connection, and asks for one file, whose
 * bytes Read takes from data_. Start first has the server name a port to connect to; if that
 * fails, ListenForData opens a port here and announces it, and AcceptData waits there for the
 * server. Commands go through Command, which reads one reply for each line sent, so that replies
 * stay matched to their commands.
 */
#include "playcore/sources/protocols/ftp/ftp_stream.h"

#include <poll.h>
#include <sys/socket.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>

#include "platform/base/numbers.h"
#include "platform/base/settings.h"
#include "platform/base/strings.h"

namespace playcore {
namespace {

constexpr int kDefaultPort = 21;
constexpr int kLoggedIn = 230;

constexpr int kLowestDataPort = 49152;
constexpr int kHighestDataPort = 65534;
constexpr int kPortsToTry = 16;

// These would end the command, and begin one of the address's own choice.
bool FitsInCommand(std::string_view argument) {
  // The length is given because the literal holds a zero byte, where a plain C string would end.
  return argument.find_first_of(std::string_view("\r\n\0", 3)) == argument.npos;
}

std::optional<int> BindToRandomPort(int socket, const Endpoint& local) {
  for (int i = 0; i < kPortsToTry; ++i) {
    const int port = base::RandInt(kLowestDataPort, kHighestDataPort);
    const Endpoint own = local.WithPort(port);
    // A port that is taken costs one try; the error is printed only after the last.
    if (bind(socket, own.address(), own.size()) == 0) return port;
  }
  perror("bind() failed");
  return std::nullopt;
}

std::string PortCommand(const Endpoint& local, int port) {
  std::string address = local.AddressText();
  if (local.family() == AF_INET6)
    return base::StringPrintf("EPRT |2|%s|%d|", address.c_str(), port);
  std::ranges::replace(address, '.', ',');
  return base::StringPrintf("PORT %s,%d,%d", address.c_str(), port / 256, port % 256);
}

}  // namespace

FtpStream::~FtpStream() { control_.Send("QUIT\r\n"); }

bool FtpStream::Start() {
  const std::string path = PercentDecode(url_.path);
  const std::string user = url_.user.value_or("anonymous");
  const std::string password =
      url_.password.value_or(base::GetSetting("FTP_ANONYMOUS_PASSWORD", "anonymous@example.com"));
  // The order matters: the arguments are checked before anything is sent, and the greeting is read
  // before LogIn, which would otherwise take it for the answer to USER.
  if (!FitsInCommand(path + user + password) ||
      !control_.ConnectToHost(url_.host, url_.PortOr(kDefaultPort)) ||
      !FtpReply::Read(&control_).IsPositive() || !LogIn(user, password)) {
    return false;
  }
  base::ScopedFD listener;
  if (!ConnectPassively()) {
    listener = ListenForData();
    if (!listener.is_valid()) return false;
  }
  // This precedes SIZE because a server may count a file's bytes differently in text mode. If SIZE
  // fails, size_ is 0 and the retrieval still goes on.
  Command("TYPE I");
  size_ = Command("SIZE " + path).Size();
  if (!Command("RETR " + path).IsPositive()) return false;
  // In active mode the server opens the data connection in answer to RETR, so waiting for it any
  // earlier would only run into the deadline.
  return !listener.is_valid() || AcceptData(listener);
}

int FtpStream::Read(void* buffer, int size) {
  const int count = data_.ReadSome(buffer, size);
  // A negative count is passed on without marking the stream as finished.
  if (count == 0) is_finished_ = true;
  return count;
}

FtpReply FtpStream::Command(const std::string& line) {
  // The empty reply has code 0, which isn't positive, so a stop looks like a refused command to
  // the callers.
  if (stop_->is_raised() || !control_.Send(line + "\r\n")) return {};
  return FtpReply::Read(&control_);
}

bool FtpStream::LogIn(const std::string& user, const std::string& password) {
  // Code 230 after USER means that no password is wanted; after any other answer PASS decides.
  return Command("USER " + user).code == kLoggedIn || Command("PASS " + password).IsPositive();
}

// Only the port is the server's choice: with the address it could send us to any machine.
bool FtpStream::ConnectPassively() {
  const Endpoint server = control_.peer();
  const bool extended = server.family() == AF_INET6;
  const FtpReply reply = Command(extended ? "EPSV" : "PASV");
  const auto port = extended ? reply.ExtendedPassivePort() : reply.PassivePort();
  return reply.IsPositive() && port && data_.ConnectTo(server.WithPort(*port));
}

base::ScopedFD FtpStream::ListenForData() {
  const Endpoint local = control_.local();
  base::ScopedFD listener = CreateTcpSocket(local.family());
  if (!listener.is_valid()) return {};
  const std::optional<int> port = BindToRandomPort(listener.get(), local);
  if (!port) return {};
  if (listen(listener.get(), SOMAXCONN) != 0) {
    perror("listen() failed");
    return {};
  }
  // If the server refuses the command, the listener closes on return.
  return Command(PortCommand(local, *port)).IsPositive() ? std::move(listener) : base::ScopedFD();
}

bool FtpStream::AcceptData(const base::ScopedFD& listener) {
  const std::string server = control_.peer().AddressText();
  const base::TimeTicks deadline = base::TimeTicks::Now() + g_stream_limits.receive_timeout;
  // The deadline is set once, so callers that are turned away don't prolong the wait.
  while (base::TimeTicks::Now() < deadline && stop_->WaitFor(listener.get(), POLLIN, deadline)) {
    base::ScopedFD caller(accept4(listener.get(), nullptr, nullptr, SOCK_NONBLOCK | SOCK_CLOEXEC));
    if (!caller.is_valid()) {
      if (errno == EAGAIN || errno == ECONNABORTED) continue;
      perror("accept() failed");
      return false;
    }
    // The connection of a caller from another address closes as `caller` leaves its scope, and the
    // wait goes on.
    if (Endpoint::PeerOf(caller.get()).AddressText() != server) continue;
    data_.Reset(std::move(caller));
    return true;
  }
  return false;
}

}  // namespace playcore
