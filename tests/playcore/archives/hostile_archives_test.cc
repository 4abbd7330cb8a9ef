// Archives that are damaged, or made to do harm.
#include <gtest/gtest.h>
#include <sys/resource.h>

#include <ctime>

#include "tests/playcore/archives/complex_file_host.h"

namespace test {
namespace {

// One track without a title or an end, in a song that a test may pack along or leave out.
constexpr char kSheet[] = "FILE a.wav\nTRACK 01 AUDIO\nINDEX 01 00:00:00\n";

class HostileArchives : public testing::TestWithParam<Packer> {
 protected:
  // One name for each packer, so a second call replaces the file that the first one wrote.
  std::string Write(const std::string& bytes) {
    return WriteFile("hostile" + GetParam().extension(), bytes);
  }
  // The data stays small and only the claimed size is large. Other packers take the size directly;
  // a zip file is changed after packing. Its field has 32 bits, and 0xFFFFFFFF there means that
  // the size stands elsewhere, so 2^40 becomes 0xFFFFFFFE.
  std::string Claiming(const std::string& name, const std::string& bytes, uint64_t size) {
    const std::string path = GetParam().Pack({{.name = name, .bytes = bytes, .size = size}});
    return GetParam().zip_command ? ForgeZip(path, 24, std::min<uint64_t>(size, 0xFFFFFFFE)) : path;
  }

