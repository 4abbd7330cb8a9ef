// Streams on their devices: what ends up in the files.
#include "platform/sound/pcm_stream.h"

#include <gtest/gtest.h>

#include <cstring>
#include <filesystem>

#include "platform/base/waitable_event.h"
#include "platform/sound/pcm_levels.h"
#include "platform/sound/wav_file_device.h"
#include "tests/support/media.h"

namespace sound {
namespace {

// A frame has 4 bytes, and the sizes expected below count in them.
const PcmFormat kStereo{8000, 2, 16, false};

// Gives so many frames of one value, and then nothing.
class Sound : public PcmSource {
 public:
  Sound(const PcmFormat& format, int frames, int value = 1)
      : format_(format), left_(frames), value_(value) {}

  int Read(void* buffer, int frames) override {
    frames = std::min(frames, left_);
    // Sets bytes, not samples: with the value 1 a sample of 16 bits is 0x0101.
    std::memset(buffer, value_, size_t{1} * frames * format_.frame_bytes());
    left_ -= frames;
    // Comes before the stream has played these frames, so a test that goes on after Wait can't yet
    // count on the file.
    if (left_ == 0) over.Signal();
    return frames;
  }
  void OnDeviceLost(HRESULT) override {}

  base::WaitableEvent over{true, false};

 private:
  const PcmFormat format_;
  int left_;
  const int value_;
};

class WavFileDeviceTest : public testing::Test {
 protected:
  WavFileDeviceTest() {
    // SizeOf looks at what is on the disk, and files of an earlier run would be counted.
    for (const char* name : {"heard.wav", "heard-2.wav", "heard-3.wav"}) {
      std::filesystem::remove(test::PathForMedia(name));
    }
  }
  std::unique_ptr<PcmStream> Open(PcmSource* source, const PcmFormat& format) {
    HRESULT result;
    auto stream = PcmStream::Open(&device, format, source, &levels, &result);
    EXPECT_EQ(S_OK, result);
    return stream;
  }
  // The stream is declared after the sound and so is destroyed first. Its destructor lets the turn
  // under way finish, so that all frames have been given to the output when this returns.
  void Play(const PcmFormat& format, int frames) {
    Sound sound(format, frames);
    auto stream = Open(&sound, format);
    stream->Start();
    sound.over.Wait();
  }
  // Bytes of sound.
  size_t SizeOf(const char* name) {
    // The header takes 44 bytes: 12 of RIFF, 24 of the format chunk and 8 that begin the data. A
    // file that isn't there counts as empty.
    const std::string path = test::PathForMedia(name);
    return std::filesystem::exists(path) ? std::filesystem::file_size(path) - 44 : 0;
  }

