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
  void Select(int track) {
    track_ = track;
    selected_ = true;
  }

  // The number by which the graph knows the track. Before the first open there
  // is no mode, and only the first track.
  int GraphTrack() const {
    if (!mode_) return 0;
    if (*mode_ != kVoiceAndMusic) return track_;
    return track_ == 1 ? 0 : 1;
  }

  // For a newly opened medium: nothing unless the host has chosen, or the medium
  // asks for it. An ordinary one plays as it is.
  std::optional<int> TrackAtOpen() const {
    if (!selected_ && mode_ != kVoiceAndMusic) return std::nullopt;
    return GraphTrack();
  }

 private:
  std::optional<int> mode_;
  int track_ = 0;
  bool selected_ = false;
};

}  // namespace playcore
