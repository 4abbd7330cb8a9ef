/*
 * Checks how the host's track numbers become the graph's, with and without a mode.
 */
#include "playcore/engine/graph/audio_track_choice.h"

#include <gtest/gtest.h>

namespace playcore {
namespace {

TEST(AudioTrackChoice, CountsVoiceAndMusicTheOtherWayRound) {
  // In mode 1 the numbers 0 and 1 change places, and 5, being other than 1, gives 1 as well; mode
  // 2 passes 3 through as 3.
  const struct {
    int mode, track, graph_track;
  } cases[] = {{0, 0, 0}, {0, 1, 1}, {2, 3, 3}, {1, 0, 1}, {1, 1, 0}, {1, 5, 1}};
  for (const auto& c : cases) {
    AudioTrackChoice choice;
    choice.SetMode(c.mode);
    choice.Select(c.track);
    EXPECT_EQ(choice.GraphTrack(), c.graph_track) << c.mode << ", " << c.track;
  }
  AudioTrackChoice without_mode;
  without_mode.Select(1);
  EXPECT_EQ(without_mode.GraphTrack(), 0);
}

TEST(AudioTrackChoice, CountsAtAnOpenOnlyWhereThereIsAChoice) {
  AudioTrackChoice choice;
  choice.SetMode(0);
  choice.Select(1);
  EXPECT_EQ(choice.TrackAtOpen(/*has_two_tracks=*/true), 1);
  EXPECT_EQ(choice.TrackAtOpen(/*has_two_tracks=*/false), std::nullopt);
  choice.SetMode(1);
  // One track is enough in mode 1, whose choice is between channels; 1 is still selected and gives
  // 0.
  EXPECT_EQ(choice.TrackAtOpen(/*has_two_tracks=*/false), 0);
}

}  // namespace
}  // namespace playcore
