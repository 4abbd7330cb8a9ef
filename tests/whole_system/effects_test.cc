// The player with effects of dsp.so, as its listener hears them.
#include <algorithm>
#include <cmath>
#include <functional>
#include <future>

#include "dsp/include/dsp_manager.h"
#include "platform/graph/media_time.h"
#include "platform/sound/silent_device.h"
#include "playcore/include/dsp_config.h"
#include "playcore/include/m4a_convert.h"
#include "tests/playcore/video/video_host.h"

namespace {

using namespace test;

// Halves the sound.
std::string ImpulseResponse() {
  // The expression is 1 for the first sample and 0 for all others. With nothing after the first
  // sample, the response itself adds no delay that could be taken for a lag between sound and
  // picture.
  return MakeMedia("response.wav", "-f lavfi -i \"aevalsrc='eq(n,0)':d=0.01\" -c:a pcm_f32le");
}

scoped_refptr<DSPPlugin> MakeEffect() {
  scoped_refptr<DSPPlugin> effect;
  EXPECT_TRUE(DSPPlugin::CreateAudioEffect(
      DSPPlugin::kImpulseResponse, base::FilePath::FromUTF8(ImpulseResponse()).value().c_str(),
      effect.Receive()));
  effect->Enable(true);
  return effect;
}

// Tells when it is handed the first loud sample.
class Listener : public sound::PcmDevice {
 public:
  std::wstring name() const override { return L"Listener"; }
  std::unique_ptr<sound::PcmOutput> Open(const sound::PcmFormat& format, HRESULT* result) override {
    *result = S_OK;
    // The card writes through a bare pointer into this object, so the Listener has to outlive
    // every output it has opened.
    return std::make_unique<Card>(format, &beep);
  }
  // In seconds on the clock of Now(), and 0 until something loud has come.
  std::atomic<double> beep{0};

 private:
  struct Card : sound::SilentOutput {
    Card(const sound::PcmFormat& format, std::atomic<double>* beep)
        : SilentOutput(format), rate(format.sample_rate), beep(beep) {}
    HRESULT Play(const void* data, int frames) override {
      const auto* samples = static_cast<const int16_t*>(data);
      // The samples of the left and right channel alternate, so there are twice as many as frames.
      const auto* loud = std::find_if(samples, samples + 2 * frames,
                                      [](int16_t sample) { return std::abs(sample) > 1000; });
      if (*beep == 0 && loud != samples + 2 * frames) {
        *beep = Now() + (loud - samples) / 2 / double(rate);
      }
      return SilentOutput::Play(data, frames);
    }
    const int rate;
    std::atomic<double>* const beep;
  };
};

class EffectsInPlayer : public VideoHost {
 protected:
  ~EffectsInPlayer() override {
    // The player lets go of the effects while effects_ still exists. The default device belongs to
    // the whole process and would otherwise stay for the next test.
    dsp_->SetExternalDSPSet(nullptr);
    sound::SetDefaultPcmDevice(nullptr);
  }

  void Play(const std::string& path) {
    ASSERT_TRUE(Open(path));
    // Positions of an earlier play stay in the list. Without this count, one that ended at 2 s
    // would satisfy a wait for 0.4 s at once.
    told_before_ = sink_.positions().size();
    player_->Play();
  }
  bool WaitForPosition(double seconds) {
    return ServeMessagesUntil([&] {
      const std::vector<int64_t> told = sink_.positions();
      return told.size() > told_before_ && told.back() > seconds * kUnitsPerSecond;
    });
  }

  DSPManager effects_;
  scoped_refptr<IDSPConfig2> dsp_ = zenmo::Query<IDSPConfig2>(player_);

