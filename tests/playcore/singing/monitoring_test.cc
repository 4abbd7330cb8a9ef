// What a singer hears and sees, through the built library.
#include <cmath>
#include <filesystem>
#include <random>

#include "tests/playcore/singing/singing_host.h"

namespace {

using namespace test;

// Feeds the controller a microphone made from a file and compares what an Ear picks up from the
// output, and what the Singer is told, with that known input. A steady value such as 8000 makes
// gains directly readable as sample values. Listen drops silent frames and waits for enough of the
// rest, and ComesToHear repeats it until a setting has taken effect. The later tests cover device
// lists, a missing microphone and a controller made and destroyed while another thread calls.
class Monitoring : public SingingHost {
 protected:
  // So many seconds of sound, without the silence where a block came late.
  static Samples Listen(const Ear& ear, double seconds) {
    std::vector<uint32_t> frames;
    const size_t count = seconds * 48000;
    EXPECT_TRUE(Eventually([&] {
      frames = ear.Heard();
      // A frame is both 16-bit channels in one number, so just those silent on both sides go; pure
      // silence never reaches `count`.
      std::erase(frames, 0);
      return frames.size() >= count;
    }));
    frames.resize(count);
    return SamplesOf(PcmBytes(frames));
  }
  // Whether a fifth of a second comes to hold nothing but this value.
  static bool ComesToHear(int16_t value) {
    // 0.2 s are 9600 stereo frames, hence 19200 samples. Each try takes a new Ear, so sound from
    // before the change doesn't hold it back.
    return Eventually([&] { return Listen(Ear(), 0.2) == Samples(19200, value); });
  }
};

TEST_F(Monitoring, RisesForASecondAndFollowsVolumeAndMode) {
  SetMicrophone(48000, Samples(90 * 48000, 8000));
  const Ear ear;
  singing_->SetPlaybackMode(-1);  // is only stored
  StartSinging();
  EXPECT_EQ(singing_->GetPlaybackMode(), -1);
  const Samples heard = Listen(ear, 1.5);
  EXPECT_TRUE(std::ranges::is_sorted(heard));
  EXPECT_LT(heard.front(), 8000);
  // Two samples to a frame: index 96000 is the first one after a full second, where the rise must
  // be complete.
  EXPECT_EQ(heard[2 * 48000], 8000);
  EXPECT_EQ(heard.back(), 8000);
  EXPECT_EQ(singer_->Sing(0.01), 50);

  singing_->SetVolume(50);
  EXPECT_EQ(singing_->GetVolume(), 50);
  EXPECT_TRUE(ComesToHear(4000));
  EXPECT_EQ(singer_->Sing(0.01), 32);
  singing_->SetVolume(150);
  singing_->SetPlaybackMode(2);  // isn't passed on
  singing_->EnableAEC(true);
  EXPECT_TRUE(singing_->IsAECEnabled());
  EXPECT_TRUE(ComesToHear(8000));

  singing_->SetPlaybackMode(-1);
  // The product below packs 8000 into both halves of a frame. Listen can't serve here, since it
  // would wait for sound that has stopped. Half a second is gathered first, because an empty list
  // would also count none.
  EXPECT_TRUE(Eventually([] {
    const Ear later;
    Eventually([&] { return later.Heard().size() > 24000; });
    return std::ranges::count(later.Heard(), 8000 * 0x10001u) == 0;
  }));
  EXPECT_EQ(singer_->Sing(0.01), 50);
}

TEST_F(Monitoring, EffectsActOnWhatIsHeardAndNotOnTheRecording) {
  struct Doubler : zenmo::Implements<IExternalDSPSet> {
    bool Flush() override { return true; }
    bool Process(void* input, int size, void* output, int* output_size, int, int, int,
                 int) override {
      const std::span samples(static_cast<int16_t*>(input), size / 2);
      std::ranges::transform(samples, static_cast<int16_t*>(output), [](int s) { return 2 * s; });
      *output_size = size;
      return true;
    }
  };
  const auto effects = zenmo::Make<Doubler>();
  SetMicrophone(48000, Samples(90 * 48000, 8000));
  StartSinging(effects.get());
  // Longer than the one-second rise, so the last recorded sample has the microphone's full 8000.
  Record(1.2, /*real_time=*/false);
  EXPECT_TRUE(ComesToHear(16000));
  EXPECT_EQ(SamplesOf(VoiceOf(MixStream().get())).back(), 8000);

  singing_->DestroySingingControl();
  for (IUnknown* object : std::initializer_list<IUnknown*>{effects.get(), singer_.get()}) {
    object->AddRef();
    EXPECT_EQ(object->Release(), 1u);
  }
}

class Suppression : public Monitoring, public testing::WithParamInterface<int> {};
INSTANTIATE_TEST_SUITE_P(, Suppression, testing::Values(48000, 44100, 16000));

TEST_P(Suppression, LowersWhiteNoiseBy12Decibels) {
  std::mt19937 random;
  std::normal_distribution<double> gauss(0, 2000);
  Samples noise(60 * GetParam());
  for (int16_t& sample : noise) sample = static_cast<int16_t>(gauss(random));
  SetMicrophone(GetParam(), noise);
  auto decibels = [] {
    const Samples heard = Listen(Ear(), 0.5);
    double sum = 0;
    for (double sample : heard) sum += sample * sample;
    return 10 * std::log10(sum / heard.size());
  };
  StartSinging();
  singer_->Sing(1.2);
  const double before = decibels();
  singing_->EnableNS(true);
  EXPECT_TRUE(singing_->IsNSEnabled());
  // Waits until EnableNS has been carried out, so the three seconds after it are all with
  // suppression.
  MixStream();
  singer_->Sing(3);
  // 12 dB is a factor of about 4 in amplitude; the reference of the decibels cancels out in the
  // difference.
  EXPECT_NEAR(before - decibels(), 12, 2);
}

TEST_F(Monitoring, ListsDevicesInsideTheFirstCallAndRefusesUnknownOnes) {
  SetMicrophone(48000, {});
  const auto inputs = zenmo::Make<DeviceNames>(), outputs = zenmo::Make<DeviceNames>();
  // Runs before the event is queued, so the lists are complete when StartSinging returns.
  singer_->on_event = [&, singing = singing_.get()](const std::string& event) {
    if (event != "initialized 1") return;
    singing->EnumInputDevices(inputs.get());
    singing->GetInputDevice(inputs.get());
    singing->EnumOutputDevices(outputs.get());
    singing->GetOutputDevice(outputs.get());
  };
  StartSinging();
  EXPECT_EQ(inputs->all, std::vector<std::wstring>{L"Microphone (file)"});
  EXPECT_EQ(inputs->selected, L"Microphone (file)");
  EXPECT_EQ(outputs->all, std::vector<std::wstring>{L"File"});
  EXPECT_EQ(outputs->selected, L"File");

  singing_->CreateSingingControl(singer_.get());
  singing_->SetInputDevice(L"Microphone (file)");
  singing_->SetInputDevice(L"microphone (file)");
  singing_->SetOutputDevice(L"Nowhere");
  // The second CreateSingingControl and the exact name bring no events; the lower-case name and
  // the unknown output bring one each.
  EXPECT_EQ(singer_->Next(2), (Events{"mic error 0", "mic error 0"}));
  EXPECT_EQ(singer_->Sing(0.1), 0);
  EXPECT_FALSE(singer_->HasEvents());
}

TEST_F(Monitoring, TheMusicPlaysOnWithoutAMicrophone) {
  unsetenv("ZENMO_MICROPHONE");
  setenv("ALSA_CONFIG_PATH", WriteFile("no_card.conf", "").c_str(), 1);
  PlaySong();
  singing_->CreateSingingControl(singer_.get());
  StartRecording(take_, /*real_time=*/false);
  const std::string code = std::to_string(ENODEV);
  EXPECT_EQ(singer_->Next(3),
            (Events{"initialized 0", "mic error " + code, "record error " + code}));
  // Removes the take so that its absence below shows that a failed real-time start creates no
  // file.
  std::filesystem::remove(take_);
  StartRecording(take_, /*real_time=*/true);
  EXPECT_EQ(singer_->Next(1), Events{"record error " + code});
  EXPECT_FALSE(std::filesystem::exists(take_));
  WaitForPosition(WaitForPosition(0) + 0.5);
  EXPECT_EQ(CountVoices(), 0);
}

TEST_F(Monitoring, TheControllerComesAndGoesWhileOtherThreadsCall) {
  SetMicrophone(48000, {});
  singer_->on_event = [singing = singing_.get()](const std::string&) { singing->SetVolume(80); };
  std::jthread other([this](std::stop_token stop) {
    const auto names = zenmo::Make<DeviceNames>();
    for (int volume = 0; !stop.stop_requested(); ++volume) {
      player_->SetVolume(volume % 100);
      singing_->GetInputDevice(names.get());
      MixStream();
      std::this_thread::sleep_for(std::chrono::microseconds(200));
    }
  });
  for (int round = 0; round < 20; ++round) {
    // Rounds 0, 5, 10 and 15 have no sink, and odd rounds record in real time; the controller is
    // destroyed without a StopRecoder before it.
    singing_->CreateSingingControl(round % 5 ? singer_.get() : nullptr);
    singing_->EnableRealTimeVolumeUpdate(true);
    StartRecording(take_, round % 2);
    singing_->DestroySingingControl();
  }
  // The callback's 80 went with the controller; without one the volume reads 100.
  EXPECT_EQ(singing_->GetVolume(), 100);
  EXPECT_EQ(CountVoices(), 0);
}

}  // namespace
