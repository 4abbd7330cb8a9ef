/*
 * Runs a fade as a chain of delayed tasks on the object's own thread. Begin stores a FadingState
 * and posts the first Step; a Step moves the volume towards the target and posts the next one, or
 * calls End, which carries out the pause, stop or seek that waited. A new operation settles the
 * old fade through Supersede, under the lock that the steps take too. LastSounds lists the
 * renderers of graphs that fade out before a stop, so that a busy device can be taken from them.
 */
#include "playcore/engine/control/audio_fading.h"

#include <vector>

#include "common/unknown.h"
#include "platform/base/at_exit.h"
#include "platform/sound/pcm_device.h"
#include "playcore/common/structured_exception.h"
#include "playcore/engine/control/fade_levels.h"

namespace playcore {
namespace {

// The renderers of the graphs that fade out before a stop. A device may serve only one
// stream, and the next song matters more than the end of the last one.
class LastSounds {
 public:
  static LastSounds* Get() { return base::LazyInstance<LastSounds>::Get(); }

  LastSounds() {
    sound::SetBusyDeviceHandler([] { Get()->FreeDevices(); });
  }
  void Add(scoped_refptr<IBasicAudio> renderer) {
    std::lock_guard hold(mutex_);
    renderers_.push_back(std::move(renderer));
  }
  void Remove(const scoped_refptr<IBasicAudio>& renderer) {
    std::lock_guard hold(mutex_);
    // A second Stop during the fade adds the renderer again; this takes out both entries.
    std::erase(renderers_, renderer);
  }

 private:
  // The graphs themselves may take long to stop.
  void FreeDevices() {
    std::unique_lock hold(mutex_);
    // The renderers are stopped from a copy, without the mutex, so that Add and Remove, which are
    // called under a fade's lock, needn't wait for them. The copied references keep the renderers
    // alive meanwhile.
    const std::vector<scoped_refptr<IBasicAudio>> renderers = renderers_;
    hold.unlock();
    for (const auto& renderer : renderers) zenmo::Query<IMediaFilter>(renderer)->Stop();
  }

  std::mutex mutex_;
  std::vector<scoped_refptr<IBasicAudio>> renderers_;
};

}  // namespace

std::unique_ptr<AudioFading> AudioFading::Create(IBasicAudio* renderer) {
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
  if (!control || !seeking) return nullptr;
  std::unique_ptr<AudioFading> fading(new AudioFading(renderer, control, seeking));
  return fading->thread_.Start() ? std::move(fading) : nullptr;
}

AudioFading::AudioFading(IBasicAudio* renderer, scoped_refptr<IMediaControl> control,
                         scoped_refptr<IMediaSeeking> seeking)
    : renderer_(renderer), control_(std::move(control)), seeking_(std::move(seeking)) {}

AudioFading::~AudioFading() {
  // The thread ends first, since ReleaseGraph clears without the lock the pointers that a Step
  // uses.
  thread_.Stop();
  ReleaseGraph();
}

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

void AudioFading::Stop(bool fade) {
  std::lock_guard hold(lock_);
  // IsAtEnd uses seeking_ unchecked, and that is null whenever control_ is.
  if (!control_) return;
  if (fade && !IsAtEnd()) {
    LastSounds::Get()->Add(renderer_);
    return FadeOutThen(&IMediaControl::Stop);
  }
  Supersede(0);
  Do(&IMediaControl::Stop);
}

void AudioFading::Seek(int64_t position) {
  std::lock_guard hold(lock_);
  // A waiting pause or stop happens here. The graph then no longer runs, and the seek goes at
  // once, or nowhere after a stop.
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
  // The fade is cleared before anything is carried out, so a step still queued finds none.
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
  if (follow_up != &IMediaControl::Stop) return;
  ReleaseGraph();
  // Comes last because has_stopped() is read without the lock: by then the references are gone.
  has_stopped_ = true;
}

void AudioFading::ReleaseGraph() {
  LastSounds::Get()->Remove(renderer_);
  renderer_ = nullptr;
  seeking_ = nullptr;
  control_ = nullptr;
}

void AudioFading::Begin(const FadingState& state) {
  if (!control_) return;
  state_ = state;
  PostStep(0);
}

void AudioFading::PostStep(int delay) {
  // The number makes older tasks void. If step 5 is still queued when a new fade posts step 6,
  // task 5 finds that 5 isn't 6 and does nothing, although state_ is set again.
  thread_.task_runner()->PostDelayedTask(
      FROM_HERE,
      [this, number = ++step_] {
        try {
          std::lock_guard hold(lock_);
          if (state_ && number == step_) Step();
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
  // If the volume can't be read, next stays the target: the fade ends at once, and what waits for
  // it still happens.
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
  // Cleared first, since Begin stores a new state. A seek comes through here twice: at silence it
  // is carried out and the rise begins; at the user's volume there is neither follow-up nor seek,
  // and the fade is over.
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
  // Counts as stopped if GetState writes nothing. The volume plays no part: a running graph at
  // silence is audible too.
  FilterState state = FilterState::kStopped;
  zenmo::Query<IMediaFilter>(control_)->GetState(&state);
  return state == FilterState::kRunning;
}

bool AudioFading::IsAtEnd() const {
  int64_t current = 0, end = 0;
  // If the positions can't be read, the graph counts as not at its end, and Stop fades.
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
