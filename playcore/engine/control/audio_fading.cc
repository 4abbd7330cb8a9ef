#include "playcore/engine/control/audio_fading.h"

#include <vector>

#include "common/unknown.h"
#include "platform/base/at_exit.h"
#include "platform/sound/pcm_device.h"
#include "playcore/common/se_translated_thread.h"
#include "playcore/common/structured_exception.h"
#include "playcore/engine/control/fade_levels.h"
#include "playcore/include/player_settings.h"

namespace playcore {
namespace {

// The fades that end in a stop, with their owners.
class Stops {
 public:
  void Add(AudioFading* fading, const void* owner) {
    std::lock_guard hold(mutex_);
    owners_.emplace_back(fading, owner);
  }
  // The caller holds a reference of its own.
  void Remove(AudioFading* fading) {
    std::lock_guard hold(mutex_);
    std::erase_if(owners_, [&](const auto& stop) { return stop.first == fading; });
  }
  std::vector<scoped_refptr<AudioFading>> Of(const void* owner) {
    std::lock_guard hold(mutex_);
    std::vector<scoped_refptr<AudioFading>> found;
    for (const auto& stop : owners_) {
      if (!owner || stop.second == owner) found.push_back(stop.first);
    }
    return found;
  }

 private:
  std::mutex mutex_;
  std::vector<std::pair<scoped_refptr<AudioFading>, const void*>> owners_;
};

class FadingThread : public SETranslatedThread {
 public:
  FadingThread() : SETranslatedThread("AudioFading") {
    // At the end of the process a graph may still fade out. It reads the
    // settings, which have to go after it.
    PlayerSettings::GetInstance();
    // The next song matters more than the end of the last one.
    sound::SetBusyDeviceHandler([] { AudioFading::CutStopsShort(nullptr); });
    Start();
  }
  ~FadingThread() override { Stop(); }

