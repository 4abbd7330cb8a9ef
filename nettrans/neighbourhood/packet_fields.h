// Makes the small packets of relays, NAT servers and LAN peers out of their fields.
#pragma once

#include <cstdint>
#include <span>
#include <type_traits>
#include <vector>

#include "common/little_endian.h"

namespace zenmo_network::detail {

// One after the other: numbers in the width of their type and little-endian, spans and
// arrays of bytes as they are. An address in network byte order stays so.
template <class... Fields>
std::vector<uint8_t> PackFields(const Fields&... fields) {
  std::vector<uint8_t> packet;
  const auto append = [&packet]<class Field>(const Field& field) {
    if constexpr (std::is_scalar_v<Field>) {
      packet.resize(packet.size() + sizeof(field));
      zenmo::WriteLittleEndian(&packet[packet.size() - sizeof(field)], field);
    } else {
      packet.insert(packet.end(), field.begin(), field.end());
    }
  };
  (append(fields), ...);
  return packet;
}

}  // namespace zenmo_network::detail
