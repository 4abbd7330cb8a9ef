// Files from anywhere: cut off, and with bytes that mean something else.
#include <gmock/gmock.h>

#include <algorithm>
#include <cstring>
#include <ctime>
#include <fstream>
#include <functional>
#include <random>

#include "codecs/media_file.h"
#include "codecs/sound_decoder.h"
#include "codecs/track_type.h"
#include "common/unknown.h"
#include "tests/support/media.h"

extern "C" {
#include <libavutil/crc.h>
}

namespace codecs {
namespace {

// Any position can be sought, also one behind the end. There IsEOF is true and Read gives S_OK
// with no bytes, so the end is told by the count and not by an error.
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
    // With 100 bytes and position 130 nothing is left, and the source pointer below is held at the
    // end of the data. Without both limits the copy would begin outside of the string.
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
      : ImplementsOn(std::move(data)), arrived(arrived) {}

  HRESULT Read(void* buffer, uint32_t length, uint32_t* read) override {
    int64_t position = 0;
    GetPosition(&position);
    // The place where a read begins decides. With 500 bytes arrived and aborts_waits set, a read
    // at 499 still gets all that it asks for, and one at 500 fails.
    return aborts_waits && position >= arrived ? E_FAIL : Bytes::Read(buffer, length, read);
  }
  HRESULT Seek(int64_t position) override {
    return position < kept_from ? E_FAIL : Bytes::Seek(position);
  }
  HRESULT GetBufferedAhead(int64_t position, int64_t* bytes) override {
    *bytes = arrived - position;
    return S_OK;
  }
  HRESULT SetListener(IAsyncCallback*) override { return E_NOTIMPL; }
  HRESULT GetBufferedTotal(int64_t*) override { return E_NOTIMPL; }
  HRESULT ReadBuffered(void*, uint32_t, uint32_t*) override { return E_NOTIMPL; }
  HRESULT Reserved7() override { return E_NOTIMPL; }
  HRESULT Reserved8() override { return E_NOTIMPL; }
  HRESULT SetFlag(BOOL) override { return S_OK; }

  // Tests switch this on to let reading end at `arrived` with an error, and off again to let it go
  // on.
  bool aborts_waits = false;
  int64_t arrived;
  // Seeks to places before this one fail and leave the position as it was. With 1 that refuses
  // just the very beginning.
  int64_t kept_from = 0;
};

// How many bytes of PCM the first track has from a position on; -1 when the file
// doesn't open.
int64_t Decode(const std::string& data, int64_t position) {
  // Positions count 10,000,000 to the second. The result is also -1 when no decoder opens for the
  // first track.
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
    // One packet may give no block or several, so the decoder is emptied after each.
    decoder->Send(packet->data.get());
    receive();
  }
  // The null packet makes the decoder hand out what it still holds. Without it the last sound
  // would be missing from the size.
  decoder->Send(nullptr);
  receive();
  return size;
}

