// What the playback engine tells the player object.
#pragma once

#include <cstdint>

namespace playcore {

enum class PlaybackState {
  kPlaying = 1,
  kStopped = 2,
  kPaused = 3,
  kOpened = 4,  // and paused
  kEnded = 5,
  kOpening = 10,
  kBufferingDone = 11,  // without playing
};

enum class PlaybackNotification {
  kBufferingPercent = 0,  // 0 to 99, never falling within one wait
  kPosition = 1,          // from the start of the open, 100 ns
  kDuration = 2,          // 100 ns
  kSystemVolume = 3,      // 0 to 100, taken over from somebody else
};

// The cookie is that of the open that ran last. All calls but OnVolumeLevel come
// from the engine's thread.
class PlaybackEvents {
 public:
  virtual void OnPlaybackState(intptr_t cookie, PlaybackState state) = 0;
  virtual void OnPlaybackNotification(intptr_t cookie, PlaybackNotification notification,
                                      int64_t value) = 0;
  // 0 to 200; what is above 100 has to be amplified. On the thread that sets
  // the volume.
  virtual void OnVolumeLevel(int level) = 0;

 protected:
  ~PlaybackEvents() = default;
};

}  // namespace playcore
