// Files from anywhere: cut off, and with bytes that mean something else.
#include <gmock/gmock.h>

#include <algorithm>
#include <cstring>
#include <random>

#include "codecs/media_file.h"
#include "codecs/sound_decoder.h"
#include "codecs/track_type.h"
#include "common/unknown.h"
#include "tests/support/media.h"

namespace codecs {
namespace {

class Bytes : public zenmo::Implements<ISourceStream> {
 public:
  explicit Bytes(std::string data) : data_(std::move(data)) {}

  HRESULT Abort() override { return S_OK; }
  HRESULT ClearAbort() override { return S_OK; }
  HRESULT GetSize(int64_t* size) override {
    *size = std::ssize(data_);
    return S_OK;
  }
  HRESULT GetPosition(int64_t* position) override {
    *position = position_;
    return S_OK;
  }
  HRESULT IsEOF(bool* eof) override {
    *eof = position_ >= std::ssize(data_);
    return S_OK;
  }
  HRESULT Read(void* buffer, uint32_t length, uint32_t* read) override {
    const int64_t left = std::max<int64_t>(std::ssize(data_) - position_, 0);
    *read = static_cast<uint32_t>(std::min<int64_t>(left, length));
    std::memcpy(buffer, data_.data() + std::min<int64_t>(position_, std::ssize(data_)), *read);
    position_ += *read;
    return S_OK;
  }
  HRESULT Seek(int64_t position) override {
    position_ = position;
    return S_OK;
  }

 private:
  const std::string data_;
  int64_t position_ = 0;
};

// Only so many bytes have arrived. The others come as soon as a read waits for them.
class ArrivingBytes : public zenmo::ImplementsOn<Bytes, ISourceStreamBuffering> {
 public:
  ArrivingBytes(std::string data, int64_t arrived)
      : ImplementsOn(std::move(data)), arrived_(arrived) {}

  HRESULT Read(void* buffer, uint32_t length, uint32_t* read) override {
    int64_t position = 0;
    GetPosition(&position);
    return aborts_waits && position >= arrived_ ? E_FAIL : Bytes::Read(buffer, length, read);
  }
  HRESULT GetBufferedAhead(int64_t position, int64_t* bytes) override {
    *bytes = arrived_ - position;
    return S_OK;
  }
  HRESULT SetListener(IAsyncCallback*) override { return E_NOTIMPL; }
  HRESULT GetBufferedTotal(int64_t*) override { return E_NOTIMPL; }
  HRESULT ReadBuffered(void*, uint32_t, uint32_t*) override { return E_NOTIMPL; }
  HRESULT Reserved7() override { return E_NOTIMPL; }
  HRESULT Reserved8() override { return E_NOTIMPL; }
  HRESULT SetFlag(BOOL) override { return S_OK; }

  bool aborts_waits = false;

