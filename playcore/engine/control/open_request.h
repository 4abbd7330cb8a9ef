// All that one open of a player asks for.
#pragma once

#include <cstdint>
#include <string>

#include "playcore/include/legacy_p2p_stream.h"
#include "playcore/include/mix_stream.h"
#include "playcore/include/source_stream.h"

namespace playcore {

struct OpenRequest {
  // The first of the three that is set is played.
  std::wstring path;  // or an address
  scoped_refptr<ILegacyP2PStream> peer_stream;
  scoped_refptr<ISourceStream> stream;

  scoped_refptr<IMixStream> mixer;  // its voice is mixed in; may be null
  bool insert_pitch = false;

  int64_t start = 0;    // 100 ns
  int64_t end = 0;      // 0 or less for the end of the medium
  intptr_t cookie = 0;  // comes back with every event
};

}  // namespace playcore
