// A sing-along recorder as the controller sees it, and what both kinds share.
#pragma once

#include <atomic>
#include <string>

#include "platform/base/callback.h"
#include "platform/base/ref_counted.h"
#include "playcore/audio/branch_callback.h"
#include "playcore/audio/singing/last_error.h"
#include "playcore/audio/singing/record_callback.h"
#include "playcore/include/source_stream.h"

namespace playcore {

// Voice and music come on their own threads, are copied, and are written on the recorder's
// thread "Audio Mixer". Only 16-bit stereo is taken. One other thread calls what follows.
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

  // While it isn't active, blocks are dropped.
  void set_active(bool active) { active_ = active; }
  bool active() const { return active_; }

  // The errno value of the first failure, or 0. No sound is written after a failure.
  int error() const { return error_; }

 protected:
  // `on_failure` is called once at most, on "Audio Mixer".
  explicit IMixControl(base::Closure on_failure) : on_failure_(std::move(on_failure)) {}

  // On "Audio Mixer", right after the call that failed.
  void Fail() {
    if (error_ != 0) return;
    error_ = LastError();
    on_failure_();
  }

 private:
  const base::Closure on_failure_;
  std::atomic<bool> active_{true};
  std::atomic<int> error_{0};
};

}  // namespace playcore
