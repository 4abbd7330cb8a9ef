/*
 * Packs small RAR and 7z archives, lists them and compares each track's index, title, end and
 * first bytes of sound with one expected text. Describe lists with one Archive and opens a fresh
 * one for each SeekTrack, because an Archive serves one listing or one stream. The delegate reads
 * a duration from an entry's own digits, so a case sets the length of a song by its content. The
 * later tests limit how much is unpacked and how many tracks sheets may give.
 */
#include "playcore/sources/archive/archive.h"

#include <gtest/gtest.h>

#include "common/unknown.h"
#include "platform/base/encodings.h"
#include "playcore/sources/archive/testing/sample_archives.h"

namespace playcore {
namespace {

using namespace test;

// Knows entries of eight digits: their duration in ms.
struct DigitsAreSound : Archive::Delegate {
  bool GetMediaInfo(ISourceStream* source, int64_t* duration) override {
    // The ninth char stays zero and ends the text for atoll. "00005000" is 5000 ms and becomes
    // 50,000,000 units.
    char digits[9] = {};
    uint32_t read;
    if (source->Read(digits, 8, &read) != S_OK) return false;
    *duration = digits[0] == '?' ? INT64_MAX : std::atoll(digits) * 10'000;
    return true;
  }
} delegate;

// The extension must be one that OpenArchive knows, as the result is used without a null check.
std::shared_ptr<Archive> Open(const std::string& path) {
  auto archive = OpenArchive(base::FilePath::FromUTF8(path), nullptr);
  archive->set_media_info_delegate(&delegate);
  return archive;
}

// "index:title:end=the stream's first bytes" for each track.
std::string Describe(const std::string& path) {
  std::vector<ArchiveTrack> tracks;
  Open(path)->ListTracks(&tracks);
  std::string text;
  for (const ArchiveTrack& track : tracks) {
    char bytes[9] = "none";
    // Null leaves "none" standing. Otherwise that word is cleared first, so that a short entry
    // shows as "jpg" and not as "jpge".
    if (const auto stream = Open(path)->SeekTrack(track.index)) {
      bytes[0] = bytes[1] = bytes[2] = bytes[3] = 0;
      stream->Read(bytes, 8, nullptr);
    }
    text += std::to_string(track.index) + ":" + base::WideToUTF8(track.title) + ":" +
            std::to_string(track.end) + "=" + bytes + " ";
  }
  return text;
}

// Track 1 ends at 1000 ms, where track 2 begins. Track 2 is open: its end is -1 until the length
// of the audio is known.
constexpr char kSheet[] =
    "FILE x\nTRACK 1\nTITLE A\nINDEX 1 0:0:0\nTRACK 2\nTITLE two\nINDEX 1 0:1:0\n";

TEST(Archive, LetsASheetStandInForItsAudio) {
  // In the first case A.wav uses up index 0 unlisted, so the sheet's tracks are 1 and 2. With
  // three songs it is the reverse: the sheet uses up 0 to 2, and the songs start at 3.
  const struct {
    const char* what;
    Members members;
    const char* tracks;
  } cases[] = {
      {"audio first leaves a gap",
       {{"A.wav", "00005000"}, {"A.CUE", kSheet}, {"cover.jpg", "jpg"}},
       "1:A:1000=00005000 2:two:5000=00005000 3:cover.jpg:0=jpg "},
      {"the entry that is known as sound",
       {{"A.txt", "00009000"}, {"A.cue", kSheet}, {"A.log", "log"}, {"A.wav", "00005000"}},
       "0:A:1000=00005000 1:two:5000=00005000 "},
      {"else the first",
       {{"A.cue", kSheet}, {"A.log", "log"}, {"A.xyz", "xyz"}},
       "0:A:1000=log 1:two:-1=log "},
      {"an unknown length",
       {{"A.cue", kSheet}, {"A.wav", "????????"}},
       "0:A:1000=???????? 1:two:-1=???????? "},
      {"a length stays in its own sheet",
       {{"1/A.cue", kSheet}, {"2/A.cue", kSheet}, {"2/A.wav", "00007000"}},
       "0:A:1000=none 1:two:-1=none 2:A:1000=00007000 3:two:7000=00007000 "},
      {"a sheet without tracks hides nothing",
       {{"A.cue", "TITLE A"}, {"A.wav", "00005000"}},
       "0:A.wav:0=00005000 "},
      {"nor does one whose songs are entries",
       {{"A.cue", "FILE 1.wav\nTRACK 1\nFILE 2.wav\nTRACK 2\nFILE 3.wav\nTRACK 3\n"},
        {"1.wav", "00001000"},
        {"2.wav", "00002000"},
        {"3.wav", "00003000"},
        {"A.log", "log"}},
       "3:1.wav:0=00001000 4:2.wav:0=00002000 5:3.wav:0=00003000 6:A.log:0=log "},
      {"one file that is named for each track",
       {{"A.cue", "FILE A.wav\nTRACK 1\nTITLE one\nFILE A.WAV\nTRACK 2\nTITLE two\n"},
        {"A.wav", "00005000"}},
       "0:one:5000=00005000 1:two:-1=00005000 "},
      {"a name that was replaced",
       {{"A.cue", "REM FILE A.ape\nFILE A.wav\nTRACK 1\nTITLE one\n"}, {"A.wav", "00005000"}},
       "0:one:5000=00005000 "},
      {"texts and archives", {{"a.NFO", "1"}, {"a.info", "1"}, {"a.diz", "1"}, {"a.Rar", "1"}}, ""},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(Describe(RarFile("a.rar", RarKind::kSolid, c.members)), c.tracks) << c.what;
  }
}

// Index 0 is A.wav, which the sheet hides from the list but which still opens; 1 and 2 are the
// sheet's tracks.
TEST(Archive, OpensEveryIndexThatItHasCounted) {
  const std::string path = RarFile("a.rar", RarKind::kStored, {{"A.wav", "1"}, {"A.cue", kSheet}});
  for (int index = -1; index <= 3; ++index) {
    EXPECT_EQ(Open(path)->SeekTrack(index) != nullptr, index >= 0 && index < 3) << index;
  }
}

// The delegate is asked for each piece that is unpacked.
struct CountingDelegate : zenmo::Implements<IAnalyzeComplexFileAbortDelegate> {
  bool ShouldAbort() override { return ++pieces < 0; }
  int pieces = 0;
};

TEST(Archive, GoesThroughASolidArchiveOnce) {
  Members members;
  for (int i = 0; i < 10; ++i) {
    members.push_back({std::to_string(i) + ".wav", "00005000" + std::string(640'000, 'x')});
    members.push_back({std::to_string(i) + ".cue", kSheet});
  }
  const auto path = base::FilePath::FromUTF8(RarFile("a.rar", RarKind::kSolid, members));
  const auto counter = zenmo::Make<CountingDelegate>();
  const auto archive = OpenArchive(path, counter.get());
  archive->set_media_info_delegate(&delegate);
  std::vector<ArchiveTrack> tracks;
  archive->ListTracks(&tracks);
  ASSERT_EQ(tracks.size(), 20u);
  EXPECT_EQ(tracks.back().end, 5000);
  // One pass over ten songs is about 100 pieces. Starting again from the front for each song would
  // unpack 1 + 2 + ... + 10 = 55 songs, or 550 pieces.
  EXPECT_LT(counter->pieces, 300);  // ten for each song, and some for headers
}

TEST(Archive, GoesByTheExtension) {
  const Members members = {{"A.cue", kSheet}, {"A.wav", "00005000"}};
  EXPECT_EQ(Describe(RunArchiver("a.7Z", R"(7zz a -t7z -bso0 -bsp0 "$OUT")", members)),
            "0:A:1000=00005000 1:two:5000=00005000 ");
  EXPECT_EQ(OpenArchive(base::FilePath(L"a.gz"), nullptr), nullptr);
}

TEST(Archive, BoundsWhatManySmallSheetsCost) {
  std::string sheet = "TITLE " + std::string(1000, 't') + "\n";
  // Each sheet keeps within CueSheet's own limit of 999 tracks, yet 30 of them would give 29,970
  // tracks, each with a copy of the long title. So the limit has to count across sheets, and the
  // song behind them must keep an index that opens.
  for (int i = 0; i < 999; ++i) sheet += "TRACK\n";
  Members members(30, {"a.cue", sheet});
  members.push_back({"b.mp3", "song"});
  const std::string path = RarFile("a.rar", RarKind::kStored, members);
  std::vector<ArchiveTrack> tracks;
  Open(path)->ListTracks(&tracks);
  EXPECT_LT(tracks.size(), 20'000u);
  EXPECT_EQ(tracks.back().title, L"b.mp3");
  EXPECT_TRUE(Open(path)->SeekTrack(tracks.back().index));
}

TEST(Archive, BoundsWhatLongSheetsWithoutTracksCost) {
  // Each size is the largest that a sheet may have, 48 MiB together. After them even A.cue gives
  // no tracks, so A.wav is listed as a plain entry with index 0.
  Members members(48, {.name = "long.cue", .bytes = "", .size = 1 << 20});
  members.push_back({"A.cue", kSheet});
  members.push_back({"A.wav", "00005000"});
  EXPECT_EQ(Describe(RarFile("a.rar", RarKind::kStored, members)), "0:A.wav:0=00005000 ");
}

}  // namespace
}  // namespace playcore