 private:
  const int64_t arrived_;
};

// How many bytes of PCM the first track has from a position on; -1 when the file
// doesn't open.
int64_t Decode(const std::string& data, int64_t position) {
  const auto file = MediaFile::Open(zenmo::Make<Bytes>(data));
  if (!file) return -1;
  const auto decoder =
      SoundDecoder::Open(ReadTrackType(TypeOfTrack(file->track(0), file->BitRate(0))));
  if (!decoder) return -1;
  int64_t size = 0;
  auto receive = [&] {
    while (const auto block = decoder->Receive()) size += std::ssize(block->pcm);
  };
  file->Seek(position);
  while (const auto packet = file->Read()) {
    if (packet->track != 0) continue;
    decoder->Send(packet->data.get());
    receive();
  }
  decoder->Send(nullptr);
  receive();
  return size;
}

TEST(DamagedFiles, DoNoHarm) {
  std::mt19937 random(1);
  for (const char* name : {"x.flac", "x.ogg", "x.opus", "x.wv", "x.wma", "x.m4a", "x.aac", "x.aiff",
                           "x.mka", "x.tta", "x.ac3", "x.avi", "x.caf", "x.au", "x.wav", "x.mpg"}) {
    SCOPED_TRACE(name);
    const std::string whole =
        test::ReadFile(test::MakeMedia(name, "-f lavfi -i anoisesrc=r=44100:a=0.3:d=0.5 -ac 2"));
    const int64_t size = Decode(whole, 0);
    EXPECT_GT(size, 80'000);
    for (size_t part = 0; part < 8; ++part) {
      EXPECT_LE(Decode(whole.substr(0, whole.size() * part / 8), 0), size);
    }
    for (int i = 0; i < 40; ++i) {
      std::string damaged = whole;
      // Most of what matters stands at the beginning.
      const size_t range = i % 2 ? whole.size() : std::min<size_t>(whole.size(), 600);
      for (int j = 0; j < 1 + i / 4; ++j) damaged[random() % range] = static_cast<char>(random());
      Decode(damaged, random() % 10'000'000);
    }
  }
}

// Sets the number at an offset in the data of the last box of that type.
void SetInBox(std::string* file, const char* type, size_t offset, uint32_t value) {
  AV_WB32(&(*file)[file->rfind(type) + 4 + offset], value);
}

TEST(DamagedFiles, AnMp4FileMayNotClaimMoreSamplesThanItHasBytes) {
  constexpr uint32_t kMany = 80'000'000;
  const std::string song = test::ReadFile(
      test::MakeMedia("claims.mov", "-f lavfi -i sine=r=8000:d=0.01 -c:a pcm_s16le"));
  const std::string tag("ID3\4\0\0\0\0\0\0", 10);
  EXPECT_EQ(Decode(song, 0), 160);
  for (const uint32_t duration : {1, 2}) {
    std::string file = song;
    SetInBox(&file, "stsz", 8, kMany);
    SetInBox(&file, "stsc", 12, kMany);
    SetInBox(&file, "stts", 8, kMany);
    SetInBox(&file, "stts", 12, duration);
    EXPECT_FALSE(MediaFile::Open(zenmo::Make<Bytes>(file)));
    EXPECT_FALSE(MediaFile::Open(zenmo::Make<Bytes>(tag + file)));
  }
  std::string file = song;
  SetInBox(&file, "stco", 4, kMany);
  EXPECT_FALSE(MediaFile::Open(zenmo::Make<Bytes>(file)));
}

TEST(MediaFile, OpensMp4FilesWhoseSamplesAreSmallerThanBytesOrComeInFragments) {
  for (const char* form : {"-c:a adpcm_ima_qt", "-c:a aac -movflags frag_keyframe+empty_moov"}) {
    const std::string song =
        test::MakeMedia("true.mov", std::string("-f lavfi -i sine=r=44100:d=20 ") + form);
    EXPECT_NEAR(Decode(test::ReadFile(song), 0), 20 * 88200, 10'000) << form;
  }
}

TEST(MediaFile, ReadsOnToTheTargetWhereItCantSeek) {
  for (const char* name : {"song.ra", "song.rm"}) {
    const std::string song = test::MakeMedia(name, "-f lavfi -i sine=r=44100:d=6 -c:a ac3");
    EXPECT_THAT(Decode(test::ReadFile(song), 30'000'000),
                testing::AllOf(testing::Ge(2.9 * 88200), testing::Le(6.1 * 88200)))
        << name;
  }
}

// A frame of TTA lasts a second. The search fails when reading has come to the end of what
// is there, and the target's frame begins shortly behind that.
TEST(MediaFile, ASeekAheadOfADownloadLosesNoLongFrame) {
  const std::string song = test::ReadFile(
      test::MakeMedia("long.tta", "-f lavfi -i anoisesrc=r=44100:a=0.1:seed=1:d=12"));
  constexpr int64_t kTarget = 70'000'000;
  for (int percent = 44; percent <= 56; percent += 2) {
    const auto stream = zenmo::Make<ArrivingBytes>(song, song.size() * percent / 100);
    const auto file = MediaFile::Open(stream);
    ASSERT_TRUE(file);
    stream->aborts_waits = true;
    while (file->Read()) continue;
    stream->aborts_waits = false;
    file->Seek(kTarget);
    const auto packet = file->Read();
    ASSERT_TRUE(packet) << percent;
    EXPECT_LE(packet->start, kTarget) << percent;
    EXPECT_GT(packet->end, kTarget) << percent;
  }
}

TEST(MediaFile, ACoverIsNoPartOfTheBitRate) {
  const std::string noise = "-f lavfi -i anoisesrc=d=3:seed=1 ";
  const auto bit_rate = [](const std::string& path) {
    return MediaFile::Open(zenmo::Make<Bytes>(test::ReadFile(path)))->BitRate(0);
  };
  const int covered = bit_rate(test::MakeMedia(
      "covered.flac", noise + "-f lavfi -i nullsrc=s=400x400:d=0.04,geq='random(1)*255' "
                              "-map 0 -map 1 -disposition:v attached_pic"));
  EXPECT_NEAR(covered, bit_rate(test::MakeMedia("bare.flac", noise)), 1000);
}

}  // namespace
}  // namespace codecs
