// What stands before the audio of MPEG files: tags, padding, and what the
// programs that once delivered them left behind.
#pragma once

#include <cstdint>

struct ISourceStream;

namespace playcore {

// Where the junk at the front of the stream ends; 0 without any. The stream's
// own position is anywhere after that.
int64_t FindEndOfJunk(ISourceStream* stream);

}  // namespace playcore
