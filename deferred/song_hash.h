// A song or path is named by an MD5 digest. All zeros, and the MD5 of nothing,
// stand for none.
#pragma once

#include "platform/base/md5.h"

namespace lyric::internal {

inline constexpr base::MD5Digest kMD5OfNothing = {{0xd4, 0x1d, 0x8c, 0xd9, 0x8f, 0x00, 0xb2, 0x04,
                                                   0xe9, 0x80, 0x09, 0x98, 0xec, 0xf8, 0x42, 0x7e}};

inline bool IsAbsent(const base::MD5Digest& digest) {
  return digest == base::MD5Digest{} || digest == kMD5OfNothing;
}

}  // namespace lyric::internal
