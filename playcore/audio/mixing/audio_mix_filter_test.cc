#include "playcore/audio/mixing/audio_mix_filter.h"

#include <gtest/gtest.h>

#include <future>

#include "platform/graph/pcm_type.h"
#include "playcore/audio/mixing/testing/filtered_wave.h"
#include "playcore/audio/mixing/testing/mix_sounds.h"
#include "playcore/sources/file_stream.h"
#include "tests/support/media.h"

namespace playcore {
namespace {

using test::ConstantWave;
using test::FilteredWave;
using test::PcmBytes;
using test::PlainWave;
using test::Runs;
using test::RunsOf;
using test::SamplesOf;

// The voice is a real file, whose last read is short and fails.
scoped_refptr<test::HostMixer> Mixer(const std::string& voice, int64_t start) {
  const auto path = base::FilePath::FromUTF8(test::WriteFile("voice.wav", voice));
  return zenmo::Make<test::HostMixer>(FileStream::Open(path), start);
}

TEST(AudioMixFilter, PutsTheVoiceAtItsFrame) {
  auto mixer = Mixer(ConstantWave(3, 4000), 0);
  FilteredWave graph(ConstantWave(6, 8000), zenmo::Make<AudioMixFilter>(mixer));
  const struct {
    const char* what;
    double voice_start, seek;
    int music_volume, voice_volume;
    Runs heard;
  } cases[] = {
      {"plain", 2, 0, 100, 100, {{8000, 96'000}, {11024, 143'999}, {8000, 48'001}}},
      {"quiet music", 2, 0, 50, 100, {{4000, 96'000}, {7512, 143'999}, {4000, 48'001}}},
      {"volumes out of range", 2, 0, -5, 900, {{0, 96'000}, {4000, 143'999}, {0, 48'001}}},
      {"quiet voice", 2, 0, 0, 50, {{0, 96'000}, {2000, 143'999}, {0, 48'001}}},
      {"seek into the voice", 2, 4, 100, 100, {{11024, 47'999}, {8000, 48'001}}},
      {"seek with negative times", 2, 4.5, 100, 100, {{11024, 23'999}, {8000, 48'001}}},
      {"seek behind the voice", 1, 5.5, 100, 100, {{8000, 24'000}}},
      {"voice before the song", -2.5, 0, 100, 100, {{11024, 23'999}, {8000, 264'001}}},
      {"voice at the end of time", 9e11, 5, 100, 100, {{8000, 48'000}}},
      {"voice at the beginning of time", -9e11, 5, 100, 100, {{8000, 48'000}}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    mixer->start = c.voice_start * kUnitsPerSecond;
    mixer->music_volume = c.music_volume;
    mixer->voice_volume = c.voice_volume;
    EXPECT_EQ(RunsOf(SamplesOf(graph.Pcm(c.seek * kUnitsPerSecond))), c.heard);
  }
}

TEST(AudioMixFilter, BringsTheMusicIntoTheFormatOfTheVoice) {
  const std::string songs[] = {
      PlainWave(22050, 1, 16, PcmBytes(std::vector<int16_t>(22050, 8192))),
      PlainWave(48000, 6, 8, std::string(6 * 48000, '\xA0')),
      PlainWave(96000, 2, 32, PcmBytes(std::vector<int32_t>(2 * 96000, 1 << 29))),
  };
  for (const std::string& song : songs) {
    auto mixer = Mixer(ConstantWave(1, 4000), kUnitsPerSecond / 2);
    FilteredWave graph(song, zenmo::Make<AudioMixFilter>(mixer));
    EXPECT_EQ(graph.type(), PcmType(48000, 16, 2));
    const std::vector<int16_t> heard = SamplesOf(graph.Pcm());
    ASSERT_NEAR(heard.size() / 2, 48000, 120);
    for (int channel : {0, 1}) {
      EXPECT_NEAR(heard[2 * 23'999 + channel], 8192, 1);
      EXPECT_NEAR(heard[2 * 24'000 + channel], 11192, 1);
    }
  }
}

TEST(AudioMixFilter, TakesIntegersAndAVoiceThatItCanRead) {
  const std::string voice = PlainWave(48000, 2, 16, "12345678");
  const MediaType integers = PcmType(44100, 24, 2);
  const MediaType floats = PcmType(44100, 32, 2, WAVE_FORMAT_IEEE_FLOAT);
  const struct {
    const char* what;
    MediaType music;
    std::string voice;
    HRESULT result;
  } cases[] = {
      {"extensible integers", WithSpeakers(integers, 3), voice, S_OK},
      {"floats", floats, voice, VFW_E_TYPE_NOT_ACCEPTED},
      {"extensible floats", WithSpeakers(floats, 3), voice, VFW_E_TYPE_NOT_ACCEPTED},
      {"voice too short", integers, voice.substr(0, 47), E_FAIL},
      {"voice no WAVE file", integers, "X" + voice.substr(1), E_FAIL},
      {"voice of 4 bits", integers, PlainWave(48000, 2, 4, "12345678"), E_FAIL},
      {"voice of 64 bits", integers, PlainWave(48000, 2, 64, "12345678"), E_FAIL},
      {"voice without channels", integers, PlainWave(48000, 0, 16, "12345678"), E_FAIL},
      {"voice of countless channels", integers, PlainWave(48000, 60000, 8, "12345678"), E_FAIL},
      {"voice of a huge rate", integers, PlainWave(2'000'000'000, 1, 8, "12345678"), E_FAIL},
  };
  for (const auto& c : cases) {
    auto filter = zenmo::Make<AudioMixFilter>(Mixer(c.voice, 0));
    EXPECT_EQ(filter->CheckInputType(&c.music), c.result) << c.what;
  }
  auto no_voice = zenmo::Make<test::HostMixer>(nullptr, 0);
  EXPECT_EQ(zenmo::Make<AudioMixFilter>(no_voice)->CheckInputType(&integers), E_FAIL);
}

std::string Mix(MixVoiceReader* reader, std::string music) {
  reader->MixInto({reinterpret_cast<uint8_t*>(music.data()), music.size()});
  return music;
}

// Half of full scale with a quarter.
TEST(MixVoiceReader, MixesEachWidthByItsRule) {
  using namespace std::string_literals;
  const struct {
    int bits;
    std::string music, voice, mix;
  } cases[] = {{8, "\xC0", "\xA0", "\xD0"},
               {24, "\0\0\x40"s, "\0\0\x20"s, "\0\0\x50"s},
               {32, "\0\0\0\x40"s, "\0\0\0\x20"s, "\0\0\0\x70"s}};
  for (const auto& c : cases) {
    MixVoiceReader reader(Mixer(PlainWave(8000, 1, c.bits, "skip" + c.voice), 0));
    ASSERT_TRUE(reader.Open());
    reader.SeekTo(0);
    EXPECT_EQ(Mix(&reader, c.music + c.music), c.mix + c.music) << c.bits;
  }
}

TEST(MixVoiceReader, FollowsVolumesAtOnceAndTheOffsetAtTheNextSeek) {
  auto mixer = Mixer(PlainWave(1000, 1, 16, "skip" + PcmBytes<int16_t>({100, 200, 300})), 20'000);
  MixVoiceReader reader(mixer);
  ASSERT_TRUE(reader.Open());
  auto next = [&] { return SamplesOf(Mix(&reader, std::string(2, 0)))[0]; };
  reader.SeekTo(0);
  EXPECT_EQ(next(), 0);
  mixer->start = -20'000;
  EXPECT_EQ(next(), 0);
  EXPECT_EQ(next(), 100);
  mixer->voice_volume = 50;
  EXPECT_EQ(next(), 100);
  reader.SeekTo(0);
  EXPECT_EQ(next(), 150);
}

TEST(MixVoiceReader, SharesItsStreamWithOtherReaders) {
  std::vector<int16_t> ramp(200'000);
  for (size_t i = 0; i < ramp.size(); ++i) ramp[i] = static_cast<int16_t>(i % 30'011);
  auto mixer = Mixer(PlainWave(48000, 2, 16, "skip" + PcmBytes(ramp)), 0);
  auto read_all = [&] {
    MixVoiceReader reader(mixer);
    EXPECT_TRUE(reader.Open());
    reader.SeekTo(0);
    std::string voice;
    while (voice.size() < 2 * ramp.size()) voice += Mix(&reader, std::string(200, 0));
    return SamplesOf(voice);
  };
  auto other = std::async(std::launch::async, read_all);
  EXPECT_TRUE(read_all() == ramp);
  EXPECT_TRUE(other.get() == ramp);
}

}  // namespace
}  // namespace playcore
