// The shortest of some measured times, and the rate that it stands for.
#pragma once

#include <algorithm>
#include <cstdint>
#include <mutex>
#include <optional>

namespace zenmo_network {

// The figure of a test that has no result.
inline constexpr int kNoFigure = -1;

// From any thread.
class ShortestTime {
 public:
  void Add(uint32_t milliseconds) {
    std::lock_guard hold(mutex_);
    shortest_ms_ = std::min(shortest_ms_.value_or(milliseconds), milliseconds);
  }

  // Of `amount` in the shortest time, 0 ms counting as 1. kNoFigure before the first Add.
  int PerSecond(uint32_t amount) const {
    std::lock_guard hold(mutex_);
    if (!shortest_ms_) return kNoFigure;
    return static_cast<int>(amount * 1000 / std::max(*shortest_ms_, 1u));
  }

 private:
  mutable std::mutex mutex_;
  std::optional<uint32_t> shortest_ms_;
};

}  // namespace zenmo_network