 private:
  size_t told_before_ = 0;  // positions
};

// The flash comes after a second and a half, with a beep.
TEST_F(EffectsInPlayer, SoundAndPictureStayTogetherWhileEffectsComeAndGo) {
  const std::string clip = MakeMedia(
      "flash.mkv",
      "-f lavfi -i \"color=s=64x48:r=50:d=2,geq=lum='if(gte(T,1.5),235,16)':cb=128:cr=128\" "
      "-f lavfi -i \"aevalsrc='gte(t,1.5)*sin(3000*t)/2':d=2\" -ac 2 -c:a flac -sample_fmt s16 "
      "-pix_fmt yuv420p -c:v libx264");
  const auto effect = MakeEffect();
  effects_.AddPlugin(effect.get(), 0);
  const auto turn_effect = [&](bool on) { effect->Enable(on); };
  const auto turn_chain = [&](bool on) {
    dsp_->SetExternalDSPSet(on ? effects_.InitDspManager() : nullptr);
  };
  const struct {
    const char* what;
    std::function<void(bool on)> turn;
    // The change to "off" comes at 0.4 s. If this is set, "on" follows at 0.8 s, so that the flash
    // at 1.5 s meets the new state in either case.
    bool comes_back;
  } cases[] = {{"an effect goes off", turn_effect, false},
               {"an effect comes back", turn_effect, true},
               {"all are taken away", turn_chain, false},
               {"all come back", turn_chain, true}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    // A busy machine may be late with either.
    double apart = 1;
    // One attempt within 15 ms is enough. Chance delays differ from attempt to attempt, while a
    // real shift between sound and picture shows in all five.
    for (int attempt = 0; attempt < 5 && apart > 0.015; ++attempt) {
      // The case before may have left the effect or the chain off.
      turn_effect(true);
      turn_chain(true);
      const auto device = std::make_shared<Listener>();
      sound::SetDefaultPcmDevice(device);
      std::atomic<double> flash{0};
      window_.WatchPicture([&](const Picture& picture) {
        // The picture goes from luma 16 to 235, and 128 lies between them. Only the first bright
        // picture sets the time.
        if (flash == 0 && Grey(picture, 80, 60) > 128) flash = Now();
      });
      Play(clip);
      ASSERT_TRUE(WaitForPosition(0.4));
      c.turn(false);
      ASSERT_TRUE(WaitForPosition(0.8));
      if (c.comes_back) c.turn(true);
      ASSERT_TRUE(WaitFor("ended"));
      // The callback refers to `flash`, which ends with this attempt.
      window_.WatchPicture(nullptr);
      ASSERT_GT(flash, 0);
      apart = std::abs(flash - device->beep);
      printf("%s: %.0f ms apart\n", c.what, apart * 1e3);
    }
    EXPECT_LT(apart, 0.015);
  }
}

// Just one of OnFailed and OnFinished may come, and only once, since a promise throws when it is
// set again.
struct Conversion : zenmo::Implements<IM4aConvertSink> {
  void OnFailed() override { ended.set_value(false); }
  void OnFinished() override { ended.set_value(true); }
  void OnProgress(float) override {}
  std::promise<bool> ended;
};

// Loud noise plays through one chain while silence is converted through another. Anything that the
// two chains share would put noise into the converted file.
TEST_F(EffectsInPlayer, AConversionHearsNothingOfTheSong) {
  const auto effect = MakeEffect(), converters_effect = MakeEffect();
  effects_.AddPlugin(effect.get(), 0);
  dsp_->SetExternalDSPSet(effects_.InitDspManager());
  Play(MakeMedia("noise.wav", "-f lavfi -i anoisesrc=d=20:a=0.5:r=44100 -ac 2"));
  ASSERT_TRUE(WaitForPosition(0.2));

  const std::string silence = MakeMedia("silence.wav", "-f lavfi -i anullsrc=r=44100 -t 60");
  const std::string converted = PathForMedia("silence.m4a");
  DSPManager converters_effects;
  converters_effects.AddPlugin(converters_effect.get(), 0);
  scoped_refptr<IM4aConvert> converter;
  ASSERT_EQ(CreateM4aConvert(converter.Receive()), S_OK);
  const auto conversion = zenmo::Make<Conversion>();
  converter->Convert(base::FilePath::FromUTF8(silence).value().c_str(),
                     base::FilePath::FromUTF8(converted).value().c_str(),
                     converters_effects.InitDspManager(), conversion.get());
  ASSERT_TRUE(conversion->ended.get_future().get());
  // The song has to outlast the conversion, or part of the silence was converted with nothing
  // playing that could leak into it.
  EXPECT_EQ(Count("ended"), 0);

  const std::string samples =
      ReadFile(MakeMedia("silence.raw", "-i " + converted + " -f s16le -c:a pcm_s16le"));
  // Four bytes a frame for 59 of the 60 seconds, so one may get lost in coding. Without this check
  // an empty file would pass the next one, which wants each byte to be zero.
  EXPECT_GT(samples.size(), 4u * 44100 * 59);
  EXPECT_EQ(std::ranges::count(samples, 0), static_cast<int64_t>(samples.size()));
}

}  // namespace
