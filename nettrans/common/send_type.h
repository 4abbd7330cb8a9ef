// The word that says how one attempt travels.
#pragma once

#include <cstdint>

namespace zenmo_network::detail {

// The top byte is the transport. The low byte is the transmission type of a
// datagram, or what an HTTP request carries. Which proxy it passes is ProxyRoute's choice; the
// bits only tell of it.
enum SendType : uint32_t {
  kByUdp = 0x70000000,
  kByHttp = 0x71000000,

  kFramedCommand = 0x01,
  kUrlRequest = 0x80,

  kThroughProxy = 0x200,
  kProxyProbe = 0x1000,
  kHttpGet = 0x2000,
  kKeepAlive = 0x4000,
  kBySystemProxy = 0x8000,  // with kThroughProxy: that is the system's
};

inline bool IsHttp(uint32_t send_type) { return send_type >> 24 == kByHttp >> 24; }

}  // namespace zenmo_network::detail
