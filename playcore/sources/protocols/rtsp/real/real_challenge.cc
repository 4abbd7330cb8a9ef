#include "playcore/sources/protocols/rtsp/real/real_challenge.h"

#include <algorithm>
#include <array>
#include <cstdint>

#include "platform/base/md5.h"
#include "platform/base/numbers.h"
#include "platform/base/settings.h"
#include "platform/base/strings.h"

namespace playcore {
namespace {

// The key is these three in a row.
constexpr size_t kBeginningSize = 8;
constexpr size_t kTableSize = 37;
constexpr size_t kSuffixSize = 4;

constexpr std::array<uint8_t, kBeginningSize + kTableSize + kSuffixSize> kDefaultKey = {
    0xa1, 0xe9, 0x14, 0x9d, 0x0e, 0x6b, 0x3b, 0x59, 0x05, 0x18, 0x74, 0xd0, 0x0d,
    0x09, 0x02, 0x53, 0xc0, 0x01, 0x05, 0x05, 0x67, 0x03, 0x19, 0x70, 0x08, 0x27,
    0x66, 0x10, 0x10, 0x72, 0x08, 0x09, 0x63, 0x11, 0x03, 0x71, 0x08, 0x08, 0x70,
    0x02, 0x10, 0x57, 0x05, 0x18, 0x54, 0x01, 0xd0, 0xa8, 0xe3};

}  // namespace

RealChallengeResponse BuildRealChallengeResponse(std::string_view challenge) {
  auto key = kDefaultKey;
  base::GetHexSetting("RTSP_CHALLENGE_KEY", key);

  std::string block(64, 0);
  challenge = challenge.substr(0, challenge.size() == 40 ? 32 : block.size() - kBeginningSize);
  std::ranges::copy(challenge, block.begin() + kBeginningSize);
  for (size_t i = 0; i < kBeginningSize + kTableSize; ++i) block[i] ^= static_cast<char>(key[i]);

  RealChallengeResponse answer;
  answer.response = base::MD5String(block) + base::ToLowerASCII(base::HexEncode(
                                                 &key[key.size() - kSuffixSize], kSuffixSize));
  for (size_t i = 0; i < answer.response.size(); i += 4) answer.checksum += answer.response[i];
  return answer;
}

}  // namespace playcore
