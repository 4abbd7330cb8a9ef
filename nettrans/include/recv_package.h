// One message that arrived, by UDP or HTTP.
#pragma once

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

#include "common/socket_address.h"

namespace zenmo_network {

struct RecvPackage {
  uint64_t serial = 0;           // 0 when the message carries none
  zenmo::SocketAddress socket;   // the sender
  uint8_t protocolVer = 0;       // the datagram's first byte, or the kind of an HTTP body
  int32_t httpVerb = 0;          // 0 for UDP, 1 for a GET and 2 for a POST of a peer, 3 an answer
  int32_t httpVersion = 0;       // 0 is 1.0, 1 is 1.1, 2 any other
  int32_t httpResponseCode = 0;  // of an HTTP answer
  uint64_t sessionID = 0;        // the HTTP connection that the message came on
  zenmo::SocketAddress proxy;    // the relay that it came through
  bool userProxy = false;        // whether it did
  bool validPackage = false;     // false for the notice that an HTTP request failed
  std::string uri;               // of an HTTP request
  std::string location;          // that an HTTP answer redirects to

  // The payload is what the buffer holds behind its headers.
  std::vector<uint8_t> buffer;
  size_t payloadOffset = 0;

  const uint8_t* data() const { return buffer.data() + payloadOffset; }
  int32_t length() const { return static_cast<int32_t>(buffer.size() - payloadOffset); }

  // The 16-bit word that the payload begins with, or -1 when it is shorter.
  int32_t command() const { return length() < 2 ? -1 : data()[0] | data()[1] << 8; }
};

}  // namespace zenmo_network