  PcmLevels levels;
  WavFileDevice device{base::FilePath::FromUTF8(test::PathForMedia("heard.wav"))};
};

TEST_F(WavFileDeviceTest, StreamsInOneFormatFollowEachOtherInOneFile) {
  const PcmFormat floats{8000, 2, 32, true};
  Play(kStereo, 100);
  Play(kStereo, 50);
  Play(floats, 10);
  Play(kStereo, 1);
  // 100 + 50 + 1 frames: the last stream goes on in the first file, although another format came
  // between.
  EXPECT_EQ(151u * 4, SizeOf("heard.wav"));
  EXPECT_EQ(10u * 8, SizeOf("heard-2.wav"));

  uint16_t tag, channels, bits;
  uint32_t rate, bytes;
  const std::string file = test::ReadFile(test::PathForMedia("heard-2.wav"));
  // The fields of the format chunk, and at 40 the size of the data. Tag 3 means floats, and 10
  // frames of two floats are 80 bytes.
  std::memcpy(&tag, &file[20], 2);
  std::memcpy(&channels, &file[22], 2);
  std::memcpy(&rate, &file[24], 4);
  std::memcpy(&bits, &file[34], 2);
  std::memcpy(&bytes, &file[40], 4);
  EXPECT_EQ(3, tag);
  EXPECT_EQ(2, channels);
  EXPECT_EQ(8000u, rate);
  EXPECT_EQ(32, bits);
  EXPECT_EQ(80u, bytes);
}

TEST_F(WavFileDeviceTest, StreamsAtTheSameTimeHaveFilesOfTheirOwn) {
  Sound first(kStereo, 100), second(kStereo, 60);
  auto first_stream = Open(&first, kStereo);
  auto second_stream = Open(&second, kStereo);
  first_stream->Start();
  // The last Read is over, but its Play may not be. The loop below waits until the sound is in
  // heard.wav, so that this file belongs to the first stream before the second one starts.
  first.over.Wait();
  while (SizeOf("heard.wav") == 0) std::this_thread::yield();
  second_stream->Start();
  second.over.Wait();
  // Closing the streams joins their threads; only then are the sizes final.
  second_stream = nullptr;
  first_stream = nullptr;
  EXPECT_EQ(100u * 4, SizeOf("heard.wav"));
  EXPECT_EQ(60u * 4, SizeOf("heard-2.wav"));
}

TEST_F(WavFileDeviceTest, MonoSoundIsHeardOnBothSidesAndObeysTheBalance) {
  const PcmFormat mono{8000, 1, 16, false};
  Play(mono, 2);
  // All the way to the right, the left side gets the factor 0. So the third frame is two zero
  // bytes and then the sample, after two frames with the sample on both sides.
  levels.balance = 10000;
  Play(mono, 1);
  EXPECT_EQ(test::ReadFile(test::PathForMedia("heard.wav")).substr(44),
            std::string("\1\1\1\1\1\1\1\1\0\0\1\1", 12));
}

TEST(PcmLevels, MakesSamplesQuieterAndLeavesFullOnesAlone) {
  struct Frame {
    int16_t left, right;
  };
  // -602 is a factor of about 0.50003, and 500.03 is rounded to 500. In the last case both sides
  // are halved by the volume, and the balance then silences the right.
  const struct {
    const char* what;
    LONG volume, balance;
    Frame heard;
  } cases[] = {
      {"full", 0, 0, {1000, -1000}},        {"half", -602, 0, {500, -500}},
      {"silent", -10000, 0, {0, 0}},        {"to the right", 0, 602, {500, -1000}},
      {"right only", 0, 10000, {0, -1000}}, {"left only, at half", -602, -10000, {500, 0}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    Frame frame{1000, -1000};
    ApplyLevels(kStereo, c.volume, c.balance, &frame, 1);
    EXPECT_EQ(c.heard.left, frame.left);
    EXPECT_EQ(c.heard.right, frame.right);
  }
}

TEST(PcmLevels, KnowsEveryKindOfSample) {
  // Samples of 8 bits lie around 128: 28 means -100, and half of that is stored as 78.
  BYTE byte = 128 - 100;
  ApplyLevels({8000, 1, 8, false}, -602, 0, &byte, 1);
  EXPECT_EQ(128 - 50, byte);
  BYTE packed[3] = {0x00, 0x00, 0x80};  // the lowest
  ApplyLevels({8000, 1, 24, false}, -2000, 0, packed, 1);
  // The lowest value is -8388608, and a tenth of it, -838860.8, is rounded to -838861. The three
  // bytes are put together without a sign, so 2 to the power of 24 is taken off.
  EXPECT_EQ(-838861, (packed[0] | packed[1] << 8 | packed[2] << 16) - 0x1000000);
  int32_t whole = 1 << 30;
  ApplyLevels({8000, 1, 32, false}, -2000, 0, &whole, 1);
  EXPECT_EQ(107374182, whole);
  float real = 0.5f;
  ApplyLevels({8000, 1, 32, true}, -2000, 0, &real, 1);
  EXPECT_FLOAT_EQ(0.05f, real);
}

}  // namespace
}  // namespace sound
