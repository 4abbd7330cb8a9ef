/*
 * Packs known bytes into ZIP, RAR, 7z, gzip and plain files and checks that the extractors give
 * them back, or the right error text. Extract takes an archive through SetPath, Rest and Next
 * until done, and maps each entry's name to its bytes or its error; an error of the archive itself
 * goes under the empty name. The parameterised tests run for each packer in kPackers. The others
 * build special archives through tool options, member fields or changed bytes.
 */
#include <gtest/gtest.h>
#include <zlib.h>

#include <cstring>
#include <map>

#include "platform/base/encodings.h"
#include "playcore/common/structured_exception.h"
#include "playcore/sources/archive/extractors/extractor_types.h"
#include "playcore/sources/archive/extractors/std_file_reader.h"
#include "playcore/sources/archive/testing/sample_archives.h"

namespace playcore {
namespace {

using namespace test;
using Entries = std::map<std::wstring, std::string>;

std::unique_ptr<fex_t> ExtractorFor(const std::string& path) {
  // The last extension is empty and ends any path, so with this table the search always finds a
  // type.
  for (const ExtractorType& type : kExtractorTypes) {
    if (path.ends_with(type.extension)) return type.make();
  }
  return nullptr;
}

// The bytes from the position on, or the error's text.
std::string Rest(fex_t& extractor) {
  std::string bytes;
  char piece[30'000];
  // Each call asks for as many bytes as the last one gave, and a count of 0 ends the loop. 300,000
  // bytes take ten full pieces and an empty one. An error drops the bytes that came before it.
  for (int32_t count = sizeof(piece); count > 0; bytes.append(piece, count)) {
    if (ExtractError error = extractor.ReadAvail(piece, &count)) return error;
  }
  return bytes;
}

// A failure to open or to step is an entry without a name.
Entries Extract(const std::string& path) {
  const auto extractor = ExtractorFor(path);
  Entries entries;
  // When SetPath fails, done() is expected to be true at once, so the loop is passed over and the
  // error is still here afterwards. The same holds for a Next that fails.
  ExtractError error = extractor->SetPath(path);
  for (; !extractor->done(); error = extractor->Next()) {
    const std::wstring& wide = extractor->wide_name();
    entries[wide.empty() ? base::UTF8ToWide(extractor->name()) : wide] = Rest(*extractor);
  }
  if (error) entries[L""] = error;
  return entries;
}

const std::string kFirst = Noise(300'000);
// 200,010 bytes long, which the seeking test relies on.
const std::string kSecond = SolidStart(kFirst) + Noise(200'000, 2);
const Members kMembers = {
    {"a.bin", kFirst}, {.name = "cd", .bytes = "", .is_folder = true}, {"cd/歌.bin", kSecond}};
// The folder is missing here because extractors don't list folders.
const Entries kEntries = {{L"a.bin", kFirst}, {L"cd/歌.bin", kSecond}};

class EveryKind : public testing::TestWithParam<Packer> {};
INSTANTIATE_TEST_SUITE_P(Extractors, EveryKind, testing::ValuesIn(kPackers));

TEST_P(EveryKind, GivesBackWhatAnotherProgramConfirms) {
  // Without the folder, at which lsar loses the thread of a solid archive.
  const std::string path = GetParam().Pack({kMembers[0], kMembers[2]});
  // The space before the 0 matters: without it "10 failed" would match too.
  EXPECT_EQ(std::system(("lsar -t '" + path + "' | grep -q ' 0 failed'").c_str()), 0);
  // Compared within EXPECT_TRUE, so that a mismatch doesn't print half a million bytes.
  EXPECT_TRUE(Extract(path) == kEntries);
  EXPECT_TRUE(Extract(GetParam().Pack(kMembers)) == kEntries);
}

TEST_P(EveryKind, GoesBackAndForthInAndBetweenEntries) {
  const std::string path = GetParam().Pack(kMembers);
  const auto extractor = ExtractorFor(path);
  ASSERT_STREQ(extractor->SetPath(path), nullptr);
  const int64_t first = extractor->FormatTell();
  extractor->Next();
  const int64_t second = extractor->FormatTell();
  // Rest leaves the extractor at the end of the entry, so 3 and 70,000 are seeks backwards.
  // 200,010 is the end itself: a valid place with nothing left to read.
  for (int64_t position : {150'000, 3, 200'010, 70'000}) {
    ASSERT_STREQ(extractor->SeekInEntry(position), nullptr);
    EXPECT_TRUE(Rest(*extractor) == kSecond.substr(position)) << position;
  }
  EXPECT_STREQ(extractor->SeekInEntry(200'011), " truncated file");

  // SeekEntry takes the value of FormatTell plus one. This goes back to the first entry after the
  // second has been read.
  ASSERT_STREQ(extractor->SeekEntry(first + 1), nullptr);
  ASSERT_STREQ(extractor->SeekInEntry(1000), nullptr);
  EXPECT_EQ(extractor->crc(), crc32(0, reinterpret_cast<const Bytef*>(kFirst.data()), 300'000));
  const void* data = nullptr;
  // Data gives the whole entry, whatever the position, and leaves the position at 1000, as the
  // next check shows.
  ASSERT_STREQ(extractor->Data(&data), nullptr);
  EXPECT_TRUE(std::string_view(static_cast<const char*>(data), 300'000) == kFirst);
  EXPECT_TRUE(Rest(*extractor) == kFirst.substr(1000));

  ASSERT_STREQ(extractor->SeekEntry(second + 1), nullptr);
  EXPECT_TRUE(Rest(*extractor) == kSecond);
}

TEST(Extractors, GiveBackWhatWentInto7zGzipAndPlainFiles) {
  const std::string seven_zip = R"(LC_ALL=C.UTF-8 7zz a -bso0 -bsp0 "$OUT" )";
  // The default packs the files together, "-ms=off" packs each on its own, and Copy stores them
  // without compression.
  for (const char* options : {"", "-ms=off", "-m0=Copy"}) {
    EXPECT_TRUE(Extract(RunArchiver("a.7z", seven_zip + options, kMembers)) == kEntries) << options;
  }
  // The password covers the contents but not the names, so the entry is listed and only reading it
  // fails.
  EXPECT_EQ(Extract(RunArchiver("a.7z", seven_zip + "-pword", {{"a", kFirst}})),
            (Entries{{L"a", " unsupported file feature"}}));
  std::string damaged = ReadFile(RunArchiver("a.7z", seven_zip + "-m0=Copy", kMembers));
  // Stored data follows the 32 bytes of the 7z start header, so byte 1000 is in the first file.
  // Only that file's checksum fails, and the second still reads.
  damaged[1000] ^= 1;
  EXPECT_TRUE(Extract(WriteFile("a.7z", damaged)) ==
              (Entries{{L"a.bin", " corrupt file"}, {L"cd/歌.bin", kSecond}}));

  const Entries one = {{L"a.wav", kFirst}};
  // The entry is named after the archive without ".gz", not after the packed file x.
  const std::string gzip = RunArchiver("a.wav.gz", R"(gzip -c "$@" > "$OUT")", {{"x", kFirst}});
  EXPECT_TRUE(Extract(gzip) == one);
  Gzip_Extractor again;
  again.SetPath(gzip);
  again.SeekInEntry(1000);
  // Seeking to the current entry again starts it from its first byte.
  EXPECT_STREQ(again.SeekEntry(again.FormatTell() + 1), nullptr);
  EXPECT_TRUE(Rest(again) == kFirst);
  std::string huge = ReadFile(gzip);
  // A gzip file ends with the unpacked length in four bytes, the lowest first. 0x80 in the last
  // one claims at least 2 GB.
  huge.back() = '\x80';
  EXPECT_EQ(Extract(WriteFile("a.wav.gz", huge))[L"a.wav"],
            " unsupported file feature; gzip larger than 2GB");
  // Under ".gz", a file that isn't gzipped comes through unchanged.
  EXPECT_TRUE(Extract(WriteFile("a.wav.gz", kFirst)) == one);
  EXPECT_TRUE(Extract(WriteFile("a.wav", kFirst)) == one);
}

TEST(Extractors, TellWhyAnArchiveDoesNotOpen) {
  const Members one = {{"a", kFirst}};
  const std::string encrypted = " unsupported file feature; RAR encryption not supported";
  // None of these lists an entry, so the error stands alone under the empty name. The two secret
  // archives differ in this from an archive with one encrypted entry, which is listed and fails
  // when it is read.
  const std::pair<std::string, std::string> cases[] = {
      {PathForMedia("missing.zip"), " file not found"},
      {WriteFile("empty.zip", ""), " wrong file type"},
      {WriteFile("noise.zip", kFirst), " wrong file type"},
      {WriteFile("noise.rar", kFirst), " wrong file type"},
      {WriteFile("noise.7z", kFirst), " wrong file type"},
      {RunArchiver("comment.zip", R"(yes | head -c 20000 | zip -q -z "$OUT" "$@")", one),
       " wrong file type"},
      {ZipFile("64.zip", "-fz", one), " corrupt file"},
      {WriteFile("secret.rar", MakeRar(RarKind::kStored, one, true)), encrypted},
      {WriteFile("secret5.rar", MakeRar(RarKind::kRar5, one, true)), encrypted},
  };
  for (const auto& [path, error] : cases) EXPECT_EQ(Extract(path), (Entries{{L"", error}})) << path;
}

TEST(Zip_Extractor, ListsWhatItCannotRead) {
  const Members one = {{"a", kFirst}};
  // The forged values 300,001 and 299,999 miss the true length by one on either side, so an entry
  // that is too short and one that is too long both have to be noticed.
  const std::pair<std::string, std::string> cases[] = {
      {ZipFile("1.zip", "-Z bzip2", one), " unsupported file feature; compression method"},
      {ZipFile("2.zip", "-0 -P word", one), " unsupported file feature"},
      {ZipFile("3.zip", "-9 -P word", one), " unsupported file feature"},
      {ForgeZip(ZipFile("4.zip", "-0", one), 24, 300'001), " corrupt file"},
      {ForgeZip(ZipFile("5.zip", "-9", one), 24, 300'001), " corrupt file"},
      {ForgeZip(ZipFile("6.zip", "-9", one), 24, 299'999), " corrupt file"},
      {ForgeZip(ZipFile("7.zip", "-9", one), 42, 1), " corrupt file"},
  };
  for (const auto& [path, error] : cases) {
    // Keeps a failure message short in case the bytes come back instead of an error; the expected
    // texts have fewer than 60 characters.
    EXPECT_EQ(Extract(path)[L"a"].substr(0, 60), error) << path;
  }
}

TEST(Zip_Extractor, HidesTheFilesOfUnixSystemsInADirectoryOfAnySize) {
  // Only an entry's own name hides it: files in the folder ".cd" are still listed. Their sizes go
  // from 0 to 299, so an empty file is among them.
  Members members = {{"cd/.hidden", "1"}, {"cd/Icon\r", "2"}};
  Entries entries;
  for (int i = 0; i < 300; ++i) {
    members.push_back({".cd/" + std::to_string(i), std::string(i, 'x')});
    entries[base::UTF8ToWide(members.back().name)] = members.back().bytes;
  }
  EXPECT_EQ(Extract(ZipFile("many.zip", "", members)), entries);
}

TEST(Rar_Extractor, ListsWhatItCannotReadAndGoesOnBehindIt) {
  const std::string feature = " unsupported file feature; ";
  const std::string encrypted = feature + "RAR encryption not supported";
  const std::string split = feature + "RAR segmentation not supported";
  // Each case puts a good entry b behind the odd one, to show that the extractor finds its way
  // past it. Version 15 fails when compressed but reads when stored, as nothing has to be unpacked
  // then. Dictionary 9 is the last that is accepted.
  const struct {
    RarKind kind;
    RarMember member;
    std::string result;  // empty: not listed
  } cases[] = {
      {RarKind::kStored, {.name = "a", .bytes = "1234", .is_encrypted = true}, encrypted},
      {RarKind::kVersion29, {.name = "a", .bytes = "1234", .is_encrypted = true}, encrypted},
      {RarKind::kRar5Stored, {.name = "a", .bytes = "1234", .is_encrypted = true}, encrypted},
      {RarKind::kRar5, {.name = "a", .bytes = "1234", .is_encrypted = true}, encrypted},
      {RarKind::kVersion29, {.name = "a", .bytes = "1234", .is_split = true}, split},
      {RarKind::kRar5, {.name = "a", .bytes = "1234", .is_split = true}, split},
      {RarKind::kVersion20,
       {.name = "a", .bytes = "1234", .version = 15},
       feature + "Old RAR compression not supported"},
      {RarKind::kStored, {.name = "a", .bytes = "1234", .version = 15}, "1234"},
      {RarKind::kVersion29, {.name = "a", .bytes = "1234", .version = 36}, ""},
      {RarKind::kRar5, {.name = "a", .bytes = "1234", .dictionary = 9}, "1234"},
      {RarKind::kRar5,
       {.name = "a", .bytes = "1234", .dictionary = 10},
       feature + "RAR uses unknown newer compression"},
      {RarKind::kVersion29, {.name = "a", .bytes = "1234", .crc_error = 1}, " corrupt file"},
      {RarKind::kRar5, {.name = "a", .bytes = "1234", .crc_error = 1}, " corrupt file"},
      {RarKind::kStored, {.name = "a", .bytes = "1234", .size = 5}, " corrupt file"},
  };
  for (const auto& c : cases) {
    Entries expected = {{L"b", "good"}};
    if (!c.result.empty()) expected[L"a"] = c.result;
    EXPECT_EQ(Extract(RarFile("a.rar", c.kind, {c.member, {"b", "good"}})), expected) << &c - cases;
  }
}

TEST(Rar_Extractor, GoesOnOverAnEmptyEntryOfASolidArchive) {
  for (RarKind kind : {RarKind::kSolid, RarKind::kRar5Solid}) {
    // In a solid archive b is unpacked with what a has left behind, and the empty entry between
    // them must not disturb that.
    const Members members = {{"a", kFirst}, {"empty", ""}, {"b", kSecond}};
    EXPECT_TRUE(Extract(RarFile("a.rar", kind, members)) ==
                (Entries{{L"a", kFirst}, {L"empty", ""}, {L"b", kSecond}}));
  }
}

TEST(Rar_Extractor, GoesOnOverAStoredEntryOfASolidArchive) {
  // The stored entry isn't part of the compressed stream, so b has to go on from where a stopped.
  const Members members = {
      {"a", kFirst}, {.name = "cover", .bytes = "jpg", .is_stored = true}, {"b", kSecond}};
  for (RarKind kind : {RarKind::kSolid, RarKind::kRar5Solid}) {
    EXPECT_TRUE(Extract(RarFile("a.rar", kind, members)) ==
                (Entries{{L"a", kFirst}, {L"cover", "jpg"}, {L"b", kSecond}}));
  }
}

// An archive with such an entry is mapped into memory, where what is gone is a processor fault.
TEST(Rar_Extractor, SurvivesACutBehindAStoredEntryOfASolidArchive) {
  const Members members = {
      {"a", kFirst}, {.name = "cover", .bytes = "jpg", .is_stored = true}, {"b", "1234"}};
  const std::string path = RarFile("a.rar", RarKind::kSolid, members);
  {
    Rar_Extractor rar;
    rar.SetPath(path);
    EXPECT_TRUE(Rest(rar) == kFirst);
    rar.Next();
    rar.Next();
    // Cuts the file while it is open and before b has been read. Rest must then fail in a way that
    // RunTranslated catches, and a whole archive must still open afterwards.
    std::filesystem::resize_file(path, 1000);
    EXPECT_FALSE(RunTranslated([&] { Rest(rar); }));
  }
  EXPECT_EQ(Extract(RarFile("a.rar", RarKind::kSolid, members))[L"b"], "1234");
}

TEST(Rar_Extractor, RefusesWhatGoesOnFromAnEncryptedEntry) {
  // c and d aren't encrypted themselves, but unpacking them needs the state that b would have
  // left. So they report b's error, while a, which comes first, still reads.
  const Members members = {
      {"a", "good"}, {.name = "b", .bytes = "1234", .is_encrypted = true}, {"c", "5"}, {"d", "6"}};
  const std::string encrypted = " unsupported file feature; RAR encryption not supported";
  for (RarKind kind : {RarKind::kSolid, RarKind::kRar5Solid}) {
    EXPECT_EQ(Extract(RarFile("a.rar", kind, members)),
              (Entries{{L"a", "good"}, {L"b", encrypted}, {L"c", encrypted}, {L"d", encrypted}}));
  }
}

TEST(Rar_Extractor, UnpacksItsWayToADamagedSolidEntryOnlyOnce) {
  // Is asked once for each piece that is unpacked.
  struct CountingReader : Std_File_Reader {
    bool IsAborted() override { return ++pieces < 0; }
    int pieces = 0;
  };
  Members members = {{"a", kFirst}, {.name = "damaged", .bytes = "1234", .crc_error = 1}};
  // Adds 98 entries behind the damaged one.
  members.resize(100, {"behind", "5678"});
  for (RarKind kind : {RarKind::kSolid, RarKind::kRar5Solid}) {
    auto file = std::make_unique<CountingReader>();
    // Stays valid after the move below, which hands over the pointer and leaves the reader where
    // it is.
    const int& pieces = file->pieces;
    file->Open(RarFile("a.rar", kind, members));
    Rar_Extractor rar;
    ASSERT_STREQ(rar.OpenReader(std::move(file)), nullptr);
    EXPECT_TRUE(Rest(rar) == kFirst);
    for (rar.Next(); !rar.done(); rar.Next()) EXPECT_EQ(Rest(rar), " corrupt file");
    // Were the error not remembered, each of the 99 entries would unpack the 300,000 bytes of a
    // again.
    EXPECT_LT(pieces, 30);
    // The damage must not stick to what lies before it.
    rar.Rewind();
    EXPECT_TRUE(Rest(rar) == kFirst);
  }
}

TEST(Rar_Extractor, EndsTheListAtADamagedHeader) {
  for (RarKind kind : {RarKind::kStored, RarKind::kRar5Stored}) {
    std::string bytes = MakeRar(kind, {{"a", "1"}, {"second", "2"}, {"c", "3"}});
    // The CRC of the header is left as it was, so the header no longer matches it. The list ends
    // there, and c isn't reached although it is sound.
    bytes[bytes.find("second")] = 'S';
    EXPECT_EQ(Extract(WriteFile("a.rar", bytes)), (Entries{{L"a", "1"}, {L"", " corrupt file"}}));
  }
}

// Changes a byte of the header at a position, behind its size, and makes its CRC right again.
void ForgeRarHeader(std::string& archive, size_t position, std::minstd_rand& random) {
  // The seventh byte of the signature is 1 in RAR 5 and 0 in the older format.
  const bool is_rar5 = archive[6] == 1;
  auto* header = reinterpret_cast<Bytef*>(&archive[position]);
  const size_t crc_size = is_rar5 ? 4 : 2;
  const size_t size = is_rar5 ? 5 + header[4] : header[5];
  const size_t changed = crc_size + random() % (size - crc_size);
  // The size stays as it is, since it decides which bytes the CRC covers.
  if (is_rar5 ? changed == 4 : changed == 5 || changed == 6) return;
  header[changed] = random() % 2 ? random() : header[changed] ^ 1 << random() % 8;
  const uint32_t crc = crc32_z(0, header + crc_size, size - crc_size);
  // The older format keeps only the low 16 bits of the CRC, which are the first two bytes on a
  // little-endian machine.
  std::memcpy(header, &crc, crc_size);
}

TEST(Rar_Extractor, GivesNoMoreThanItsBytesWhateverSoundHeadersSay) {
  const std::string first = Noise(300);
  const Members members = {{"a", first, u"歌é.mp3"},
                           {.name = "cd", .bytes = "", .is_folder = true},
                           {.name = "cover", .bytes = "jpg", .is_stored = true},
                           {"b", SolidStart(first) + first}};
  // A fixed seed repeats the same changes in each run.
  std::minstd_rand random(1);
  for (RarKind kind : {RarKind::kStored, RarKind::kVersion20, RarKind::kSolid, RarKind::kRar5Stored,
                       RarKind::kRar5Solid}) {
    const std::string path = RarFile("a.rar", kind, members);
    const std::string good = ReadFile(path);
    // The first header follows the signature of 8 or 7 bytes. The comparison relies on the RAR 5
    // kinds coming last in the enum.
    std::vector<size_t> headers = {kind >= RarKind::kRar5Stored ? 8u : 7u};
    Rar_Extractor rar;
    for (rar.SetPath(path); !rar.done(); rar.Next()) headers.push_back(rar.FormatTell());
    for (int round = 0; round < 100; ++round) {
      std::string bytes = good;
      // One to four changes a round, which may hit the same header more than once.
      for (int i = 0; i <= round % 4; ++i) {
        ForgeRarHeader(bytes, headers[random() % headers.size()], random);
      }
      for (const auto& [name, result] : Extract(WriteFile("a.rar", bytes))) {
        // Holds for error texts too. A forged length that was believed would give more bytes than
        // the archive has.
        EXPECT_LT(result.size(), good.size()) << round;
      }
    }
  }
}

TEST(Rar_Extractor, TellsCodedNamesAndTimes) {
  Rar_Extractor rar;
  // The third field is the coded name. It must win over the plain "_.mp3".
  rar.SetPath(RarFile("a.rar", RarKind::kStored, {{"_.mp3", "1", u"歌é.mp3"}}));
  EXPECT_EQ(rar.wide_name(), L"歌é.mp3");
  EXPECT_EQ(rar.dos_time(), kRarDosTime);

  // RAR 5 times are turned into local DOS time, so the zone is fixed to get the same value on any
  // machine.
  setenv("TZ", "UTC", 1);
  tzset();
  for (RarKind kind : {RarKind::kRar5, RarKind::kRar5Stored}) {
    rar.SetPath(RarFile("a.rar", kind, {{"a", "1"}}));
    EXPECT_EQ(rar.dos_time(), kRarDosTime);
  }
}

TEST(Extractors, SeekInAStoredEntryWithoutReadingAndThenCheckNoCrc) {
  Rar_Extractor rar;
  rar.SetPath(RarFile("a.rar", RarKind::kStored, {{.name = "a", .bytes = kFirst, .crc_error = 1}}));
  rar.SetAborted(true);  // which would end a skip
  // Only the last ten bytes are read, so the wrong CRC goes unnoticed. Reading from 0 covers the
  // whole entry and finds it, and from then on the entry fails at any position.
  ASSERT_STREQ(rar.SeekInEntry(299'990), nullptr);
  EXPECT_EQ(Rest(rar), kFirst.substr(299'990));

  rar.SeekInEntry(0);
  EXPECT_EQ(Rest(rar).substr(0, 60), " corrupt file");
  rar.SeekInEntry(299'990);
  EXPECT_EQ(Rest(rar), " corrupt file") << "once it is known";
}

}  // namespace
}  // namespace playcore
