// The streams that the network core makes for the player, and the container of encrypted songs.
//
// THIS LIBRARY KNOWS NO CIPHER AND NO CONTAINER HEADER, AND RUNS NO DOWNLOAD. The stream of a
// file gives the file's bytes as they are.
#pragma once

#include <cstdint>

#include "playcore/include/source_stream.h"

// Names the download to read from.
struct P2POpenRequest {
  uint32_t words[4] = {};
};

// A song that is still arriving; it answers to the id of ISourceStream. Without a download
// behind it, GetSize, Read and Seek answer E_FAIL at once, with a count of 0, and IsEOF is true.
struct IP2PDataStream : ISourceStream {
 protected:
  ~IP2PDataStream() = default;
};

// Holds a container, which it can neither open, read nor write.
struct IEncryptFile : IUnknown {
 protected:
  ~IEncryptFile() = default;
};
