#include "dsp/plugins/system_volume.h"

#include <gtest/gtest.h>

namespace dsp {
namespace {

struct FakeVolume : SystemVolume {
  bool HasMaster() override { return has_master; }
  bool IsMuted() override { return muted; }
  std::optional<double> GetMaster() override { return master; }
  void SetMaster(double volume) override { master = volume; }
  std::optional<Channels> GetChannels() override { return channels; }
  void SetChannels(Channels volume) override { channels = volume; }

  bool has_master = true;
  bool muted = false;
  std::optional<double> master = 0.5;
  Channels channels = {30000, 60000};
};

TEST(ScaleVolume, KeepsTheMasterBetweenFloorAndFull) {
  const struct {
    double before, factor, after;
  } cases[] = {
      {0.4, 1.5, 0.6},       {0.8, 1.5, 1.0},       {0.6, 1 / 1.5, 0.4},
      {0.06, 1 / 1.5, 0.05}, {0.04, 1 / 1.5, 0.04}, {0.04, 1.5, 0.06},
  };
  for (const auto& c : cases) {
    FakeVolume volume;
    volume.master = c.before;
    ScaleVolume(volume, c.factor);
    EXPECT_NEAR(*volume.master, c.after, 1e-12) << c.before << " by " << c.factor;
    EXPECT_EQ(volume.channels.left, 30000);
  }
}

TEST(ScaleVolume, LeavesAMutedMasterAndTheChannelsBeneathAlone) {
  FakeVolume volume;
  volume.muted = true;
  ScaleVolume(volume, 1.5);
  EXPECT_EQ(volume.master, 0.5);
  EXPECT_EQ(volume.channels.left, 30000);
}

TEST(ScaleVolume, TakesTheChannelsWhereThereIsNoMaster) {
  const struct {
    SystemVolume::Channels before;
    double factor;
    SystemVolume::Channels after;
  } cases[] = {
      {{30000, 60000}, 1.5, {45000, 65535}},
      {{4000, 30000}, 0.5, {3276, 15000}},
      {{3276, 30000}, 0.5, {3276, 30000}},
  };
  for (const auto& c : cases) {
    FakeVolume volume;
    volume.has_master = false;
    volume.channels = c.before;
    ScaleVolume(volume, c.factor);
    EXPECT_EQ(volume.channels.left, c.after.left);
    EXPECT_EQ(volume.channels.right, c.after.right);
  }
}

}  // namespace
}  // namespace dsp
