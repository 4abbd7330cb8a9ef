#include "nettrans/udp/echo_guard.h"

namespace zenmo_network::detail {
namespace {

constexpr size_t kMostRemembered = 1024;

}  // namespace

bool EchoGuard::MayAnswer(zenmo::SocketAddress sender, const std::vector<uint8_t>& request) {
  const base::TimeTicks now = base::TimeTicks::Now();
  std::erase_if(answered_, [&](const auto& entry) { return now - entry.second > memory_; });
  return answered_.size() < kMostRemembered && answered_.try_emplace({sender, request}, now).second;
}

}  // namespace zenmo_network::detail
