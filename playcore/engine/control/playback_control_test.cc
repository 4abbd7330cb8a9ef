/*
 * Checks that a volume set on the renderer from outside is told apart from the player's own, with
 * a real graph for a generated tone, and that VolumeNotify reports changes in whole percents.
 */
#include "playcore/engine/control/playback_control.h"

#include <gtest/gtest.h>

#include "platform/base/encodings.h"
#include "playcore/engine/devices/volume_notify.h"
#include "playcore/engine/graph/create_media_source.h"
#include "tests/support/media.h"

namespace playcore {
namespace {

TEST(PlaybackControl, FindsOutWhoHasSetTheVolume) {
  const std::string path =
      test::MakeMedia("tone.wav", "-f lavfi -i sine=440:r=44100:d=1 -c:a pcm_s16le");
  auto source = CreateMediaSourceFromPath(base::UTF8ToWide(path));
  PlaybackControl control;
  // Without a graph there is no renderer to ask, so there is no foreign volume.
  EXPECT_EQ(control.GetForeignVolume(), std::nullopt);
  control.SetVolume(70);
  ASSERT_EQ(control.Open(source.get(), nullptr, false), S_OK);
  EXPECT_EQ(control.GetForeignVolume(), std::nullopt);
  scoped_refptr<IBaseFilter> renderer;
  control.graph()->FindFilterByName(kAudioRenderer, renderer.Receive());
  // Goes past PlaybackControl, as another program's change would. -796 is 40 % of the amplitude,
  // which differs from the 70 set before.
  zenmo::Query<IBasicAudio>(renderer)->put_Volume(-796);
  EXPECT_EQ(control.GetForeignVolume(), 40);
}

TEST(VolumeNotify, TellsOfWholePercents) {
  auto notify = zenmo::Make<VolumeNotify>();
  std::vector<std::pair<int, int>> changes;
  auto connection = notify->Connect([&](int from, int to) { changes.push_back({from, to}); });
  // 0.505 and 0.509 both come to 50, so the second tells nothing.
  for (float volume : {0.505f, 0.509f, 1.0f}) notify->OnSimpleVolumeChanged(volume, FALSE, nullptr);
  EXPECT_EQ(changes, (std::vector<std::pair<int, int>>{{0, 50}, {50, 100}}));
}

}  // namespace
}  // namespace playcore
