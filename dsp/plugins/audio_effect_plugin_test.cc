/*
 * Drives the plug-in as a player would, block by block, and checks what comes out: levels of
 * sines, delays, exact silence, and the system's volume. Impulse responses are written as small
 * sound files and loaded on another task runner, so tests that need one wait for it before they
 * feed sound. The response and the system's volume are shared by all plug-ins, which several tests
 * use to see whether one instance disturbs another.
 */
#include "dsp/plugins/audio_effect_plugin.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sndfile.h>
#include <stdlib.h>

#include <algorithm>
#include <cstring>

#include "dsp/engine/testing/test_signals.h"
#include "dsp/plugins/orvex_ir.h"
#include "dsp/plugins/sample_converters.h"
#include "dsp/plugins/system_volume.h"
#include "platform/base/file_path.h"
#include "platform/base/waitable_event.h"

namespace dsp {
namespace {

// The chain's view of a plug-in, which is loaded and switched on.
class Plugin : public AudioEffectPlugin {
 public:
  explicit Plugin(uint32_t effects, const std::string& response = "")
      : AudioEffectPlugin(effects, base::FilePath::FromUTF8(response).value()) {
    EXPECT_TRUE(Load());
    Enable(true);
  }
  using AudioEffectPlugin::flush;
  using AudioEffectPlugin::process;

  // 24-bit stereo in, floats out.
  std::vector<float> Run(const std::vector<float>& samples, int block = 1024, int rate = 44100,
                         std::vector<int>* sizes = nullptr) {
    return FeedTo(
        [&](float* data, int frames) {
          // Two channels of three bytes each make six bytes a frame.
          std::vector<uint8_t> pcm(frames * 6);
          ConvertFromFloat(data, pcm.data(), 24, frames * 2);
          const int ready = process(pcm.data(), 2, frames, 24, rate);
          if (ready > 0) ConvertToFloat(pcm.data(), 24, data, ready * 2);
          return ready;
        },
        samples, block, sizes);
  }

