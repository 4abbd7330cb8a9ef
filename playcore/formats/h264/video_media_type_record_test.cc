/*
 * Checks what the record writes while a format is on trial, and what it refuses after reading the
 * text of an earlier run. The fixture writes that text, points the process-wide data folder at it
 * and loads; the tests then connect, deliver and disconnect, and compare the file, where 1 marks a
 * confirmed format and 0 a pending one.
 */
#include "playcore/formats/h264/video_media_type_record.h"

#include <gtest/gtest.h>

#include "platform/base/encodings.h"
#include "platform/video/pixels/picture.h"
#include "playcore/include/player_settings.h"
#include "tests/support/media.h"

namespace playcore {
namespace {

constexpr GUID kDefaults[] = {MEDIASUBTYPE_NV12, MEDIASUBTYPE_YV12};
const std::string kNv12 = "{3231564E-0000-0010-8000-00AA00389B71}";
const std::string kYv12 = "{32315659-0000-0010-8000-00AA00389B71}";

class RecordTest : public testing::Test {
 protected:
  ~RecordTest() override { PlayerSettings::GetInstance()->SetDataFolder(L""); }

  void Load(const std::string& text, const std::string& folder = "") {
    path_ = test::WriteFile("video_mediatype_record.dat", text);
    PlayerSettings::GetInstance()->SetDataFolder(base::UTF8ToWide(test::PathForMedia(folder)));
    record_.Load(kDefaults);
  }
  void Deliver(int pictures) {
    while (pictures-- > 0) record_.OnFrameDelivered();
  }
  std::string File() const { return test::ReadFile(path_); }

  std::string path_;
  VideoMediaTypeRecord record_;
};

TEST_F(RecordTest, ConfirmsAFormatWithIts120thPicture) {
  Load("");
  record_.OnOutputConnected(MEDIASUBTYPE_NV12);
  Deliver(50);
  record_.OnOutputDisconnected();
  EXPECT_EQ(File(), "");
  record_.OnOutputConnected(MEDIASUBTYPE_NV12);
  // The 50 pictures before the disconnection don't count: 50 + 119 is more than 120, yet the
  // format is still pending.
  Deliver(119);
  EXPECT_EQ(File(), kNv12 + "|0\n");
  Deliver(1);
  record_.OnOutputDisconnected();
  record_.OnOutputConnected(MEDIASUBTYPE_NV12);
  EXPECT_EQ(File(), kNv12 + "|1\n");
}

TEST_F(RecordTest, RefusesWhatWasPendingOnceItsFolderIsThere) {
  // Only the last line is a whole entry. YV12 appears with a field too many and as a cut GUID, so
  // it stays allowed.
  const std::string text = "junk\n\n" + kYv12 + "|0|0\n{32315659}|0\n" + kNv12 + "|0\r\n";
  Load(text, "missing");
  EXPECT_TRUE(record_.IsAllowed(MEDIASUBTYPE_NV12));
  Load(text);
  EXPECT_FALSE(record_.IsAllowed(MEDIASUBTYPE_NV12));
  EXPECT_TRUE(record_.IsAllowed(MEDIASUBTYPE_YV12));
  record_.OnOutputConnected(MEDIASUBTYPE_YV12);
  Deliver(120);
  EXPECT_EQ(File(), kNv12 + "|0\n" + kYv12 + "|1\n");
}

}  // namespace
}  // namespace playcore
