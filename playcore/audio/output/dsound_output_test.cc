/*
 * Checks the DirectSound output by the free space it reports and by what a test device writes to a
 * wave file. Sounds are told apart by a constant sample value, so lost or repeated frames change
 * the count of that value. The output is destroyed before the file is read.
 */
#include "playcore/audio/output/dsound_output.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <chrono>
#include <cstring>
#include <filesystem>
#include <thread>

#include "platform/sound/testing/test_device.h"
#include "platform/sound/wav_file_device.h"
#include "tests/support/media.h"

namespace playcore {
namespace {

constexpr int kRate = 44100;

TEST(DSoundOutput, CountsItsSpace) {
  // One second is 176400 and 192000 bytes, rounded up to 173 and 188 blocks of 1024. The 10000
  // bytes written stay below the tenth at which playback would start.
  const struct { int rate, size; } cases[] = {{44100, 177152}, {48000, 192512}};
  const std::vector<char> block(10000);
  for (const auto& c : cases) {
    DSoundOutput output;
    ASSERT_EQ(output.Open(c.rate, 2, 16, false), S_OK);
    EXPECT_EQ(output.GetFreeSpace(), c.size - 1024);
    EXPECT_EQ(output.Write(block.data(), 10000), S_OK);
    EXPECT_EQ(output.GetFreeSpace(), c.size - 1024 - 10000);  // nothing plays yet
  }
}

class DSoundOutputTest : public testing::Test {
 protected:
  DSoundOutputTest() {
    std::filesystem::remove(path_);
    sound::SetDefaultPcmDevice(device_);
  }
  ~DSoundOutputTest() override { sound::SetDefaultPcmDevice(nullptr); }

  // A sound in which every sample has the same value.
  static HRESULT Write(DSoundOutput* output, int16_t value, int frames) {
    const std::vector<int16_t> block(2 * frames, value);
    return output->Write(block.data(), static_cast<int>(2 * block.size()));
  }
  int CountHeard(int16_t value) {
    const std::string file = test::ReadFile(path_);
    // The samples begin behind the 44 bytes of the wave header. A frame has two of them, hence the
    // halved count below.
    std::vector<int16_t> samples((file.size() - 44) / 2);
    std::memcpy(samples.data(), file.data() + 44, samples.size() * 2);
    return static_cast<int>(std::count(samples.begin(), samples.end(), value)) / 2;
  }

  const std::string path_ = test::PathForMedia("output.wav");
  const std::shared_ptr<sound::TestDevice> device_ = std::make_shared<sound::TestDevice>(
      std::make_shared<sound::WavFileDevice>(base::FilePath::FromUTF8(path_)));
};

// Without care the device would first play the whole old buffer again.
TEST_F(DSoundOutputTest, LateSoundIsHeardAtOnce) {
  {
    DSoundOutput output;
    ASSERT_EQ(output.Open(kRate, 2, 16, false), S_OK);
    device_->frames_left = 0;
    // The device has no frames to play while a sound is written. Of the 14700 it then gets, the
    // sound takes 8820 and the gap 5880, so the second sound comes after the queue has run dry.
    for (int16_t value : {1000, 2000}) {
      Write(&output, value, kRate / 5);
      device_->frames_left = kRate / 3;  // the sound, and a gap behind it
      while (device_->frames_left > 0) std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
  }
  EXPECT_EQ(CountHeard(1000), kRate / 5);
  EXPECT_EQ(CountHeard(2000), kRate / 5);
}

// Written at once, more than the buffer holds.
TEST_F(DSoundOutputTest, DrainsAlsoWhatAPauseHasLeftOver) {
  constexpr int kFrames = 6 * kRate / 5;
  for (bool paused : {false, true}) {
    const int16_t value = paused ? 2000 : 1000;
    {
      DSoundOutput output;
      ASSERT_EQ(output.Open(kRate, 2, 16, false), S_OK);
      // Paused, Write returns with only a part in the ring: 52920 frames are 211680 bytes, and the
      // ring has 177152. Drain has to bring out the rest.
      if (paused) output.Pause();
      EXPECT_EQ(Write(&output, value, kFrames), S_OK);
      output.StartIfReady();
      output.Drain();
    }
    EXPECT_EQ(CountHeard(value), kFrames) << paused;
  }
}

}  // namespace
}  // namespace playcore
