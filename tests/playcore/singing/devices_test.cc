// Singing with devices that change, vanish and return, and with ALSA's; and what a recorder is
// told of the music.
#include <gtest/gtest.h>

#include "platform/base/native_library.h"
#include "platform/sound/capture/mixer_lines.h"
#include "platform/sound/capture/testing/test_microphone.h"
#include "platform/sound/testing/memory_device.h"
#include "playcore/engine/singing/singing_control.h"
#include "tests/dsp/effects/fake_card.h"
#include "tests/playcore/player_host.h"
#include "tests/playcore/singing/singer.h"
#include "tests/support/waiting.h"

namespace {

using namespace test;

class SingingDevices : public testing::Test {
 protected:
  // One test unsets the variable and the environment outlives the fixture, so the next test would
  // otherwise open a real microphone.
  ~SingingDevices() override { setenv("ZENMO_MICROPHONE", "null", 1); }

  // Makes the control only now, so that a test can list its devices first. The second
  // StartMicPlayBack must do nothing: only one pair of events is expected.
  void Start() {
    control_.emplace(singer_.get(), nullptr);
    control_->EnableRealTimeVolumeUpdate(true);
    control_->StartMicPlayBack();
    control_->StartMicPlayBack();
    ASSERT_EQ(singer_->Next(2), (Events{"initialized 1", "state 0"}));
  }
  static void ConfigureAlsa(const std::string& name, const std::string& text) {
    setenv("ALSA_CONFIG_PATH", WriteFile(name, text).c_str(), 1);
  }

