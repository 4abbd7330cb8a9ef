/*
 * Runs the exported decoder over files that the tests write or encode themselves, and examines the
 * PCM it gives. Samples from wave files must come back byte for byte; a tone from a lossy codec is
 * judged by its length and by how much of its power lies at one frequency. Positions count
 * 10,000,000 to the second, and a frame of output takes 4 bytes: two channels of 16 bits.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <future>
#include <numbers>

#include "platform/base/file_path.h"
#include "platform/base/ref_counted.h"
#include "playcore/formats/testing/mpeg_frames.h"
#include "playcore/formats/testing/wave_files.h"
#include "playcore/include/decoder.h"
#include "playcore/include/play_info.h"
#include "tests/support/media.h"

namespace playcore {
namespace {

using test::BytesOf;
using test::Chunk;
using test::PcmFormat;
using test::Riff;

scoped_refptr<IDecoderEx> MakeDecoder() {
  scoped_refptr<IDecoderEx> decoder;
  EXPECT_EQ(CreateDecoderEx(decoder.Receive()), S_OK);
  return decoder;
}

scoped_refptr<IDecoderEx> Open(const std::string& path) {
  scoped_refptr<IDecoderEx> decoder = MakeDecoder();
  // A failed open gives null, so callers assert before they use the decoder.
  if (!decoder->Open(base::FilePath::FromUTF8(path).value().c_str())) return nullptr;
  return decoder;
}

std::string Read(IDecoderEx* decoder, int size) {
  std::string data(size, 0);
  // A closed decoder answers -1, which resize would take for a huge size. Failure and the end of
  // the sound both become an empty string here; a test that must tell them apart calls the decoder
  // itself.
  data.resize(std::max(decoder->Read(data.data(), size), 0));
  return data;
}

std::string ReadAll(IDecoderEx* decoder, int piece = 100'000) {
  std::string all;
  // A short piece doesn't end the loop, only an empty one does.
  for (std::string data; !(data = Read(decoder, piece)).empty();) all += data;
  return all;
}

// Each frame holds its own number.
std::string CountingFrames(int count, int channels) {
  std::string data;
  for (int i = 0; i < count; ++i) {
    for (int channel = 0; channel < channels; ++channel) {
      // Frame 5 in stereo holds 5 and 6, so a lost frame or swapped channels change the bytes. The
      // numbers wrap at 16 bits: 40,000 is stored as -25,536.
      data += BytesOf(static_cast<int16_t>(i + channel));
    }
  }
  return data;
}

TEST(DecoderEx, AnswersNothingWhileClosed) {
  EXPECT_EQ(CreateDecoderEx(nullptr), E_POINTER);
  // One decoder goes through all the cases, so a failed open has to leave it answering like a new
  // one.
  scoped_refptr<IDecoderEx> decoder = MakeDecoder();
  const std::string text = test::WriteFile("text", "no music at all");
  for (const char* path : {"", "/no/such/file", text.c_str()}) {
    SCOPED_TRACE(path);
    if (*path) {
      EXPECT_FALSE(decoder->Open(base::FilePath::FromUTF8(path).value().c_str()));
    }
    char byte;
    EXPECT_EQ(decoder->Read(&byte, 1), -1);
    EXPECT_EQ(decoder->GetPosition(), -1);
    EXPECT_FALSE(decoder->Seek(0));
    PlayInfo info{};
    // A mark that must survive: while closed, GetPlayInfo leaves the caller's struct alone.
    info.channels = 77;
    decoder->GetPlayInfo(&info);
    EXPECT_EQ(info.channels, 77);
  }
}

TEST(DecoderEx, GivesWaveFilesAsTheyAre) {
  // Three seconds: 144,000 frames or 576,000 bytes.
  const std::string data = CountingFrames(48000 * 3, 2);
  const std::string path = test::WriteFile(
      "s.wav", Riff(Chunk("fmt ", BytesOf(PcmFormat(2, 48000, 16))) + Chunk("data", data)));
  scoped_refptr<IDecoderEx> decoder = Open(path);
  ASSERT_TRUE(decoder);
  PlayInfo info{};
  decoder->GetPlayInfo(&info);
  EXPECT_EQ(info.bits_per_sample, 16);
  EXPECT_EQ(info.channels, 2);
  EXPECT_EQ(info.sample_rate, 48000);
  EXPECT_EQ(info.bit_rate, 48000 * 32);
  EXPECT_EQ(info.duration, 30'000'000);
  EXPECT_STREQ(info.format_name, "WAV");

  // Asks for more than the 576,000 bytes there are, so one read must collect the whole sound and
  // come back short. EXPECT_TRUE keeps a failure from printing all of it.
  EXPECT_TRUE(Read(decoder.get(), 600'000) == data);
  EXPECT_EQ(Read(decoder.get(), 100), "");

  ASSERT_TRUE(decoder->Seek(10'000'000));
  // One second in is frame 48,000, at byte 192,000; the seek has to hit it exactly.
  EXPECT_EQ(Read(decoder.get(), 4), data.substr(48000 * 4, 4));
  // A second seek drops what the first one has decoded.
  ASSERT_TRUE(decoder->Seek(20'000'000));
  ASSERT_TRUE(decoder->Seek(0));
  // 7777 is odd, so pieces end inside a frame and even inside a sample, and must still join
  // without a gap.
  EXPECT_TRUE(ReadAll(decoder.get(), 7777) == data);
}

TEST(DecoderEx, KeepsTwoOfSixChannels) {
  const std::string data = CountingFrames(8000, 6);
  const std::string path = test::WriteFile(
      "six.wav", Riff(Chunk("fmt ", BytesOf(PcmFormat(6, 8000, 16))) + Chunk("data", data)));
  scoped_refptr<IDecoderEx> decoder = Open(path);
  ASSERT_TRUE(decoder);
  PlayInfo info{};
  decoder->GetPlayInfo(&info);
  EXPECT_EQ(info.channels, 2);
  // The first two of the six channels hold the same numbers as a stereo file of that length.
  // Mixing the others in would change them.
  EXPECT_TRUE(ReadAll(decoder.get()) == CountingFrames(8000, 2));
}

// How much of the sound is a tone of this frequency, 0 to 1.
double ShareOfTone(const std::string& stereo, double frequency) {
  // A Fourier sum at a single frequency, over the left channel only.
  const auto* samples = reinterpret_cast<const int16_t*>(stereo.data());
  const size_t frames = stereo.size() / 4;
  double real = 0, imaginary = 0, power = 0;
  for (size_t i = 0; i < frames; ++i) {
    const double angle = 2 * std::numbers::pi * frequency * i / 44100;
    real += samples[2 * i] * std::cos(angle);
    imaginary += samples[2 * i] * std::sin(angle);
    power += static_cast<double>(samples[2 * i]) * samples[2 * i];
  }
  // A pure tone of amplitude A over N frames gives a squared sum of A²N²/4 and a power of A²N/2,
  // which makes 1. Silence gives 0/0, which is not a number and fails both kinds of comparison.
  return 2 * (real * real + imaginary * imaginary) / frames / power;
}

TEST(DecoderEx, DecodesMp3) {
  const std::string path =
      test::MakeMedia("s.mp3", "-f lavfi -i sine=440:r=44100 -t 3 -ac 2 -b:a 128k");
  scoped_refptr<IDecoderEx> decoder = Open(path);
  ASSERT_TRUE(decoder);
  const std::string sound = ReadAll(decoder.get());
  // 116 MP3 frames of 1152 samples, at 4 bytes each. Three seconds are only 132,300 samples; the
  // encoder's delay and padding make up the rest.
  EXPECT_EQ(sound.size(), 534'528u);
  EXPECT_GT(ShareOfTone(sound, 440), 0.99);
  // The tone must be sharp and at its right pitch, so its close neighbour has next to nothing.
  EXPECT_LT(ShareOfTone(sound, 450), 0.01);

  // Tags and other junk before the audio change no sample.
  const std::string file = test::ReadFile(path);
  const std::string junk =
      std::string("QMCI\7", 5) + "1234567" + std::string(99, 0) + "<RESULT>0</RESULT>\r\n";
  scoped_refptr<IDecoderEx> other = Open(test::WriteFile("junk.mp3", junk + file));
  ASSERT_TRUE(other);
  EXPECT_TRUE(ReadAll(other.get()) == sound);

  ASSERT_TRUE(decoder->Seek(20'000'000));
  const size_t rest = ReadAll(decoder.get()).size();
  // Two of three seconds are skipped, which leaves a third. An MP3 frame decodes to 1152 * 4 =
  // 4608 bytes, and the seek may be off by two of them.
  EXPECT_NEAR(rest, sound.size() / 3.0, 2 * 4608);
}

TEST(DecoderEx, DecodesLayer1) {
  scoped_refptr<IDecoderEx> decoder =
      Open(test::WriteFile("silence.mp1", test::SilentFrames("\xFF\xFF\xC0\x04", 100)));
  ASSERT_TRUE(decoder);
  const std::string sound = ReadAll(decoder.get());
  // A Layer 1 frame has 384 samples, not 1152, so the length shows that the layer was recognized.
  EXPECT_EQ(sound, std::string(100 * 384 * 4, 0));
}

// The connection has one format, whatever the file does later.
TEST(DecoderEx, KeepsTheFormatWhenTheFileChangesIt) {
  const std::string stereo = test::SilentFrames("\xFF\xFB\x90\x04", 50);
  const struct {
    const char* what;
    const char* header;
    double seconds;
  } cases[] = {
      {"mono", "\xFF\xFB\x90\xC4", 100 * 1152 / 44100.0},
      {"48 kHz", "\xFF\xFB\x94\x04", 50 * 1152 / 44100.0 + 50 * 1152 / 48000.0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    scoped_refptr<IDecoderEx> decoder =
        Open(test::WriteFile("change.mp3", stereo + test::SilentFrames(c.header, 50)));
    ASSERT_TRUE(decoder);
    // 44,100 frames of 4 bytes make 176,400 bytes a second. The tolerance is small enough to catch
    // 48 kHz samples passed on without resampling: they would last 2.61 seconds in place of 2.51.
    EXPECT_NEAR(ReadAll(decoder.get()).size() / 176400.0, c.seconds, 0.06);
  }
}

TEST(DecoderEx, DecodesMp4AndMatroska) {
  const std::string tone = "-f lavfi -i sine=440:r=44100 -t 6 -ac 2 ";
  // The film has a picture track too, so the decoder must pick out the sound.
  const std::string with_pictures = "-f lavfi -i testsrc2=s=64x48:r=25 " + tone + "-c:v libx264 ";
  // Whole blocks of the codec, thus more than the 264,600 frames of six seconds: AAC gives 259
  // blocks of 1024, which is 265,216.
  const struct {
    const char* file;
    std::string arguments;
    const char* format;
    size_t frames;
  } cases[] = {
      {"s.m4a", tone + "-c:a aac", "AAC", 259 * 1024},
      {"s.mp4", with_pictures + "-c:a aac", "AAC", 259 * 1024},
      {"mp3.mp4", tone + "-c:a libmp3lame", "MP3", 231 * 1152},
      {"s.mkv", with_pictures + "-c:a libvorbis -cues_to_front 1 -default_mode infer", "", 264'768},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.file);
    scoped_refptr<IDecoderEx> decoder = Open(test::MakeMedia(c.file, c.arguments));
    ASSERT_TRUE(decoder);
    PlayInfo info{};
    decoder->GetPlayInfo(&info);
    // Within 4 ms of six seconds, although the decoded sound can be longer: 231 MP3 frames last
    // 6.034 seconds.
    EXPECT_NEAR(info.duration, 60'000'000, 40'000);
    EXPECT_STREQ(info.format_name, c.format);
    const std::string sound = ReadAll(decoder.get());
    EXPECT_EQ(sound.size(), c.frames * 4);
    EXPECT_GT(ShareOfTone(sound, 440), 0.99);
    ASSERT_TRUE(decoder->Seek(40'000'000));
    // Two of the six seconds remain, give or take two blocks of 1152 frames.
    EXPECT_NEAR(ReadAll(decoder.get()).size() / 4.0, 2 * 44100, 2 * 1152);
  }
}

TEST(DecoderEx, CountsFromTheFirstSoundOfAFilm) {
  for (const char* name : {"late.mp4", "late.mkv"}) {
    SCOPED_TRACE(name);
    scoped_refptr<IDecoderEx> decoder = Open(test::MakeMedia(
        name,
        "-f lavfi -i testsrc2=s=64x48:r=25:d=6 -itsoffset 1.5 -f lavfi -i sine=r=44100:d=4 "
        "-c:v libx264 -c:a aac -ac 2"));
    ASSERT_TRUE(decoder);
    // The sound starts 1.5 seconds after the picture and lasts four. Position 3 must leave one
    // second of it; counted from the start of the picture it would leave 2.5. The order also tries
    // a seek back and one forward again.
    for (const int second : {3, 0, 2}) {
      ASSERT_TRUE(decoder->Seek(second * 10'000'000));
      EXPECT_NEAR(ReadAll(decoder.get()).size() / 4.0, (4 - second) * 44100, 2 * 1152);
    }
  }
}

TEST(DecoderEx, KeepsLeftAndRightOfSixSpeakers) {
  // A tone that wanders from channel to channel, half a second in each.
  std::string tones;
  for (int i = 0; i < 6; ++i) {
    // The eq factor is 1 only in half second i: at t = 1.2, floor(2.4) is 2 and just channel 2
    // sounds.
    tones += (i ? "|" : "") + std::string("sin(400*t)*eq(floor(t*2),") + std::to_string(i) + ")";
  }
  const std::string input = "-f lavfi -i \"aevalsrc='" + tones + "':c=5.1:s=44100:d=3\" ";
  const std::pair<const char*, const char*> files[] = {
      {"six.m4a", "-c:a aac"}, {"six.mkv", "-c:a libvorbis -cues_to_front 1 -default_mode infer"}};
  for (const auto& [file, codec] : files) {
    SCOPED_TRACE(file);
    scoped_refptr<IDecoderEx> decoder = Open(test::MakeMedia(file, input + codec));
    ASSERT_TRUE(decoder);
    const std::string sound = ReadAll(decoder.get());
    // The loop below points into the sound without tests of its own; three seconds are enough for
    // its last window.
    ASSERT_GE(sound.size(), 3u * 44100 * 4);
    std::string heard;
    for (int channel = 0; channel < 6; ++channel) {
      // Counted in samples, two to a frame: 44,100 are half a second, and 22,050 more lead to the
      // middle of it, away from the changes of channel. The offset is even, so even samples are
      // the left ones.
      const auto* middle = reinterpret_cast<const int16_t*>(sound.data()) + channel * 44100 + 22050;
      int loudest[2] = {};
      // 4410 samples are 50 ms, about three periods of the tone, so its peak is inside.
      for (int i = 0; i < 4410; ++i) {
        loudest[i % 2] = std::max<int>(loudest[i % 2], std::abs(middle[i]));
      }
      heard += loudest[0] > 1000 ? 'L' : '-';
      heard += loudest[1] > 1000 ? 'R' : '-';
    }
    // Two characters for each source channel: the first is heard only on the left, the second only
    // on the right, and the other four not at all.
    EXPECT_EQ(heard, "L--R--------");
  }
}

// A minute of sound is 11,520,000 bytes, of which 4 are read. The second Open, and then the
// decoder's end, must break off the rest; if either waited for a reader, the test would hang.
TEST(DecoderEx, EndsWhileTheGraphStillHasSound) {
  const std::string path =
      test::WriteFile("long.wav", Riff(Chunk("fmt ", BytesOf(PcmFormat(2, 48000, 16))) +
                                       Chunk("data", std::string(48000 * 4 * 60, 0))));
  scoped_refptr<IDecoderEx> decoder = Open(path);
  ASSERT_TRUE(decoder);
  EXPECT_EQ(Read(decoder.get(), 4).size(), 4u);
  ASSERT_TRUE(decoder->Open(base::FilePath::FromUTF8(path).value().c_str()));
  EXPECT_EQ(Read(decoder.get(), 4).size(), 4u);
}

}  // namespace
}  // namespace playcore
