// Votes for lyrics. They are accepted and go nowhere.
#pragma once

#include <cstdint>
#include <string>

#include "platform/base/md5.h"

namespace lyric {

class ILyricVoteManager {
 public:
  virtual void AsyncVote1(const std::wstring&, int, const base::MD5Digest&, int, int, int32_t,
                          int32_t) = 0;
  virtual void AsyncVote2(const std::wstring&, int, const base::MD5Digest&, int, int, int32_t) = 0;
  virtual void AsyncVote3(const std::wstring&, int, const base::MD5Digest&, int, int, int32_t) = 0;
  virtual ~ILyricVoteManager() = default;
};

}  // namespace lyric
