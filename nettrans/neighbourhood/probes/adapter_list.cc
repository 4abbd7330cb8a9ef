#include "nettrans/neighbourhood/probes/adapter_list.h"

#include <netinet/in.h>

#include <algorithm>

#include "platform/base/strings.h"

namespace zenmo_network::detail {
namespace {

enum Grade { kUnusable, kPrivate, kPublic };

Grade GradeOf(uint32_t ip) {
  const uint32_t number = ntohl(ip);
  const uint32_t first = number >> 24;
  const uint32_t second = number >> 16 & 0xFF;
  if (number == INADDR_ANY || number == INADDR_BROADCAST || number == INADDR_LOOPBACK ||
      (first == 169 && second == 254)) {
    return kUnusable;
  }
  if (first == 10 || (first == 172 && second >= 16 && second <= 31) ||
      (first == 192 && second == 168)) {
    return kPrivate;
  }
  return kPublic;
}

}  // namespace

AdapterList::AdapterList(std::vector<NetworkAdapter> adapters) : adapters_(std::move(adapters)) {
  std::erase_if(adapters_, [](const NetworkAdapter& adapter) {
    return adapter.is_loopback() || !adapter.is_switched_on();
  });
}

bool AdapterList::IsVirtual(const NetworkAdapter& adapter) {
  const std::string name = base::ToLowerASCII(adapter.name);
  return name.empty() || name.starts_with("vmnet") || name.starts_with("vboxnet");
}

std::vector<uint32_t> AdapterList::ConnectedAddresses() const {
  std::vector<uint32_t> addresses;
  for (const NetworkAdapter& adapter : adapters_) {
    if (!adapter.is_connected()) continue;
    addresses.insert(addresses.end(), adapter.addresses.begin(), adapter.addresses.end());
  }
  return addresses;
}

void AdapterList::GetLocalAddresses(LocalAddresses* addresses) const {
  const std::vector<uint32_t> all = ConnectedAddresses();
  bool has_public = false;
  Grade best = kUnusable;
  for (const uint32_t ip : all) {
    const Grade grade = GradeOf(ip);
    if (grade < best) continue;
    if (grade != kPublic) {
      best = grade;
      addresses->local_ip = ip;
    }
    if (has_public) continue;
    has_public = grade == kPublic;
    addresses->peer_ip = ip;
    addresses->nat_type = has_public ? NT_PUBLIC : NT_UNKNOWN;
  }
  if (has_public && all.size() == 1) addresses->local_ip = all[0];
}

std::optional<MacAddress> AdapterList::ReadMacAddress() const {
  MacAddress mac;
  for (const NetworkAdapter& adapter : adapters_) {
    if (IsVirtual(adapter) || adapter.hardware_address.size() != mac.size()) continue;
    std::copy_n(adapter.hardware_address.begin(), mac.size(), mac.begin());
    return mac;
  }
  return std::nullopt;
}

std::vector<uint32_t> AdapterList::BroadcastAddresses() const {
  std::vector<uint32_t> broadcasts;
  for (const NetworkAdapter& adapter : adapters_) {
    for (const uint32_t ip : adapter.addresses) {
      if (ip != 0) broadcasts.push_back(ip | htonl(0xFF));
    }
  }
  return broadcasts;
}

}  // namespace zenmo_network::detail
