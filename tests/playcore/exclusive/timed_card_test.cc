// Every way to ALSA, on a card that starts, keeps time and runs dry as hardware does.
#include "tests/playcore/exclusive/timed_card.h"

#include <gtest/gtest.h>

#include <functional>
#include <thread>

#include "platform/base/native_library.h"
#include "platform/sound/alsa/alsa_device.h"
#include "platform/sound/asio/asio_host.h"
#include "platform/sound/capture/alsa_microphone.h"
#include "platform/sound/capture/microphone.h"
#include "platform/sound/endpoints/alsa_card.h"
#include "playcore/audio/output/dsound_output.h"
#include "playcore/audio/output/exclusive/asio_output.h"
#include "playcore/audio/output/exclusive/testing/test_endpoint.h"
#include "playcore/audio/output/exclusive/wasapi_output.h"
#include "tests/support/media.h"

namespace playcore {
namespace {

// False when it hasn't become true in 20 seconds.
bool Eventually(const std::function<bool()>& condition) {
  // The condition is tried before the clock is read, so it gets at least one chance. Polling is
  // needed as the card moves on in real time.
  const auto deadline = base::TimeTicks::Now() + base::TimeDelta::FromSeconds(20);
  while (!condition()) {
    if (base::TimeTicks::Now() > deadline) return false;
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
  return true;
}

class OnTimedCard : public testing::Test {
 protected:
  OnTimedCard() {
    // `card` is the timed card itself. `plug` takes the name of another PCM and converts to what
    // that one accepts.
    const std::string devices =
        "pcm_type.timed { lib \"" + path_.AsUTF8() +
        "\" }\npcm.card { type timed }\n"
        "pcm.plug { @args [ SLAVE ] @args.SLAVE { type string } type plug slave.pcm $SLAVE }\n";
    // ALSA reads this file in place of its own configuration, so no real card of the machine can
    // be picked. It must be set before a test opens a device.
    setenv("ALSA_CONFIG_PATH", test::WriteFile("timed.conf", devices).c_str(), 1);
    // The card is a global of the library and may outlive a test, so what an earlier test left on
    // it is cleared.
    card_.unplugged = card_.xrun_due = false;
    card_.played.clear();
  }

  // Each of these needs the one before it: the path loads the library, and the card lies inside
  // it. The library must stay loaded as long as the reference is used.
  const base::FilePath path_ = base::OwnModuleFolder().Append(L"effects/timed_card.so");
  const base::ScopedNativeLibrary library_{path_};
  TimedCard& card_ = *library_.Get<GetTimedCardFunction>("GetTimedCard")();
};

enum class Way { kAsio, kWasapi, kDirectSound };
// Indexed by the place of a value in testing::Values, so the three lists must keep the same order.
constexpr const char* kWayNames[] = {"Asio", "Wasapi", "DirectSound"};

class PlayingOnTimedCard : public OnTimedCard, public testing::WithParamInterface<Way> {
 protected:
  // The default device belongs to the process; left in place, it would reach tests that come
  // later.
  ~PlayingOnTimedCard() override { sound::SetDefaultPcmDevice(nullptr); }

  // DirectSound finds the card as the default device, WASAPI by the endpoint of `device_`, and
  // ASIO by number. For ASIO the last driver is taken, which is where the card just added is
  // expected.
  std::unique_ptr<IOutput> MakeOutput() {
    if (GetParam() == Way::kDirectSound) {
      sound::SetDefaultPcmDevice(sound::NewAlsaDevice("card", L"Shared"));
      return std::make_unique<DSoundOutput>();
    }
    if (GetParam() == Way::kWasapi) {
      return std::make_unique<WASAPIOutput>(sound::FindEndpoint(device_.get()));
    }
    auto output = std::make_unique<ASIOOutput>();
    output->SetDevice(static_cast<int>(GetAsioDriverNames().size()) - 1);
    return output;
  }

  // DirectSound's buffer loops: a busy machine may let the sound be heard twice.
  bool IsHeard(const std::string& sound) {
    return Eventually([&] { return Without(0, card_.heard()).starts_with(sound); });
  }

  // The device comes first, as it is what gets registered. The handle is kept for the whole test
  // and released before the device.
  const std::shared_ptr<sound::PcmDevice> device_ = sound::NewAlsaCard({"card", L"Timed"});
  const std::shared_ptr<void> plugged_ = sound::AddPcmDevice(device_);
};

INSTANTIATE_TEST_SUITE_P(, PlayingOnTimedCard,
                         testing::Values(Way::kAsio, Way::kWasapi, Way::kDirectSound),
                         [](const auto& info) { return kWayNames[info.index]; });

// A card starts when its buffer is full, and after an underrun it waits for that again.
TEST_P(PlayingOnTimedCard, StartsAndLosesNothingInAnUnderrun) {
  // 100,000 bytes last 0.57 s at 44,100 Hz and 0.52 s at 48,000 Hz, which leaves time for an
  // underrun in the middle.
  const std::string sound = Noise(100'000);
  for (const int rate : {44100, 48000}) {
    SCOPED_TRACE(rate);
    card_.played.clear();
    const std::unique_ptr<IOutput> output = MakeOutput();
    ASSERT_EQ(S_OK, output->Open(rate, 2, 16, false));
    ASSERT_EQ(S_OK, output->Write(sound.data(), static_cast<int>(sound.size())));
    // The card has to be running before the underrun is asked for, since it looks at the request
    // only while it runs.
    ASSERT_TRUE(IsHeard(sound.substr(0, 10'000)));
    card_.xrun_due = true;
    // The card itself clears the flag, so this proves that the underrun took place.
    EXPECT_TRUE(Eventually([&] { return !card_.xrun_due; }));
    output->Drain();
    // The sound is compared from its first byte, so a block lost around the underrun would break
    // the match.
    EXPECT_TRUE(IsHeard(sound));
  }
}

TEST_P(PlayingOnTimedCard, AnUnpluggedCardFailsTheWrite) {
  const std::string sound = Noise(100'000);
  const std::unique_ptr<IOutput> output = MakeOutput();
  const auto write = [&] { return output->Write(sound.data(), static_cast<int>(sound.size())); };
  ASSERT_EQ(S_OK, output->Open(44100, 2, 16, false));
  ASSERT_EQ(S_OK, write());
  // Four bytes are one frame: enough to know that the card has started.
  ASSERT_TRUE(IsHeard(sound.substr(0, 4)));
  card_.unplugged = true;
  // A write that still succeeds just after the card has gone is allowed; one of those that follow
  // has to fail within the 20 seconds.
  EXPECT_TRUE(Eventually([&] { return FAILED(write()); }));
}

TEST_F(OnTimedCard, AsioPlaysOneBitAudioInTheCardsWords) {
  // The song alternates bytes of left and right, but the card wants 32 bits of one channel at a
  // time: "aAbBcCdD" becomes "abcd" for the left and "ABCD" for the right.
  std::string sound, words;
  for (int i = 0; i < 20'000; ++i) {
    sound += "aAbBcCdD";
    words += "abcdABCD";
  }
  const auto plugged = sound::AddPcmDevice(sound::NewAlsaCard({"card", L"Timed"}));
  ASIOOutput output;
  output.SetDevice(static_cast<int>(GetAsioDriverNames().size()) - 1);
  ASSERT_EQ(S_OK, output.Open(2'822'400, 2, 1, false));
  ASSERT_EQ(S_OK, output.Write(sound.data(), static_cast<int>(sound.size())));
  output.Drain();
  // What follows the song has to be 0xAA, whose bits alternate between one and zero. That is
  // silence in one-bit audio, which zero bytes are not.
  EXPECT_TRUE(Eventually([&] { return card_.heard().starts_with(words + "\xAA"); }));
}

TEST_F(OnTimedCard, AMicrophoneGoesOnAfterAnOverrunAndEndsWhenItIsUnplugged) {
  const std::shared_ptr<sound::Microphone> microphone = sound::NewAlsaMicrophone("card", L"");
  int error = 0;
  const std::unique_ptr<sound::PcmInput> input = microphone->Open(&error);
  ASSERT_TRUE(input) << error;
  // The card serves one capture at a time, so a second open would give -EBUSY, which must not be
  // taken for absence.
  EXPECT_TRUE(microphone->IsPresent()) << "although it is busy";

  int16_t block[2 * 480] = {};
  const auto gives_sound = [&] { return input->Read(block, 480) > 0; };
  ASSERT_TRUE(Eventually(gives_sound));
  // Both bytes of a sample are 'm', 0x6D, so the sample is 0x6D6D, or 28,013.
  EXPECT_EQ(TimedCard::kCapturedByte * 0x101, block[0]);
  card_.xrun_due = true;
  // A try counts only if it reads sound and then finds the request cleared, so sound from before
  // the overrun isn't enough.
  EXPECT_TRUE(Eventually([&] { return gives_sound() && !card_.xrun_due; }));

  card_.unplugged = true;
  // A negative count is the end of the input; zero only means that there is nothing yet, and the
  // loop tries again.
  EXPECT_TRUE(Eventually([&] { return input->Read(block, 480) < 0; }));
  EXPECT_FALSE(microphone->IsPresent());
}

}  // namespace
}  // namespace playcore
