// Spares the listener the click of a transition: playing begins in silence and
// rises to the user's volume, and the sound has faded away before the graph
// pauses, stops or seeks.
//
// The player's thread calls it and never waits for a fade. Each graph fades on a thread of
// its own, "AudioFading": what comes after a fade may wait for a disk that doesn't answer,
// and then holds up no other graph.
#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <mutex>
#include <optional>

#include "platform/graph/filter_graph.h"
#include "platform/graph/renderer_interfaces.h"
#include "playcore/common/se_translated_thread.h"

namespace playcore {

// One for each graph. While the graph doesn't run there is nothing to hear, and
// Pause, Stop and Seek act at once.
//
// After a Stop with a fade the object has to live until it has_stopped, while the player
// goes on to the next song.
//
// A newer operation takes over from the fade under way. What that one was to
// end in isn't lost, unless the new operation contradicts it:
//
//                     a pause that waits    a seek that waits
//   Seek              comes at once         is replaced
//   FadeIn, Pause,
//   Stop, Finish      is dropped            comes at once
//   SetVolume         comes at once         comes at once
class AudioFading {
 public:
  // Null when the renderer isn't the system's DirectSound renderer, or is in no
  // graph, and when the system gives no thread.
  static std::unique_ptr<AudioFading> Create(IBasicAudio* renderer);
  // Ends the fade under way, wherever the volume is.
  ~AudioFading();

  // How long one level of ten lasts, in milliseconds.
  void SetIntervals(int fade_in, int fade_out);
  // The user's, in hundredths of a decibel.
  void SetVolume(LONG volume);

  // Before the graph runs.
  void FadeIn();
  void Pause();
  // Without a fade, too, when the graph has played to its end. Once the graph has
  // stopped the object lets go of it, and does nothing any more.
  void Stop(bool fade);
  bool has_stopped() const { return has_stopped_; }
  void Seek(int64_t position);
  // Ends the fade under way, wherever the volume is, and lets go of the graph.
  void Finish();

  // Where a seek will go that still waits.
  std::optional<int64_t> pending_seek() const;
  // What the renderer was last given.
  LONG level() const;

 private:
  using FollowUp = HRESULT (IMediaControl::*)();

  struct FadingState {
    LONG target;
    int interval;
    FollowUp follow_up = nullptr;      // what happens at the target
    std::optional<int64_t> seek = {};  // that, and the volume rises again
  };

  // What a newer operation leaves of the one before.
  enum Marks { kRunFollowUp = 2, kAllowSeek = 4 };

  AudioFading(IBasicAudio* renderer, scoped_refptr<IMediaControl> control,
              scoped_refptr<IMediaSeeking> seeking);

  // All that follows is called under the lock.

  void Supersede(int marks);
  void Begin(const FadingState& state);
  void FadeOutThen(FollowUp follow_up);
  void Do(FollowUp follow_up);
  void ReleaseGraph();
  void PostStep(int delay);
  void Step();
  void End();

  bool IsAudible() const;
  bool IsAtEnd() const;
  void SetLevel(LONG level);
  void SeekGraph(int64_t position);

  // Held while a fade ends in its operation: whoever comes next finds the graph
  // either before it or after it.
  mutable std::mutex lock_;
  // All three are null after the stop, and after Finish.
  scoped_refptr<IBasicAudio> renderer_;
  scoped_refptr<IMediaControl> control_;
  scoped_refptr<IMediaSeeking> seeking_;
  LONG volume_ = 0;
  LONG level_ = 0;
  int fade_in_interval_ = 10;
  int fade_out_interval_ = 10;
  std::optional<FadingState> state_;  // of the fade under way
  int step_ = 0;                      // the step that is awaited; others are late
  std::atomic<bool> has_stopped_{false};

  SETranslatedThread thread_{"AudioFading"};  // the last member: it ends first
};

}  // namespace playcore
