#include "playcore/audio/output/dsound_output.h"

#include <gtest/gtest.h>

#include <chrono>
#include <cstring>
#include <filesystem>
#include <thread>

#include "platform/base/encodings.h"
#include "platform/sound/wav_file_device.h"
#include "tests/support/media.h"

namespace playcore {
namespace {

TEST(DSoundOutput, CountsItsSpace) {
  const struct {
    int rate, size;
  } cases[] = {{44100, 177152}, {48000, 192512}};
  const std::vector<char> block(10000);
  for (const auto& c : cases) {
    DSoundOutput output;
    ASSERT_EQ(output.Open(c.rate, 2, 16, false), S_OK);
    EXPECT_EQ(output.GetFreeSpace(), c.size - 1024);
    EXPECT_EQ(output.Write(block.data(), 10000, 2, c.rate, 16), S_OK);
    EXPECT_EQ(output.GetFreeSpace(), c.size - 1024 - 10000);  // nothing plays yet
  }
}

// Without care the device would first play the whole old buffer again.
TEST(DSoundOutput, LateSoundIsHeardAtOnce) {
  constexpr int kRate = 44100;
  const std::string path = test::PathForMedia("late.wav");
  sound::SetDefaultPcmDevice(
      std::make_shared<sound::WavFileDevice>(base::FilePath::FromUTF8(path)));
  {
    DSoundOutput output;
    ASSERT_EQ(output.Open(kRate, 2, 16, false), S_OK);
    size_t heard_until = 0;
    for (int16_t value : {1000, 2000}) {
      const std::vector<int16_t> block(2 * kRate / 5, value);
      output.Write(block.data(), static_cast<int>(2 * block.size()), 2, kRate, 16);
      output.StartIfReady();
      heard_until += 4 * kRate / 3;  // the sound, and a gap behind it
      while (!std::filesystem::exists(path) || std::filesystem::file_size(path) < heard_until) {
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
      }
    }
  }
  sound::SetDefaultPcmDevice(nullptr);
  const std::string heard = test::ReadFile(path);
  int counts[3] = {};
  for (size_t i = 44; i + 4 <= heard.size(); i += 4) {
    int16_t value;
    std::memcpy(&value, heard.data() + i, sizeof(value));
    ++counts[value / 1000];
  }
  EXPECT_EQ(counts[1], kRate / 5);
  EXPECT_EQ(counts[2], kRate / 5);
}

}  // namespace
}  // namespace playcore
