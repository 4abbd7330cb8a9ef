#include "platform/win32/adapters.h"

#include <ifaddrs.h>
#include <net/if.h>
#include <netinet/in.h>
#include <netpacket/packet.h>

#include <algorithm>
#include <cstddef>
#include <memory>
#include <string_view>

namespace {

NetworkAdapter& FindOrAdd(std::vector<NetworkAdapter>& adapters, const ifaddrs& entry) {
  // A further address of an adapter may come under a label, "eth0:1".
  const std::string_view label = entry.ifa_name;
  const std::string_view name = label.substr(0, label.find(':'));
  const auto found = std::ranges::find(adapters, name, &NetworkAdapter::name);
  if (found != adapters.end()) return *found;
  NetworkAdapter& adapter = adapters.emplace_back();
  adapter.name = name;
  adapter.index = if_nametoindex(adapter.name.c_str());
  adapter.flags = entry.ifa_flags;
  return adapter;
}

// It may be longer than the array that is declared for it.
std::vector<uint8_t> HardwareAddressOf(const sockaddr* link) {
  const uint8_t* bytes = reinterpret_cast<const uint8_t*>(link) + offsetof(sockaddr_ll, sll_addr);
  return {bytes, bytes + reinterpret_cast<const sockaddr_ll*>(link)->sll_halen};
}

}  // namespace

bool NetworkAdapter::is_loopback() const { return flags & IFF_LOOPBACK; }

bool NetworkAdapter::is_switched_on() const { return flags & IFF_UP; }

bool NetworkAdapter::is_connected() const { return flags & IFF_RUNNING; }

std::vector<NetworkAdapter> GetNetworkAdapters() {
  ifaddrs* first = nullptr;
  if (getifaddrs(&first) != 0) return {};
  const std::unique_ptr<ifaddrs, decltype(&freeifaddrs)> list(first, freeifaddrs);

  std::vector<NetworkAdapter> adapters;
  for (const ifaddrs* entry = first; entry; entry = entry->ifa_next) {
    NetworkAdapter& adapter = FindOrAdd(adapters, *entry);
    const sockaddr* address = entry->ifa_addr;
    if (!address) continue;
    if (address->sa_family == AF_PACKET) adapter.hardware_address = HardwareAddressOf(address);
    if (address->sa_family == AF_INET) {
      adapter.addresses.push_back(reinterpret_cast<const sockaddr_in*>(address)->sin_addr.s_addr);
    }
  }
  return adapters;
}
