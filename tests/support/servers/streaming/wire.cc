/*
 * Sends a server's bytes with the faults that a test has ordered, and keeps the log of requests
 * that a test can wait for. Send counts places over all connections, while the mutex guards only
 * the log.
 */
#include "tests/support/servers/streaming/wire.h"

#include <algorithm>
#include <stdexcept>

namespace test {

bool Wire::Send(TcpConnection& client, std::string bytes) {
  // Reserves the places in one step, so sends from several threads never share one. Bytes behind
  // the cut count too.
  const size_t begin = sent_.fetch_add(bytes.size());
  for (const auto& [place, value] : delivery.damage) {
    if (place >= begin && place - begin < bytes.size()) bytes[place - begin] = value;
  }
  // With cut_at 1000 and begin 900, 100 of 150 bytes go out before the shutdown. Beyond the cut,
  // std::min keeps the difference at 0 instead of wrapping.
  const size_t allowed = delivery.cut_at - std::min(delivery.cut_at, begin);
  const std::string_view part = std::string_view(bytes).substr(0, allowed);
  const size_t step = delivery.in_single_bytes ? 1 : part.size();
  for (size_t at = 0; at < part.size(); at += step) {
    if (!client.Send(part.substr(at, step))) return false;
  }
  if (allowed < bytes.size()) client.Shutdown();
  return allowed >= bytes.size();
}

void Wire::Note(std::string request) {
  std::lock_guard hold(mutex_);
  requests_.push_back(std::move(request));
  changed_.notify_all();
}

std::vector<std::string> Wire::WaitForRequests(size_t count) {
  std::unique_lock hold(mutex_);
  if (!changed_.wait_for(hold, std::chrono::minutes(1),
                         [&] { return requests_.size() >= count; })) {
    throw std::runtime_error("only " + std::to_string(requests_.size()) + " requests arrived");
  }
  return requests_;
}

// A size of 0 gives 0, which WithoutPadding relies on. Reading past the end throws, through at().
uint64_t LittleEndianAt(const std::string& bytes, size_t at, int size) {
  uint64_t value = 0;
  while (size-- > 0) value = value << 8 | static_cast<uint8_t>(bytes.at(at + size));
  return value;
}

uint64_t BigEndianAt(const std::string& bytes, size_t at, int size) {
  uint64_t value = 0;
  for (int i = 0; i < size; ++i) value = value << 8 | static_cast<uint8_t>(bytes.at(at + i));
  return value;
}

}  // namespace test
