// What the user of the network core configures, and what crosses with it.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace zenmo_network {

// The names of the fields are the keys of the message that a host sends.
struct NetworkConfig {
  std::wstring workDir;  // holds the cached server lists and network_log
  int32_t port = 7000;   // tried first for UDP and HTTP; 1 to 65535
  int32_t userID = 0;
  int32_t clientVersion = 0;  // 0 keeps the one in force
  bool enableUpnp = false;    // ignored
  bool enableBaselibHttpLibrary = false;
  int32_t FirstSeafileTimeoutMs = 0;  // 0 keeps the one in force, at first 2000
  // The Flash policy request that the local port answers, and its answer. An
  // empty request keeps both.
  std::wstring flashRequest;
  std::wstring flashResponse;
  std::wstring accessControlAllowOrigin;  // empty keeps the one in force
};

enum ProxyType : int32_t {
  kNoProxy = 0,
  kSocks5Proxy = 1,  // for UDP
  kHttpProxy = 2,
  kSystemProxy = 3,
};

struct TProxy {
  int32_t type = kNoProxy;
  std::wstring host;
  int32_t port = 0;
  std::wstring user;
  std::wstring password;
  std::wstring domain;

  bool operator==(const TProxy&) const = default;
};

// 0 is a public address, 3 unknown; below 2 this client can relay for others.
enum ZNatType : int32_t { NT_PUBLIC = 0, NT_UNKNOWN = 3, NT_RC = 5, NT_RP = 6, NT_SYMM = 7 };

// The user as the servers know it after logging in.
struct UserInfo {
  uint32_t userID = 0;
  int32_t natType = 0;
  uint32_t peerIP = 0;  // in network byte order
  uint16_t peerPort = 0;
};

// The commands since the last look; the names are keys of a report.
struct CallStatistics {
  int32_t callCount = 0;
  int32_t callSuccess = 0;
  int32_t permillage = 0;
  int32_t connType = 0;
  int32_t callTime = 0;
  int32_t tryNumber = 0;
  int32_t loadResult = 0;
  int32_t retryLastCount = 0;
  int32_t retryLastFailed = 0;
  std::vector<int32_t> list;
};

// The relay client's counters since the last look; the names are keys, too.
struct IpRequestStats {
  uint32_t ipRequest = 0;
  uint32_t ipRequestSuccess = 0;
  uint32_t sendProxyToServer = 0;
  uint32_t proxyUser = 0;
  uint32_t helpPostData = 0;
  uint32_t ipAddressInvalid = 0;
  uint32_t liveTime = 0;
  uint32_t requestWNetIPTime = 0;
  uint32_t registerTime = 0;
  uint32_t keepAliveTime = 0;
};

}  // namespace zenmo_network
