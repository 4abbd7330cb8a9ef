// What our MMS and RTSP servers share: how their bytes reach the client, and a log of what
// they have heard. They use no code of the clients.
#pragma once

#include <atomic>
#include <condition_variable>
#include <map>
#include <mutex>
#include <string>
#include <vector>

#include "tests/support/bytes.h"
#include "tests/support/servers/tcp_connection.h"

namespace test {

// Places count the bytes that the server has sent, on all its connections.
struct Delivery {
  bool in_single_bytes = false;
  size_t cut_at = SIZE_MAX;
  std::map<size_t, char> damage = {};
  bool hangs_up_at_the_end = false;
  bool for_ffmpeg = false;  // nothing is sent or awaited that only our client knows
};

// From any thread.
class Wire {
 public:
  explicit Wire(Delivery delivery) : delivery(std::move(delivery)) {}

  // False when the connection is cut, or the client is gone.
  bool Send(TcpConnection& client, std::string bytes);
  size_t sent() const { return sent_; }

  void Note(std::string request);
  // All that was heard, once there is so much. Throws after a minute.
  std::vector<std::string> WaitForRequests(size_t count);

  const Delivery delivery;

 private:
  std::atomic<size_t> sent_{0};
  std::mutex mutex_;
  std::condition_variable changed_;
  std::vector<std::string> requests_;
};

// Numbers of `size` bytes.
uint64_t LittleEndianAt(const std::string& bytes, size_t at, int size);
uint64_t BigEndianAt(const std::string& bytes, size_t at, int size);

}  // namespace test
