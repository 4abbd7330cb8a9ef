/*
 * Runs the module with the fixture as its transport: capture from WAV files named in an
 * environment variable, and playout into a device in memory. The capture thread stores its first
 * block and signals an event; the test then stops the recording and compares.
 */
#include "platform/sound/capture/audio_device_module.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>

#include "platform/base/waitable_event.h"
#include "platform/sound/testing/memory_device.h"
#include "platform/sound/wav_header.h"
#include "tests/support/media.h"

namespace sound {
namespace {

using Samples = std::vector<int16_t>;

// The sound is always the 16-bit little-endian samples 1, 2, 3, 4, whatever the header claims; a
// claimed size of 6 covers the first three. The length of 8 is given because the bytes contain
// zeros.
std::string Wave(uint32_t rate, uint16_t channels, uint16_t bits, uint32_t claimed_size) {
  const WavHeader header{
      .channels = channels, .sample_rate = rate, .bits = bits, .data_size = claimed_size};
  return std::string(reinterpret_cast<const char*>(&header), sizeof(header)) +
         std::string("\1\0\2\0\3\0\4\0", 8);
}

class AudioDeviceModuleTest : public testing::Test, public AudioTransport {
 protected:
  ~AudioDeviceModuleTest() override { setenv("ZENMO_MICROPHONE", "null", 1); }

  void RecordedDataIsAvailable(const int16_t* samples, int frames, int channels, int,
                               int) override {
    if (!first_block_.empty()) return;
    first_block_.assign(samples, samples + frames * channels);
    captured_.Signal();
  }
  // Fills the whole block but owns up to 100 frames, so the module has to overwrite the rest. Both
  // bytes of 0x0101 are 1, which lets the test compare plain bytes.
  int NeedMorePlayData(int16_t* samples, int frames, int channels, int) override {
    std::fill_n(samples, frames * channels, 0x0101);
    return 100;
  }

  Samples first_block_;
  base::WaitableEvent captured_{false, false};
};

TEST_F(AudioDeviceModuleTest, CapturesAFileAsStereoBlocksAndRefusesOtherFormats) {
  // A mono sample is expected on both channels. The odd chunk goes in behind the 12 bytes of the
  // RIFF header: one byte of data and one of padding, which the reader must skip.
  const struct {
    const char* what;
    std::string file;
    Samples sound;  // silence follows
    size_t frames;  // 0: refused
  } cases[] = {
      {"mono", Wave(22050, 1, 16, 6), {1, 1, 2, 2, 3, 3}, 220},
      {"stereo that claims 4 GB", Wave(8000, 2, 16, UINT32_MAX), {1, 2, 3, 4}, 80},
      {"odd chunk", Wave(48000, 2, 16, 4).insert(12, "odd \1\0\0\0x\0", 10), {1, 2}, 480},
      {"too fast", Wave(96000, 2, 16, 8), {}, 0},
      {"no rate", Wave(0, 2, 16, 8), {}, 0},
      {"24 bits", Wave(48000, 1, 24, 6), {}, 0},
      {"three channels", Wave(48000, 3, 16, 6), {}, 0},
      {"cut off", Wave(48000, 2, 16, 8).substr(0, 30), {}, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    setenv("ZENMO_MICROPHONE", ("file:" + test::WriteFile("voice.wav", c.file)).c_str(), 1);
    first_block_.clear();
    AudioDeviceModule module(this);
    ASSERT_TRUE(module.SetRecordingDevice(0));
    ASSERT_EQ(module.StartRecording(), c.frames > 0);
    if (c.frames == 0) {
      EXPECT_EQ(errno, EINVAL);
      continue;
    }
    captured_.Wait();
    // Joins the capture thread, so first_block_ can be read without a lock.
    module.StopRecording();
    Samples expected = c.sound;
    expected.resize(2 * c.frames);
    EXPECT_EQ(first_block_, expected);
  }
}

TEST_F(AudioDeviceModuleTest, FillsAShortDeliveryUpWithSilence) {
  const auto device = std::make_shared<MemoryDevice>();
  const auto listed = AddPcmDevice(device);
  AudioDeviceModule module(this);
  // Index 0 is the default device and 1 the one just added.
  EXPECT_FALSE(module.SetPlayoutDevice(2));
  ASSERT_TRUE(module.SetPlayoutDevice(1));
  ASSERT_TRUE(module.StartPlayout());
  ASSERT_TRUE(device->WaitForMore(2 * 1920));
  // A frame has 4 bytes: 100 delivered frames make 400, and the 380 silent ones 1520. The second
  // block shows that each delivery is filled up.
  const std::string block = std::string(400, 1) + std::string(1520, 0);
  EXPECT_TRUE(device->played().starts_with(block + block));
}

}  // namespace
}  // namespace sound
