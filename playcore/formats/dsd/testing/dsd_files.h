// Writes one-bit audio as DSF and DSDIFF files, for tests. All return the bytes
// of a file or of a piece of one.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "playcore/formats/dsd/testing/dsd_sound.h"
#include "tests/support/bytes.h"

namespace playcore {

struct DsfOptions {
  int block_size = 4096;
  bool lowest_bit_first = true;
  std::string tag = {};
};
std::string MakeDsf(const DsdSound& sound, const DsfOptions& options = {});

// A DSDIFF file is a list of chunks, some of them made of chunks again:
//
//   MakeDsdiff({DsdiffProperties(2, 2822400), DsdiffSound(sound)})
std::string MakeDsdiff(const std::vector<std::string>& chunks);
std::string MakeChunk(const char* id, const std::string& content);
// `more` are further properties.
std::string DsdiffProperties(int channels, int rate, const std::string& more = "");
std::string DsdiffSound(const DsdSound& sound);
// Compressed sound, with a checksum behind each frame.
std::string DsdiffDstSound(const std::vector<std::vector<uint8_t>>& frames);
// Where the frames of `sound`, such a chunk, lie when it begins at `position`.
std::string DsdiffDstIndex(const std::string& sound, int64_t position);
// A track's beginning (type 0) or end (type 1), for a "DIIN" chunk.
std::string DsdiffMark(int type, int hours, int minutes, int seconds, int samples = 0,
                       int offset = 0);

using test::BigEndian;

}  // namespace playcore