  Stops stops;
};

FadingThread* GetFadingThread() { return base::LazyInstance<FadingThread>::Get(); }

}  // namespace

scoped_refptr<AudioFading> AudioFading::Create(IBasicAudio* renderer) {
  auto filter = zenmo::Query<IBaseFilter>(renderer);
  auto direct_sound = zenmo::Query<IAMDirectSound>(renderer);
  if (!filter || !direct_sound) return nullptr;
  HWND window;
  BOOL mixes;
  if (direct_sound->GetFocusWindow(&window, &mixes) == E_NOTIMPL) return nullptr;

  FilterInfo info;
  filter->QueryFilterInfo(&info);
  auto control = zenmo::Query<IMediaControl>(info.graph);
  auto seeking = zenmo::Query<IMediaSeeking>(info.graph);
  if (!control || !seeking || !GetFadingThread()->IsRunning()) return nullptr;
  return new AudioFading(renderer, control, seeking);
}

AudioFading::AudioFading(IBasicAudio* renderer, scoped_refptr<IMediaControl> control,
                         scoped_refptr<IMediaSeeking> seeking)
    : renderer_(renderer), control_(std::move(control)), seeking_(std::move(seeking)) {}

AudioFading::~AudioFading() = default;

// ---- Operations

void AudioFading::SetIntervals(int fade_in, int fade_out) {
  std::lock_guard hold(lock_);
  fade_in_interval_ = fade_in;
  fade_out_interval_ = fade_out;
}

void AudioFading::SetVolume(LONG volume) {
  std::lock_guard hold(lock_);
  Supersede(kRunFollowUp | kAllowSeek);
  volume_ = volume;
  SetLevel(volume);
}

void AudioFading::FadeIn() {
  std::lock_guard hold(lock_);
  Supersede(kAllowSeek);
  SetLevel(kSilence);
  Begin({.target = volume_, .interval = fade_in_interval_});
}

void AudioFading::Pause() {
  std::lock_guard hold(lock_);
  FadeOutThen(&IMediaControl::Pause);
}

void AudioFading::Stop(bool fade, const void* owner) {
  std::lock_guard hold(lock_);
  if (!control_) return;
  if (fade && !IsAtEnd()) {
    GetFadingThread()->stops.Add(this, owner);
    return FadeOutThen(&IMediaControl::Stop);
  }
  Supersede(0);
  Do(&IMediaControl::Stop);
}

void AudioFading::CutStopsShort(const void* owner) {
  for (const auto& fading : GetFadingThread()->stops.Of(owner)) fading->Stop(/*fade=*/false);
}

void AudioFading::Seek(int64_t position) {
  std::lock_guard hold(lock_);
  Supersede(kRunFollowUp);
  if (!IsAudible()) return SeekGraph(position);
  Begin({.target = kSilence, .interval = fade_out_interval_, .seek = position});
}

void AudioFading::Finish() {
  std::lock_guard hold(lock_);
  Supersede(kAllowSeek);
  ReleaseGraph();
}

std::optional<int64_t> AudioFading::pending_seek() const {
  std::lock_guard hold(lock_);
  return state_ ? state_->seek : std::nullopt;
}

LONG AudioFading::level() const {
  std::lock_guard hold(lock_);
  return level_;
}

// ---- Fades

void AudioFading::Supersede(int marks) {
  if (!state_) return;
  const FadingState old = *state_;
  state_.reset();
  if (old.follow_up && (marks & kRunFollowUp)) Do(old.follow_up);
  if (old.seek && (marks & kAllowSeek)) SeekGraph(*old.seek);
}

void AudioFading::FadeOutThen(FollowUp follow_up) {
  Supersede(kAllowSeek);
  if (IsAudible()) {
    Begin({.target = kSilence, .interval = fade_out_interval_, .follow_up = follow_up});
  } else {
    Do(follow_up);
  }
}

void AudioFading::Do(FollowUp follow_up) {
  if (!control_) return;
  (control_.get()->*follow_up)();
  if (follow_up == &IMediaControl::Stop) ReleaseGraph();
}

// A step that waits holds this object: it mustn't hold the host's stream, too.
void AudioFading::ReleaseGraph() {
  renderer_ = nullptr;
  seeking_ = nullptr;
  control_ = nullptr;
  GetFadingThread()->stops.Remove(this);
}

void AudioFading::Begin(const FadingState& state) {
  if (!control_) return;
  state_ = state;
  PostStep(0);
}

void AudioFading::PostStep(int delay) {
  GetFadingThread()->task_runner()->PostDelayedTask(
      FROM_HERE,
      [self = scoped_refptr(this), number = ++step_] {
        try {
          std::lock_guard hold(self->lock_);
          if (self->state_ && number == self->step_) self->Step();
        } catch (const StructuredException& fault) {
          ReportException(fault);
        }
      },
      base::TimeDelta::FromMilliseconds(delay));
}

void AudioFading::Step() {
  int delay = state_->interval;
  LONG current = 0;
  LONG next = state_->target;
  if (SUCCEEDED(renderer_->get_Volume(&current))) {
    next = NextFadeLevel(current, state_->target, &delay);
    // A renderer may report a little less than it was given.
    if (next == level_) next = NextFadeLevel(next, state_->target, &delay);
  }
  SetLevel(next);
  if (next == state_->target) return End();
  PostStep(delay);
}

void AudioFading::End() {
  const FadingState done = *state_;
  state_.reset();
  if (done.follow_up) Do(done.follow_up);
  if (!done.seek) return;
  SeekGraph(*done.seek);
  Begin({.target = volume_, .interval = fade_in_interval_});
}

// ---- The graph

bool AudioFading::IsAudible() const {
  if (!control_) return false;
  FilterState state = FilterState::kStopped;
  zenmo::Query<IMediaFilter>(control_)->GetState(&state);
  return state == FilterState::kRunning;
}

bool AudioFading::IsAtEnd() const {
  int64_t current = 0, end = 0;
  return SUCCEEDED(seeking_->GetPositions(&current, &end)) && current >= end;
}

void AudioFading::SetLevel(LONG level) {
  level_ = level;
  if (renderer_) renderer_->put_Volume(level);
}

void AudioFading::SeekGraph(int64_t position) {
  if (!seeking_) return;
  seeking_->SetPositions(&position, AM_SEEKING_AbsolutePositioning, nullptr,
                         AM_SEEKING_NoPositioning);
}

}  // namespace playcore
