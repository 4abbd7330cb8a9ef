// Files written through the built player core.
#include <gtest/gtest.h>
#include <sys/stat.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <filesystem>

#include "playcore/include/encoder_wrapper.h"
#include "tests/playcore/sound_files.h"

namespace {

using namespace test;

// Drives the file encoder through a function looked up in the built library, and judges most
// results by reading the file back or decoding it. The order of calls matters: Open, tags, Write
// in blocks, Finish. A tag is refused once sound has been written, and Finish fails before there
// is any. Full disks, missing folders, refused formats, a second writer on the same path and a
// library without its codecs are covered too.
constexpr int kRate = 44100;

class File {
 public:
  File(const std::string& path, int format, int bit_rate = 0,
       const base::ScopedNativeLibrary& library = PlayCore()) {
    library.Get<decltype(CreateEncoderWrapper)>("CreateEncoderWrapper")(encoder.Receive());
    opened = encoder->Open(base::UTF8ToWide(path).c_str(), format, bit_rate);
  }

  // In blocks of an odd size; the first failure, or 0.
  HRESULT Write(const std::string& pcm, int rate, int channels, int bits) {
    const size_t frame = channels * bits / 8;
    for (size_t at = 0; at < pcm.size(); at += 1000 * frame) {
      // Whole frames are expected: 44,100 frames go out as 44 blocks of 1000 and one of 100, while
      // a rest smaller than a frame would be sent as a block of 0 frames. 24-bit sound of 6
      // channels has 18 bytes a frame.
      const size_t frames = std::min<size_t>(1000, (pcm.size() - at) / frame);
      const HRESULT result =
          encoder->Write(&pcm[at], static_cast<int>(frames), rate, channels, bits);
      if (result != S_OK) return result;
    }
    return S_OK;
  }

