#include "peerhost/include/channel_win.h"

#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cerrno>
#include <system_error>

#include "platform/base/encodings.h"
#include "platform/base/logging.h"

namespace IPC {
namespace {

constexpr size_t kReadBufferSize = 4096;
// A side that never pauses leaves room for the loop's other work.
constexpr int kMostReadsATurn = 16;

void LogPipeError(int error) { LOG(ERROR) << "pipe error: " << error; }

}  // namespace

ChannelWin::ChannelWin(const std::string& name, Mode mode, Listener* listener)
    : listener_(listener), reader_(listener, [this](const Message& hello) { OnHello(hello); }) {
  CreatePipe(name, mode);
  if (has_pipe()) QueueHello();
}

ChannelWin::ChannelWin(base::ScopedFD client, Listener* listener)
    : listener_(listener),
      reader_(listener, [this](const Message& hello) { OnHello(hello); }),
      pipe_(std::move(client)) {
  QueueHello();
}

std::wstring ChannelWin::PipeName(const std::string& name) {
  return base::UTF8ToWide("chrome." + name);
}

void ChannelWin::CreatePipe(const std::string& name, Mode mode) {
  if (mode == MODE_SERVER) {
    server_.emplace(PipeName(name));
    if (server_->is_valid()) return;
  } else {
    pipe_ = ConnectNamedPipe(PipeName(name));
    if (pipe_.is_valid()) return;
  }
  const int error = errno;
  LOG(WARNING) << "Unable to create pipe \"" << name << "\" in "
               << (mode == MODE_SERVER ? "server" : "client")
               << " mode: " << std::generic_category().message(error);
  server_.reset();
}

void ChannelWin::QueueHello() {
  Message hello(kHello);
  hello.WriteInt(getpid());
  output_queue_.push_back(std::move(hello));
}

bool ChannelWin::Connect() {
  if (!has_pipe()) return false;
  loop_ = base::MessageLoopForIO::current();
  if (server_) {
    loop_->WatchFileDescriptor(server_->descriptor(), base::MessageLoop::WATCH_READ,
                               [this](int) { OnClientWaiting(); });
  } else {
    Watch(base::MessageLoop::WATCH_READ);
    ProcessOutgoingMessages();
  }
  return true;
}

bool ChannelWin::Send(Message message) {
  if (!has_pipe()) return false;
  output_queue_.push_back(std::move(message));
  const bool waits = !loop_ || !pipe_.is_valid() || write_pending_;
  return waits || ProcessOutgoingMessages();
}

void ChannelWin::Close() {
  reader_.Stop();
  if (loop_ && has_pipe()) {
    loop_->StopWatching(pipe_.is_valid() ? pipe_.get() : server_->descriptor());
  }
  pipe_.reset();
  server_.reset();
  output_queue_.clear();
}

bool ChannelWin::HasPeerLeft() const {
  pollfd pipe{pipe_.get(), 0, 0};  // ignored while there is no client
  return poll(&pipe, 1, 0) > 0;
}

void ChannelWin::Watch(int modes) {
  loop_->WatchFileDescriptor(pipe_.get(), modes, [this](int ready) { OnPipeReady(ready); });
}

void ChannelWin::OnClientWaiting() {
  pipe_ = server_->Accept();
  const int error = errno;
  if (!pipe_.is_valid() && error == EAGAIN) return;
  loop_->StopWatching(server_->descriptor());
  server_->StopListening();
  if (!pipe_.is_valid()) {
    LogPipeError(error);
    Fail();
    return;
  }
  Watch(base::MessageLoop::WATCH_READ);
  ProcessOutgoingMessages();
}

void ChannelWin::OnPipeReady(int modes) {
  // A write that fails shuts the pipe down, and reading comes to its end: first to
  // what the other side has sent before.
  if (modes & base::MessageLoop::WATCH_WRITE) ProcessOutgoingMessages();
  if (modes & base::MessageLoop::WATCH_READ && !ProcessIncomingMessages()) Fail();
}

bool ChannelWin::ProcessIncomingMessages() {
  char buffer[kReadBufferSize];
  for (int reads = 0; reads < kMostReadsATurn; ++reads) {
    const ssize_t size = recv(pipe_.get(), buffer, sizeof(buffer), 0);
    if (size < 0) {
      if (errno == EAGAIN || errno == EINTR) return true;
      LogPipeError(errno);
    }
    if (size <= 0 || !reader_.DispatchInputData({buffer, static_cast<size_t>(size)})) return false;
  }
  return true;
}

bool ChannelWin::ProcessOutgoingMessages() {
  while (!output_queue_.empty()) {
    const std::string_view rest = output_queue_.front().data().substr(sent_);
    const ssize_t size = send(pipe_.get(), rest.data(), rest.size(), MSG_NOSIGNAL);
    if (size < 0 && errno == EAGAIN) {
      if (!write_pending_) Watch(base::MessageLoop::WATCH_READ | base::MessageLoop::WATCH_WRITE);
      write_pending_ = true;
      return true;
    }
    if (size < 0) {
      LogPipeError(errno);
      shutdown(pipe_.get(), SHUT_RDWR);
      break;
    }
    sent_ += size;
    if (sent_ < output_queue_.front().data().size()) continue;
    output_queue_.pop_front();
    sent_ = 0;
  }
  if (write_pending_) Watch(base::MessageLoop::WATCH_READ);
  write_pending_ = false;
  return output_queue_.empty();
}

void ChannelWin::OnHello(const Message& hello) {
  if (!base::PickleIterator(hello).ReadInt(&peer_pid_)) {
    reader_.Stop();
    return;
  }
  listener_->OnChannelConnected(peer_pid_);
}

void ChannelWin::Fail() {
  if (!has_pipe()) return;  // closed by the listener
  Close();
  listener_->OnChannelError();
}

}  // namespace IPC
