// A sing-along recorder as the controller sees it, and what both kinds share.
#pragma once

#include <atomic>
#include <string>

#include "platform/base/callback.h"
#include "platform/base/ref_counted.h"
#include "platform/graph/media_time.h"
#include "playcore/audio/branch_callback.h"
#include "playcore/audio/singing/last_error.h"
#include "playcore/audio/singing/record_callback.h"
#include "playcore/audio/singing/recorders/stereo_block.h"
#include "playcore/audio/song_clock.h"
#include "playcore/include/source_stream.h"

namespace playcore {

// Voice and music come on their own threads, are copied, and are written on the recorder's
// thread "Audio Mixer". Only 16-bit stereo is taken. While a song plays, the voice is placed by
// what the singer hears; what is sung while the song stands still is left out.
//
// One other thread calls what follows.
class IMixControl : public IRecordCallback, public BranchCallback {
 public:
  // Refuses further blocks, writes the accepted ones, completes the file, and waits for
  // that. Destruction does it, too.
  virtual void Stop() = 0;

  // After Stop: the voice alone, or null; where in the song it starts and how long it
  // lasts (100 ns); and the path for its mix.
  virtual scoped_refptr<ISourceStream> GetVoiceStream() { return nullptr; }
  virtual int64_t GetStartTime() const { return 0; }
  virtual int64_t GetDuration() const { return 0; }
  virtual std::wstring GetPath() const { return {}; }

  // While it isn't active, nothing is recorded.
  void set_active(bool active) { active_ = active; }
  bool active() const { return active_; }

  // The errno value of the first failure, or 0. No sound is written after a failure.
  int error() const { return error_; }

 protected:
  // `on_failure` is called once at most, on "Audio Mixer".
  IMixControl(GetSongTime get_song_time, base::Closure on_failure)
      : get_song_time_(std::move(get_song_time)), on_failure_(std::move(on_failure)) {}

  std::optional<SongTime> song_time() const { return get_song_time_(); }

  // A block of voice, with the place that the singer had got to at its end. The first one after
  // a pause of the recording `resumes`.
  struct Voice {
    std::shared_ptr<StereoBlock> block;
    std::optional<SongTime> song;
    bool resumes;

    int64_t duration() const { return block->frames() * kUnitsPerSecond / block->sample_rate; }
  };
  // On the capture thread. Nothing while the recording isn't active.
  std::optional<Voice> Accept(std::shared_ptr<StereoBlock> block) {
    const bool active = active_;
    const bool resumes = std::exchange(resumes_, !active);
    if (!active) return std::nullopt;
    return Voice{std::move(block), get_song_time_(), resumes};
  }

  // On "Audio Mixer", right after the call that failed.
  void Fail() {
    if (error_ != 0) return;
    error_ = LastError();
    on_failure_();
  }

 private:
  const GetSongTime get_song_time_;
  const base::Closure on_failure_;
  bool resumes_ = true;  // the capture thread's
  std::atomic<bool> active_{true};
  std::atomic<int> error_{0};
};

}  // namespace playcore
