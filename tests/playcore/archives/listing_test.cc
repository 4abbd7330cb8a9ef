/*
 * Lists tracks with ComplexFileAnalyze and opens them again with CreateCompressSourceStream, for
 * archives, sheet files, DSD files and disc images. The tests named Archives run once for each
 * packer, the others for one kind of file. A track's index in the list is what opens its stream,
 * so many tests first compare the list and then read, seek or play by index. Start and end are in
 * milliseconds, durations and play positions in units of 100 nanoseconds.
 */
#include <gtest/gtest.h>

#include "playcore/formats/dsd/testing/dsd_files.h"
#include "playcore/formats/dsd/testing/sacd_image.h"
#include "playcore/include/super_cd_stream.h"
#include "tests/playcore/archives/complex_file_host.h"

namespace test {
namespace {

using playcore::RarKind;

// It begins with a UTF-8 byte order mark, and the performer above the tracks goes for all of them.
// The last part of a time counts 75ths of a second, so 00:20:37 is 20 + 37/75 seconds, or 20,493
// milliseconds. The second title is also the name of the file.
constexpr char kSheet[] =
    "\xEF\xBB\xBFPERFORMER \"Band\"\r\nFILE \"Album.wav\" WAVE\r\n"
    "TRACK 01 AUDIO\r\nTITLE \"One\"\r\nINDEX 01 00:00:00\r\n"
    "TRACK 02 AUDIO\r\nTITLE \"Album\"\r\nINDEX 01 00:10:00\r\n"
    "TRACK 03 AUDIO\r\nTITLE \"Three\"\r\nINDEX 01 00:20:37\r\n";

// Index, title, performer, start, end, duration and size.
using Row = std::tuple<int, std::wstring, std::wstring, int64_t, int64_t, int64_t, int64_t>;
std::vector<Row> Rows(const std::string& path) {
  std::vector<Row> rows;
  for (const ListedTrack& t : ListTracks(path)) {
    rows.emplace_back(t.index, t.title_text, t.performer_text, t.start, t.end, t.duration, t.size);
    // Songs in archives and tracks of sheets come without these three; the bitwise OR is 0 only if
    // each one is.
    EXPECT_EQ(t.channels | t.sample_rate | t.bit_rate, 0);
  }
  return rows;
}

// A song without a sheet has its file name as the title and its unpacked size, but no times.
Row Entry(int index, const std::wstring& name, size_t size) {
  return {index, name, L"", 0, 0, 0, size};
}

// Says no as often as it is told and then yes. With 0 it aborts at the first question. The number
// falls below zero only once it has said yes, which tells a test whether an abort took place.
struct AbortAfter : zenmo::Implements<IAnalyzeComplexFileAbortDelegate> {
  explicit AbortAfter(int questions) : questions(questions) {}
  bool ShouldAbort() override { return questions-- <= 0; }
  int questions;
};

class Archives : public testing::TestWithParam<Packer> {};
INSTANTIATE_TEST_SUITE_P(Listing, Archives, testing::ValuesIn(kPackers));

TEST_P(Archives, ListTheirSongsWhichSeekAndPlay) {
  const std::string mp3 = ReadFile(MakeMedia("a.mp3", "-f lavfi -i sine=440 -t 1"));
  const std::string flac =
      ReadFile(MakeMedia("b.flac", "-f lavfi -i anoisesrc=r=96000:d=0.6 -ac 2 -sample_fmt s32"));
  const std::string path = GetParam().Pack({{"a.mp3", mp3},
                                            {"README.TXT", playcore::SolidStart(mp3)},
                                            {"b.flac", flac},
                                            {"c.zip", "c"}});
  // The index counts the listed songs and not the members, so the text file between the two songs
  // leaves no gap.
  EXPECT_EQ(Rows(path),
            (std::vector{Entry(0, L"a.mp3", mp3.size()), Entry(1, L"b.flac", flac.size())}));
  EXPECT_FALSE(OpenTrack(path, 2));

  Sink sink;
  auto player = CreatePlayer(&sink);
  player->OpenStream(OpenTrack(path, 1).get(), nullptr, nullptr);
  player->Play();
  ASSERT_TRUE(sink.WaitFor("ended 0", 60));
  // The song lasts 0.6 seconds; a position beyond 0.3 shows that it was really played and not just
  // ended.
  EXPECT_GT(sink.positions().back(), 3'000'000);

  const auto stream = OpenTrack(path, 1);
  ASSERT_GT(flac.size(), 150'000u);
  // The order matters: close to the end first, then back, then to the very end and back to the
  // start, so both directions are tried on one stream.
  for (size_t position : {flac.size() - 5, size_t{70'000}, flac.size(), size_t{0}}) {
    ASSERT_EQ(stream->Seek(position), S_OK);
    EXPECT_TRUE(ReadToEnd(stream) == flac.substr(position)) << position;
  }
  // The end itself is a valid position with nothing left to read, but the one behind it isn't.
  EXPECT_EQ(stream->Seek(flac.size() + 1), E_FAIL);
  EXPECT_EQ(stream->Seek(-1), E_FAIL);
}

TEST_P(Archives, ListTheTracksOfASheet) {
  const std::string wave = ReadFile(MakeMedia("Album.wav", "-f lavfi -i sine=440:r=8000 -t 30"));
  const std::string path = GetParam().Pack(
      {{"Album.cue", kSheet}, {"Album.log", "Track 1: copy OK\r\n"}, {"Album.wav", wave}});
  // A track ends where the next one begins, and the last one where the song does: 30,000 - 20,493
  // = 9,507 milliseconds give a duration of 95,070,000. The song and the log aren't listed on
  // their own.
  EXPECT_EQ(Rows(path), (std::vector<Row>{{0, L"One", L"Band", 0, 10'000, 100'000'000, 0},
                                          {1, L"Album", L"Band", 10'000, 20'493, 104'930'000, 0},
                                          {2, L"Three", L"Band", 20'493, 30'000, 95'070'000, 0}}));
  // A track of a sheet opens the whole song; its start and end tell which part is meant.
  EXPECT_TRUE(ReadToEnd(OpenTrack(path, 1)) == wave);
}

TEST_P(Archives, TellNamesInUtf8AndCodePage936) {
  // The second name is 曲 in code page 936, and its bytes aren't valid UTF-8.
  Members members = {{"歌.mp3", "1"}, {"\xC7\xFA.mp3", "1"}};
  // RAR 5 stores its names in UTF-8, so the other encoding can't occur there.
  if (GetParam().rar_kind >= RarKind::kRar5Stored) members[1].name = "曲.mp3";
  EXPECT_EQ(Rows(GetParam().Pack(members)),
            (std::vector{Entry(0, L"歌.mp3", 1), Entry(1, L"曲.mp3", 1)}));
}

// The full list has five tracks: a.mp3, three of the sheet and c.mp3. Each round allows one more
// question, until the list is full, so the abort comes at each possible place.
TEST_P(Archives, EndTheListAtAnAbortAndKeepNoReference) {
  const std::string path = GetParam().Pack({{"a.mp3", "1"}, {"Album.cue", kSheet}, {"c.mp3", "1"}});
  size_t count = 0;
  for (int questions = 0; count < 5; ++questions) {
    const auto abort = zenmo::Make<AbortAfter>(questions);
    const std::vector<ListedTrack> tracks = ListTracks(path, abort.get());
    count = tracks.size();
    ASSERT_TRUE(questions > 0 || count == 0);
    // Without an abort the list has to be complete.
    ASSERT_TRUE(abort->questions < 0 || count == 5);
    for (const ListedTrack& track : tracks)
      EXPECT_EQ(track.title_text == L"c.mp3", track.index == 4);
    // This call's reference is the second one and the test's own the first, so the listing has
    // kept none.
    EXPECT_EQ(abort->AddRef(), 2u);
    abort->Release();
  }
}

// Without an archive there is no song to measure, so the last end is -1. The duration still
// follows from it: (-1 - 20,493) * 10,000 = -204,940,000. All three tracks have the index 0.
TEST(Listing, LeavesTheLastTrackOfASheetFileOpen) {
  EXPECT_EQ(Rows(WriteFile("Album.Cue", kSheet)),
            (std::vector<Row>{{0, L"One", L"Band", 0, 10'000, 100'000'000, 0},
                              {0, L"Album", L"Band", 10'000, 20'493, 104'930'000, 0},
                              {0, L"Three", L"Band", 20'493, -1, -204'940'000, 0}}));
}

TEST(Listing, TellsTheTracksOfADsdFileUpToAnAbort) {
  using namespace playcore;
  // Two seconds of two channels at eight samples a byte. The marks part them into two tracks of
  // one second each.
  const DsdSound sound = {.bytes = std::vector<uint8_t>(2 * 2822400 / 8 * 2, 0x69)};
  const std::string marks = DsdiffMark(0, 0, 0, 0) + DsdiffMark(1, 0, 0, 1) +
                            DsdiffMark(0, 0, 0, 1) + DsdiffMark(1, 0, 0, 2);
  const std::string bytes =
      MakeDsdiff({DsdiffProperties(2, 2822400), DsdiffSound(sound), MakeChunk("DIIN", marks)});
  const std::string path = WriteFile("a.dff", bytes);

  const std::vector<ListedTrack> tracks = ListTracks(path);
  ASSERT_EQ(tracks.size(), 2u);
  EXPECT_EQ(tracks[1].index, 1);
  EXPECT_EQ(tracks[1].duration, 10'000'000);
  EXPECT_EQ(tracks[1].channels, 2);
  EXPECT_EQ(tracks[1].sample_rate, 2822400);
  // The whole file's bits over its two seconds, so the headers count too.
  EXPECT_EQ(tracks[1].bit_rate, static_cast<int>(bytes.size() * 8 / 2));
  EXPECT_EQ(ListTracks(path, zenmo::Make<AbortAfter>(1).get()).size(), 1u);

  Sink sink;
  auto player = CreatePlayer(&sink);
  player->OpenStream(OpenTrack(path, 1).get(), nullptr, nullptr);
  player->Play();
  ASSERT_TRUE(sink.WaitFor("ended 0", 60));
  // Positions count from the track's own start. From the start of the file they would reach two
  // seconds.
  EXPECT_LE(sink.positions().back(), 10'500'000);
}

TEST(Listing, TellsTheTracksOfADiscImage) {
  const auto frames = [](int channels) {
    // A second has 75 frames, so 15 of them last 0.2 seconds, and 2,822,400 / 8 / 75 gives the
    // 4704 bytes of one channel in a frame.
    return playcore::SacdImage::Frames(15, std::vector<uint8_t>(channels * 4704, 0x69));
  };
  const playcore::SacdImage image = {.areas = {{.channels = 2, .tracks = {{frames(2), "Two"}}},
                                               {.channels = 6, .tracks = {{frames(6), "Six"}}}},
                                     .album = "Disc",
                                     .artist = "Band"};
  const std::string path = WriteFile("disc.Iso", image.Write());
  const std::vector<ListedTrack> tracks = ListTracks(path);
  // The index runs on from the stereo area into the one with six channels.
  ASSERT_EQ(tracks.size(), 2u);
  EXPECT_EQ(tracks[0].channels, 2);
  EXPECT_EQ(tracks[1].channels, 6);
  EXPECT_EQ(tracks[1].album_text, L"Disc");
  EXPECT_EQ(tracks[1].title_text, L"Six");
  EXPECT_EQ(tracks[1].performer_text, L"Band");
  EXPECT_EQ(tracks[1].duration, 2'000'000);
  EXPECT_EQ(zenmo::Query<ISuperCDStream>(OpenTrack(path, 1))->GetTrackIndex(), 1);
}

TEST(Listing, GoesByTheExtension) {
  std::filesystem::create_directory(PathForMedia("folder.dsf"));
  // A missing file is an error for a disc image, an empty success for an archive and S_FALSE for a
  // sheet. Damaged contents count as a file without tracks, and an unknown extension fails.
  const std::pair<std::string, HRESULT> cases[] = {
      {PathForMedia("missing.iso"), E_INVALIDARG},     {PathForMedia("folder.dsf"), E_INVALIDARG},
      {WriteFile("broken.dff", "FRM8"), S_OK},         {PathForMedia("missing.zip"), S_OK},
      {WriteFile("broken.rAr", "Rar!"), S_OK},         {PathForMedia("missing.cue"), S_FALSE},
      {WriteFile("empty.cue", "FILE a.wav"), S_FALSE}, {WriteFile("a.7z", "7z"), E_FAIL},
  };
  const auto sink = zenmo::Make<TrackSink>();
  for (const auto& [path, result] : cases) EXPECT_EQ(Analyze(path, sink.get()), result) << path;
  EXPECT_TRUE(sink->tracks.empty());
  EXPECT_EQ(Analyze("a.zip", nullptr), E_POINTER);

  EXPECT_EQ(ReadToEnd(OpenTrack(ZipFile("a.Zip", "", {{"a.mp3", "song"}}), 0)), "song");
  const Members song = {{"a.mp3", "song"}};
  // A real 7z archive with a song in it, so it can't be damage that keeps it from opening.
  EXPECT_FALSE(OpenTrack(RunArchiver("a.7z", R"(7zz a -bso0 -bsp0 "$OUT")", song), 0));
}

}  // namespace
}  // namespace test
