// Waiting for what tells nobody when it changes.
#pragma once

#include <algorithm>
#include <chrono>
#include <functional>
#include <stdexcept>
#include <thread>

namespace test {

// Asks again and again. False when the condition hasn't come true within the limit.
inline bool Eventually(const std::function<bool()>& condition,
                       std::chrono::steady_clock::duration limit = std::chrono::minutes(1)) {
  using namespace std::chrono_literals;
  const auto end = std::chrono::steady_clock::now() + limit;
  for (auto pause = 1ms; !condition(); pause = std::min(pause + 1ms, 5ms)) {
    if (std::chrono::steady_clock::now() > end) return false;
    std::this_thread::sleep_for(pause);
  }
  return true;
}

// The same where a test can't go on without it: throws after a minute.
inline void WaitUntil(const std::function<bool()>& condition) {
  if (!Eventually(condition)) throw std::runtime_error("waited a minute in vain");
}

}  // namespace test
