// Effects that go off while music plays, and come back.
#include <algorithm>
#include <cmath>

#include "dsp/engine/testing/test_signals.h"
#include "dsp/include/audio_post_process_wrapper.h"
#include "tests/dsp/effect_host.h"
#include "tests/support/media.h"
#include "tests/support/waiting.h"

namespace {

using test::MakeMedia;

constexpr int kRate = 44100;
constexpr int kBlock = kRate / 30;  // as the player sends them

// A song that passes a processing object, and what is heard of it.
class Song {
 public:
  explicit Song(IExternalDSPSet* set) : set_(set) {}

  void Play(const std::vector<float>& samples) {
    std::vector<int16_t> pcm(samples.size());
    std::ranges::transform(samples, pcm.begin(), [](float x) { return std::lround(x * 32767); });
    for (size_t i = 0; i < pcm.size(); i += 2 * kBlock) {
      const size_t end = std::min(pcm.size(), i + 2 * kBlock);
      const auto heard = ::Play(set_, std::vector<int16_t>(&pcm[i], &pcm[0] + end));
      heard_.insert(heard_.end(), heard.begin(), heard.end());
    }
    played_ += pcm.size() / 2;
  }
  void PlaySilence(double seconds) { Play(std::vector<float>(2 * int(seconds * kRate))); }

  // Plays a click among silence, and answers by how many frames it is heard too late.
  int PlayClick() {
    const int from = heard_.size() / 2, at = played_ + kRate / 4;
    std::vector<float> click(kRate);
    for (int i = 0; i < 100; ++i) click[kRate / 2 + i] = 0.5;
    Play(click);
    const auto loudest = std::max_element(heard_.begin() + 2 * from, heard_.end(), IsQuieter);
    return std::abs(*loudest) > 1000 ? (loudest - heard_.begin()) / 2 - at : kRate;
  }

  // The loudest sample since then, in dB.
  double Level(int since) const {
    const auto loudest = std::max_element(heard_.begin() + 2 * since, heard_.end(), IsQuieter);
    return dsp::Decibels(std::abs(*loudest) / 32768.0);
  }
  int heard() const { return heard_.size() / 2; }
  // That an effect has taken and not given back.
  int waiting() const { return played_ - heard(); }

 private:
  static bool IsQuieter(int a, int b) { return std::abs(a) < std::abs(b); }

  IExternalDSPSet* const set_;
  int played_ = 0;
  std::vector<int16_t> heard_;
};

// 15 ms: a limiter looks ahead for 6.
void ExpectInTime(int frames_late) {
  EXPECT_GE(frames_late, -10);
  EXPECT_LE(frames_late, kRate * 15 / 1000);
}

void SwitchOverSilence(Song& song, const std::function<void(bool on)>& turn) {
  song.Play(dsp::StereoNoise(0.5, kRate));
  turn(false);
  song.PlaySilence(0.5);
  ExpectInTime(song.PlayClick());
  song.PlaySilence(1);
  const int since = song.heard();
  turn(true);
  song.PlaySilence(1);
  EXPECT_LT(song.Level(since), -80);
  ExpectInTime(song.PlayClick());
}

struct Effect {
  const char* name;
  uint32_t effects;  // 0 for one of another maker
  bool waits = true;
};
void PrintTo(const Effect& effect, std::ostream* out) { *out << effect.name; }

class Switching : public testing::TestWithParam<Effect> {
 protected:
  Switching() {
    const std::string click =
        MakeMedia("click.wav", "-f lavfi -i \"aevalsrc='eq(n,0)':d=0.01\" -c:a pcm_f32le");
    const std::wstring response = base::FilePath::FromUTF8(click).value();
    const std::wstring outside = EffectPath(L"gain_effect.so");
    const uint32_t effects = GetParam().effects;
    EXPECT_TRUE(effects ? DSPPlugin::CreateAudioEffect(effects, response.c_str(), plugin_.Receive())
                        : DSPPlugin::CreatePlugin(outside.c_str(), true, plugin_.Receive()));
    manager_.AddPlugin(plugin_.get(), 0);
    plugin_->Enable(true);
    // An impulse response takes its time to load.
    EXPECT_TRUE(!GetParam().waits || test::Eventually([&] {
      song_.PlaySilence(0.1);
      return song_.waiting() > 0;
    }));
  }

  // An outside effect has to be switched on again.
  void LoadAnew() {
    EXPECT_EQ(plugin_->IsActive(), GetParam().effects != 0);
    EXPECT_TRUE(plugin_->Load());
    plugin_->Enable(true);
  }

