// Songs of many speakers on a desktop's sound server, through the example player.
#include <gtest/gtest.h>

#include "platform/base/native_library.h"
#include "playcore/audio/mixing/testing/mix_sounds.h"
#include "tests/support/media.h"
#include "tests/support/servers/pipewire.h"
#include "tests/support/tones.h"
#include "tests/support/waiting.h"

namespace {

using namespace test;

// Plays it to its end, and tells where its channels were heard.
std::vector<std::string> Hear(const PipeWire& server, PipeWire::Sink sink,
                              const std::string& song) {
  // One server takes all the songs of the test, so what its sink has heard of earlier ones is
  // counted here and cut off below.
  const size_t before = server.Heard(sink).size();
  // A player that hangs is ended by timeout after 60 s, and its exit status then fails the check
  // instead of holding up the run.
  const std::string play = "ZENMO_SOUND='alsa:" + server.Device(sink) + "' timeout 60 '" +
                           base::OwnModuleFolder().AsUTF8() + "/play' '" + song + "' >'" +
                           PathForMedia("play.txt") + "'";
  EXPECT_EQ(system(play.c_str()), 0);
  std::vector<std::string> heard;
  // The last sound may reach the sink after the player has exited, so each try takes a new
  // recording and cuts it again.
  Eventually([&] {
    std::vector<int16_t> samples = server.Heard(sink);
    samples.erase(samples.begin(), samples.begin() + before);
    heard = ChannelsHeard(samples, sink);
    return !heard.empty();
  });
  return heard;
}

// Where ffmpeg mixes them to.
TEST(SongsOnASoundServer, AreHeardWhereFfmpegPutsTheirChannels) {
  SKIP_WITHOUT_PIPEWIRE();
  const PipeWire server;
  for (const auto& [layout, channels] : {std::pair("3.0", 3), {"5.0", 5}, {"5.1", 6}, {"7.1", 8}}) {
    std::string tones;
    // aevalsrc takes one expression for each channel, parted by "|", so 3.0 gets three sines, each
    // at 0.3 of full scale and with its channel's own frequency.
    for (int channel = 0; channel < channels; ++channel) {
      tones += (channel > 0 ? "|0.3*sin(2*PI*t*" : "0.3*sin(2*PI*t*") +
               std::to_string(ToneOfChannel(channel)) + ")";
    }
    const std::string song =
        MakeMedia("tones.flac", "-f lavfi -i 'aevalsrc=" + tones + ":c=" + layout +
                                    ":s=48000:d=1.5' -sample_fmt s16");
    for (const auto& [sink, speakers] :
         {std::pair(PipeWire::kStereo, "stereo"), {PipeWire::kSurround, "5.1"}}) {
      SCOPED_TRACE(std::string(layout) + " on " + speakers);
      const std::string mixed = ReadFile(MakeMedia(
          "mixed.raw", "-i " + song + " -af aformat=channel_layouts=" + speakers + " -f s16le"));
      // Both sides pass through ChannelsHeard, so the levels and timing of the two mixes needn't
      // agree sample for sample.
      EXPECT_EQ(Hear(server, sink, song), ChannelsHeard(SamplesOf(mixed), sink));
    }
  }
}

}  // namespace
