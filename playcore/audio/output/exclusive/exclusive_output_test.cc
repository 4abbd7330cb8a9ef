// What both exclusive outputs promise, on an endpoint that keeps real time.
#include "playcore/audio/output/exclusive/exclusive_output.h"

#include <gtest/gtest.h>

#include <future>

#include "platform/base/encodings.h"
#include "platform/shared/include/session_volume.h"
#include "platform/sound/asio/asio_host.h"
#include "platform/sound/wav_file_device.h"
#include "playcore/audio/output/exclusive/asio_output.h"
#include "playcore/audio/output/exclusive/testing/test_endpoint.h"
#include "playcore/audio/output/exclusive/wasapi_output.h"

namespace playcore {
namespace {

// Bytes in a second of 16-bit stereo at 44,100 Hz, which is also what the queue of an output
// holds.
constexpr int kSecond = 44100 * 4;

enum class Kind { kAsio, kWasapi };

class ExclusiveOutputTest : public testing::TestWithParam<Kind> {
 protected:
  static std::unique_ptr<IOutput> Make(const sound::Endpoint* endpoint) {
    if (GetParam() == Kind::kWasapi) {
      return std::make_unique<WASAPIOutput>(sound::FindEndpoint(endpoint->device()));
    }
    const std::vector<std::string> names = GetAsioDriverNames();
    auto output = std::make_unique<ASIOOutput>();
    // A name that isn't found gives the index past the end, and the open then fails.
    output->SetDevice(std::ranges::find(names, base::WideToUTF8(endpoint->name())) - names.begin());
    return output;
  }

  void SetUp() override {
    // With the stream's own sample format as the only one on offer, the sound arrives byte for
    // byte and can be compared.
    card.device->TakeOnly({{0, 0, 16, false}});
    ASSERT_EQ(S_OK, output->Open(44100, 2, 16, false));
  }

  HRESULT Write(const std::string& sound) {
    return output->Write(sound.data(), static_cast<int>(sound.size()));
  }
  // Returns when the write has filled the queue, and waits for room.
  std::future<HRESULT> WriteMoreThanFits(const std::string& sound) {
    // The thread gets its own copy of the sound, because the caller's string is often a temporary.
    auto write = std::async(std::launch::async, [this, sound] { return Write(sound); });
    while (output->GetFreeSpace() > 0) std::this_thread::yield();
    return write;
  }
  // Leaves out the silence that the device plays around and between the sound.
  bool Heard(const std::string& sound) { return Without(0, card.memory->played()) == sound; }

