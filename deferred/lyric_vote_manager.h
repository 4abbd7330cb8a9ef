// Takes votes and does nothing with them.
#pragma once

#include "deferred/include/lyric_vote_manager.h"

namespace lyric::internal {

// Accepts the three vote calls with empty bodies: no argument is read and no state is kept, and
// the void return tells the host nothing.
class LyricVoteManager : public ILyricVoteManager {
 public:
  void AsyncVote1(const std::wstring&, int, const base::MD5Digest&, int, int, int32_t,
                  int32_t) override {}
  void AsyncVote2(const std::wstring&, int, const base::MD5Digest&, int, int, int32_t) override {}
  void AsyncVote3(const std::wstring&, int, const base::MD5Digest&, int, int, int32_t) override {}
};

}  // namespace lyric::internal
