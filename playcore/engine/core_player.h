// The player object that a host gets: a thin front of the playback engine.
//
// It turns calls into commands of the engine, and what the engine, the sound's
// processing and the error reporter tell into calls of the host's sink.
#pragma once

#include "common/unknown.h"
#include "playcore/audio/dsp_config.h"
#include "playcore/common/media_error_reporter.h"
#include "playcore/engine/async_playback_control.h"
#include "playcore/engine/player_config.h"
#include "playcore/engine/singing_control_face.h"
#include "playcore/include/core_player.h"

namespace playcore::core_player2 {

class CorePlayer : public zenmo::Implements<ICorePlayer2, IMediaErrorEvent>,
                   private PlaybackEvents {
 public:
  explicit CorePlayer(ICorePlayer2Sink* sink);

  // False when the system gave no thread.
  bool IsRunning() const { return engine_.IsRunning(); }

  HRESULT NonDelegatingQueryInterface(REFIID iid, void** out) override;

  // ICorePlayer2
  void OpenP2PStream(ILegacyP2PStream* stream, void* cookie, IOpenOptions* options) override;
  void OpenStream(ISourceStream* stream, void* cookie, IOpenOptions* options) override;
  bool OpenDisc(const wchar_t* path, void* cookie, IOpenOptions* options) override;
  void OpenStreamWithMixer(ISourceStream* stream, void* cookie, IOpenOptions* options,
                           IMixStream* mixer) override;
  void Play() override { engine_.Play(); }
  void Pause() override { engine_.Pause(); }
  void Stop() override { engine_.Stop(); }
  void Seek(int64_t position) override { engine_.Seek(position); }
  int64_t Reserved11() override { return 0; }
  void SetVolume(int volume) override;
  int GetVolume() override { return engine_.volume(); }
  void SetMute(int mute) override;
  bool GetMute() override { return engine_.muted(); }
  void SetBalance(int balance) override;
  int GetBalance() override { return engine_.balance(); }
  void SetPitch(int pitch) override { engine_.SetPitch(pitch); }
  int GetPitch() override { return engine_.pitch(); }
  int GetPlayInfo(PlayInfo* info) override;
  int StartRecording(const wchar_t* path, int64_t max_duration, IUnknown* events, int format,
                     int id) override;
  int StopRecording(int id) override;
  void SelectAudioTrack(int track) override { engine_.SelectAudioTrack(track); }
  void SetBufferDuration(int milliseconds) override;
  int64_t GetBufferDuration() override;
  void SetInitialBufferDuration(int milliseconds) override;
  int64_t GetInitialBufferDuration() override;
  int64_t GetBufferedSize() override { return engine_.GetBufferedSize(); }
  void FlushPendingAudioData() override { engine_.FlushPendingAudioData(); }

  // IMediaErrorEvent
  bool OnMediaErrorEvent(IMediaErrorEventSink* listener) override;

 private:
  void StopAndOpen(ISourceStream* stream, void* cookie, IOpenOptions* options);
  void Open(ISourceStream* stream, void* cookie, IOpenOptions* options,
            IMixStream* mixer = nullptr);

  // PlaybackEvents
  void OnPlaybackState(intptr_t cookie, PlaybackState state) override;
  void OnPlaybackNotification(intptr_t cookie, PlaybackNotification notification,
                              int64_t value) override;
  void OnVolumeLevel(int level) override;

  void TellSink(intptr_t cookie, PlaybackState state);
  void OnMediaError(intptr_t cookie, int event_type, uint32_t value1, int value2);

  ICorePlayer2Sink* const sink_;  // may be null
  const scoped_refptr<ASPManager> manager_;
  DSPConfig dsp_config_{own_unknown(), manager_};
  PlayerConfig player_config_{own_unknown(), &engine_};
  SingingControlFace singing_control_{own_unknown()};

  // They end in reverse order: the engine tells of its last stop and of errors,
  // and the spectrum's slot asks the engine.
  MediaErrorReporter::ErrorSignal::Connection errors_;
  AsyncPlaybackControl engine_{this};
  SpectrumLoop::Signal::Connection spectrum_;
};

}  // namespace playcore::core_player2
