// The library's own effects, as a host makes them and the player hears them:
// stereo at 44100 Hz in blocks of 1024 frames.
#include "dsp/engine/testing/test_signals.h"
#include "dsp/include/audio_post_process_wrapper.h"
#include "tests/dsp/effect_host.h"

namespace {

std::vector<int16_t> Hear(IExternalDSPSet* set, const std::vector<float>& samples,
                          std::vector<int>* sizes = nullptr) {
  std::vector<int16_t> pcm(samples.size());
  for (size_t i = 0; i < samples.size(); ++i) {
    pcm[i] = static_cast<int16_t>(std::lround(samples[i] * 32767));
  }
  return dsp::FeedTo(
      [&](int16_t* data, int frames) {
        int size = -1;
        EXPECT_TRUE(set->Process(data, 4 * frames, data, &size, 44100, 2, 16, 0));
        return size / 4;
      },
      std::move(pcm), 1024, sizes);
}

// What becomes of a sine's level after some seconds, in dB.
double LevelChange(IExternalDSPSet* set, double frequency, double amplitude, int after) {
  const std::vector<float> sine = dsp::StereoSine(frequency, amplitude, (after + 1) * 44100);
  const int from = after * 44100, to = from + 33075;
  return dsp::Decibels(dsp::Rms(Hear(set, sine), 0, from, to) / 32767 /
                       dsp::Rms(sine, 0, from, to));
}

TEST(BuiltInEffects, ChangeLevelsAsSelected) {
  const float one_band[11] = {0, 0, 0, 0, 0, 0, 12};  // 1000 Hz
  const struct {
    uint32_t effects;
    double frequency, amplitude;
    int after;
    double change, tolerance;
  } cases[] = {
      {DSPPlugin::kBass, 66, 0.0316, 7, 8.8, 0.2},
      {DSPPlugin::kBass, 1000, 0.0316, 7, -5.9, 0.2},
      {DSPPlugin::kSmartVolume, 1000, 0.5, 12, -2.35, 0.15},
      {DSPPlugin::kEqualizer, 1000, 0.1, 1, 10.4, 0.1},
      {DSPPlugin::kEqualizer, 500, 0.1, 1, 3.0, 0.1},
      {DSPPlugin::kEqualizer, 8000, 0.1, 1, 0, 0.15},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << std::hex << c.effects << " at " << c.frequency);
    scoped_refptr<DSPPlugin> plugin;
    ASSERT_TRUE(DSPPlugin::CreateAudioEffect(c.effects, L"", plugin.Receive()));
    plugin->Enable(true);
    EXPECT_EQ(plugin->SetPersistenceData(one_band, sizeof(one_band)),
              c.effects == DSPPlugin::kEqualizer);
    DSPManager manager;
    manager.AddPlugin(plugin.get(), 0);
    EXPECT_NEAR(LevelChange(manager.InitDspManager(), c.frequency, c.amplitude, c.after), c.change,
                c.tolerance);
  }
}

TEST(BuiltInEffects, NeedTheFileOfTheImpulseResponse) {
  DSPPlugin* plugin = nullptr;
  EXPECT_FALSE(
      DSPPlugin::CreateAudioEffect(DSPPlugin::kImpulseResponse, L"/no/such/file.wav", &plugin));
  EXPECT_EQ(plugin, nullptr);
}

TEST(PostProcessing, EvensOutLoudnessAndAddsReverb) {
  AudioPostProcessWrapper wrapper;
  scoped_refptr<IExternalDSPSet> set;
  ASSERT_TRUE(wrapper.GetExternalDSPSet(set.Receive()));
  wrapper.LoadPreset(-1);
  EXPECT_NEAR(LevelChange(set.get(), 1000, 0.5, 12), -2.4, 0.15);
  EXPECT_NEAR(LevelChange(set.get(), 1000, 0.1, 12), 7.8, 0.15);

  AudioPostProcessWrapper copy;
  copy = wrapper;  // both have the one processing object now
  copy.LoadPreset(0);
  std::vector<int> sizes;
  Hear(set.get(), dsp::StereoNoise(0.2, 9 * 1024), &sizes);
  EXPECT_EQ(sizes, (std::vector<int>{0, 0, 0, 1024, 1024, 1024, 0, 1024, 1024}));
}

}  // namespace
