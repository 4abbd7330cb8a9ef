// An audio CD as a host sees and hears it.
#include <gtest/gtest.h>

#include "platform/cdrom/testing/test_discs.h"
#include "playcore/include/cd_catcher.h"
#include "playcore/include/cd_track_info.h"
#include "playcore/include/player_config.h"
#include "tests/playcore/sound_files.h"

namespace {

using namespace test;

TEST(AudioCd, ATrackSoundsSampleForSample) {
  const AudioCd cd;
  SetDrives("D=" + cd.cue_sheet);
  Sink sink;
  auto player = CreatePlayer(&sink);
  const auto config = zenmo::Query<IPlayerConfig2>(player);
  ASSERT_TRUE(config->SelectOutputDevice(L"WASAPI:File"));  // it has no fades
  // Named like a track, but lying in a folder instead of on the disc.
  const std::wstring on_hard_disk =
      base::UTF8ToWide(WriteFile("Track01.cda", std::string(44, 'x')));
  for (const wchar_t* path : {L"D:\\Track04.cda", L"D:\\Track01.wav", on_hard_disk.c_str()}) {
    EXPECT_FALSE(player->OpenDisc(path, nullptr, nullptr)) << path;
  }

  Ear ear;
  ASSERT_TRUE(player->OpenDisc(L"D:\\Track02.cda", reinterpret_cast<void*>(1), nullptr));
  player->Play();
  ASSERT_TRUE(sink.WaitFor("ended 1", 60));
  std::vector<uint32_t> heard = ear.Heard();
  config->SelectOutputDevice(L"Default DirectSound Device");
  std::erase(heard, 0);  // the silence that the device plays around it
  // Sectors 375 to 936 are 562, each with 588 stereo frames of 4 bytes. Because zero words were
  // removed, this only adds up while the track itself has no frame that is silent in both
  // channels.
  ASSERT_EQ(heard.size(), 562 * 588);
  EXPECT_TRUE(std::string(reinterpret_cast<const char*>(heard.data()), 4 * heard.size()) ==
              cd.Sectors(375, 937));
}

TEST(AudioCd, ATrackDecodesByItsPath) {
  const AudioCd cd;
  SetDrives("D=" + cd.cue_sheet);
  const std::optional<Sound> track = Decode("D:\\Track03.cda");
  ASSERT_TRUE(track);
  // Begins at sector 937, where the second track ended, so a shift by even one sample at the
  // border shows.
  EXPECT_TRUE(track->pcm == cd.Sectors(937, 1500));
  EXPECT_FALSE(Decode("D:\\Track04.cda"));
  EXPECT_FALSE(Decode("D:\\"));
  EXPECT_FALSE(PlayCore().Get<decltype(GetCDTrackInfo)>("GetCDTrackInfo")(L"D:\\", nullptr));
}

TEST(AudioCd, TheRipperComesWithoutAReference) {
  const auto create = PlayCore().Get<decltype(CreateCDCatcher)>("CreateCDCatcher");
  EXPECT_EQ(create(nullptr), E_POINTER);
  ICDCatch* catcher = nullptr;
  ASSERT_EQ(create(&catcher), S_OK);
  // A result of 1 means that the count was zero until now: a caller has to add its own reference
  // before using the object. The release brings it back to zero, after which the pointer must not
  // be used.
  EXPECT_EQ(catcher->AddRef(), 1);
  EXPECT_EQ(catcher->Release(), 0);
}

}  // namespace
