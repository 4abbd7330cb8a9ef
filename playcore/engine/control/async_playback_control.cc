/*
 * Carries out a player's commands as tasks on the engine's thread and tells the host the outcome
 * through events_. Open makes the source on the caller's thread; OpenTask then builds the graph
 * and leaves it paused. From there ShouldRun, which joins the user's pause with the waits for
 * data, decides whether the graph runs. source_ marks the open that still counts: Stop empties it
 * and a later Open replaces it, by which a running open sees that it was cut off. Stop, failure,
 * the end of a song and a lost device all call ResetPlaybackState before control_.Stop().
 */
#include "playcore/engine/control/async_playback_control.h"

#include <algorithm>

#include "platform/base/at_exit.h"
#include "playcore/audio/asp_manager.h"
#include "playcore/common/media_error_reporter.h"
#include "playcore/common/structured_exception.h"
#include "playcore/engine/devices/output_volume.h"
#include "playcore/engine/graph/create_media_source.h"

namespace playcore {
namespace {

enum EngineError { kGeneral = 0, kUnrecognized = 1 };

ErrorModule* Errors() {
  static ErrorModule* const module = base::DeleteAtExit(new ErrorModule(
      "Async Playback Control", {{kGeneral, {3, kGeneralError, "General error"}},
                                 {kUnrecognized, {3, kUnrecognizedMedia, "Unrecognized media"}}}));
  return module;
}

// The path wins over the peer stream, and that over the plain stream.
scoped_refptr<MediaSource> CreateSource(const OpenRequest& request) {
  if (!request.path.empty()) return CreateMediaSourceFromPath(request.path);
  if (request.peer_stream) return CreateMediaSourceFromP2PStream(request.peer_stream.get());
  return CreateMediaSourceFromStream(request.stream.get());
}

}  // namespace

AsyncPlaybackControl::AsyncPlaybackControl(PlaybackEvents* events) : events_(events) {
  base::Thread::Options options;
  options.message_loop_type = base::MessageLoop::TYPE_UI;
  // runner_ stays null then, which is how IsRunning() tells of the failure.
  if (!thread_.StartWithOptions(options)) return;
  runner_ = thread_.task_runner();
  // Binding takes the thread it runs on, hence a task. As the first one posted it runs before any
  // command.
  Post(FROM_HERE, [this] { video_window_questions_.BindToCurrentThread(); });
  Post(FROM_HERE, [] { ResetOutputVolume(); });
  // The callback does no more than post, since control_ may be used on the engine's thread alone.
  system_volume_ = volume_notify_->Connect(
      [this](int, int) { Post(FROM_HERE, [this] { SystemVolumeTask(); }); });
}

AsyncPlaybackControl::~AsyncPlaybackControl() {
  video_window_questions_.Withdraw();
  if (!IsRunning()) return;
  Stop();
  Post(FROM_HERE, [this] { control_.CutFadesShort(); });
  // The tasks hold a plain this, so the thread has to be over before the members go.
  thread_.Stop();
}

void AsyncPlaybackControl::Post(const tracked_objects::Location& from_here, base::Closure task) {
  runner_->PostTask(from_here, task);
}

// ---- Opening

void AsyncPlaybackControl::Open(const OpenRequest& request) {
  // The source is in source_ before its task is queued, so a Stop that follows at once can already
  // cut it off.
  scoped_refptr<MediaSource> source = CreateSource(request);
  {
    base::AutoLock hold(lock_);
    source_ = source;
  }
  // Each OpenTask takes one off again. With three opens waiting the count goes from 3 to 2, 1 and
  // 0, and only the third task goes on.
  ++pending_opens_;
  // The task holds a reference to the source and a copy of the request, so neither depends on the
  // caller any more.
  Post(FROM_HERE, [this, source, request] { OpenTask(source.get(), request); });
}

void AsyncPlaybackControl::OpenTask(MediaSource* source, const OpenRequest& request) {
  if (--pending_opens_ > 0) return;  // a later open waits
  cookie_ = request.cookie;
  // MakeRecovery reads cookie_, which therefore has to be set before. Each open gets a recovery of
  // its own.
  recovery_ = MakeRecovery();
  ticks_ = 0;
  told_duration_ = 0;
  ResetPlaybackState();
  {
    base::AutoLock hold(lock_);
    // ResetPlaybackState has already taken the interfaces out, so none is released under the lock
    // here. The info is cleared only now, which lets GetPlayInfo answer for a medium that has
    // stopped.
    opened_ = {};
    buffered_size_ = 0;
  }
  Emit(PlaybackState::kOpening);
  HRESULT result = E_FAIL;
  // After a StructuredException the result is still E_FAIL, so both kinds of exception end in
  // OnOpenFailed like any other failure.
  try {
    result = OpenGraph(source, request);
  } catch (const StructuredException& fault) {
    ReportException(fault);
  } catch (const std::bad_alloc&) {
    result = E_OUTOFMEMORY;
  }
  if (FAILED(result)) OnOpenFailed(source, result);
}

// Builds the graph, sets the excerpt, connects events and data waits, and publishes opened_ for
// the host's getters. An early return cleans up nothing itself: OnOpenFailed resets and stops
// whatever exists by then.
HRESULT AsyncPlaybackControl::OpenGraph(MediaSource* source, const OpenRequest& request) {
  // The host may open a stream again that a stop has aborted.
  if (source) source->stream()->ClearAbort();
  HRESULT result = control_.Open(source, request.mixer.get(), request.insert_pitch);
  if (FAILED(result)) return result;
  const int64_t start = request.start;
  // An end of 0 or less means none and becomes -1. With a start of 0 as well, the seek below is
  // skipped.
  const int64_t end = request.end > 0 ? request.end : -1;
  if (start != 0 || end > 0) {
    result = control_.SetEnd(end);
    if (SUCCEEDED(result)) result = control_.Seek(start);
    if (FAILED(result)) return result;
  }
  notifier_ = MediaEventNotifier::Create(control_.graph(), runner_,
                                         [this](LONG code, intptr_t param1, intptr_t param2) {
                                           return HandleMediaEvent(code, param1, param2);
                                         });
  if (!notifier_) return E_FAIL;

  scoped_refptr<IBufferingControl> buffering = control_.GetBufferingControl();
  // Without a buffering control wait_ stays null, and IsWaitingForData() is false throughout.
  if (buffering) {
    wait_ = DataWait::Create(buffering, runner_,
                             {.begin = [this] { return OnDataWaitBegin(); },
                              .over = [this] { OnDataWaitOver(); },
                              .progress =
                                  [this](int64_t percent) {
                                    Notify(PlaybackNotification::kBufferingPercent, percent);
                                  }});
  }
  // Asked ahead of the lock, as lock_ is held for no call into the graph. For the same reason the
  // track is chosen under the lock but selected after it.
  const bool has_two_tracks = control_.HasTwoAudioTracks();
  std::optional<int> track;
  {
    base::AutoLock hold(lock_);
    opened_ = {control_.play_info(), start, end, control_.seeking(), buffering};
    track = track_.TrackAtOpen(has_two_tracks);
  }
  if (track) control_.SelectAudioTrack(*track);

  playing_source_ = source;
  Emit(PlaybackState::kOpened);
  // The graph stands ready with its output held until PlayTask runs it and lets the output go.
  control_.PauseGraph();
  control_.HoldOutput(true);
  paused_ = true;
  return S_OK;
}

void AsyncPlaybackControl::OnOpenFailed(MediaSource* source, HRESULT result) {
  ResetPlaybackState();
  control_.Stop();
  // A read aborted by Stop fails the open just as a broken file does; source_ tells the two apart.
  // A null source equals an empty source_, so that failure is reported.
  if (!IsCutOff(source)) ReportOpenFailure(result);  // else it may well be a good song
  Emit(PlaybackState::kStopped);
}

void AsyncPlaybackControl::ReportOpenFailure(HRESULT result) {
  const bool is_unknown = result == VFW_E_UNKNOWN_FILE_TYPE;
  Errors()->Report(cookie_, is_unknown ? kUnrecognized : kGeneral, static_cast<uint32_t>(result));
  // Media of an unknown type go to the error reporter alone; the listener hears only of the other
  // failures.
  if (is_unknown) return;
  if (auto listener = error_listener()) listener->OnOpenFailure(cookie_, result);
}

// By a stop or a later open.
bool AsyncPlaybackControl::IsCutOff(const MediaSource* source) const {
  base::AutoLock hold(lock_);
  return source_ != source;
}

void AsyncPlaybackControl::ResetPlaybackState() {
  progress_timer_.Stop();
  notifier_ = nullptr;
  playing_source_ = nullptr;
  // The wait is reference counted, so dropping the pointer need not end it.
  if (wait_) wait_->End();
  wait_ = nullptr;
  // Declared before the lock is taken and so destroyed after it is let go: the interfaces are
  // released outside the lock. The rest of opened_ stays for the host.
  scoped_refptr<IMediaSeeking> seeking;
  scoped_refptr<IBufferingControl> buffering;
  base::AutoLock hold(lock_);
  std::swap(opened_.seeking, seeking);
  std::swap(opened_.buffering, buffering);
}

// ---- Playing

void AsyncPlaybackControl::Play() {
  Post(FROM_HERE, [this] { PlayTask(); });
}

// Tells kPlaying at once during a wait for data, although the graph stands until OnDataWaitOver.
// When Run fails nothing is told, but paused_ stays false, so RecoverSound can start the sound and
// tell of it later.
void AsyncPlaybackControl::PlayTask() {
  paused_ = false;
  if (!ShouldRun()) {
    Emit(PlaybackState::kPlaying);  // the graph runs when enough has arrived
  } else if (SUCCEEDED(control_.Run())) {
    control_.HoldOutput(false);
    OnPlaying();
  }
}

void AsyncPlaybackControl::OnPlaying() {
  Emit(PlaybackState::kPlaying);
  RestartProgressTimer();
}

void AsyncPlaybackControl::Pause() {
  Post(FROM_HERE, [this] { PauseTask(); });
}

void AsyncPlaybackControl::PauseTask() {
  paused_ = true;
  // In a wait for data the graph is paused and its output held already, so only the state has to
  // be told. Otherwise the output is held first, and let go again if the pause fails.
  const bool is_still = IsWaitingForData();
  if (!is_still) control_.HoldOutput(true);
  if (is_still || SUCCEEDED(control_.Pause())) {
    Emit(PlaybackState::kPaused);
  } else {
    control_.HoldOutput(false);
  }
  progress_timer_.Stop();
}

void AsyncPlaybackControl::Stop() {
  scoped_refptr<MediaSource> source;
  {
    base::AutoLock hold(lock_);
    // Emptying source_ makes IsCutOff() true for an open under way. A second Stop finds null here
    // and only posts its task.
    std::swap(source, source_);
  }
  // Done on the caller's thread: the engine's may be stuck in the very read that this ends, and
  // would not get to a task.
  if (source) source->CutOff();
  Post(FROM_HERE, [this, source] { StopTask(source.get()); });
}

void AsyncPlaybackControl::StopTask(MediaSource* source) {
  ResetPlaybackState();
  control_.Stop();
  // Comes before kStopped is told, so the host hears of the stop only after the last read.
  if (source) source->WaitForLastRead();
  Emit(PlaybackState::kStopped);
}

void AsyncPlaybackControl::Seek(int64_t position) {
  Post(FROM_HERE, [this, position] { SeekTask(position); });
}

void AsyncPlaybackControl::SeekTask(int64_t position) {
  // Each part is limited before the addition, as a limit on the sum would come after an overflow.
  // In an excerpt that starts at 30 s, a position of 10 s leads to 40 s of the medium.
  control_.Seek(std::min(opened_.start, kLargestTime) +
                std::clamp<int64_t>(position, 0, kLargestTime));
  if (paused_) control_.HoldOutput(true);
  int64_t reached = 0;
  // The host is told the position the graph reports, which need not be the one asked for, counted
  // from the excerpt's start.
  if (SUCCEEDED(control_.GetPosition(&reached))) {
    Notify(PlaybackNotification::kPosition, reached - opened_.start);
  }
}

void AsyncPlaybackControl::FlushPendingAudioData() {
  Post(FROM_HERE, [this] { control_.FlushQueuedSound(); });
}

// ---- Sound

void AsyncPlaybackControl::SetVolume(int volume) {
  volume_ = volume;
  // While muted, a new volume is kept but not told; SetMute(false) tells it. The task reads
  // volume_ when it runs, so after quick changes the latest value counts.
  if (!muted_) events_->OnVolumeLevel(volume);
  Post(FROM_HERE, [this] { ApplyVolume(); });
}

void AsyncPlaybackControl::SetMute(bool muted) {
  muted_ = muted;
  events_->OnVolumeLevel(muted ? 0 : volume_.load());
  Post(FROM_HERE, [this] { ApplyVolume(); });
}

// The renderer takes what is below 100; above it others amplify.
void AsyncPlaybackControl::ApplyVolume() {
  control_.SetVolume(muted_ ? 0 : std::min(volume_.load(), 100));
}

void AsyncPlaybackControl::SetBalance(int balance) {
  balance_ = balance;
  Post(FROM_HERE, [this] { control_.SetBalance(balance_); });
}

void AsyncPlaybackControl::SetPitch(int pitch) {
  pitch_ = std::clamp(pitch, -100, 100);
  Post(FROM_HERE, [this] { control_.SetPitch(pitch_); });
}

// Somebody else has turned the player's volume: it is the user's wish, too.
void AsyncPlaybackControl::SystemVolumeTask() {
  const std::optional<int> volume = control_.GetForeignVolume();
  if (!volume) return;
  // Runs on the engine's thread here. Unless muted, the host hears OnVolumeLevel before
  // kSystemVolume.
  SetVolume(*volume);
  Notify(PlaybackNotification::kSystemVolume, *volume);
}

void AsyncPlaybackControl::EnableAudioFading(bool enabled) {
  Post(FROM_HERE, [this, enabled] { control_.EnableAudioFading(enabled); });
}

void AsyncPlaybackControl::SetFadingDuration(int fade_in, int fade_out) {
  Post(FROM_HERE, [=, this] { control_.SetFadingDuration(fade_in, fade_out); });
}

void AsyncPlaybackControl::ResetPlayingAudioRenderer() {
  Post(FROM_HERE, [this] {
    if (control_.ResetAudioRenderer(ShouldRun())) recovery_->DropRetries();
  });
}

void AsyncPlaybackControl::SetTrackMode(int mode) {
  base::AutoLock hold(lock_);
  // Nothing is posted: the mode is looked at when OpenGraph calls TrackAtOpen.
  track_.SetMode(mode);
}

void AsyncPlaybackControl::SelectAudioTrack(int track) {
  int graph_track;
  {
    base::AutoLock hold(lock_);
    track_.Select(track);
    // Worked out under the lock and carried by value, so the task needn't touch track_.
    graph_track = track_.GraphTrack();
  }
  Post(FROM_HERE, [this, graph_track] { control_.SelectAudioTrack(graph_track); });
}

void AsyncPlaybackControl::StartRecording(const std::wstring& path, int64_t max_duration,
                                          scoped_refptr<IUnknown> events, int format, int id) {
  // Copies what it is given, so the path and the reference to events last until the task has run.
  Post(FROM_HERE,
       [=] { GetASPManager()->StartRecording(path, max_duration, events.get(), format, id); });
}

void AsyncPlaybackControl::StopRecording(int id) {
  Post(FROM_HERE, [id] { GetASPManager()->StopRecording(id); });
}

// ---- What the host asks for

void AsyncPlaybackControl::GetPlayInfo(PlayInfo* info) {
  Opened opened;
  {
    base::AutoLock hold(lock_);
    // The copy holds references of its own. Duration() can then call the interfaces without the
    // lock, even if the engine's thread resets opened_ meanwhile.
    opened = opened_;
  }
  *info = opened.info;
  info->duration = opened.Duration();
}

// Without an end the total comes from the buffering control, else from seeking, else from the
// info. A start of 30 s in a medium of 200 s leaves 170 s. An unknown duration is passed on as it
// is, for subtracting the start would make it look like a real one.
int64_t AsyncPlaybackControl::Opened::Duration() const {
  if (end > 0) return end - start;
  int64_t whole = info.duration;
  if (buffering) {
    whole = buffering->GetTotalDuration();
  } else if (seeking) {
    seeking->GetDuration(&whole);
  }
  return whole == kUnknownDuration ? whole : std::max<int64_t>(whole - start, 0);
}

int64_t AsyncPlaybackControl::GetBufferedSize() const {
  base::AutoLock hold(lock_);
  return buffered_size_;
}

void AsyncPlaybackControl::SetErrorListener(scoped_refptr<IMediaErrorEventSink> listener) {
  base::AutoLock hold(lock_);
  // The old listener ends up in the parameter, which is destroyed after the lock is let go.
  std::swap(error_listener_, listener);
}

scoped_refptr<IMediaErrorEventSink> AsyncPlaybackControl::error_listener() const {
  base::AutoLock hold(lock_);
  return error_listener_;
}

// ---- Events of the graph

bool AsyncPlaybackControl::HandleMediaEvent(LONG code, intptr_t param1, intptr_t param2) {
  switch (code) {
    case EC_COMPLETE:
      // The song may end during the fade that comes before a seek; taking that for the end would
      // throw the seek away.
      if (control_.IsSeekPending()) return true;  // it plays on from there
      OnComplete();
      return false;
    case EC_USERABORT:
    case EC_ERRORABORT:
    case EC_SNDDEV_OUT_ERROR: return recovery_->OnFailure({code, param1, param2});
    default: return true;
  }
}

void AsyncPlaybackControl::OnComplete() {
  // Reading runs ahead of the sound: an excerpt may be whole although data was missed.
  int64_t position = 0;
  // A tenth of a second is allowed: an excerpt that ends at 60 s counts as whole from 59.9 s on.
  // An open without an end never does.
  const bool is_whole_excerpt = opened_.end > 0 && SUCCEEDED(control_.GetPosition(&position)) &&
                                position >= opened_.end - kUnitsPerSecond / 10;
  // Both answers are needed before the reset, which drops playing_source_, and before the stop.
  const bool is_cut_short = playing_source_->HasLastReadFailed() && !is_whole_excerpt;
  ResetPlaybackState();
  control_.Stop();
  if (is_cut_short) Errors()->Report(cookie_, kGeneral, static_cast<uint32_t>(E_FAIL));
  Emit(PlaybackState::kEnded);
}

std::shared_ptr<DeviceRecovery> AsyncPlaybackControl::MakeRecovery() {
  return std::make_shared<DeviceRecovery>(
      cookie_, slow_recovery_, runner_,
      DeviceRecovery::Actions{.try_once = [this] { return RecoverSound(); },
                              .give_up = [this](LONG code) { GiveUp(code); },
                              .listener = [this] { return error_listener(); }});
}

// Anything but kWorked goes back to DeviceRecovery as it is. After a success the new renderer has
// to follow the player's state: paused if the graph is not to run. A timer that stands although it
// should run means that Play has failed before, so kPlaying is still owed.
PlaybackControl::Recovery AsyncPlaybackControl::RecoverSound() {
  const PlaybackControl::Recovery result = control_.RecoverAudioRenderer();
  if (result != PlaybackControl::Recovery::kWorked) return result;
  if (!ShouldRun()) {
    control_.PauseGraph();
  } else if (!progress_timer_.IsRunning()) {
    OnPlaying();  // Play had no device to begin with
  }
  return result;
}

void AsyncPlaybackControl::GiveUp(LONG code) {
  ResetPlaybackState();
  control_.Stop();
  // No playback state is told on this way; the host learns of the end from the error.
  Errors()->Report(cookie_, kGeneral, static_cast<uint32_t>(code), 1);
}

// ---- Progress

void AsyncPlaybackControl::RestartProgressTimer() {
  progress_timer_.Start(FROM_HERE, base::TimeDelta::FromMilliseconds(50),
                        [this] { OnProgressTimer(); });
}

void AsyncPlaybackControl::OnProgressTimer() {
  int64_t position = 0;
  if (FAILED(control_.GetPosition(&position))) return;
  if (opened_.buffering) {
    // Asked before the lock is taken, which then covers the assignment alone.
    int64_t buffered = opened_.buffering->GetBufferedDuration();
    base::AutoLock hold(lock_);
    buffered_size_ = buffered;
  }
  // The first tick after a wait notes the position, and a later one that differs proves that the
  // sound moves. With 5.00, 5.00 and 5.05 s the third tick lets the output go and tells kPlaying.
  // A value of -1 means that no movement is awaited.
  if (awaiting_first_position_) {
    awaiting_first_position_ = false;
    position_before_moving_ = position;
  }
  if (position_before_moving_ >= 0 && position != position_before_moving_) {
    position_before_moving_ = -1;
    control_.HoldOutput(false);
    Emit(PlaybackState::kPlaying);
  }
  Notify(PlaybackNotification::kPosition, position - opened_.start);
  CheckDuration();
}

// About every two seconds: that of a song that still arrives may change.
void AsyncPlaybackControl::CheckDuration() {
  // The 41st tick gets past this, and 41 times 50 ms is 2.05 s.
  if (++ticks_ <= 40) return;
  ticks_ = 0;
  const int64_t duration = opened_.Duration();
  // Stores the new duration and compares the old one in a single step, so a duration is told only
  // when it has changed.
  if (std::exchange(told_duration_, duration) != duration) {
    Notify(PlaybackNotification::kDuration, duration);
  }
}

// ---- Waiting for data

bool AsyncPlaybackControl::OnDataWaitBegin() {
  // After a stop or a later open there is no sense in waiting. The false goes back to the wait,
  // and the graph is left alone.
  if (IsCutOff(playing_source_.get())) {
    Emit(PlaybackState::kBufferingDone);
    return false;
  }
  control_.PauseGraph();
  control_.HoldOutput(true);
  awaiting_first_position_ = true;
  progress_timer_.Stop();
  return true;
}

void AsyncPlaybackControl::OnDataWaitOver() {
  if (ShouldRun()) {
    control_.Run();
    // The output stays held here; OnProgressTimer lets it go with the first movement.
    RestartProgressTimer();  // which tells when the sound moves on
  } else {
    Emit(PlaybackState::kBufferingDone);
    control_.HoldOutput(true);
  }
}

}  // namespace playcore
