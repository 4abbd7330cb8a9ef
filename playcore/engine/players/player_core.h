// All that the two kinds of player object share: the engine, its connections to the
// sound's processing and the error reporter, the statistics, and the faces.
#pragma once

#include "playcore/audio/dsp_config.h"
#include "playcore/common/media_error_reporter.h"
#include "playcore/engine/control/async_playback_control.h"
#include "playcore/engine/players/player_config.h"
#include "playcore/engine/singing/singing_control_face.h"
#include "playcore/engine/thread_owner_guard.h"
#include "playcore/include/core_player.h"

namespace playcore {

// How a player tells its host. The threads are those of ICorePlayer2Sink.
class PlayerListener {
 public:
  // Both answer false for an event that is out of date: no statistics count it.
  virtual bool OnState(intptr_t cookie, PlaybackState state) = 0;
  virtual bool OnNotification(intptr_t cookie, PlaybackNotification notification,
                              int64_t value) = 0;
  virtual void OnSpectrum(intptr_t cookie, const float** bands, int channels, int bins) = 0;
  virtual void OnMediaError(intptr_t cookie, int event_type, uint32_t value1, int value2) = 0;

 protected:
  ~PlayerListener() = default;
};

// The last member of its player: the listener is called until it has been destroyed,
// and a host may then still call the player.
class PlayerCore : private PlaybackEvents {
 public:
  // `player` answers for the faces. `flush_for_singer`, which may be empty, is the flush
  // callback of SingingControl.
  PlayerCore(IUnknown* player, PlayerListener* listener, base::Closure flush_for_singer);
  ~PlayerCore();

  // Completes the request from `options`, which may be null, and opens it.
  void Open(OpenRequest request, IOpenOptions* options);

  AsyncPlaybackControl& engine() { return engine_; }
  DSPConfig& dsp_config() { return dsp_config_; }
  PlayerConfig& player_config() { return player_config_; }
  SingingControlFace& singing_control() { return singing_control_; }

 private:
  // PlaybackEvents
  void OnPlaybackState(intptr_t cookie, PlaybackState state) override;
  void OnPlaybackNotification(intptr_t cookie, PlaybackNotification notification,
                              int64_t value) override;
  void OnVolumeLevel(int level) override;

  ThreadOwnerGuard guard_;
  PlayerListener* const listener_;
  const scoped_refptr<ASPManager> manager_;
  DSPConfig dsp_config_;
  PlayerConfig player_config_;
  SingingControlFace singing_control_;

  // They end in reverse order: the engine tells of its last stop and of errors,
  // and the spectrum's slot asks the engine.
  MediaErrorReporter::ErrorSignal::Connection errors_;
  AsyncPlaybackControl engine_{this};
  SpectrumLoop::Signal::Connection spectrum_;
};

}  // namespace playcore