TEST(DamagedFiles, DoNoHarm) {
  // The fixed seed makes the damage the same in each run, so that a failure can be repeated.
  std::mt19937 random(1);
  for (const char* name : {"x.flac", "x.ogg", "x.opus", "x.wv", "x.wma", "x.m4a", "x.aac", "x.aiff",
                           "x.mka", "x.tta", "x.ac3", "x.avi", "x.caf", "x.au", "x.wav", "x.mpg"}) {
    SCOPED_TRACE(name);
    const std::string whole =
        test::ReadFile(test::MakeMedia(name, "-f lavfi -i anoisesrc=r=44100:a=0.3:d=0.5 -ac 2"));
    const int64_t size = Decode(whole, 0);
    // Half a second in two channels of 16 bits is 0.5 * 44,100 * 4 = 88,200 bytes. The limit
    // leaves room for what a codec loses at the ends.
    EXPECT_GT(size, 80'000);
    for (size_t part = 0; part < 8; ++part) {
      // Part 0 is an empty file and part 7 lacks the last eighth. A file that no longer opens
      // gives -1, which passes too.
      EXPECT_LE(Decode(whole.substr(0, whole.size() * part / 8), 0), size);
    }
    for (int i = 0; i < 40; ++i) {
      std::string damaged = whole;
      // Most of what matters stands at the beginning.
      const size_t range = i % 2 ? whole.size() : std::min<size_t>(whole.size(), 600);
      // The first four rounds change one byte and the last four ten, as 1 + 39 / 4 = 10. A place
      // may be hit twice.
      for (int j = 0; j < 1 + i / 4; ++j) damaged[random() % range] = static_cast<char>(random());
      // The result doesn't matter here, only that the call comes back. The sound lasts half a
      // second, so about half of these positions lie behind its end.
      Decode(damaged, random() % 10'000'000);
    }
  }
}

// Sets the number at an offset in the data of the last box of that type.
void SetInBox(std::string* file, const char* type, size_t offset, uint32_t value) {
  // The 4 skips the type's name, so offset 0 is the version and flags of the box. The type must
  // occur in the file.
  AV_WB32(&(*file)[file->rfind(type) + 4 + offset], value);
}

// Each file is a sound one whose tables then claim 80,000,000 samples or chunks. Opening has to
// refuse it before anything is laid out for so many.
TEST(DamagedFiles, AnMp4FileMayNotClaimMoreSamplesThanItHasBytes) {
  constexpr uint32_t kMany = 80'000'000;
  const std::string song = test::ReadFile(
      test::MakeMedia("claims.mov", "-f lavfi -i sine=r=8000:d=0.01 -c:a pcm_s16le"));
  // An empty ID3 tag of ten bytes. It moves the boxes away from the start of the file, and the
  // claims have to be noticed there as well.
  const std::string tag("ID3\4\0\0\0\0\0\0", 10);
  // 0.01 s at 8000 Hz is 80 samples of two bytes. This shows that the file opens as long as
  // nothing is changed.
  EXPECT_EQ(Decode(song, 0), 160);
  for (const uint32_t duration : {1, 2}) {
    std::string file = song;
    // The sample count has to agree in three tables: the count in stsz, the samples per chunk in
    // stsc, and the length of the first run in stts. Offset 12 of stts is the duration of each
    // sample.
    SetInBox(&file, "stsz", 8, kMany);
    SetInBox(&file, "stsc", 12, kMany);
    SetInBox(&file, "stts", 8, kMany);
    SetInBox(&file, "stts", 12, duration);
    EXPECT_FALSE(MediaFile::Open(zenmo::Make<Bytes>(file)));
    EXPECT_FALSE(MediaFile::Open(zenmo::Make<Bytes>(tag + file)));
  }
  std::string file = song;
  // Here the sample tables stay true, and the number of chunk offsets is the false claim.
  SetInBox(&file, "stco", 4, kMany);
  EXPECT_FALSE(MediaFile::Open(zenmo::Make<Bytes>(file)));
}

// The lowest bytes of the number, the most significant first: Big(258, 2) gives the bytes 1 and 2.
// Whatever doesn't fit is cut off at the top.
std::string Big(uint64_t number, int bytes) {
  std::string text;
  while (bytes-- > 0) text += static_cast<char>(number >> 8 * bytes);
  return text;
}
std::string Little(uint32_t number) {
  const std::string text = Big(number, 4);
  return {text.rbegin(), text.rend()};
}
std::string Mp4Box(const std::string& type, const std::string& data) {
  // The size of a box counts its own four bytes and the four of the type, so 4 bytes of data make
  // a box of 12.
  return Big(data.size() + 8, 4) + type + data;
}
// Of many entries, each with a name of its own.
std::string Many(int count, const std::function<std::string(const std::string& name)>& make) {
  std::string all;
  for (int i = 0; i < count; ++i) all += make(std::to_string(i));
  return all;
}
// With one more box at the end of the first of that type, and of what holds that.
std::string WithBox(std::string file, const std::vector<std::string>& path,
                    const std::string& box) {
  size_t end = 0;
  for (const std::string& type : path) {
    // The size stands in the four bytes before the type. Inner types are looked for from the first
    // box of the path on, so one that stands earlier in the file isn't taken.
    const size_t at = file.find(type, end ? file.find(path[0]) : 0) - 4;
    const uint32_t size = AV_RB32(&file[at]);
    // This is the end by the old size. Nothing moves before the insertion below, so it stays right
    // while the sizes on the path grow, and the last one is the end of the innermost box.
    end = at + size;
    AV_WB32(&file[at], static_cast<uint32_t>(size + box.size()));
  }
  return file.insert(end, box);
}

std::string Id3(int tags) {
  // ID3 sizes use seven bits of each byte. 200 becomes the bytes 1 and 72, since 1 * 128 + 72 =
  // 200.
  const auto size = [](size_t bytes) {
    return Big(
        (bytes & 0xFE00000) << 3 | (bytes & 0x1FC000) << 2 | (bytes & 0x3F80) << 1 | (bytes & 0x7F),
        4);
  };
  const std::string frames = Many(tags, [&](const std::string& name) {
    // The first zero is the text encoding, the second ends the name, and "x" is the value. Name
    // "7" gives 4 bytes of text, to which the frame adds a header of 10 that its size doesn't
    // count.
    const std::string text = '\0' + name + '\0' + "x";
    return "TXXX" + size(text.size()) + std::string(2, '\0') + text;
  });
  return std::string("ID3\4\0\0", 6) + size(frames.size()) + frames;
}
std::string Comments(int count) {
  // A Vorbis comment block: a vendor string of no length, the number of comments, then each one
  // behind its length. The 2 counts "=x".
  return Little(0) + Little(count) + Many(count, [](const std::string& name) {
           return Little(static_cast<uint32_t>(name.size()) + 2) + name + "=x";
         });
}

// With one more Matroska index, as the first element of its segment.
std::string WithCues(std::string file, int count, const std::function<int(int)>& time) {
  const std::string cues = Many(count, [&](const std::string& name) {
    return "\xBB\x8E\xB3\x84" + Big(time(std::stoi(name)), 4) + "\xB7\x86\xF7\x81\x01\xF1\x81\x01";
  });
  // This is the place of the segment's length, behind its four bytes of ID. The length must be one
  // of eight bytes, as the next lines step over it and add to it.
  const size_t segment = file.find("\x18\x53\x80\x67") + 4;
  // A length of eight bytes has its marker in bit 56, so 16 is written as 0x0100000000000010. The
  // segment then grows by the cues and the 12 bytes of their ID and length.
  file.insert(segment + 8, "\x1C\x53\xBB\x6B" + Big(uint64_t{1} << 56 | cues.size(), 8) + cues);
  AV_WB64(&file[segment], AV_RB64(&file[segment]) + 12 + cues.size());
  return file;
}

// The most memory that the process has had since the last call, in MB.
int PeakMemory() {
  std::ifstream status("/proc/self/status");
  std::string word;
  int kilobytes = 0;
  while (status >> word && word != "VmHWM:") continue;
  status >> kilobytes;
  // On Linux this sets the peak back to what the process holds at the moment, not to zero. Memory
  // still in use therefore counts in the next result too.
  std::ofstream("/proc/self/clear_refs") << 5;
  return kilobytes / 1024;
}

// Each took gigabytes or half a minute.
TEST(DamagedFiles, SmallOnesCostLittle) {
  // The number of entries in most of the cases. Each has a name of its own, so a reader that
  // collects them by name can't fold them into one.
  constexpr int kMany = 70'000;
  const auto make = [](const char* name, const std::string& options = "") {
    return test::ReadFile(
        test::MakeMedia(name, "-f lavfi -i sine=r=44100:d=1 -map_metadata -1 " + options));
  };
  const std::string flac = make("costly.flac"), m4a = make("costly.m4a"), wave = make("costly.wav");
  const std::string comments = Comments(kMany), id3 = Id3(kMany);
  const std::string freeform = Many(kMany, [](const std::string& name) {
    return Mp4Box("----", Mp4Box("mean", Big(0, 4)) + Mp4Box("name", Big(0, 4) + name) +
                              Mp4Box("data", Big(1, 4) + Big(0, 4) + "x"));
  });
  // The whole box with its size field, ready to be put into moov again and again.
  const size_t track_box = m4a.find("trak") - 4;
  const std::string track = m4a.substr(track_box, AV_RB32(&m4a[track_box]));
  const std::string handler = Mp4Box("hdlr", Big(0, 8) + "mdirappl" + std::string(9, '\0'));
  // A duration, the media time 0 and the rate 1.0 in 16.16 fixed point. Every edit thus goes back
  // to the start of the song.
  const std::string edit = Big(0x7FFFFF, 4) + Big(0, 4) + Big(1 << 16, 4);
  std::string edits;
  for (int i = 0; i < 4000; ++i) edits += edit;
  // The chunk names count upwards, so no two are the same. The data has an even length, which
  // needs no padding byte in RIFF.
  const std::string infos = Many(kMany, [](const std::string& name) {
    return Big(std::stoi(name) + 0x41414141, 4) + Little(2) + "x" + '\0';
  });

  std::string fragments = make("costly.mov", "-c:a aac -movflags empty_moov -frag_duration 100000");
  // Offset 4 of trun is its sample count. Just the last fragment makes the false claim.
  SetInBox(&fragments, "trun", 4, 80'000'000);

  // New WAVE chunks go behind the 12 bytes of the RIFF header. In FLAC the first 42 bytes are the
  // marker, a block header and 34 bytes of stream info. That header is written anew without the
  // flag for the last block, or the comments behind it would not be read as metadata.
  const struct {
    const char* what;
    std::string bytes;
  } cases[] = {
      {"samples of a fragment", fragments},
      {"ID3 tags before AAC", Id3(kMany / 2) + make("costly.aac")},
      {"ID3 tags before WAVE", Id3(kMany / 2) + wave},
      {"ID3 tags in WAVE",
       wave.substr(0, 12) + "id3 " + Little(id3.size()) + id3 + wave.substr(12)},
      {"FLAC comments", flac.substr(0, 4) + Big(34, 4) + flac.substr(8, 34) +
                            Big(4 << 24 | comments.size(), 4) + comments + flac.substr(42)},
      {"free-form tags of MP4",
       WithBox(m4a, {"moov"},
               Mp4Box("udta", Mp4Box("meta", Big(0, 4) + handler + Mp4Box("ilst", freeform))))},
      {"edits of MP4", WithBox(make("long.m4a", "-t 400 -b:a 8k -use_editlist 0"), {"moov", "trak"},
                               Mp4Box("edts", Mp4Box("elst", Big(0, 4) + Big(4000, 4) + edits)))},
      {"INFO of WAVE",
       wave.substr(0, 12) + "LIST" + Little(infos.size() + 4) + "INFO" + infos + wave.substr(12)},
      {"tracks of MP4",
       WithBox(m4a, {"moov"}, Many(900, [&](const std::string&) { return track; }))},
      {"cues of Matroska, backwards",
       WithCues(make("costly.mka"), 4 * kMany, [](int i) { return 9'000'000 - i; })},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    // Throws away the peak of what came before, such as building the cases.
    PeakMemory();
    double seconds = 0;
    const int64_t size = c.bytes.size();
    // The same bytes come as a plain stream, as a download that is complete and as one that is
    // half there. The slowest counts for the time, and the memory is the peak over all three.
    for (const scoped_refptr<ISourceStream>& stream :
         {scoped_refptr<ISourceStream>(zenmo::Make<Bytes>(c.bytes)),
          scoped_refptr<ISourceStream>(zenmo::Make<ArrivingBytes>(c.bytes, size)),
          scoped_refptr<ISourceStream>(zenmo::Make<ArrivingBytes>(c.bytes, size / 2))}) {
      const std::clock_t start = std::clock();  // the processor's time: others may be at work
      // A file may be refused or end early. What counts is the cost of finding that out.
      const auto file = MediaFile::Open(stream);
      while (file && file->Read()) continue;
      seconds = std::max(seconds, 1.0 * (std::clock() - start) / CLOCKS_PER_SEC);
    }
    const int megabytes = PeakMemory();
    printf("%s: %zu KB, %.2f s, %d MB\n", c.what, c.bytes.size() / 1024, seconds, megabytes);
#ifndef ZENMO_SANITIZED
    // Sanitizers take time and memory of their own, so the limits hold for other builds. The
    // figures are printed in both.
    EXPECT_LT(seconds, 2);
    EXPECT_LT(megabytes, 350);
#endif
  }
}

// Without it a seek reads the song up to its target.
TEST(MediaFile, UsesTheLargeIndexOfALongMatroskaFile) {
  const std::string song = test::ReadFile(test::MakeMedia("long.mka", "-f lavfi -i sine=d=1"));
  // In the second case each thousandth entry has half its time, such as 2500 in place of 5000.
  // Those are 100 of 100,000, and the index must still be used.
  const struct {
    const char* what;
    std::function<int(int)> time;
    bool is_used;
  } cases[] = {
      {"in order", [](int i) { return i; }, true},
      {"a few too early", [](int i) { return i % 1000 ? i : i / 2; }, true},
      {"backwards", [](int i) { return 9'000'000 - i; }, false},
  };
  for (const auto& c : cases) {
    const auto stream = zenmo::Make<Bytes>(WithCues(song, 100'000, c.time));
    // It is declared before the demuxer that reads through it, and so is destroyed after it.
    const ffmpeg::IoContext io = ffmpeg::ReadFrom(stream.get());
    const ffmpeg::Demuxer demuxer = ffmpeg::OpenDemuxer(io.get(), "matroska");
    ASSERT_TRUE(demuxer) << c.what;
    EXPECT_EQ((demuxer->flags & AVFMT_FLAG_IGNIDX) == 0, c.is_used) << c.what;
  }
}

TEST(MediaFile, OpensMp4FilesWhoseSamplesAreSmallerThanBytesOrComeInFragments) {
  // Both forms look like false claims: four bits for a sample, or sample tables that are empty
  // because the samples come later. The check for such claims must let them through.
  for (const char* form : {"-c:a adpcm_ima_qt", "-c:a aac -movflags frag_keyframe+empty_moov"}) {
    const std::string song =
        test::MakeMedia("true.mov", std::string("-f lavfi -i sine=r=44100:d=20 ") + form);
    // 44,100 samples of two bytes make 88,200 bytes a second. The tolerance is about 0.11 s, for
    // what the codecs add or lose at the ends.
    EXPECT_NEAR(Decode(test::ReadFile(song), 0), 20 * 88200, 10'000) << form;
  }
}

TEST(MediaFile, ReadsOnToTheTargetWhereItCantSeek) {
  const struct {
    const char* name;
    const char* codec;
    int rate;
  } cases[] = {
      {"song.ra", "ac3", 44100},
      {"song.rm", "ac3", 44100},
      {"one_time.ra", "real_144", 8000},  // in all its packets
  };
  for (const auto& c : cases) {
    const std::string song = test::MakeMedia(
        c.name, "-f lavfi -i sine=d=6:r=" + std::to_string(c.rate) + " -c:a " + c.codec);
    // The target is the middle of 6 s. At least the 3 s behind it must come, at 44,100 Hz some
    // 264,600 bytes. More is allowed up to the whole song, since reading may start before the
    // target.
    EXPECT_THAT(Decode(test::ReadFile(song), 30'000'000),
                testing::AllOf(testing::Ge(2.9 * 2 * c.rate), testing::Le(6.1 * 2 * c.rate)))
        << c.name;
  }
}

// A frame of TTA lasts a second. The search fails when reading has come to the end of what
// is there, and the target's frame begins shortly behind that.
TEST(MediaFile, ASeekAheadOfADownloadLosesNoLongFrame) {
  const std::string song = test::ReadFile(
      test::MakeMedia("long.tta", "-f lavfi -i anoisesrc=r=44100:a=0.1:seed=1:d=12"));
  constexpr int64_t kTarget = 70'000'000;
  // Noise takes about the same space everywhere, so these shares of 12 s end between 5.3 and 6.7
  // s, all before the target at 7 s.
  for (int percent = 44; percent <= 56; percent += 2) {
    const auto stream = zenmo::Make<ArrivingBytes>(song, song.size() * percent / 100);
    const auto file = MediaFile::Open(stream);
    ASSERT_TRUE(file);
    // The first reading has to stop where the arrived bytes end. Waiting is allowed again before
    // the seek, so that the target can be reached.
    stream->aborts_waits = true;
    while (file->Read()) continue;
    stream->aborts_waits = false;
    file->Seek(kTarget);
    const auto packet = file->Read();
    ASSERT_TRUE(packet) << percent;
    // The first packet has to hold the target itself. One that starts later would mean that a
    // frame was lost.
    EXPECT_LE(packet->start, kTarget) << percent;
    EXPECT_GT(packet->end, kTarget) << percent;
  }
}

// Some senders close each song with an empty packet.
std::string WithEmptyPacket(const std::string& ogg) {
  // The first 22 bytes of the last page keep its serial number and end time. Behind them come the
  // checksum, a count of one segment and that segment's length, 0.
  std::string page = ogg.substr(ogg.rfind("OggS"), 22) + Big(0, 4) + Big(1, 1) + Big(0, 1);
  const auto* bytes = reinterpret_cast<const uint8_t*>(page.data());
  // The checksum covers the whole page with its own field at zero, so it is written only after it
  // was computed.
  AV_WB32(&page[22], av_crc(av_crc_get_table(AV_CRC_32_IEEE), 0, bytes, page.size()));
  return ogg + page;
}

// Where the packets end that are still to come. They follow each other without a gap.
int64_t ReadToEnd(MediaFile* file) {
  // At least one packet must still come. Each further one has to start within 0.2 s of the end of
  // the one before.
  int64_t end = file->Read()->end;
  while (const auto packet = file->Read()) {
    EXPECT_NEAR(packet->start, end, 2'000'000);
    end = packet->end;
  }
  return end;
}

TEST(MediaFile, GoesOnFromSongToSongOfAnOggRadio) {
  for (const std::string codec : {"libvorbis", "libopus", "flac"}) {
    SCOPED_TRACE(codec);
    std::string radio;
    // Clips of other names have serial numbers of their own. The first song is joined.
    for (const std::string song : {"joined.ogg", "second.ogg", "third.ogg", "fourth.ogg"}) {
      // The first song's own times begin at 30 s, as for a listener who joins late. The results
      // below still count from 0, and each song adds 2 s.
      radio += WithEmptyPacket(test::ReadFile(test::MakeMedia(
          song, "-f lavfi -i anoisesrc=r=48000:a=0.1:seed=1:d=2 -page_duration 100000 -c:a " +
                    codec + " -output_ts_offset " + (song == "joined.ogg" ? "30" : "0"))));
    }
    // One byte is held back, so the stream never counts as fully arrived.
    const auto stream = zenmo::Make<ArrivingBytes>(radio, radio.size() - 1);
    const auto file = MediaFile::Open(stream);
    ASSERT_TRUE(file);
    EXPECT_NEAR(ReadToEnd(file.get()), 80'000'000, 1'000'000);
    file->Seek(50'000'000);
    EXPECT_NEAR(ReadToEnd(file.get()), 80'000'000, 1'000'000);

    file->Seek(50'000'000);
    while (file->Read()->end < 50'000'000) continue;
    // Now the beginning can't be read again. The sound goes on from about 5 s but is told as
    // starting at 4.5 s, and the 3 s that are left end at 7.5 s.
    stream->kept_from = 1;
    file->Seek(45'000'000);
    EXPECT_NEAR(ReadToEnd(file.get()), 75'000'000, 1'000'000);
  }
}

TEST(MediaFile, KeepsTheTimesOfADownloadBehindAHole) {
  for (const std::string codec : {"libvorbis", "libopus", "flac"}) {
    SCOPED_TRACE(codec);
    std::string song = test::ReadFile(test::MakeMedia(
        "hole.ogg",
        "-f lavfi -i anoisesrc=r=48000:a=0.1:seed=1:d=12 -page_duration 100000 -c:a " + codec));
    // The hole goes from about 6 s to 9 s. Both cuts are at the start of a page, so the pages that
    // remain are whole.
    const size_t hole = song.find("OggS", song.size() * 6 / 12);
    song.erase(hole, song.find("OggS", song.size() * 9 / 12) - hole);
    const auto file = MediaFile::Open(zenmo::Make<ArrivingBytes>(song, song.size()));
    ASSERT_TRUE(file);
    int64_t end = 0;
    while (const auto packet = file->Read()) end = packet->end;
    // About 9 s of sound are left, but the end is still at 12 s: the hole has to show in the
    // times.
    EXPECT_NEAR(end, 120'000'000, 1'000'000);
  }
}

TEST(MediaFile, MeasuresASongThatHasArrived) {
  // The first seconds are quiet, and so take fewer bytes than the others.
  const std::string sound = "-f lavfi -i anoisesrc=r=44100:a=0.3:seed=1:d=12 -af adelay=8000 ";
  for (const char* name : {"quiet.ogg", "quiet.opus", "quiet.aac"}) {
    const std::string song = test::ReadFile(test::MakeMedia(name, sound));
    const auto stream = zenmo::Make<ArrivingBytes>(song, song.size() / 2);
    const auto file = MediaFile::Open(stream);
    ASSERT_TRUE(file) << name;
    const auto first = file->Read();
    // Half of the song is missing, so there is no length to tell yet.
    EXPECT_FALSE(file->MeasureArrivedSong()) << name;
    stream->arrived = std::ssize(song);
    // 8 s of silence and 12 s of noise make 20 s. A guess from the bytes of the quiet start would
    // be far off.
    EXPECT_NEAR(file->MeasureArrivedSong().value_or(0), 200'000'000, 1'000'000) << name;
    // The length is told once, and a further call gives nothing.
    EXPECT_FALSE(file->MeasureArrivedSong()) << name;
    // Measuring must not move the place of reading: the next packet follows the one read before
    // it.
    EXPECT_EQ(file->Read()->start, first->end) << name;
  }
}

TEST(MediaFile, ACoverIsNoPartOfTheBitRate) {
  const std::string noise = "-f lavfi -i anoisesrc=d=3:seed=1 ";
  const auto bit_rate = [](const std::string& path, const std::string& tag = "") {
    return MediaFile::Open(zenmo::Make<Bytes>(tag + test::ReadFile(path)))->BitRate(0);
  };
  const int covered = bit_rate(test::MakeMedia(
      "covered.flac", noise + "-f lavfi -i nullsrc=s=400x400:d=0.04,geq='random(1)*255' "
                              "-map 0 -map 1 -disposition:v attached_pic"));
  const std::string bare = test::MakeMedia("bare.flac", noise);
  EXPECT_NEAR(covered, bit_rate(bare), 1000);
  // One of 2 MB.
  const std::string tag = std::string("ID3\4\0\0\1\0\0\0", 10) + std::string(2 << 20, 'x');
  // The tag's size bytes 1, 0, 0, 0 mean 1 << 21, the 2 MB that follow. Counted as sound they
  // would add about 5.6 Mbit/s to a song of 3 s.
  EXPECT_NEAR(bit_rate(bare, tag), bit_rate(bare), 1000);
}

}  // namespace
}  // namespace codecs