  scoped_refptr<IEncoderWrapper> encoder;
  HRESULT opened;
};

// The rate is appended as one more option, so the source must already have one: sine=1000:d=10
// becomes sine=1000:d=10:r=8000.
std::string Raw(const std::string& source, int rate, int channels, const char* format) {
  return ReadFile(MakeMedia("source.raw", "-f lavfi -i " + source + ":r=" + std::to_string(rate) +
                                              " -ac " + std::to_string(channels) + " -f " +
                                              format));
}

std::string Tags(const std::string& path) {
  return ReadFile(MakeMedia("tags.txt", "-i " + path + " -f ffmetadata"));
}

TEST(Encoder, WritesWaveFiles) {
  const std::string path = PathForMedia("out.wav");
  const std::string pcm = Raw("anoisesrc=d=1", kRate, 2, "s16le").substr(0, 4000);
  File file(path, kWaveFile);
  ASSERT_EQ(file.opened, S_OK);
  EXPECT_EQ(file.encoder->Finish(), E_FAIL);  // there is nothing yet
  EXPECT_EQ(file.encoder->SetTag(L"title", L"x"), E_FAIL);
  EXPECT_EQ(file.encoder->Write(pcm.data(), 0, kRate, 2, 16), E_FAIL);
  EXPECT_EQ(file.Write(pcm, kRate, 2, 16), S_OK);
  // 2^30 frames of 4 bytes are exactly 2^32 bytes, one more than a 32-bit size can hold. The
  // buffer has only 4000 bytes, so the call has to be refused before the sound is read.
  EXPECT_EQ(file.encoder->Write(pcm.data(), 1 << 30, kRate, 2, 16), E_FAIL);  // beyond 4 GB
  EXPECT_EQ(file.encoder->Finish(), S_OK);

  const std::string written = ReadFile(path);
  ASSERT_EQ(written.size(), 4044u);
  // Little-endian words: RIFF, the size without the first 8 bytes (4000 + 36), WAVE, fmt and its
  // 16 bytes, PCM with 2 channels, the rate, bytes a second, 4 bytes a frame with 16 bits, data
  // and its size.
  const uint32_t header[] = {0x46464952, 4036,   0x45564157, 0x20746D66, 16,  0x00020001,
                             kRate,      176400, 0x00100004, 0x61746164, 4000};
  EXPECT_EQ(std::memcmp(written.data(), header, sizeof(header)), 0);
  EXPECT_EQ(written.substr(44), pcm);
}

TEST(Encoder, WritesFlacWithoutLoss) {
  for (int bits : {16, 24}) {
    const std::string path = PathForMedia("out.flac");
    const std::string pcm = Raw("anoisesrc=d=1", kRate, 2, bits == 16 ? "s16le" : "s24le");
    File file(path, kFlacFile);
    file.encoder->SetTag(L"title", L"Süßes 歌");
    file.encoder->SetTag(L"FROM", L"here");
    EXPECT_EQ(file.Write(pcm, kRate, 2, bits), S_OK);
    EXPECT_EQ(file.encoder->SetTag(L"album", L"too late"), E_FAIL);
    EXPECT_EQ(file.encoder->Finish(), S_OK);
    const std::optional<Sound> sound = Decode(path);
    ASSERT_TRUE(sound);
    EXPECT_EQ(sound->info.bits_per_sample, bits);
    EXPECT_TRUE(sound->pcm == pcm);
    EXPECT_NE(Tags(path).find("title=Süßes 歌"), std::string::npos);
    EXPECT_NE(Tags(path).find("FROM=here"), std::string::npos);
  }
}

// In decibels, of the part between two frames of 16-bit sound.
double Level(const std::string& pcm, int channels, size_t first, size_t last) {
  const auto* samples = reinterpret_cast<const int16_t*>(pcm.data());
  double power = 0;
  for (size_t i = first * channels; i < last * channels; ++i) power += samples[i] * samples[i];
  // Mean power against full scale: samples that are all 16384 give 0.25, or -6 dB. The range must
  // not be empty, and pure silence gives minus infinity.
  return 10 * std::log10(power / ((last - first) * channels) / 32768 / 32768);
}

TEST(Encoder, KeepsLengthAndLevelInLossyFiles) {
  // Some rows go beyond what the formats hold: 96,000 Hz is halved for MP3, 192,000 Hz for AAC,
  // and 6 channels become 2. 7.66 dB is a factor of about 2.4, by which the downmix is expected to
  // be quieter than a sine made in stereo.
  const struct {
    int format;
    const char* name;
    int bit_rate;
    int rate, channels, bits;
    const char* pcm;
    int file_rate, file_channels;
    double headroom = 0;  // of a downmix, in decibels
  } cases[] = {
      {kMp3File, "out.mp3", 128, kRate, 2, 16, "s16le", kRate, 2},
      {kM4aFile, "out.m4a", 96, kRate, 2, 16, "s16le", kRate, 2},
      {kMp3File, "out.mp3", 192, 96000, 6, 24, "s24le", 48000, 2, 7.66},
      {kMp3File, "out.mp3", 320, 8000, 1, 8, "u8", 8000, 1},
      {kM4aFile, "out.m4a", 128, 192000, 2, 32, "s32le", 96000, 2},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    const std::string path = PathForMedia(c.name);
    const std::string sine = "sine=1000:d=10";
    const std::string pcm = Raw(sine, c.rate, c.channels, c.pcm);
    File file(path, c.format, c.bit_rate);
    ASSERT_EQ(file.opened, S_OK);
    EXPECT_EQ(file.encoder->SetTag(L"title", L"Süßes 歌"), S_OK);
    EXPECT_EQ(file.encoder->SetTag(L"FROM", L"ZenmoK歌"), S_OK);
    EXPECT_EQ(file.Write(pcm, c.rate, c.channels, c.bits), S_OK);
    EXPECT_EQ(file.encoder->Finish(), S_OK);
    EXPECT_NE(Tags(path).find("title=Süßes 歌"), std::string::npos);
    EXPECT_NE(Tags(path).find("FROM=ZenmoK歌"), std::string::npos);

    const std::optional<Sound> sound = Decode(path);
    ASSERT_TRUE(sound);
    EXPECT_EQ(sound->info.sample_rate, c.file_rate);
    EXPECT_EQ(sound->info.channels, c.file_channels);
    const size_t frames = sound->pcm.size() / 2 / c.file_channels;
    // Lossy encoders pad the start and the end; three MP3 frames of 1152 are allowed for that. The
    // levels below are taken from 2.5 s to 5 s, away from both ends.
    EXPECT_NEAR(frames, 10.0 * c.file_rate, 3 * 1152);
    const std::string same = Raw(sine, c.file_rate, c.file_channels, "s16le");
    EXPECT_NEAR(Level(sound->pcm, c.file_channels, frames / 4, frames / 2),
                Level(same, c.file_channels, frames / 4, frames / 2) - c.headroom, 0.2);
  }
}

// Free tags would take the place of the fields that all players read.
TEST(Encoder, GivesM4aItsOwnTitleFields) {
  const std::string path = PathForMedia("out.m4a");
  File file(path, kM4aFile, 96);
  EXPECT_EQ(file.encoder->SetTag(L"title", L"Song"), S_OK);
  EXPECT_EQ(file.encoder->SetTag(L"Artist", L"Singer"), S_OK);
  EXPECT_EQ(file.Write(std::string(kRate, 0), kRate, 2, 16), S_OK);
  EXPECT_EQ(file.encoder->Finish(), S_OK);
  EXPECT_EQ(file.encoder->SetTag(L"album", L"too late"), E_FAIL);
  const std::string written = ReadFile(path);
  // \251 is the byte 0xA9 that starts the names of the usual title and artist atoms; Artist must
  // lead to one of them despite its capital.
  EXPECT_NE(written.find("\251nam"), std::string::npos);
  EXPECT_NE(written.find("\251ART"), std::string::npos);
}

TEST(Encoder, SaysWhenTheDiskIsFull) {
  const std::string pcm(kRate * 4, 'x');
  for (int format : {kWaveFile, kMp3File, kFlacFile, kM4aFile}) {
    SCOPED_TRACE(format);
    // This device opens like a file but fails each write for lack of space. Because of buffering
    // that may show only in Finish, so a failure at any of the three steps will do.
    File file("/dev/full", format, 128);
    const HRESULT written = file.opened == S_OK ? file.Write(pcm, kRate, 2, 16) : E_FAIL;
    EXPECT_TRUE(written != S_OK || file.encoder->Finish() != S_OK);
  }
}

TEST(Encoder, LeavesAFileToItsNextWriter) {
  const std::string first = Raw("anoisesrc=d=3", kRate, 2, "s16le");
  const std::string second = Raw("sine=d=1", kRate, 2, "s16le");
  for (int format : {kWaveFile, kMp3File, kFlacFile, kM4aFile}) {
    SCOPED_TRACE(format);
    const std::string path = PathForMedia("twice");
    auto old = std::make_unique<File>(path, format, 128);
    EXPECT_EQ(old->Write(first, kRate, 2, 16), S_OK);
    File file(path, format, 128);
    // The first writer goes without Finish while the second has the path open. If its destructor
    // still wrote to the file, the 3 s of noise could show up as a wrong length or spoil the
    // decoding.
    old = nullptr;
    EXPECT_EQ(file.Write(second, kRate, 2, 16), S_OK);
    EXPECT_EQ(file.encoder->Finish(), S_OK);
    const std::optional<Sound> sound = Decode(path);
    ASSERT_TRUE(sound);
    EXPECT_NEAR(sound->pcm.size(), second.size(), 3 * 4608);
  }
}

TEST(Encoder, RefusesWhatItCannotWrite) {
  const std::string path = PathForMedia("none");
  EXPECT_EQ(File(path, 2).opened, E_FAIL);
  EXPECT_EQ(File(path, kApeFile).opened, E_FAIL);
  EXPECT_FALSE(std::filesystem::exists(path));
  for (int format : {kWaveFile, kMp3File, kFlacFile, kM4aFile}) {
    File file("/no/such/folder/x", format, 128);
    // An encoder that failed to open is still an object to call: it answers with error codes
    // instead of reaching for a file it doesn't have.
    EXPECT_EQ(file.opened, E_FAIL);
    EXPECT_EQ(file.encoder->Write("", 1, kRate, 1, 8), E_POINTER);
    EXPECT_EQ(file.encoder->Finish(), E_POINTER);
    EXPECT_EQ(file.encoder->Open(L"", format, 128), E_INVALIDARG);
  }
  EXPECT_EQ(PlayCore().Get<decltype(CreateEncoderWrapper)>("CreateEncoderWrapper")(nullptr),
            E_POINTER);
}

TEST(Encoder, WritesOnlyWaveFilesWithoutTheCodecLibrary) {
  const std::string folder = PathForMedia("alone");
  std::filesystem::create_directory(folder);
  std::filesystem::copy(base::OwnModuleFolder().Append(L"playcore.so").AsUTF8(), folder,
                        std::filesystem::copy_options::overwrite_existing);
  // It stays loaded, as in a host.
  static const auto* const library =
      new base::ScopedNativeLibrary(base::FilePath::FromUTF8(folder + "/playcore.so"));
  const base::ScopedNativeLibrary& alone = *library;
  ASSERT_TRUE(alone.is_valid());
  const std::string path = WriteFile("precious", "an older recording");
  for (int format : {kMp3File, kFlacFile, kM4aFile}) {
    // The temporary is gone by the next line, so neither a refused Open nor the destructor may
    // have touched the old recording.
    EXPECT_EQ(File(path, format, 128, alone).opened, E_FAIL);
    EXPECT_EQ(ReadFile(path), "an older recording");
  }
  File file(path, kWaveFile, 0, alone);
  EXPECT_EQ(file.Write("12345678", kRate, 2, 16), S_OK);
  EXPECT_EQ(file.encoder->Finish(), S_OK);
}

}  // namespace
