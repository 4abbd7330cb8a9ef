// The adapters by which other machines can be reached, and what they tell of this
// one. From any thread.
#pragma once

#include <array>
#include <optional>
#include <vector>

#include "nettrans/include/network_config.h"
#include "platform/win32/adapters.h"

namespace zenmo_network::detail {

using MacAddress = std::array<uint8_t, 6>;

// Where this client is. Addresses are in network byte order.
struct LocalAddresses {
  uint32_t local_ip = 0;
  uint32_t peer_ip = 0;  // as servers and peers see it
  ZNatType nat_type = NT_UNKNOWN;
};

class AdapterList {
 public:
  static AdapterList Load() { return AdapterList(GetNetworkAdapters()); }
  // Leaves out loopback and those that are switched off.
  explicit AdapterList(std::vector<NetworkAdapter> adapters);

  auto begin() const { return adapters_.begin(); }
  auto end() const { return adapters_.end(); }

  // One that leads to the virtual machines of this computer.
  static bool IsVirtual(const NetworkAdapter& adapter);

  // Of the adapters that have a cable or a radio link.
  std::vector<uint32_t> ConnectedAddresses() const;
  // Whether there is one.
  bool IsNetworkAlive() const { return !ConnectedAddresses().empty(); }

  // The first public address is the peer address and means that there is no NAT. The
  // last private one is the local address, and without a public one the peer address
  // too. What the addresses don't tell stays as it is.
  void GetLocalAddresses(LocalAddresses* addresses) const;

  // Of the first adapter that has one and isn't virtual.
  std::optional<MacAddress> ReadMacAddress() const;

  // x.x.x.255 for each address, whatever its mask.
  std::vector<uint32_t> BroadcastAddresses() const;

 private:
  std::vector<NetworkAdapter> adapters_;
};

}  // namespace zenmo_network::detail
