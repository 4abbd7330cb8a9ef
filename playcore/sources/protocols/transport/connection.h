// A TCP connection to a stream's server, with calls that wait.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "playcore/sources/protocols/stream_limits.h"
#include "playcore/sources/protocols/transport/endpoint.h"

namespace playcore {

// One thread uses it. Each wait fails after its timeout, and as soon as the stop signal is
// raised; what can be sent without a wait is sent even then.
class Connection {
 public:
  // Not connected. The signal outlives the connection.
  explicit Connection(const StopSignal* stop) : stop_(stop) {}

  // These three drop the connection that there was. A name's addresses are tried in turn,
  // all within the timeout.
  bool ConnectToHost(const std::string& host, int port,
                     base::TimeDelta timeout = g_stream_limits.connect_timeout);
  bool ConnectTo(const Endpoint& server, base::TimeDelta timeout = g_stream_limits.connect_timeout);
  // Takes a socket that doesn't block.
  void Reset(base::ScopedFD socket = {});

  bool is_open() const { return socket_.is_valid(); }
  Endpoint local() const { return Endpoint::LocalOf(socket_.get()); }
  Endpoint peer() const { return Endpoint::PeerOf(socket_.get()); }

  // False unless all has gone.
  bool Send(std::string_view bytes);

  // 1 to `size` bytes, 0 when the peer has closed, -1 for a failure.
  int ReadSome(void* buffer, int size);
  // `size` bytes, fewer when the peer has closed, -1 for a failure.
  int ReadExact(void* buffer, int size);
  // Without its LF or CR LF. Its bytes are taken from `*budget`; nothing when they are
  // more, or when the line never ends.
  std::optional<std::string> ReadLine(size_t* budget);
  // They come before all that hasn't been read yet.
  void PushBack(std::string_view bytes) { pushed_back_.insert(0, bytes); }
  // True when a read wouldn't wait.
  bool WaitReadable(base::TimeDelta timeout);

 private:
  int ReceiveWithWait(void* buffer, int size, base::TimeDelta timeout);

  const StopSignal* const stop_;
  base::ScopedFD socket_;
  std::string pushed_back_;
};

// Invalid when the system gives none. It doesn't block, and no child process inherits it.
base::ScopedFD CreateTcpSocket(int family);

}  // namespace playcore
