/*
 * Runs the drive code from the letter down to libcdio, on image files instead of hardware. Each
 * test writes its images, points letters at them through the setting, and only then opens a drive,
 * since the setting is read at lookup. Tables are compared with the report of the cd-info program,
 * sectors with the noise that was written.
 */
#include <gmock/gmock.h>

#include <filesystem>

#include "platform/base/strings.h"
#include "platform/cdrom/testing/test_discs.h"

namespace cdrom {
namespace {

TEST(DrivePaths, OnlyALetterWithAColonNamesADrive) {
  const std::string image = test::WriteFile("disc.iso", "");
  // Covers blanks and a lower-case letter, a character device, a missing file and an entry without
  // an equals sign. H: is absent, and has no default once there is a setting.
  test::SetDrives("D=" + image + "; e = " + image + ";F=/dev/null;G=/missing;nonsense");
  const struct {
    std::wstring path;
    std::wstring found;  // root|name
  } cases[] = {
      {L"D:", L"D:|"},
      {L"d:\\", L"D:|"},
      {L"E:/", L"E:|"},
      {MakeDevicePath(L"D:\\"), L"D:|"},
      {L"D:\\Track01.cda", L"D:|Track01.cda"},
      {L"Demo", L""},
      {L"D", L""},
      {L"D:emo", L""},
      {L"", L""},
      {L"F:", L""},
      {L"G:", L""},
      {L"H:", L""},
  };
  for (const auto& c : cases) {
    const auto found = FindDrive(base::FilePath(c.path));
    EXPECT_EQ(found ? found->root + L"|" + found->name : L"", c.found) << c.path;
    // Only a root can be opened, and its expected text ends with the bar. An empty image will do,
    // as opening reads no table.
    EXPECT_EQ(OpenDrive(c.path) != nullptr, c.found.ends_with(L'|')) << c.path;
  }
}

TEST(Drive, ReadsTheTableThatCdInfoReads) {
  const test::AudioCd cd;
  test::SetDrives("D=" + cd.cue_sheet);
  const auto table = OpenDrive(L"D:")->ReadTable();
  ASSERT_TRUE(table);
  EXPECT_THAT(FilesOfRoot(*table),
              testing::ElementsAre(L"Track01.cda", L"Track02.cda", L"Track03.cda"));

  const std::string report = test::PathForMedia("cd-info.txt");
  const std::string command = "cd-info --no-cddb --no-analyze --no-device-info --cue-file '" +
                              cd.cue_sheet + "' > '" + report + "' 2>&1";
  ASSERT_EQ(system(command.c_str()), 0);
  // Track 2 starts at 00:05:00, which is 5 * 75 = sector 375, so its line must show 000375.
  const auto line = [](int number, int sector, const char* kind) {
    return testing::ContainsRegex(base::StringPrintf("%d: [0-9:]+ +%06d %s", number, sector, kind));
  };
  const std::string theirs = test::ReadFile(report);
  for (const Track& track : *table) EXPECT_THAT(theirs, line(track.number, track.start, "audio"));
  // 170, or 0xAA, is the number by which a CD's table lists the lead-out.
  EXPECT_THAT(theirs, line(170, table->back().end, "leadout"));
}

TEST(Drive, ReadsAudioSectorsWithinTheDiscOnly) {
  const test::AudioCd cd;
  test::SetDrives("D=" + cd.cue_sheet);
  const auto drive = OpenDrive(L"D:");
  // Audio can be read only after this call, which opens the disc in libcdio.
  ASSERT_TRUE(drive->ReadTable());
  std::string sectors(2 * kAudioSectorSize, '\0');
  EXPECT_EQ(drive->ReadAudio(1498, 2, sectors.data()), ReadResult::kDone);
  EXPECT_TRUE(sectors == cd.Sectors(1498, 1500));
  // Sector 1499 is the last, so two sectors from there cross the end.
  EXPECT_EQ(drive->ReadAudio(1499, 2, sectors.data()), ReadResult::kUnreadable);
  EXPECT_EQ(drive->ReadAudio(-1, 2, sectors.data()), ReadResult::kUnreadable);

  EXPECT_TRUE(drive->IsReady());
  std::filesystem::remove(cd.cue_sheet);
  EXPECT_FALSE(drive->IsReady());
  // This range fails in any case; the missing path then turns the answer from kUnreadable into
  // kDeviceGone.
  EXPECT_EQ(drive->ReadAudio(1499, 2, sectors.data()), ReadResult::kDeviceGone);
}

TEST(Drive, FindsNoTableWhereThereIsNoneAndPrintsNothing) {
  // With its BIN file present, broken.cue can fail only for what the sheet says.
  test::WriteFile("broken.bin", std::string(kAudioSectorSize, '\0'));
  const std::string files[] = {
      test::WriteFile("data.iso", std::string(10 * kDataSectorSize, '\0')),
      test::WriteFile("alone.cue",
                      std::string("FILE \"alone.bin\" BINARY\n") + test::kThreeAudioTracks),
      test::WriteFile("broken.cue", "TRACK of nothing\n"),
  };
  testing::internal::CaptureStderr();
  for (const std::string& file : files) {
    test::SetDrives("D=" + file);
    EXPECT_FALSE(OpenDrive(L"D:")->ReadTable()) << file;
  }
  EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
}

}  // namespace
}  // namespace cdrom
