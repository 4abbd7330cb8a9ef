// The answer to the "RealChallenge1" of a Real server.
#pragma once

#include <string>
#include <string_view>

namespace playcore {

struct RealChallengeResponse {
  std::string response;  // 40 characters
  std::string checksum;  // 10
};

// With the key of the setting RTSP_CHALLENGE_KEY.
RealChallengeResponse BuildRealChallengeResponse(std::string_view challenge);

}  // namespace playcore