  DSPManager manager_;
  scoped_refptr<DSPPlugin> plugin_;
  Song song_{manager_.InitDspManager()};
};

TEST_P(Switching, LosesNoSoundAndBringsNoneBack) {
  SwitchOverSilence(song_, [&](bool on) { plugin_->Enable(on); });
}

TEST_P(Switching, MayTakeThePluginOutOfTheChain) {
  SwitchOverSilence(song_, [&](bool on) {
    manager_.UpdateOrder(on ? std::vector{plugin_} : std::vector<scoped_refptr<DSPPlugin>>(), 0);
  });
}

TEST_P(Switching, MayComeBackWithAnotherOrderBetweenTwoBlocks) {
  song_.Play(dsp::StereoNoise(0.5, kRate));
  plugin_->Enable(false);
  manager_.UpdateOrder({plugin_}, 0);
  plugin_->Enable(true);
  song_.PlaySilence(0.5);
  ExpectInTime(song_.PlayClick());
}

TEST_P(Switching, MayUnloadThePlugin) {
  SwitchOverSilence(song_, [&](bool on) { on ? LoadAnew() : void(plugin_->UnLoad()); });
}

TEST_P(Switching, MayLoadThePluginAnewBetweenTwoBlocks) {
  song_.Play(dsp::StereoNoise(0.5, kRate));
  plugin_->UnLoad();
  LoadAnew();
  for (const char* what : {"unloaded", "loaded already"}) {
    SCOPED_TRACE(what);
    plugin_->Load();
    song_.PlaySilence(0.5);
    ExpectInTime(song_.PlayClick());
  }
}

INSTANTIATE_TEST_SUITE_P(Effects, Switching,
                         testing::Values(Effect{"Surround", DSPPlugin::kSurround},
                                         Effect{"Bass", DSPPlugin::kBass | DSPPlugin::kBassTone},
                                         Effect{"SmartVolume", DSPPlugin::kSmartVolume},
                                         Effect{"Equalizer", DSPPlugin::kEqualizer, false},
                                         Effect{"Limiters", DSPPlugin::kLimiters, false},
                                         Effect{"Virtualizer", DSPPlugin::kVirtualizer},
                                         Effect{"ImpulseResponse", DSPPlugin::kImpulseResponse},
                                         Effect{"Outside", 0}),
                         testing::PrintToStringParamName());

TEST(SwitchingTwo, LosesNoSound) {
  DSPManager manager;
  std::vector<scoped_refptr<DSPPlugin>> plugins(2);
  for (auto& plugin : plugins) {
    ASSERT_TRUE(DSPPlugin::CreateAudioEffect(DSPPlugin::kSurround, L"", plugin.Receive()));
    plugin->Enable(true);
  }
  Song song(manager.InitDspManager());
  manager.UpdateOrder(plugins, 0);
  song.Play(dsp::StereoNoise(0.5, kRate));
  manager.UpdateOrder({}, 0);
  song.PlaySilence(1);
  EXPECT_GT(song.Level(kRate - 500), -20);  // the end of the noise
}

TEST(SwitchingTwo, MayChangePlaces) {
  DSPManager manager;
  IExternalDSPSet* const chain = manager.InitDspManager();
  std::vector<scoped_refptr<DSPPlugin>> plugins(2);
  for (auto& plugin : plugins) {
    ASSERT_TRUE(
        DSPPlugin::CreatePlugin(EffectPath(L"gain_effect.so").c_str(), true, plugin.Receive()));
    plugin->Enable(true);
  }
  const std::vector<int16_t> song = Ramp(20 * kBlock);
  std::vector<int16_t> heard;
  for (auto from = song.begin(); from != song.end(); from += kBlock) {
    if (heard.size() % (3 * kBlock) == 0) {
      std::ranges::reverse(plugins);
      manager.UpdateOrder(plugins, 0);
    }
    const std::vector<int16_t> output = Play(chain, std::vector<int16_t>(from, from + kBlock), 1);
    heard.insert(heard.end(), output.begin(), output.end());
  }
  ASSERT_EQ(heard.size(), song.size() - 2 * kBlock);  // these wait
  EXPECT_TRUE(std::equal(heard.begin(), heard.end(), song.begin()));
}

TEST(SwitchingReverb, LosesNoSoundAndBringsNoneBack) {
  AudioPostProcessWrapper wrapper;
  scoped_refptr<IExternalDSPSet> set;
  ASSERT_TRUE(wrapper.GetExternalDSPSet(set.Receive()));
  Song song(set.get());
  SwitchOverSilence(song, [&](bool on) { wrapper.LoadPreset(on ? 6 : -1); });
}

}  // namespace
