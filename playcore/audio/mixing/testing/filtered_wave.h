// A WAVE file through one filter, as fast as it goes.
#pragma once

#include "playcore/formats/testing/played_samples.h"
#include "playcore/formats/wave/wave_splitter.h"

namespace test {

class FilteredWave : public SmallGraph {
 public:
  FilteredWave(std::string file, scoped_refptr<base_classes_port::BaseFilter> filter)
      : SmallGraph(std::move(file), zenmo::Make<playcore::WaveSplitter>(nullptr, nullptr), filter) {
  }

  // What comes out from a position on. A seek may begin earlier, with negative times:
  // that is cut off. The times have to be without gaps.
  std::string Pcm(int64_t position = 0) {
    const std::vector<PlayedSample> samples = Play(position);
    std::string pcm;
    for (size_t i = 0; i < samples.size(); ++i) {
      EXPECT_EQ(samples[i].start,
                i == 0 ? std::min<int64_t>(samples[0].start, 0) : samples[i - 1].stop);
      pcm += samples[i].data;
    }
    if (samples.empty()) return pcm;
    return pcm.substr(-samples[0].start * type().WaveFormat()->nAvgBytesPerSec / kUnitsPerSecond);
  }
};

}  // namespace test
