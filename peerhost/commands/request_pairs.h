// Which request of the host a serial of the network core stands for.
#pragma once

#include <cstdint>
#include <map>
#include <optional>

namespace transfer {

// A pair stays until it is taken. Several may have the same host serial.
class RequestPairs {
 public:
  void Add(int64_t host_serial, uint64_t core_serial) { pairs_.emplace(core_serial, host_serial); }

  // The host's serial, once.
  std::optional<int64_t> Take(uint64_t core_serial) {
    const auto pair = pairs_.extract(core_serial);
    return pair ? std::optional(pair.mapped()) : std::nullopt;
  }

 private:
  std::multimap<uint64_t, int64_t> pairs_;
};

}  // namespace transfer