  // Declared before the output, which is made from its endpoint and must be destroyed first.
  TestEndpoint card;
  std::unique_ptr<IOutput> output = Make(card.endpoint);
};

INSTANTIATE_TEST_SUITE_P(, ExclusiveOutputTest, testing::Values(Kind::kAsio, Kind::kWasapi),
                         [](const auto& info) {
                           return info.param == Kind::kAsio ? "Asio" : "Wasapi";
                         });

TEST_P(ExclusiveOutputTest, PlaysASoundBelowTheThresholdWhateverTheSessionsVolume) {
  const std::string sound = Noise(4 * 123);
  SetSessionMuted(TRUE);
  EXPECT_EQ(S_OK, Write(sound + "to"));  // and a torn frame
  // The two bytes of the torn frame take no room: only 492 bytes are gone.
  EXPECT_EQ(kSecond - 4 * 123, output->GetFreeSpace());
  // 123 frames would never start the device by themselves; draining makes them ready.
  output->Drain();
  SetSessionMuted(FALSE);
  EXPECT_TRUE(Heard(sound));
}

TEST_P(ExclusiveOutputTest, KeepsItsVolumeAndHasNoBalance) {
  LONG value = 0;
  EXPECT_EQ(S_OK, output->SetVolume(-600));
  EXPECT_EQ(S_OK, output->GetVolume(&value));
  EXPECT_EQ(-600, value);
  EXPECT_EQ(S_FALSE, output->SetPan(300));
}

TEST_P(ExclusiveOutputTest, TenPausesLoseNothing) {
  const std::string sound = Noise(2 * kSecond);
  auto player = std::async(std::launch::async, [&] {
    // A write that meets a pause returns early and leaves its rest behind. The next piece must
    // line up after that rest, or the comparison at the end fails.
    for (int at = 0; at < 2 * kSecond; at += kSecond / 10) Write(sound.substr(at, kSecond / 10));
    output->Drain();
  });
  for (int i = 0; i < 10; ++i) {
    // The tenth pause comes after 10/6 of a second, while part of the two seconds is still to be
    // played.
    while (std::ssize(card.memory->played()) < (i + 1) * kSecond / 6) {
      std::this_thread::sleep_for(std::chrono::milliseconds(2));
    }
    EXPECT_EQ(S_OK, output->Pause());
    std::this_thread::sleep_for(std::chrono::milliseconds(3 * i));
    EXPECT_EQ(S_OK, output->StartIfReady());
  }
  player.get();
  EXPECT_TRUE(Heard(sound));
}

TEST_P(ExclusiveOutputTest, APauseEndsAWaitAndKeepsTheRest) {
  const std::string sound = Noise(kSecond + 4000);
  // A stalled device makes no room, so the last 4000 bytes can't get into the queue before the
  // pause.
  card.device->stalled = true;
  auto write = WriteMoreThanFits(sound);
  output->Pause();
  EXPECT_EQ(S_OK, write.get());
  card.device->stalled = false;
  output->StartIfReady();
  // Has to queue the rest that the paused write left, and then play everything out.
  output->Drain();
  EXPECT_TRUE(Heard(sound));
}

TEST_P(ExclusiveOutputTest, AResetEndsEveryWaitAndForgets) {
  card.device->stalled = true;
  auto write = WriteMoreThanFits(Noise(2 * kSecond));
  output->Reset();
  EXPECT_EQ(S_OK, write.get());
  // Both the queue and the bytes that waited for room are gone.
  EXPECT_EQ(kSecond, output->GetFreeSpace());

  Write(Noise(400));
  output->Pause();
  auto drain = std::async(std::launch::async, [&] { output->Drain(); });
  // A drain must not end while the output is paused with sound in its queue. The reset below then
  // ends it.
  EXPECT_EQ(std::future_status::timeout, drain.wait_for(std::chrono::milliseconds(30)));
  output->Reset();
  drain.get();

  card.device->stalled = false;
  Write("next");
  output->Drain();
  EXPECT_TRUE(Heard("next"));
}

TEST_P(ExclusiveOutputTest, ALostDeviceFailsTheWriteAndEndsTheDrain) {
  // A minute of sound, so the write can't be done before the device fails.
  auto write = WriteMoreThanFits(Noise(60 * kSecond));
  card.device->error = sound::kDeviceLost;
  EXPECT_TRUE(FAILED(write.get()));
  EXPECT_TRUE(FAILED(Write("more")));
  // The failed writes still count as unheard, so this does enter its loop, and must leave it at
  // the first failing step.
  output->Drain();
}

// It opens again and again, and never takes a frame.
TEST_P(ExclusiveOutputTest, AFullDiskFailsTheWrite) {
  const auto full = std::make_shared<sound::WavFileDevice>(base::FilePath(L"/dev/full"));
  const auto plugged = sound::AddPcmDevice(full);
  output = Make(sound::GetEndpoints()[sound::FindEndpoint(full.get())]);
  ASSERT_EQ(S_OK, output->Open(44100, 2, 32, false));
  // At eight bytes a frame this is ten seconds of sound. The queue holds about one, so the write
  // can't succeed just by filling it.
  EXPECT_TRUE(FAILED(Write(Noise(20 * kSecond))));
}

TEST_P(ExclusiveOutputTest, HasTheCardAloneUntilItIsGone) {
  Write(Noise(kSecond / 2));
  // The second output is destroyed at the end of this line, and its clean-up must not stop the
  // first.
  EXPECT_TRUE(FAILED(Make(card.endpoint)->Open(44100, 2, 16, false)));
  EXPECT_TRUE(card.memory->WaitForMore(4)) << "the loser has left the winner's driver alone";
  // The new output exists before the old one is destroyed, but it asks for the card only in Open.
  output = Make(card.endpoint);
  EXPECT_EQ(S_OK, output->Open(44100, 2, 16, false));
}

TEST_P(ExclusiveOutputTest, RefusesWhatTheCardDoesNotTakeAndWhatNoCardDoes) {
  // Gives the card back, or the refusals below could come from its being in use.
  output = nullptr;
  EXPECT_TRUE(FAILED(Make(card.endpoint)->Open(2'822'400, 2, 1, false)));
  card.device->TakeOnly({{48000, 0, 16, false}});
  EXPECT_TRUE(FAILED(Make(card.endpoint)->Open(44100, 2, 16, false)));
  card.device->TakeOnly({});
  // Each has one value out of range. At 2,000,000,000 Hz, a second of these frames is
  // 8,000,000,000 bytes, more than an int can hold.
  const sound::PcmFormat damaged[] = {
      {0, 2, 16}, {-1, 2, 16}, {2'000'000'000, 2, 16}, {44100, 0, 16}, {44100, 2, 12}};
  for (const sound::PcmFormat& format : damaged) {
    EXPECT_TRUE(
        FAILED(Make(card.endpoint)->Open(format.sample_rate, format.channels, format.bits, false)));
  }
}

}  // namespace
}  // namespace playcore