  const std::shared_ptr<sound::TestMicrophone> microphone_ =
      std::make_shared<sound::TestMicrophone>(8000);
  const std::shared_ptr<sound::MemoryDevice> headset_ = std::make_shared<sound::MemoryDevice>();
  const scoped_refptr<Singer> singer_ = zenmo::Make<Singer>();
  // Declared last and so destroyed first, while the singer and the devices that it uses still
  // exist.
  std::optional<playcore::SingingControl> control_;
};

TEST_F(SingingDevices, AnUnpluggedMicrophoneEndsTheRecordingAndStartsAgainWhenItReturns) {
  const auto listed = sound::AddMicrophone(microphone_);
  auto unused_output = sound::AddPcmDevice(headset_);
  Start();
  control_->SetInputDevice(L"Microphone (test)");
  control_->StartRecoder(L"take.m4a", /*real_time=*/false);
  ASSERT_EQ(singer_->Next(3), (Events{"state 3", "state 0", "state 1"}));
  // Taking away an output that is not in use must go unnoticed: the next events expected are those
  // of the microphone.
  unused_output = nullptr;
  EXPECT_EQ(singer_->Sing(1.2), 50);

  microphone_->present = false;
  EXPECT_EQ(singer_->Next(3), (Events{"state 2", "state 3", "state 4"}));
  scoped_refptr<IMixStream> mix;
  ASSERT_TRUE(control_->GetMixStream(mix.Receive()));
  // What was sung before the loss can still be fetched, and it ends with the microphone's samples
  // of 8000, not with silence.
  EXPECT_EQ(SamplesOf(VoiceOf(mix.get())).back(), 8000);

  microphone_->present = true;
  // The microphone comes back by itself, but without the "state 1" that followed StartRecoder.
  EXPECT_EQ(singer_->Next(2), (Events{"state 3", "state 0"}));
  EXPECT_EQ(singer_->Sing(1.1), 50);
  EXPECT_FALSE(singer_->HasEvents());
}

TEST_F(SingingDevices, MovesToAnotherOutputAndNoticesItsLoss) {
  auto listed = sound::AddPcmDevice(headset_);
  Start();
  control_->StartRecoder(L"take.m4a", /*real_time=*/false);
  control_->SetOutputDevice(L"Memory");
  // "state 1" belongs to the recorder; the change of the output brings the other three and ends in
  // "state 0", as after Start.
  EXPECT_EQ(singer_->Next(4), (Events{"state 1", "state 2", "state 3", "state 0"}));
  EXPECT_TRUE(headset_->WaitForMore(1920));
  EXPECT_EQ(headset_->format(), (sound::PcmFormat{48000, 2, 16, false}));
  // Now the output is in use, so in contrast to the test above its loss must be told.
  listed = nullptr;
  EXPECT_EQ(singer_->Next(2), (Events{"state 3", "state 4"}));
}

TEST_F(SingingDevices, CapturesFromAlsasDefaultDevice) {
  const std::string sound = WriteFile("input.raw", PcmBytes(Samples(20 * 96000, 8000)));
  // The file plugin gives the samples of input.raw to whoever captures, and the null device behind
  // it stands in for hardware. ALSA_CONFIG_PATH replaces the system's configuration, so "plug" has
  // to be defined here as well.
  ConfigureAlsa("input.conf", "pcm.default { type file file \"/dev/null\" infile \"" + sound +
                                  "\" slave.pcm nothing }\npcm.nothing { type null }\n"
                                  "pcm.plug { @args [ SLAVE ] @args.SLAVE { type string } "
                                  "type plug slave.pcm $SLAVE }\n");
  unsetenv("ZENMO_MICROPHONE");
  struct Meter : Singer {
    void OnVolume(int level) override {
      // Samples of 8000 make a level of 50, as with the test microphone. The event stays
      // signalled, so a level that comes before the wait is not lost.
      if (level == 50) heard.Signal();
    }
    base::WaitableEvent heard{true, false};
  };
  const auto meter = zenmo::Make<Meter>();
  control_.emplace(meter.get(), nullptr);
  control_->EnableRealTimeVolumeUpdate(true);
  control_->StartMicPlayBack();
  EXPECT_EQ(meter->Next(2), (Events{"initialized 1", "state 0"}));
  EXPECT_TRUE(meter->heard.TimedWait(base::TimeDelta::FromSeconds(40)));
  const auto names = zenmo::Make<DeviceNames>();
  control_->GetInputDevice(names.get());
  EXPECT_EQ(names->selected, L"Microphone (default)");
}

TEST_F(SingingDevices, MutesALineOfAlsasMixerByItsSwitch) {
  const base::FilePath path = base::OwnModuleFolder().Append(L"effects/fake_card.so");
  const base::ScopedNativeLibrary library(path);
  // ALSA loads its plugin from the same path and so gets the module that is already loaded. That
  // is why the card found here shows what the mixer has done.
  FakeCard* const card = library.Get<GetFakeCardFunction>("GetFakeCard")();
  card->name = "Mic";
  ConfigureAlsa("card.conf",
                "ctl_type.fake { lib \"" + path.AsUTF8() + "\" }\nctl.default { type fake }\n");
  // The configuration knows no such card, which must give no result at all and not an empty list.
  EXPECT_FALSE(sound::OpenAlsaMixerLines("hw:7,0"));
  const auto lines = sound::OpenAlsaMixerLines("default");
  ASSERT_TRUE(lines && lines->size() == 1);
  EXPECT_EQ(lines->front().name, L"Mic");
  for (bool mute : {true, false}) {
    lines->front().set_mute(mute);
    // The switch says whether the line is on, the opposite of mute.
    EXPECT_EQ(card->on, !mute);
  }
}

TEST(MusicTap, KnowsHowMuchLaterABlockOfAnExcerptIsHeard) {
  struct Tap : playcore::BranchCallback {
    int Receive(const void*, int frames, int, int, int, int64_t ahead) override {
      offset = ahead;
      return frames;
    }
    void SetMusicVolume(int) override {}
    void Flush() override {}
    void NewStream(int64_t) override {}
    // Stays -1 until a block arrives, so the check for at least 0 also shows that the tap was
    // called.
    std::atomic<int64_t> offset{-1};
  };
  constexpr int64_t kSecond = 10'000'000;
  Sink sink;
  scoped_refptr<ICorePlayer2> player;
  // Called directly and not through PlayCore(), so that the player belongs to the same copy of the
  // engine as GetASPManager() below.
  CreatePlayer2(player.Receive(), &sink, nullptr);
  const auto tap = std::make_shared<Tap>();
  playcore::GetASPManager()->SetRecordSink(tap);
  const std::string song = WriteFile("song.wav", ConstantWave(90, 8000));
  player->OpenStream(OpenFile(song).get(), nullptr, zenmo::Make<Excerpt>(60 * kSecond, 0).get());
  player->Play();
  WaitUntil([&] { return !sink.positions().empty() && sink.positions().back() > kSecond; });
  EXPECT_GE(tap->offset, 0);
  // Had the excerpt's start at 60 s been counted in, the offset would be far beyond 20 s.
  EXPECT_LT(tap->offset, 20 * kSecond);
}

}  // namespace
