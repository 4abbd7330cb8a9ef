// What the SDP of a Real server tells of a presentation.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "playcore/sources/protocols/rtsp/sdp.h"

namespace playcore {

// The numbers are the server's: nobody has checked their range.
struct RealStream {
  uint64_t number = 0;
  uint64_t bit_rate = 0;  // this and the next serve as the maximum and as the average
  uint64_t packet_size = 0;
  uint64_t start_time = 0;  // these three in milliseconds
  uint64_t preroll = 0;
  uint64_t duration = 0;
  std::string name;
  std::string mime_type;
  std::string type_specific_data;  // for the first of the rules
  std::vector<size_t> rules;       // those that match the bandwidth
};

struct RealDescription {
  // Nothing when a stream's table of type-specific data is cut short.
  static std::optional<RealDescription> From(const Sdp& sdp, int64_t bandwidth);

  // "Subscribe: stream=0;rule=1,stream=1;rule=0"
  std::string SubscribeLine() const;

  std::string title;
  std::string author;
  std::string copyright;
  std::string abstract;
  uint64_t flags = 0;
  std::vector<RealStream> streams;
};

}  // namespace playcore
