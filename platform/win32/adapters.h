// The network adapters of this machine, as the calling thread's network namespace
// has them.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

struct NetworkAdapter {
  std::string name;  // "eth0"
  uint32_t index = 0;
  uint32_t flags = 0;                     // IFF_UP and the others of <net/if.h>
  std::vector<uint8_t> hardware_address;  // 6 bytes for Ethernet, none for a tunnel
  std::vector<uint32_t> addresses;        // IPv4, in network byte order

  bool is_loopback() const;
  bool is_switched_on() const;
  // Switched on, and with a cable or a radio link.
  bool is_connected() const;
};

// All of them in the system's order, also loopback and those that are switched
// off. Empty when the system doesn't tell. From any thread.
std::vector<NetworkAdapter> GetNetworkAdapters();
