/*
 * Checks the stream against discs made from cue sheets, which SetDrives puts behind drive letters.
 * Open and ReadAt wrap the COM-style calls, so that each test compares plain strings with the
 * disc's sectors. The tests cover the WAVE layout, which paths are accepted, how tracks are
 * numbered, and what is delivered before a failure.
 */
#include "playcore/sources/cd/cd_stream.h"

#include <gtest/gtest.h>

#include "platform/base/encodings.h"
#include "platform/cdrom/testing/test_discs.h"
#include "playcore/formats/testing/wave_files.h"

namespace playcore {
namespace {

scoped_refptr<CDStream> Open(const std::wstring& path) {
  HRESULT result = S_OK;
  auto stream = zenmo::Make<CDStream>(base::FilePath(path), nullptr, &result);
  return SUCCEEDED(result) ? stream : nullptr;
}

std::string ReadAt(CDStream* stream, int64_t position, uint32_t length, HRESULT expected) {
  EXPECT_EQ(stream->Seek(position), S_OK);
  std::string bytes(length, '\0');
  // Starts at 1 so that a Read that leaves the count alone shows up as a byte too many where none
  // is expected.
  uint32_t read = 1;
  EXPECT_EQ(stream->Read(bytes.data(), length, &read), expected) << position;
  return bytes.substr(0, read);
}

TEST(CDStream, IsAWaveFileThatReachesUpToTheNextTrack) {
  const test::AudioCd cd;
  test::SetDrives("D=" + cd.cue_sheet);
  const auto stream = Open(L"D:\\Track02.cda");
  ASSERT_TRUE(stream);
  int64_t size = 0;
  stream->GetSize(&size);
  // The track runs from sector 375 to 937: 562 * 2352 bytes and a header of 44.
  EXPECT_EQ(size, 1'321'868);

  // The length is needed because the string contains zero bytes.
  const std::string format("\1\0\2\0\x44\xAC\0\0\x10\xB1\2\0\4\0\x10\0", 16);
  const std::string file =
      test::Riff(test::Chunk("fmt ", format) + test::Chunk("data", cd.Sectors(375, 937)));
  EXPECT_TRUE(ReadAt(stream.get(), 0, size, S_OK) == file);
  // Begins 4 bytes before the end of the header, so the read joins header and sound.
  EXPECT_EQ(ReadAt(stream.get(), 40, 100, S_OK), file.substr(40, 100));
  // Begins inside a sector: 100'001 - 44 is 42 * 2352 + 1173.
  EXPECT_EQ(ReadAt(stream.get(), 100'001, 5000, S_OK), file.substr(100'001, 5000));
  EXPECT_EQ(ReadAt(stream.get(), size - 10, 100, E_FAIL), file.substr(size - 10));
  // The extreme values also check that the range is tested before anything is computed from the
  // position.
  for (int64_t outside : {int64_t{-1}, size, size + 1, INT64_MAX, INT64_MIN}) {
    EXPECT_EQ(ReadAt(stream.get(), outside, 100, E_FAIL), "");
  }
}

TEST(CDStream, OpensTheFilesOfAudioTracksOnly) {
  const test::AudioCd cd, mixed(test::kDataAndAudioTrack, "mixed");
  // At 75 sectors a second, 00:20:00 is sector 1500, where the last track of the usual disc ends.
  // A track that starts there has no sectors and is refused.
  const test::AudioCd beyond("TRACK 01 AUDIO\n INDEX 01 00:20:00\n", "beyond");
  test::SetDrives("D=" + cd.cue_sheet + ";E=" + mixed.cue_sheet + ";F=" + beyond.cue_sheet);
  // Case and slashes in the path don't matter. The last case has a fitting name and 44 bytes, but
  // lies in an ordinary folder and not on a disc.
  const struct {
    std::wstring path;
    bool opens;
  } cases[] = {
      {L"d:/TRACK03.CDA", true},
      {L"E:\\Track02.cda", true},
      {L"E:\\Track01.cda", false},
      {L"F:\\Track01.cda", false},
      {L"G:\\Track01.cda", false},
      {L"D:\\Track00.cda", false},
      {L"D:\\Track04.cda", false},
      {L"D:\\Track01.wav", false},
      {L"D:\\", false},
      {base::UTF8ToWide(test::WriteFile("Track01.cda", std::string(44, 'x'))), false},
  };
  for (const auto& c : cases) EXPECT_EQ(!!Open(c.path), c.opens) << c.path;
}

TEST(CDStream, CountsTracksFromTheFirstOfTheDisc) {
  const test::AudioCd cd;
  test::SetDrives("D=" + cd.cue_sheet);
  test::DriveFaults faults;
  // The disc's three tracks are now 5 to 7, so Track01 doesn't exist and Track07 is the third.
  faults.first_track = 5;
  EXPECT_FALSE(Open(L"D:\\Track01.cda"));
  const auto stream = Open(L"D:\\Track07.cda");
  ASSERT_TRUE(stream);
  // Asks for more than the 563 sectors of the track, so all of them come together with E_FAIL.
  EXPECT_TRUE(ReadAt(stream.get(), 44, 2'000'000, E_FAIL) == cd.Sectors(937, 1500));
}

TEST(CDStream, StopsBeforeABlockThatCannotBeRead) {
  const test::AudioCd cd;
  test::SetDrives("D=" + cd.cue_sheet);
  test::DriveFaults faults;
  faults.bad_sector = 20;
  const auto stream = Open(L"D:\\Track01.cda");
  // The first block, sectors 0 to 12, is good. The second, from 13 to 25, contains the bad sector
  // and fails as a whole.
  EXPECT_TRUE(ReadAt(stream.get(), 44, 100'000, E_FAIL) == cd.Sectors(0, 13));
  EXPECT_EQ(ReadAt(stream.get(), 44 + 20 * 2352, 100, E_FAIL), "");
  // A block begins at the sector asked for, so one from 21 on leaves the bad sector out.
  EXPECT_TRUE(ReadAt(stream.get(), 44 + 21 * 2352, 2352, S_OK) == cd.Sectors(21, 22));
}

}  // namespace
}  // namespace playcore
