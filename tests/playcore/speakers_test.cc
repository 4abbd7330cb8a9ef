// Sound of more than two channels, into files and out of them, against ffmpeg.
#include <gmock/gmock.h>

#include <cmath>
#include <complex>
#include <cstring>
#include <numbers>

#include "playcore/include/encoder_wrapper.h"
#include "tests/playcore/sound_files.h"

namespace {

using namespace test;

// Gives each channel a tone of its own and looks which tones come out in which channel after a way
// through the player core. Tones makes the sound with ffmpeg and TonesIn finds the tones again,
// both by FrequencyOf, so a swapped, lost or mixed channel shows as a different list. In one
// direction the encoder writes files that ffmpeg decodes, in the other ffmpeg writes songs that
// the player plays, with ffmpeg's own decoding as the measure. A further test checks the level of
// the downmix for MP3.
constexpr int kRate = 48000;

struct Layout {
  const char* name;  // as ffmpeg calls it
  int channels;
};
// Seven channels at most, so the tones run from 40 to 100 Hz in steps of 10.
constexpr Layout kLayouts[] = {{"3.0", 3}, {"quad", 4}, {"5.1", 6}, {"6.1", 7}};

// Low enough for the bass channel.
int FrequencyOf(int tone) { return 40 + 10 * tone; }

// A second in which each channel has a tone of its own.
std::string Tones(const Layout& layout) {
  std::string tones;
  for (int i = 0; i < layout.channels; ++i) {
    tones += (i ? "|0.5*sin(2*PI*t*" : "0.5*sin(2*PI*t*") + std::to_string(FrequencyOf(i)) + ")";
  }
  // One second is enough for TonesIn, which looks no further than 0.95 s. The space at the end
  // lets callers append output options.
  return "-f lavfi -i 'aevalsrc=" + tones + ":c=" + layout.name + ":s=48000:d=1' ";
}

// For each channel of 16-bit PCM the tones that are in it, in 0.2 s behind the fade.
std::vector<std::vector<int>> TonesIn(const std::string& pcm, int channels) {
  // Frames 36000 to 45600, that is 0.75 s to 0.95 s. All tones are multiples of 10 Hz, so 0.2 s
  // holds whole periods of each, 8 of them at 40 Hz, and one tone adds nothing to the sum for
  // another.
  constexpr int kFirst = kRate * 3 / 4, kCount = kRate / 5;
  std::vector<int16_t> samples(pcm.size() / 2);
  std::memcpy(samples.data(), pcm.data(), samples.size() * 2);
  // Sound that is too short gives an empty list, which no result of OneToneEach equals.
  if (std::ssize(samples) < (kFirst + kCount) * channels) return {};
  std::vector<std::vector<int>> found(channels);
  for (int channel = 0; channel < channels; ++channel) {
    for (int tone = 0; tone < channels; ++tone) {
      std::complex<double> sum;
      for (int i = kFirst; i < kFirst + kCount; ++i) {
        const double angle = 2 * std::numbers::pi * FrequencyOf(tone) * i / kRate;
        // Correlates the channel with a turning complex number; the size of the sum doesn't depend
        // on the phase, so a delay by the codec does no harm.
        sum += std::polar(1.0, angle) * static_cast<double>(samples[i * channels + channel]);
      }
      // Twice the sum over the count is the tone's amplitude: about 16384 for a sine at half of
      // full scale. The limit of 1000 leaves room for lossy codecs and still catches a weak leak
      // from another channel.
      if (std::abs(sum) * 2 / kCount > 1000) found[channel].push_back(tone);
    }
  }
  return found;
}

// What TonesIn finds when no channel has moved: {{0}, {1}, {2}} for three channels.
std::vector<std::vector<int>> OneToneEach(int channels) {
  std::vector<std::vector<int>> tones;
  for (int i = 0; i < channels; ++i) tones.push_back({i});
  return tones;
}

// Takes 16-bit PCM at kRate. The encoder is finished and let go before the path is returned, so
// the caller can decode the file at once.
std::string Encode(const std::string& pcm, int channels, int format, const std::string& name) {
  const std::string path = PathForMedia(name);
  scoped_refptr<IEncoderWrapper> encoder;
  PlayCore().Get<decltype(CreateEncoderWrapper)>("CreateEncoderWrapper")(encoder.Receive());
  EXPECT_EQ(S_OK, encoder->Open(base::UTF8ToWide(path).c_str(), format, 320));
  // Write counts in frames: a second of 5.1 has 576000 bytes, and so 48000 frames.
  const int frames = static_cast<int>(pcm.size()) / 2 / channels;
  EXPECT_EQ(S_OK, encoder->Write(pcm.data(), frames, kRate, channels, 16));
  EXPECT_EQ(S_OK, encoder->Finish());
  return path;
}

TEST(Speakers, EachChannelIsWrittenWhereFfmpegFindsIt) {
  for (const Layout& layout : kLayouts) {
    const std::string pcm = ReadFile(MakeMedia("tones.raw", Tones(layout) + "-f s16le"));
    for (const auto& [format, name] :
         {std::pair(kWaveFile, "out.wav"), {kFlacFile, "out.flac"}, {kM4aFile, "out.m4a"}}) {
      SCOPED_TRACE(std::string(layout.name) + " " + name);
      const std::string file = Encode(pcm, layout.channels, format, name);
      EXPECT_EQ(TonesIn(DecodeByFfmpeg(file, "s16le"), layout.channels),
                OneToneEach(layout.channels));
      if (format == kWaveFile) continue;  // it names no speakers
      // Makes ffmpeg convert from the layout that the file names to the intended one. If the file
      // named another, the conversion would move or mix the tones, though the plain decoding above
      // looked right.
      const std::string named = MakeMedia(
          "named.raw", "-i " + file + " -af aformat=channel_layouts=" + layout.name + " -f s16le");
      EXPECT_EQ(TonesIn(ReadFile(named), layout.channels), OneToneEach(layout.channels));
    }
  }
}

TEST(Speakers, TheDownmixForMp3LeavesHeadroom) {
  // The single expression goes to all six channels, so they are in phase and add up in the
  // downmix; plain sums would go far beyond full scale.
  const std::string pcm = ReadFile(MakeMedia(
      "loud.raw", "-f lavfi -i 'aevalsrc=0.7*sin(2*PI*t*440):c=5.1:s=48000:d=1' -f s16le"));
  // Floats keep peaks above 1, which 16-bit samples would clip and so hide.
  const std::string decoded = DecodeByFfmpeg(Encode(pcm, 6, kMp3File, "loud.mp3"), "f32le");
  std::vector<float> samples(decoded.size() / 4);
  std::memcpy(samples.data(), decoded.data(), decoded.size());
  EXPECT_NEAR(std::ranges::max(samples), 0.7, 0.1);
}

struct Format {
  const char* extension;
  const char* codec;
  std::string_view lacks = "";  // a layout
};

void PrintTo(const Format& format, std::ostream* out) { *out << format.extension; }

class SpeakersOfFormat : public testing::TestWithParam<Format> {};

TEST_P(SpeakersOfFormat, EachToneIsHeardWhereFfmpegHasIt) {
  for (const Layout& layout : kLayouts) {
    // One side is a string_view, so this compares the text and not the pointers.
    if (layout.name == GetParam().lacks) continue;
    SCOPED_TRACE(layout.name);
    const std::string song = MakeMedia(std::string("tones.") + GetParam().extension,
                                       Tones(layout) + "-c:a " + GetParam().codec);
    // The order of the channels is taken from ffmpeg's decoding of the same file and not assumed;
    // all that is asked of it is a single tone in each channel.
    const auto expected = TonesIn(DecodeByFfmpeg(song, "s16le"), layout.channels);
    ASSERT_THAT(expected, testing::Each(testing::SizeIs(1)));

    // Declared before the player that gets its address, so it is destroyed after it.
    Sink sink;
    const auto player = CreatePlayer(&sink);
    const Ear ear;
    player->OpenStream(OpenFile(song).get(), nullptr, nullptr);
    player->Play();
    ASSERT_TRUE(sink.WaitFor("ended 0", 30));
    const std::vector<uint32_t> heard = ear.Heard();
    // Each 32-bit unit holds two 16-bit samples, whatever the number of channels. With three
    // channels a unit can straddle two frames, so the units are joined as plain bytes and split
    // anew by TonesIn.
    const std::string pcm(reinterpret_cast<const char*>(heard.data()), heard.size() * 4);
    PlayInfo info{};
    player->GetPlayInfo(&info);
    ASSERT_EQ(info.channels, layout.channels);
    ASSERT_EQ(info.bits_per_sample, 16);
    EXPECT_EQ(TonesIn(pcm, layout.channels), expected);
  }
}

// The codec text is pasted behind -c:a and may carry further options. The extensions become the
// names of the tests, so each may occur only once.
INSTANTIATE_TEST_SUITE_P(
    , SpeakersOfFormat,
    testing::Values(Format{"wav", "pcm_s16le"}, Format{"flac", "flac -sample_fmt s16"},
                    Format{"wv", "wavpack -sample_fmt s16p"}, Format{"tta", "tta -sample_fmt s16"},
                    Format{"aiff", "pcm_s16be"}, Format{"ogg", "libvorbis"},
                    Format{"mka", "libvorbis -cues_to_front 1 -default_mode infer"},
                    Format{"opus", "libopus"}, Format{"m4a", "aac"}, Format{"aac", "aac"},
                    Format{"caf", "alac -sample_fmt s16p", "quad"}, Format{"ac3", "ac3", "6.1"}),
    [](const auto& info) { return info.param.extension; });

}  // namespace
