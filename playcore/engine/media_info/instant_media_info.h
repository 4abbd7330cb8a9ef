// Asks the containers one after the other what a stream holds.
#pragma once

#include <memory>
#include <span>

#include "playcore/formats/splitter/media_container.h"

namespace playcore {

// Where the answers go; null for what isn't wanted. A track that doesn't tell
// its format leaves the last three as they are.
struct MediaInfoTargets {
  int64_t* duration = nullptr;  // in units of 100 ns
  int* bit_rate = nullptr;      // bits per second
  GUID* subtype = nullptr;
  int* track_count = nullptr;
  int* data_offset = nullptr;
  int* data_size = nullptr;
  int* sample_rate = nullptr;
  int* channels = nullptr;
  int* bits_per_sample = nullptr;
};

using ContainerFactory = std::unique_ptr<MediaContainer>(ISourceStream* stream);

// The first container that opens the stream answers; false without one. With
// `strict` the data must begin in the container's format.
bool ProbeMediaInfo(ISourceStream* stream, bool strict,
                    std::span<ContainerFactory* const> containers, const MediaInfoTargets& targets);

}  // namespace playcore
