#include "playcore/formats/mp3/mp3_decoder_filter.h"

#include <gtest/gtest.h>

#include "playcore/formats/splitter/audio_track.h"

namespace playcore {
namespace {

struct Input {
  int tag = 0x55;
  int rate = 44100;
  int channels = 2;
  int head_layer = 0;  // 0 for no extension
};

MediaType TypeOf(const Input& input) {
  scoped_refptr<AudioTrack> track = new AudioTrack(1);
  track->format_tag = input.tag;
  track->sample_rate = input.rate;
  track->channels = input.channels;
  uint8_t extension[22] = {static_cast<uint8_t>(input.head_layer)};
  if (input.head_layer) track->SetCodecPrivate(extension, sizeof(extension));
  track->BuildMediaType();
  return track->media_types.at(0);
}

TEST(MP3DecoderFilter, TakesMpegAudio) {
  const struct {
    const char* what;
    Input input;
    bool accepted;
  } cases[] = {
      {"Layer III", {}, true},
      {"Layer III, mono, of MPEG-2.5", {.rate = 8000, .channels = 1}, true},
      {"Layer I", {.tag = 0x50, .head_layer = 1}, true},
      {"Layer II", {.tag = 0x50, .head_layer = 2}, true},
      {"two layers at once", {.tag = 0x50, .head_layer = 3}, false},
      {"no layer", {.tag = 0x50}, false},
      {"a rate that MPEG lacks", {.rate = 96000}, false},
      {"no channels", {.channels = 0}, false},
      {"PCM", {.tag = 1}, false},
  };
  auto decoder = zenmo::Make<MP3DecoderFilter>(nullptr, nullptr);
  for (const auto& c : cases) {
    const MediaType type = TypeOf(c.input);
    EXPECT_EQ(decoder->CheckInputType(&type) == S_OK, c.accepted) << c.what;
  }
  MediaType bare = TypeOf({});
  bare.format.clear();
  EXPECT_EQ(decoder->CheckInputType(&bare), E_FAIL);
}

}  // namespace
}  // namespace playcore
