// Puts messages together that arrive in fragments.
#pragma once

#include <map>
#include <mutex>
#include <optional>

#include "nettrans/udp/datagram_frames.h"
#include "platform/base/time.h"

namespace zenmo_network::detail {

// From any thread. Any sender can begin a message, and nobody can add to another one's. Those
// that stay incomplete go after a while, and the oldest first when there are many.
class FragmentAssembler {
 public:
  static constexpr size_t kMostMessages = 512;

  explicit FragmentAssembler(base::TimeDelta longest_wait = base::TimeDelta::FromSeconds(30))
      : longest_wait_(longest_wait) {}

  // The whole message with its last fragment, which gives sender and relay.
  std::optional<RecvPackage> Add(const FragmentHeader& header, RecvPackage fragment);

  // A bit for each fragment that is still missing of a message that comes directly from
  // `sender`; 0 for an unknown one.
  uint32_t Missing(uint64_t serial, uint32_t sender) const;

 private:
  struct Key {
    uint64_t serial;
    uint32_t sender;
    uint32_t relay;  // 0 for none

    auto operator<=>(const Key&) const = default;
  };
  struct Assembly {
    base::TimeTicks begun;
    uint32_t missing;
    size_t total_length;
    std::vector<RecvPackage> fragments;
  };

  Assembly* FindOrBegin(const Key& key, const FragmentHeader& header);
  void MakeRoom();

  const base::TimeDelta longest_wait_;
  mutable std::mutex mutex_;
  std::map<Key, Assembly> assemblies_;
};

}  // namespace zenmo_network::detail
