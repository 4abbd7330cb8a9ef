// The beginning of a RealMedia file, up to its first packet.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "playcore/sources/protocols/rtsp/real/real_description.h"

namespace playcore {

struct RmHeaders {
  std::string bytes;  // ".RMF", "PROP", "CONT", an "MDPR" for each stream, "DATA"
  int64_t data_size;  // estimated from duration and bit rate; 0 when unknown
};

// Nothing when a value is too large for its field, or the whole for a header.
std::optional<RmHeaders> BuildRmHeaders(const RealDescription& description);

}  // namespace playcore
