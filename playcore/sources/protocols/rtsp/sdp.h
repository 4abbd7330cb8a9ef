// A session description, as the lines of the session and of each of its streams.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace playcore {

// A value is what follows the prefix in the last line that begins with it, without the double
// quotes around it. It is empty, or 0, when there is no such line.
struct SdpSection {
  std::string Text(std::string_view prefix) const;
  // Base64, which ends at the first character that isn't of its alphabet.
  std::string Bytes(std::string_view prefix) const;
  // 0 for a negative one.
  uint64_t Number(std::string_view prefix) const;

  std::vector<std::string> lines;
};

struct Sdp {
  static Sdp Parse(std::string_view text);

  SdpSection session;
  std::vector<SdpSection> streams;  // one for each "m=" line
};

}  // namespace playcore
