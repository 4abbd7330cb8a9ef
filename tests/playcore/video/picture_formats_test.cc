// The formats in which the decoder hands its pictures to a renderer, and their record.
#include <algorithm>
#include <array>
#include <memory>

#include "platform/base/encodings.h"
#include "playcore/formats/h264/video_media_type_record.h"
#include "tests/playcore/video/video_host.h"

namespace {

using namespace test;

// Checks how the record of picture formats steers what the decoder offers a renderer. Each line of
// the record is a format's GUID with 0 while it is being tried or 1 once it has worked.
// StartWithRecord plants a record as an earlier run would have left it; the tests then open a clip
// and read the file again at each stage. A format left at 0 is passed over for the next, unless
// all are.
const std::string kNv12 = "{3231564E-0000-0010-8000-00AA00389B71}";
const std::string kYv12 = "{32315659-0000-0010-8000-00AA00389B71}";
const std::string kYuy2 = "{32595559-0000-0010-8000-00AA00389B71}";

class PictureFormats : public VideoHost {
 protected:
  ~PictureFormats() override {
    config()->SetDataFolder(L"");
    // The player goes before the record is rebuilt, so that it can't use the object while that is
    // destroyed.
    player_ = nullptr;
    ForgetRecord();
  }

  // As a new run of the host, which finds this file.
  void StartWithRecord(const std::string& text) {
    ForgetRecord();
    path_ = WriteFile("video_mediatype_record.dat", text);
    config()->SetDataFolder(base::UTF8ToWide(PathForMedia("")).c_str());
  }
  std::string Record() const { return ReadFile(path_); }

 private:
  // A process reads its record only once.
  static void ForgetRecord() {
    // Rebuilt in the same place, so the address that Get returns stays good while all that was
    // read is forgotten. Nothing else may use the record meanwhile.
    playcore::VideoMediaTypeRecord* record = playcore::VideoMediaTypeRecord::Get();
    std::destroy_at(record);
    std::construct_at(record);
  }

  std::string path_;
};

TEST_F(PictureFormats, OneThatHasWorkedIsRecordedAlsoWhenAllWerePending) {
  StartWithRecord(kNv12 + "|0\n" + kYv12 + "|0\n" + kYuy2 + "|0\n");
  ASSERT_TRUE(Open(MakeMedia("fast.mp4", NumberedPictures(1.5, 100) + "-pix_fmt yuv420p")));
  // With all three pending the trial starts over: the old lines are dropped and the first format
  // is pending again.
  EXPECT_EQ(Record(), kNv12 + "|0\n");
  ASSERT_TRUE(PlayToEnd());
  EXPECT_EQ(Record(), kNv12 + "|1\n");
}

TEST_F(PictureFormats, TheNextOneShowsTheSameColoursAndAStopWithdrawsItsMark) {
  constexpr uint32_t kLeft = 0xC03060, kRight = 0x2090D0;
  const std::string clip =
      MakeMedia("colours.mp4",
                "-f lavfi -i color=0xC03060:s=136x102:r=2:d=50,drawbox=68:0:68:102:0x2090D0:fill "
                "-pix_fmt yuv420p -preset ultrafast");
  const auto is_about = [](uint32_t pixel, uint32_t colour) {
    return std::ranges::all_of(std::array{0, 8, 16}, [&](int shift) {
      // Each channel may be off by 8, for the way through YUV doesn't give back the exact colour.
      return std::abs(int(pixel >> shift & 0xFF) - int(colour >> shift & 0xFF)) <= 8;
    });
  };
  const struct {
    std::string crashed;
    std::string next;
  } cases[] = {{kNv12 + "|0\n", kYv12}, {kNv12 + "|0\n" + kYv12 + "|0\n", kYuy2}};
  for (const auto& c : cases) {
    StartWithRecord(c.crashed);
    for (const Output& output : {kPresenter, kVmr7, kAllocator, kVideoRenderer}) {
      SCOPED_TRACE(c.next + output.name);
      Prefer(output);
      ASSERT_TRUE(Open(clip));
      EXPECT_TRUE(Uses(output));
      // The mark is written at the opening, before any picture shows, so a crash during the trial
      // leaves it behind.
      EXPECT_EQ(Record(), c.crashed + c.next + "|0\n");
      player_->Play();
      EXPECT_TRUE(WaitForPicture([&](const Picture& shown) {
        return is_about(shown.At(40, 110), kLeft) && is_about(shown.At(120, 110), kRight);
      }));
      player_->Stop();
      ASSERT_TRUE(WaitFor("stopped"));
      // A stop in the middle of the trial takes the new mark away and leaves the older ones.
      // Otherwise the next run would pass over a format that had done no harm.
      EXPECT_EQ(Record(), c.crashed);
    }
  }
}

}  // namespace