  // What becomes of a sine's level after some seconds, in dB.
  double LevelChange(double frequency, double amplitude, int after = 1) {
    const std::vector<float> sine = StereoSine(frequency, amplitude, (after + 1) * 44100);
    const std::vector<float> output = Run(sine);
    // Measures three quarters of a second once the effect has settled. The last quarter is left
    // out because the output may be shorter than the input by the frames still held back.
    const int from = after * 44100, to = from + 33075;
    return Decibels(Rms(output, 0, from, to) / Rms(sine, 0, from, to));
  }
};

double SystemMaster() { return *OpenSystemVolume().master->Get(0); }

// Writes mono floats at 44.1 kHz. XDG_DATA_HOME must be set, as its value goes straight into a
// string.
std::string WriteResponse(const char* name, const std::vector<float>& samples) {
  std::string path = std::string(getenv("XDG_DATA_HOME")) + "/" + name;
  SF_INFO info{};
  info.samplerate = 44100;
  info.channels = 1;
  info.format = SF_FORMAT_WAV | SF_FORMAT_FLOAT;
  SNDFILE* file = sf_open(path.c_str(), SFM_WRITE, &info);
  sf_write_float(file, samples.data(), static_cast<sf_count_t>(samples.size()));
  sf_close(file);
  return path;
}

// A click after some samples.
std::string WriteClick(const char* name, int at) {
  std::vector<float> samples(at + 16);
  samples[at] = 1;
  return WriteResponse(name, samples);
}

// The task is queued behind the loads asked for so far, so its signal means that they are done.
// Waiting here also keeps the captured event alive until then.
void WaitForLoads() {
  base::WaitableEvent loaded(false, false);
  OrvexIR::Get()->task_runner()->PostTask(FROM_HERE, [&] { loaded.Signal(); });
  loaded.Wait();
}

TEST(AudioEffectPlugin, WithoutEffectsChangesNothing) {
  Plugin plugin(0);
  for (int bits : {8, 16, 24, 32, 12}) {
    SCOPED_TRACE(bits);
    // 120 stereo frames fill 960 bytes at 32 bits. At smaller sizes the rest of the buffer must
    // stay untouched as well. 12 bits is a size the converters refuse.
    std::vector<uint8_t> samples(960);
    for (size_t i = 0; i < samples.size(); ++i) samples[i] = static_cast<uint8_t>(i * 37);
    // 32 bits don't fit a float: keep the top three bytes.
    for (size_t i = 0; bits == 32 && i < samples.size(); i += 4) samples[i] = 0;
    const std::vector<uint8_t> before = samples;
    EXPECT_EQ(plugin.process(samples.data(), 2, 120, bits, 44100), 120);
    EXPECT_EQ(samples, before);
  }
}

TEST(AudioEffectPlugin, SurroundBringsTheRightChannelLater) {
  Plugin plugin(AudioEffectPlugin::kSurround);
  const std::vector<float> output = plugin.Run(StereoNoise(0.5, 16 * 1024));
  for (int i = 0; i < 12 * 1024; ++i) {
    // The right channel trails the left by 1152 frames, about 26 ms at this rate.
    ASSERT_NEAR(output[2 * i], output[2 * (i + 1152) + 1], 1e-4);
  }
}

TEST(AudioEffectPlugin, BassRaisesTheLowestOctaves) {
  // The quiet sine, at about -30 dB, shows the plain gain; the loud one below shows that the boost
  // still stays under full scale.
  EXPECT_NEAR(Plugin(AudioEffectPlugin::kBass).LevelChange(66, 0.0316, 7), 8.8, 0.2);
  EXPECT_NEAR(Plugin(AudioEffectPlugin::kBass).LevelChange(1000, 0.0316, 7), -5.9, 0.2);
  float loudest = 0;
  for (float sample : Plugin(AudioEffectPlugin::kBass).Run(StereoSine(66, 0.9, 7 * 44100))) {
    loudest = std::max(loudest, std::abs(sample));
  }
  EXPECT_LE(loudest, 0.9999f);
}

TEST(AudioEffectPlugin, SmartVolumeEvensOutLoudness) {
  // The inputs lie 14 dB apart and the outputs only about 5.6. The 6 dB for the quiet one is a
  // factor of 2, the highest gain that ApplySettings allows.
  EXPECT_NEAR(Plugin(AudioEffectPlugin::kSmartVolume).LevelChange(1000, 0.5, 12), -2.35, 0.15);
  EXPECT_NEAR(Plugin(AudioEffectPlugin::kSmartVolume).LevelChange(1000, 0.1, 12), 6.0, 0.15);
}

TEST(AudioEffectPlugin, TakesTheEqualisersSettingsAsARecord) {
  Plugin plugin(AudioEffectPlugin::kEqualizer);
  float record[11] = {};
  // Entry 0 is the preamp, so entry 6 is band 5, the one that is heard at 1000 Hz.
  record[6] = 12;
  // One byte short of eleven floats.
  EXPECT_FALSE(plugin.SetPersistenceData(record, 43));
  EXPECT_FALSE(plugin.SetPersistenceData(nullptr, 44));
  EXPECT_FALSE(Plugin(0).SetPersistenceData(record, 44));
  ASSERT_TRUE(plugin.SetPersistenceData(record, 44));
  EXPECT_NEAR(plugin.LevelChange(1000, 0.1), 10.4, 0.1);

  record[6] = NAN;
  EXPECT_FALSE(plugin.SetPersistenceData(record, 44));
  // Finite, but above the highest gain accepted.
  record[6] = 2000;
  EXPECT_FALSE(plugin.SetPersistenceData(record, 44));
  record[0] = 6;
  record[6] = 0;
  ASSERT_TRUE(plugin.SetPersistenceData(record, 44));
  // 6 dB of preamp is a factor of 10^(6/20), or 1.995. That the level fits so closely also shows
  // that the band's earlier 12 dB are gone.
  EXPECT_NEAR(plugin.LevelChange(1000, 0.1), Decibels(1.995), 0.01);
}

TEST(AudioEffectPlugin, TheVirtualiserKeepsLoudness) {
  Plugin plugin(AudioEffectPlugin::kVirtualizer);
  const std::vector<float> noise = StereoNoise(0.3, 65536);
  const std::vector<float> output = plugin.Run(noise);
  for (int c : {0, 1}) {
    // Leaves out 8192 frames at either end, where the effect starts up or its output may already
    // have ended.
    EXPECT_NEAR(Decibels(Rms(output, c, 8192, 57344) / Rms(noise, c, 8192, 57344)), 0, 3);
  }
  // Rates that it doesn't know pass unchanged.
  EXPECT_EQ(plugin.Run(noise, 1024, 32000).size(), noise.size());
}

TEST(AudioEffectPlugin, TheLimitersTakeUpToSevenChannels) {
  Plugin plugin(AudioEffectPlugin::kLimiters);
  for (int channels : {1, 6, 7, 8}) {
    SCOPED_TRACE(channels);
    std::vector<int16_t> samples(100 * channels, 20000);
    EXPECT_EQ(plugin.process(samples.data(), channels, 100, 16, 44100), 100);
    // The delay is longer than these 100 frames, so a working limiter gives only zeros yet still
    // reports every frame. Eight channels are passed over and keep their samples.
    EXPECT_EQ(samples.back(), channels == 8 ? 20000 : 0);  // held back by 255 samples
  }
}

TEST(AudioEffectPlugin, ConvolvesStereoWithTheFile) {
  const std::vector<float> noise = StereoNoise(0.5, 8 * 4096);
  for (int blocks_late : {0, 1}) {
    SCOPED_TRACE(blocks_late);
    Plugin plugin(AudioEffectPlugin::kImpulseResponse, WriteClick("click.wav", blocks_late * 4096));
    WaitForLoads();
    const std::vector<float> output = plugin.Run(noise, 4096);
    ASSERT_EQ(output.size(), noise.size());
    // In interleaved samples, hence twice the frames: a click 4096 frames into the file delays the
    // sound by one block.
    const int late = 2 * 4096 * blocks_late;
    for (size_t i = 0; i < output.size(); ++i) {
      const double expected = i < size_t(late) ? 0 : noise[i - late] / 2;
      ASSERT_NEAR(output[i], expected, 1e-6);
    }

    // Other layouts go past it.
    std::vector<int16_t> mono(100, 1000);
    plugin.process(mono.data(), 1, 100, 16, 44100);
    EXPECT_EQ(mono, std::vector<int16_t>(100, 1000));
  }
}

TEST(AudioEffectPlugin, TheLastFileAskedForIsTheOneInUse) {
  // The long response takes more work to load than the click after it, yet the later request has
  // to win, and for the first plug-in too.
  Plugin first(AudioEffectPlugin::kImpulseResponse,
               WriteResponse("long.wav", std::vector<float>(500000, 0.001f)));
  Plugin second(AudioEffectPlugin::kImpulseResponse, WriteClick("click.wav", 0));
  WaitForLoads();
  const std::vector<float> noise = StereoNoise(0.5, 4096);
  const std::vector<float> output = first.Run(noise, 4096);
  EXPECT_NEAR(output[100], noise[100] / 2, 1e-6);

  // A file that can't be read leaves the convolution out.
  Plugin third(AudioEffectPlugin::kImpulseResponse, "/etc/passwd");
  WaitForLoads();
  EXPECT_NEAR(first.Run(noise, 4096)[100], noise[100], 1e-6);
}

TEST(AudioEffectPlugin, EachConvolvesForItself) {
  const std::string response = WriteClick("click.wav", 0);
  const std::vector<float> noise = StereoNoise(0.5, 4096), silence(noise.size());
  std::vector<float> expected = noise;
  for (float& sample : expected) sample /= 2;
  Plugin song(AudioEffectPlugin::kImpulseResponse, response);
  WaitForLoads();
  // 6144 samples are 3072 frames, fewer than the 4096 that the convolver gathers, so nothing comes
  // out yet and the result can be dropped.
  song.Run(std::vector(&noise[0], &noise[6144]), 1024);  // three quarters of a block

  // Neither another one that loads the same response, nor its sound, nor its seeks.
  Plugin other(AudioEffectPlugin::kImpulseResponse, response);
  WaitForLoads();
  EXPECT_EQ(other.Run(silence, 4096), silence);
  other.flush();
  std::vector<float> heard = song.Run(std::vector(&noise[6144], &noise[0] + noise.size()), 1024);
  // The last 1024 frames of noise complete the block; 3072 of silence then push out the rest of
  // it. Together that is as long as the noise, which Pointwise demands too.
  const std::vector<float> rest = song.Run(std::vector(&silence[0], &silence[6144]), 1024);
  heard.insert(heard.end(), rest.begin(), rest.end());
  EXPECT_THAT(heard, testing::Pointwise(testing::FloatNear(1e-6f), expected));
}

TEST(AudioEffectPlugin, AFlatEqualiserForgets) {
  Plugin plugin(AudioEffectPlugin::kEqualizer);
  const float flat[11] = {}, raised[11] = {0, 12, 12, 12};
  plugin.SetPersistenceData(raised, sizeof(raised));
  plugin.Run(StereoSine(40, 0.2, 44100));
  plugin.SetPersistenceData(flat, sizeof(flat));
  // An amplitude of 0 is silence. Were the filters' history kept while the gains are flat, raising
  // them again would let the old 40 Hz sine be heard.
  plugin.Run(StereoSine(40, 0, 4096));
  plugin.SetPersistenceData(raised, sizeof(raised));
  const std::vector<float> heard = plugin.Run(StereoSine(40, 0, 4096));
  EXPECT_EQ(heard, std::vector<float>(heard.size()));
}

TEST(AudioEffectPlugin, AFlushLeavesNothingOfTheOldPlace) {
  // What rings out to the last bit: all but the bass enhancer.
  Plugin plugin(0xFF & ~(AudioEffectPlugin::kBass | AudioEffectPlugin::kBassTone),
                WriteClick("late.wav", 4096));
  WaitForLoads();
  plugin.Run(StereoNoise(0.5, 20 * 1024));
  plugin.flush();
  const std::vector<float> silence = plugin.Run(std::vector<float>(2 * 20 * 1024));
  // Keeps the comparison below from passing on an empty output.
  ASSERT_GT(silence.size(), 0u);
  EXPECT_EQ(silence, std::vector<float>(silence.size()));
}

TEST(AudioEffectPlugin, RaisesTheSystemsVolumeOnceForEachEffectThatNeedsIt) {
  const auto volume = OpenSystemVolume();
  const std::string response = WriteClick("click.wav", 0);
  volume.master->Set(0, 0.2);
  {
    Plugin plugin(AudioEffectPlugin::kBass | AudioEffectPlugin::kImpulseResponse, response);
    // The bass and the convolution each raise it by half: 0.2 * 1.5 * 1.5 is 0.45. Loading again
    // must not add a third factor.
    EXPECT_NEAR(SystemMaster(), 0.45, 1e-9);
    plugin.Load();
    EXPECT_NEAR(SystemMaster(), 0.45, 1e-9);
    {
      Plugin other(AudioEffectPlugin::kImpulseResponse, response);
      // The convolution's share is taken once, however many plug-ins use it.
      EXPECT_NEAR(SystemMaster(), 0.45, 1e-9);
      plugin.UnLoad();
      // Only the bass's factor goes: 0.45 / 1.5 is 0.3. The rest follows when the other plug-in is
      // destroyed.
      EXPECT_NEAR(SystemMaster(), 0.3, 1e-9);  // the other one still convolves
    }
    EXPECT_NEAR(SystemMaster(), 0.2, 1e-9);
  }
  EXPECT_NEAR(SystemMaster(), 0.2, 1e-9);
  Plugin tone_only(AudioEffectPlugin::kBassTone);
  EXPECT_NEAR(SystemMaster(), 0.2, 1e-9);
}

TEST(CreateAudioEffect, FailsWithoutTheImpulseResponsesFile) {
  const double volume = SystemMaster();
  DSPPlugin* plugin = nullptr;
  // The same effect as below, together with a response that isn't there: creation fails as a whole
  // and has not touched the volume.
  EXPECT_FALSE(DSPPlugin::CreateAudioEffect(0x82, L"/no/such/file.wav", &plugin));
  EXPECT_EQ(plugin, nullptr);
  EXPECT_EQ(SystemMaster(), volume);

  ASSERT_TRUE(DSPPlugin::CreateAudioEffect(0x02, nullptr, &plugin));
  EXPECT_EQ(plugin->GetRefCount(), 1);
  EXPECT_FALSE(plugin->IsActive());
  EXPECT_TRUE(plugin->Release());
  EXPECT_NEAR(SystemMaster(), volume, 1e-9);
}

}  // namespace
}  // namespace dsp
