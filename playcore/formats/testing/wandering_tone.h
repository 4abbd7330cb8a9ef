// Songs for tests in which a tone wanders from speaker to speaker, a fifth of a
// second in each.
#pragma once

#include <algorithm>
#include <numeric>

#include "playcore/formats/testing/played_samples.h"
#include "tests/support/media.h"

namespace test {

struct Layout {
  const char* name;  // as ffmpeg calls it
  int channels;
  // The channel mask expected in the decoded type.
  DWORD speakers;
};
inline constexpr Layout kFront{"3.0", 3, 0x7};
inline constexpr Layout kFive{"5.0", 5, 0x37};
inline constexpr Layout kSix{"5.1", 6, 0x3F};
inline constexpr Layout kEight{"7.1", 8, 0x63F};

inline std::string MakeWanderingTone(const std::string& name, const Layout& layout,
                                     const std::string& codec) {
  std::string tones;
  // One expression for each channel, silent outside its own fifth: for i = 2, floor(t * 5) is 2
  // from 0.4 to 0.6 s. The tone of 400 radians a second is about 64 Hz.
  for (int i = 0; i < layout.channels; ++i) {
    if (i > 0) tones += '|';
    tones += "sin(400*t)*eq(floor(t*5)," + std::to_string(i) + ")";  // low enough for the bass
  }
  return ReadFile(MakeMedia(name, "-f lavfi -i \"aevalsrc='" + tones + "':c=" + layout.name +
                                      ":s=48000:d=" + std::to_string(layout.channels / 5.0) +
                                      "\" -c:a " + codec));
}

// Through a decoder to 16-bit PCM.
inline void ExpectWanderingTone(SmallGraph* graph, const Layout& layout) {
  std::vector<int> way;
  for (const PlayedSample& sample : graph->Play()) {
    // Takes one sample from each fifth, away from the changes of speaker. With two entries so far,
    // it is the first sample that ends at 0.52 s or later, inside the third fifth; those before it
    // are skipped.
    const int64_t middle = static_cast<int64_t>(way.size()) * 2'000'000 + 1'200'000;
    if (sample.stop < middle) continue;
    const auto* values = reinterpret_cast<const int16_t*>(sample.data.data());
    std::vector<int64_t> loudness(layout.channels);
    for (size_t i = 0; i < sample.data.size() / sizeof(int16_t); ++i) {
      // The channels are interleaved, so the remainder of the index is the channel.
      loudness[i % layout.channels] += std::abs(values[i]);
    }
    way.push_back(static_cast<int>(std::ranges::max_element(loudness) - loudness.begin()));
  }
  // The tone must have visited the channels in order, 0, 1, 2 and so on, with none missing or
  // twice.
  std::vector<int> expected(layout.channels);
  std::iota(expected.begin(), expected.end(), 0);
  EXPECT_EQ(way, expected);
  EXPECT_EQ(graph->type().Format<WAVEFORMATEXTENSIBLE>()->dwChannelMask, layout.speakers);
}

}  // namespace test
