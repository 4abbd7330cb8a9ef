// What the lyric service answers to a search, and how a candidate's key goes back to it.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "platform/base/time.h"

namespace zenmo {

struct LyricCandidate {
  int32_t id = 0;
  int32_t uid = 0;
  std::string accesskey;
  std::wstring singer;
  std::wstring song;
  base::TimeDelta duration;
  int32_t score = 0;
  base::TimeDelta adjust;
};

struct LyricSearchResult {
  int32_t status = 0;
  std::wstring info;
  std::wstring keyword;
  int32_t proposal = 0;  // an id; 0 is none
  // The proposed one first, then by score from the highest down.
  std::vector<LyricCandidate> candidates;
};

// A bad candidate is left out. Any other flaw gives false, and `result` has what was read
// before it.
bool ParseSearchReply(std::string_view body, LyricSearchResult* result);

// The key comes from a reply and goes into a URL as it is, but for what would end it there.
std::string EncodeAccessKey(std::string_view accesskey);

}  // namespace zenmo