  // Made before a test's body runs, so loading the library doesn't count in the times and the
  // memory that a test measures.
  IdlePlayer idle_player_;
};
INSTANTIATE_TEST_SUITE_P(All, HostileArchives, testing::ValuesIn(kPackers));

TEST_P(HostileArchives, AreNotReadToTheEndWhenCutOrChanged) {
  for (size_t size : {5000, 300'000}) {
    std::string bytes = ReadFile(GetParam().Pack({{"a.wav", Noise(size)}}));
    // ReadToEnd gives nothing both when the track doesn't open and when reading fails twice in a
    // row, so either is fine here.
    EXPECT_FALSE(ReadToEnd(OpenTrack(Write(bytes.substr(0, bytes.size() * 2 / 3)), 0)));
    // One flipped bit in the middle of the file, which keeps its length.
    bytes[bytes.size() / 2] ^= 1;
    const std::string path = Write(bytes);
    EXPECT_FALSE(ReadToEnd(OpenTrack(path, 0)));
    // The second try must not get the damaged bytes just because the first one has unpacked them.
    EXPECT_FALSE(ReadToEnd(OpenTrack(path, 0))) << "from the cache";
  }
}

TEST_P(HostileArchives, GiveNothingOfAnEncryptedSong) {
  // The song is still listed and opens, and only reading it fails. The zip program takes the
  // password from its environment variable.
  const Members members = {{.name = "a.wav", .bytes = Noise(100'000), .is_encrypted = true}};
  const std::string path =
      GetParam().zip_command
          ? RunArchiver("a.zip", std::string("ZIPOPT='-P word' ") + GetParam().zip_command, members)
          : GetParam().Pack(members);
  EXPECT_EQ(ListTracks(path).size(), 1u);
  char byte;
  EXPECT_EQ(OpenTrack(path, 0)->Read(&byte, 1, nullptr), E_FAIL);
}

TEST_P(HostileArchives, GiveNoWrongSongWithRandomBytesChanged) {
  const std::string first = Noise(300);
  const std::string second = playcore::SolidStart(first) + Noise(300, 2);
  const std::string good =
      ReadFile(GetParam().Pack({{"a.cue", kSheet}, {"a.wav", first}, {"b.wav", second}}));
#ifdef __SANITIZE_THREAD__
  constexpr int kRounds = 6;  // each probe of a packed entry takes it most of a second
#else
  constexpr int kRounds = 50;
#endif
  // The fixed seed gives the same changes in each run, so a failing round can be repeated by its
  // number.
  std::minstd_rand random(1);
  for (int round = 0; round < kRounds; ++round) {
    std::string bytes = good;
    // One, two or three changes, in turn. A change may hit the same place twice or write the value
    // that was there.
    for (int i = 0; i <= round % 3; ++i) bytes[random() % bytes.size()] = random();
    // A name of its own: a file's time may be too coarse to tell the rounds apart.
    const std::string path = WriteFile(std::to_string(round) + GetParam().extension(), bytes);
    for (const ListedTrack& track : ListTracks(path)) {
      const std::string song = ReadToEnd(OpenTrack(path, track.index)).value_or("");
      // A song may be missing or unreadable, or be another member's bytes when a name or an offset
      // was hit. It must never be a mixture or have wrong bytes.
      EXPECT_TRUE(song.empty() || song == first || song == second || song == kSheet) << round;
    }
  }
}

TEST_P(HostileArchives, CostNothingByClaimingHugeSizes) {
  const std::string sheet = Claiming("a.cue", kSheet, 2'000'000'000);
  std::vector<std::string> songs;
  // The second size is one more than the largest signed 32-bit number.
  for (uint64_t size : {2'000'000'000ull, 1ull << 31, 1ull << 40}) {
    songs.push_back(Claiming("a.wav", Noise(1000), size));
  }
  const auto peak_megabytes = [] {
    rusage usage;
    getrusage(RUSAGE_SELF, &usage);
    // Linux counts in kilobytes. The peak never falls, so the difference between two calls is what
    // the work in between has added to it.
    return usage.ru_maxrss / 1000;
  };
  const long peak = peak_megabytes();
  const std::clock_t start = std::clock();
  // A sheet would have to be read whole to be listed, so one of this size is passed over. The
  // songs are listed by name and fail only when read.
  EXPECT_TRUE(ListTracks(sheet).empty());
  for (const std::string& path : songs) {
    EXPECT_EQ(ListTracks(path).size(), 1u);
    EXPECT_FALSE(ReadToEnd(OpenTrack(path, 0)));
  }
  // Processor time of the whole process, so a busy machine or a slow disk doesn't matter.
  EXPECT_LT(std::clock() - start, CLOCKS_PER_SEC);
  EXPECT_LT(peak_megabytes() - peak, 100);
}

TEST_P(HostileArchives, ListASongThatClaimsATagBeyondItsEnd) {
  // Each size byte of the tag counts seven bits, so four times 0x7F claim 268,435,455 bytes in a
  // song of 1010. The length 10 is given because the literal holds zeros.
  const std::string song = std::string("ID3\3\0\0\x7F\x7F\x7F\x7F", 10) + Noise(1000);
  EXPECT_EQ(ListTracks(GetParam().Pack({{"a.cue", kSheet}, {"a.wav", song}})).size(), 1u);
}

TEST_P(HostileArchives, NeverTurnANameIntoAPath) {
  const std::string song = ReadFile(MakeMedia("song.mp3", "-f lavfi -i sine=440 -t 0.2"));
  std::string path;
  if (GetParam().zip_command) {
    // The names are put in after packing, by others of the same length, so that no offset in the
    // file moves. Each name stands in the file more than once, hence the loops.
    std::string bytes = ReadFile(GetParam().Pack({{"up_up_x.mp3", song}, {"_x.mp3", song}}));
    // This has to come first: "_x.mp3" is also the end of "up_up_x.mp3", and replacing it there
    // would hide the longer name.
    for (size_t at; (at = bytes.find("up_up_x")) != bytes.npos;) bytes.replace(at, 6, "../../");
    for (size_t at; (at = bytes.find("_x.mp3")) != bytes.npos;) bytes[at] = '/';
    path = Write(bytes);
  } else {
    path = GetParam().Pack({{"../../x.mp3", song}, {"/x.mp3", song}});
  }
  const std::vector<ListedTrack> tracks = ListTracks(path);
  ASSERT_EQ(tracks.size(), 2u);
  // The title shows the name as it is, since it is only a text there.
  EXPECT_EQ(tracks[0].title_text, L"../../x.mp3");
  EXPECT_EQ(tracks[1].title_text, L"/x.mp3");

  Sink sink;
  auto player = CreatePlayer(&sink);
  for (intptr_t index : {0, 1}) {
    // The index goes along as the context and comes back in the sink's "ended" line.
    player->OpenStream(OpenTrack(path, index).get(), reinterpret_cast<void*>(index), nullptr);
    player->Play();
    EXPECT_TRUE(sink.WaitFor("ended " + std::to_string(index), 60));
  }
  // Neither the media folder nor the working directory may be the start of such a path.
  for (const std::string& file : {PathForMedia("../../x.mp3"), std::string("../../x.mp3")}) {
    EXPECT_FALSE(std::filesystem::exists(file));
  }
  EXPECT_FALSE(std::filesystem::exists("/x.mp3"));
}

TEST(HostileArchive, IsNotUnpackedForASheetBehindManyGigabytes) {
  // Ten million zeros before the sheet are unpacked to reach it; for twenty thousand million the
  // sheet is given up, and the list has one track fewer. The zeros pack so well that the file
  // itself stays small.
  for (const auto& [zeros, tracks] : {std::pair(10'000'000ull, 2u), {20'000'000'000ull, 1u}}) {
    const std::string path =
        RarFile("a.rar", playcore::RarKind::kRar5Solid,
                {{.name = "a.bin", .bytes = "", .zeros = zeros}, {"b.cue", kSheet}});
    const std::clock_t start = std::clock();
    EXPECT_EQ(ListTracks(path).size(), tracks);
    EXPECT_LT(std::clock() - start, CLOCKS_PER_SEC);
  }
}

// Damaged data leaves errno at ENOMEM. With that, libarchive ends the process at a name that isn't
// UTF-8. A fuzzer has found it.
TEST(HostileArchive, DoesNotEndTheHost) {
  std::string bytes = playcore::MakeRar(playcore::RarKind::kRar5, {{"a.cue", kSheet},
                                                                   {"b\xFF.cue", kSheet},
                                                                   {"a.wav", std::string(50, 'x')},
                                                                   {"c\xFE.cue", kSheet}});
  // These offsets fit just this archive: another member, name or length moves them.
  bytes[0xF7] = '\x29';
  bytes[0x1A7] = '\x52';  // in a header, whose CRC is
  bytes.replace(0x199, 4, "\x95\x6B\x69\xD5");
  EXPECT_EQ(ListTracks(WriteFile("a.rar", bytes)).size(), 2u);
}

TEST(HostileArchive, ReachesNoFileOutside) {
  const std::string outside = MakeMedia("Album.wav", "-f lavfi -i sine=440 -t 1");
  // The song exists, so a failure to open it can't come from a missing file.
  const std::string sheet = "FILE \"" + outside + "\" WAVE\nTRACK 01 AUDIO\nINDEX 01 00:00:00\n";
  const std::string path = ZipFile("Album.zip", "", {{"Album.cue", sheet}});
  // An end of -1 shows that the song's length was not looked up.
  EXPECT_EQ(ListTracks(path).at(0).end, -1);
  EXPECT_FALSE(OpenTrack(path, 0));

  const std::string link = RunArchiver(
      "link.zip", "ln -s '" + outside + R"(' a.wav && zip -q -y "$OUT" a.wav)", {{"other", ""}});
  // The -y option packs the link itself. Reading it gives the path that it points to, and not the
  // song behind that path.
  EXPECT_EQ(ReadToEnd(OpenTrack(link, 0)), outside);
}

}  // namespace
}  // namespace test
