// What a listener hears of a device behind a desktop's sound server.
#include <gtest/gtest.h>

#include <chrono>
#include <cmath>
#include <ctime>
#include <numbers>

#include "platform/sound/alsa/alsa_device.h"
#include "platform/sound/capture/alsa_microphone.h"
#include "tests/support/servers/pipewire.h"
#include "tests/support/tones.h"
#include "tests/support/waiting.h"

namespace sound {
namespace {

using test::PipeWire;

constexpr int kRate = PipeWire::kRate;

// So many frames with another tone in each channel.
std::vector<int16_t> Tones(int channels, int frames) {
  std::vector<int16_t> samples;
  for (int i = 0; i < frames; ++i) {
    for (int channel = 0; channel < channels; ++channel) {
      const double phase = 2 * std::numbers::pi * test::ToneOfChannel(channel) * i / kRate;
      samples.push_back(static_cast<int16_t>(8000 * std::sin(phase)));
    }
  }
  return samples;
}

// Plays whole frames until nothing is left. When the wait ends without room, `frames` is 0 and the
// loop asks again. A failed assertion ends this helper, not the test that called it.
void Play(PcmOutput* output, const std::vector<int16_t>& samples, int channels) {
  for (size_t at = 0; at < samples.size();) {
    int room = 0;
    ASSERT_EQ(output->WaitForRoom(&room), S_OK);
    const int frames = std::min<int>(room, (samples.size() - at) / channels);
    ASSERT_EQ(output->Play(&samples[at], frames), S_OK);
    // `at` counts samples while the output counts frames: 480 stereo frames move it by 960.
    at += frames * channels;
  }
}

TEST(SoundServer, PlaysEachChannelOnItsSpeaker) {
  SKIP_WITHOUT_PIPEWIRE();
  // The songs' channels come in the order of WAVE files.
  const struct {
    const char* layout;
    int channels;
    // The mask's bits name the speakers in channel order. 0x60F is front left, front right,
    // centre, bass and the two side speakers; 0x107 is the front three and the rear centre.
    DWORD speakers;
    // One string for each speaker, with the numbers of the song's channels heard there. In "5.1"
    // on stereo, the centre (3) is on both sides, 5 and 6 join their own side, and the bass (4) is
    // missing.
    std::vector<std::string> stereo;
    std::vector<std::string> surround;
  } cases[] = {
      {"3.0", 3, 0, {"13", "23"}, {"1", "2", "3", "", "", ""}},
      {"5.0", 5, 0, {"134", "235"}, {"1", "2", "3", "", "4", "5"}},
      {"5.1", 6, 0, {"135", "236"}, {"1", "2", "3", "4", "5", "6"}},
      {"5.1 with side speakers", 6, 0x60F, {"135", "236"}, {"1", "2", "3", "4", "5", "6"}},
      {"4.0", 4, 0x107, {"134", "234"}, {"1", "2", "3", "", "4", "4"}},
      {"7.1", 8, 0, {"1357", "2368"}, {"1", "2", "3", "4", "57", "68"}},
  };
  for (const PipeWire::Sink sink : {PipeWire::kStereo, PipeWire::kSurround}) {
    PipeWire server;
    for (const auto& c : cases) {
      SCOPED_TRACE(c.layout);
      // The server keeps what it heard in the earlier cases, so only samples after this point
      // count for this one.
      const size_t before = server.Heard(sink).size();
      HRESULT result;
      const auto device = NewAlsaDevice(server.Device(sink), L"");
      auto output = device->Open({kRate, c.channels, 16, false, c.speakers}, &result);
      ASSERT_EQ(result, S_OK);
      Play(output.get(), Tones(c.channels, kRate), c.channels);
      output = nullptr;

      std::vector<std::string> heard;
      // The sound may reach the sink after the output is closed, so the whole recording is fetched
      // anew on each try.
      test::Eventually([&] {
        std::vector<int16_t> samples = server.Heard(sink);
        samples.erase(samples.begin(), samples.begin() + before);
        heard = test::ChannelsHeard(samples, sink);
        return !heard.empty();
      });
      EXPECT_EQ(heard, sink == PipeWire::kStereo ? c.stereo : c.surround);
    }
  }
}

TEST(SoundServer, IsLostWhenItEndsAndBackWhenItStartsAgain) {
  SKIP_WITHOUT_PIPEWIRE();
  PipeWire server;
  HRESULT result;
  const auto device = NewAlsaDevice(server.Device(PipeWire::kStereo), L"");
  auto output = device->Open({kRate, 2, 16, false}, &result);
  const std::vector<int16_t> sound = Tones(2, kRate / 2);
  Play(output.get(), sound, 2);

  server.Stop();
  const auto stopped = std::chrono::steady_clock::now();
  const clock_t work = clock();
  // Either call may be the first to report the loss. `sound` holds half a second, so no more than
  // kRate / 2 frames may be taken from it, however much room there is.
  while (SUCCEEDED(result)) {
    int room = 0;
    result = output->WaitForRoom(&room);
    if (SUCCEEDED(result)) result = output->Play(sound.data(), std::min(room, kRate / 2));
  }
  EXPECT_EQ(result, kDeviceLost);
  EXPECT_LT(std::chrono::steady_clock::now() - stopped, std::chrono::seconds(2));
  // clock() counts processor time: a loop that spun on errors until the device was given up would
  // use more than this fifth of a second.
  EXPECT_LT(clock() - work, CLOCKS_PER_SEC / 5);
  output = nullptr;

  // The same device object must refuse while the server is down and open again once it is back.
  EXPECT_EQ(device->Open({kRate, 2, 16, false}, &result), nullptr);
  server.Start();
  output = device->Open({kRate, 2, 16, false}, &result);
  ASSERT_EQ(result, S_OK);
  Play(output.get(), sound, 2);
  output = nullptr;
  const std::vector<std::string> both = {"1", "2"};
  EXPECT_TRUE(test::Eventually(
      [&] { return test::ChannelsHeard(server.Heard(PipeWire::kStereo), 2) == both; }));
}

TEST(SoundServer, AMicrophoneIsLostWhenItEnds) {
  SKIP_WITHOUT_PIPEWIRE();
  PipeWire server;
  int error = 0;
  const auto input = NewAlsaMicrophone(server.Device(PipeWire::kStereo), L"")->Open(&error);
  ASSERT_TRUE(input) << error;
  int16_t samples[960];
  EXPECT_GE(input->Read(samples, 480), 0);
  server.Stop();
  // The loss need not show in the first read after the stop, so reading goes on until one fails.
  EXPECT_TRUE(
      test::Eventually([&] { return input->Read(samples, 480) < 0; }, std::chrono::seconds(3)));
}

}  // namespace
}  // namespace sound
