// Which sound track, or channel, the host wants to hear.
#pragma once

#include <optional>

namespace playcore {

class AudioTrackChoice {
 public:
  // The mode of a medium whose left channel is the voice and whose right one is
  // the music. The host counts them the other way round.
  static constexpr int kVoiceAndMusic = 1;

  void SetMode(int mode) { mode_ = mode; }
  void Select(int track) { track_ = track; }

  // The number by which the graph knows the track. Before the first open there
  // is no mode, and only the first track.
  int GraphTrack() const {
    if (!mode_) return 0;
    if (*mode_ != kVoiceAndMusic) return track_;
    return track_ == 1 ? 0 : 1;
  }

  // For a newly opened medium. An ordinary one with a single track plays as it is: nothing.
  std::optional<int> TrackAtOpen(bool has_two_tracks) const {
    if (!has_two_tracks && mode_ != kVoiceAndMusic) return std::nullopt;
    return GraphTrack();
  }

 private:
  std::optional<int> mode_;
  int track_ = 0;
};

}  // namespace playcore
