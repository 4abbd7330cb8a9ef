#include "peerhost/isp/providers.h"

#include <algorithm>

#include "common/little_endian.h"
#include "peerhost/core/server_command.h"

namespace zenmo_network {
namespace {

constexpr int32_t kLookupCommand = 44;
constexpr int32_t kLookupTimeoutMs = 6000;
constexpr uint8_t kLastProviders[] = {3, 8, 4, 5};

struct [[gnu::packed]] LookupRequest {
  uint16_t tag = 166;
  uint16_t client_version;
  uint32_t user_id;
  uint8_t zeros[3] = {};
  uint32_t router;
};
static_assert(sizeof(LookupRequest) == 15);

struct [[gnu::packed]] LookupReply {
  static constexpr uint16_t kTag = 144;

  uint16_t tag;
  uint32_t unused;
  uint32_t router;
  uint8_t provider;
  uint8_t unused_too;
};
static_assert(sizeof(LookupReply) == 12);

}  // namespace

void QueryProvider(INetwork& network, uint32_t router, const std::stop_token& stop,
                   ProviderMap* providers) {
  const LookupRequest request{.client_version = static_cast<uint16_t>(network.GetClientVersion()),
                              .user_id = network.GetUserID(),
                              .router = router};
  const auto answer = transfer::SendCommandAndWait(
      network, static_cast<int32_t>(request.user_id), kLookupCommand,
      {reinterpret_cast<const uint8_t*>(&request), sizeof(request)}, kLookupTimeoutMs, stop);
  if (!answer || answer->size() < sizeof(LookupReply)) return;
  const auto reply = zenmo::ReadLittleEndian<LookupReply>(answer->data());
  if (reply.tag == LookupReply::kTag) (*providers)[uint32_t{reply.router}] = reply.provider;
}

std::optional<std::vector<uint8_t>> OrderProviders(const ProviderMap& providers) {
  std::vector<uint8_t> order;
  for (const auto& [router, code] : providers) {
    if (code == kUnresolvedProvider) return std::nullopt;
    if (std::ranges::count(order, code) == 0) order.push_back(code);
  }
  for (const uint8_t code : kLastProviders) {
    if (std::erase(order, code) > 0) order.push_back(code);
  }
  return order;
}

}  // namespace zenmo_network
