// All that one open of a player asks for.
#pragma once

#include <cstdint>
#include <string>

#include "playcore/include/mix_stream.h"
#include "playcore/include/source_stream.h"

struct ILegacyP2PStream;

namespace playcore {

struct OpenRequest {
  // The first of the three that is set is played; so far a peer's stream fails to open.
  std::wstring path;
  ILegacyP2PStream* peer_stream = nullptr;
  scoped_refptr<ISourceStream> stream;

  scoped_refptr<IMixStream> mixer;  // its voice is mixed in; may be null
  bool insert_pitch = false;

  int64_t start = 0;    // 100 ns
  int64_t end = 0;      // 0 or less for the end of the medium
  intptr_t cookie = 0;  // comes back with every event
};

}  // namespace playcore
