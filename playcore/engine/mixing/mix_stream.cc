/*
 * Keeps the voice and the host's settings, and turns them into a MixRequest when a mix is asked
 * for. The path, the pitch and the stop time are copied at that moment, so changing them later
 * affects the next job. The stream itself goes along as the request's voice.
 */
#include "playcore/engine/mixing/mix_stream.h"

#include <algorithm>

#include "playcore/engine/mixing/mix_job_runner.h"

namespace playcore {
namespace {

constexpr int64_t kUnitsPerMillisecond = kUnitsPerSecond / 1000;

}  // namespace

MixStream::MixStream(scoped_refptr<ISourceStream> voice, int64_t start_time, std::wstring path,
                     int64_t duration)
    : voice_(std::move(voice)),
      start_time_(start_time),
      duration_(duration),
      path_(std::move(path)),
      jobs_(std::make_unique<MixJobRunner>()) {}

// May run on the runner's own thread when a job held the last reference, so Destroy decides who
// waits for that thread.
MixStream::~MixStream() { MixJobRunner::Destroy(std::move(jobs_)); }

// The caller gets a reference of its own and must release it.
bool MixStream::GetVoiceStream(ISourceStream** out) {
  if (!out || !voice_) return false;
  *out = scoped_refptr<ISourceStream>(voice_).Detach();
  return true;
}

// With a start of 20,000,000 and an offset of 500 this is 25,000,000. A large negative offset
// gives a time before the song.
int64_t MixStream::GetVoiceStart() { return start_time_ + voice_offset_ * kUnitsPerMillisecond; }

bool MixStream::SetVoiceVolume(int percent) {
  return Set(&voice_volume_, std::clamp(percent, 0, 100));
}

bool MixStream::SetMusicVolume(int percent) {
  return Set(&music_volume_, std::clamp(percent, 0, 100));
}

bool MixStream::Set(std::atomic<int>* setting, int value) {
  if (!voice_) return false;
  *setting = value;
  return true;
}

bool MixStream::SetOutputPath(const wchar_t* path) {
  if (!path) return false;
  base::AutoLock hold(path_lock_);
  path_ = path;
  return true;
}

// A voice from 2 s to 5 s that is moved by 500 ms stops at 5.5 s; moved by -500 ms, it still stops
// at 5 s.
bool MixStream::MixStreamToFile(ISourceStream* music, IUnknown* reserved,
                                IMixStreamEvents* events) {
  // A voice that was moved later ends later. A negative stop would mean none.
  const int64_t stop = std::max({GetVoiceEnd(), GetVoiceStart() + duration_, int64_t{0}});
  std::wstring path;
  {
    base::AutoLock hold(path_lock_);
    path = path_;
  }
  return jobs_->Run({.voice = this,
                     .music = music,
                     .reserved = reserved,
                     .events = events,
                     .path = std::move(path),
                     .pitch = pitch_,
                     .stop = stop});
}

bool MixStream::CancelMix() { return jobs_->Cancel(); }

}  // namespace playcore
