#include "nettrans/udp/echo_guard.h"

#include <algorithm>

namespace zenmo_network::detail {
namespace {

constexpr size_t kMostRemembered = 1024;

}  // namespace

bool EchoGuard::MayAnswer(zenmo::SocketAddress sender, const std::vector<uint8_t>& request) {
  const base::TimeTicks now = base::TimeTicks::Now();
  std::erase_if(answered_, [&](const auto& entry) { return now - entry.second > memory_; });
  if (!answered_.try_emplace({sender, request}, now).second) return false;
  if (answered_.size() > kMostRemembered) {
    answered_.erase(
        std::ranges::min_element(answered_, {}, &decltype(answered_)::value_type::second));
  }
  return true;
}

}  // namespace zenmo_network::detail
