// The playback engine of one player: takes the host's commands, and carries them
// out one after the other on its own thread, "PlaybackControl".
//
// The host's thread never waits for the graph. What becomes of a command is told
// through PlaybackEvents; failures go to the process's MediaErrorReporter, too.
#pragma once

#include <atomic>
#include <memory>

#include "platform/base/lock.h"
#include "platform/base/timer.h"
#include "playcore/common/se_translated_thread.h"
#include "playcore/engine/control/data_wait.h"
#include "playcore/engine/control/device_recovery.h"
#include "playcore/engine/control/media_event_notifier.h"
#include "playcore/engine/control/open_request.h"
#include "playcore/engine/control/playback_control.h"
#include "playcore/engine/control/playback_events.h"
#include "playcore/engine/devices/volume_notify.h"
#include "playcore/engine/graph/audio_track_choice.h"
#include "playcore/engine/graph/video_window_lookup.h"
#include "playcore/include/media_error_event.h"
#include "playcore/sources/media_source.h"

namespace playcore {

// One thread at a time gives commands.
class AsyncPlaybackControl {
 public:
  explicit AsyncPlaybackControl(PlaybackEvents* events);
  // Stops without a fade, and waits for the engine's thread: it can't be called there.
  ~AsyncPlaybackControl();

  // False when the system gave no thread; nothing else works then.
  bool IsRunning() const { return runner_ != nullptr; }

  // Makes the source at once. Of several opens that wait only the last is
  // carried out. The medium is paused then.
  void Open(const OpenRequest& request);
  void Play();
  void Pause();
  // Aborts a read that waits for data.
  void Stop();
  // From the start of the open, 100 ns. A negative position is 0.
  void Seek(int64_t position);
  // Drops the sound that is queued behind the decoder.
  void FlushPendingAudioData();

  void SetVolume(int volume);  // 0 to 200
  void SetMute(bool muted);
  void SetBalance(int balance);  // 0 to 100
  void SetPitch(int pitch);      // held within -100 to 100
  int volume() const { return volume_; }
  bool muted() const { return muted_; }
  int balance() const { return balance_; }
  int pitch() const { return pitch_; }

  // See PlaybackControl.
  void EnableAudioFading(bool enabled);
  void SetFadingDuration(int fade_in, int fade_out);
  // Moves the sound to the device that OutputDeviceConfig names now.
  void ResetPlayingAudioRenderer();

  // For the opens that follow; see IOpenOptions.
  void SetTrackMode(int mode);
  void SelectAudioTrack(int track);

  void StartRecording(const std::wstring& path, int64_t max_duration,
                      scoped_refptr<IUnknown> events, int format, int id);
  void StopRecording(int id);

  // Of the medium that is open, or was.
  void GetPlayInfo(PlayInfo* info);
  int64_t GetBufferedSize() const;
  // Of the open that ran last. Any thread.
  intptr_t cookie() const { return cookie_; }

  void SetErrorListener(scoped_refptr<IMediaErrorEventSink> listener);
  // When a recovery counts as slow. Before the first open.
  void set_slow_recovery(base::TimeDelta span) { slow_recovery_ = span; }

 private:
  friend class SystemVolumeTest;

  // What the engine's thread tells the host's; under the lock.
  struct Opened {
    // Of the excerpt.
    int64_t Duration() const;

    PlayInfo info{};
    int64_t start = 0;
    int64_t end = -1;
    scoped_refptr<IMediaSeeking> seeking;
    scoped_refptr<IBufferingControl> buffering;
  };

  void Post(const tracked_objects::Location& from_here, base::Closure task);

  // All that follows runs on the engine's thread.

  void OpenTask(MediaSource* source, const OpenRequest& request);
  HRESULT OpenGraph(MediaSource* source, const OpenRequest& request);
  void OnOpenFailed(MediaSource* source, HRESULT result);
  void ReportOpenFailure(HRESULT result);
  bool IsCutOff(const MediaSource* source) const;
  void PlayTask();
  void OnPlaying();
  void PauseTask();
  void StopTask(MediaSource* source);
  void SeekTask(int64_t position);
  void ApplyVolume();
  void ResetPlaybackState();

  bool IsWaitingForData() const { return wait_ && wait_->is_waiting(); }
  // Whether the graph is to run.
  bool ShouldRun() const { return !paused_ && !IsWaitingForData(); }
  bool OnDataWaitBegin();
  void OnDataWaitOver();

  // False when no more events are wanted.
  bool HandleMediaEvent(LONG code, intptr_t param1, intptr_t param2);
  void OnComplete();
  std::shared_ptr<DeviceRecovery> MakeRecovery();
  PlaybackControl::Recovery RecoverSound();
  void GiveUp(LONG code);

  void SystemVolumeTask();

  void RestartProgressTimer();
  void OnProgressTimer();
  void CheckDuration();

  void Emit(PlaybackState state) { events_->OnPlaybackState(cookie_, state); }
  void Notify(PlaybackNotification notification, int64_t value) {
    events_->OnPlaybackNotification(cookie_, notification, value);
  }
  scoped_refptr<IMediaErrorEventSink> error_listener() const;

  PlaybackEvents* const events_;

  std::atomic<int> volume_{100};
  std::atomic<bool> muted_{false};
  std::atomic<int> balance_{50};
  std::atomic<int> pitch_{0};
  std::atomic<int> pending_opens_{0};
  std::atomic<intptr_t> cookie_{0};

  mutable base::Lock lock_;  // for the five below; held for no call
  scoped_refptr<MediaSource> source_;
  AudioTrackChoice track_;
  Opened opened_;
  int64_t buffered_size_ = 0;
  scoped_refptr<IMediaErrorEventSink> error_listener_;

  const scoped_refptr<VolumeNotify> volume_notify_ = zenmo::Make<VolumeNotify>();

  // The engine's thread alone uses these.
  PlaybackControl control_;
  scoped_refptr<MediaSource> playing_source_;  // from the open to the end
  std::unique_ptr<MediaEventNotifier> notifier_;
  scoped_refptr<DataWait> wait_;              // of the medium that is open; may be null
  std::shared_ptr<DeviceRecovery> recovery_;  // of the open that ran last
  base::TimeDelta slow_recovery_ = base::TimeDelta::FromSeconds(5);
  base::Timer progress_timer_;
  bool paused_ = true;
  int ticks_ = 0;  // of the progress timer, since the last look at the duration
  int64_t told_duration_ = 0;

  // The progress timer tells of the first movement after a wait for data.
  bool awaiting_first_position_ = true;
  int64_t position_before_moving_ = -1;

  VideoWindowQuestions video_window_questions_;
  SETranslatedThread thread_{"PlaybackControl"};
  scoped_refptr<base::SequencedTaskRunner> runner_;
  VolumeNotify::VolumeSignal::Connection system_volume_;
};

}  // namespace playcore
