// The player object that a host gets: a thin front of the playback engine.
//
// It turns calls into commands of the engine, and what its PlayerCore tells into calls
// of the host's sink.
#pragma once

#include "playcore/engine/graph/video_window_lookup.h"
#include "playcore/engine/players/player_slots.h"
#include "playcore/include/core_player.h"

namespace playcore::core_player2 {

// Overrides the slots that need the sink, a cookie or the engine's pitch and buffers; the rest of
// the interface comes from PlayerSlots. PlayerListener is a private base, so that outside code
// can't feed events in through a player, while core_ gets the pointer from inside.
class CorePlayer : public PlayerSlots<CorePlayer, ICorePlayer2, IMediaErrorEvent>,
                   private PlayerListener {
 public:
  CorePlayer(ICorePlayer2Sink* sink, IVideoWindowProvider* video_provider)
      : sink_(sink), video_window_source_(video_provider) {}

  PlayerCore& core() { return core_; }

  HRESULT NonDelegatingQueryInterface(REFIID iid, void** out) override;

  // ICorePlayer2
  void OpenP2PStream(ILegacyP2PStream* stream, void* cookie, IOpenOptions* options) override;
  void OpenStream(ISourceStream* stream, void* cookie, IOpenOptions* options) override;
  bool OpenDisc(const wchar_t* path, void* cookie, IOpenOptions* options) override;
  void OpenStreamWithMixer(ISourceStream* stream, void* cookie, IOpenOptions* options,
                           IMixStream* mixer) override;
  // Volume and mute are overridden to tell the sink after the base has done the work.
  void SetVolume(int volume) override;
  void SetMute(int mute) override;
  // Goes right to the engine, and unlike the volume it isn't reported to the sink.
  void SetPitch(int pitch) override { engine().SetPitch(pitch); }
  int GetPitch() override { return engine().pitch(); }
  void SetInitialBufferDuration(int milliseconds) override;
  int64_t GetInitialBufferDuration() override;
  int64_t GetBufferedSize() override { return engine().GetBufferedSize(); }
  void FlushPendingAudioData() override { engine().FlushPendingAudioData(); }

  // IMediaErrorEvent
  bool OnMediaErrorEvent(IMediaErrorEventSink* listener) override;

 private:
  // PlayerListener
  bool OnState(intptr_t cookie, PlaybackState state) override;
  // The meaning of value follows the notification: a percentage, a position, a duration or a
  // volume.
  bool OnNotification(intptr_t cookie, PlaybackNotification notification, int64_t value) override;
  void OnSpectrum(intptr_t cookie, const float** bands, int channels, int bins) override;
  void OnMediaError(intptr_t cookie, int event_type, uint32_t value1, int value2) override;

  // A plain pointer that holds no reference, so the sink has to outlive the player.
  ICorePlayer2Sink* const sink_;  // may be null
  const VideoWindowSource video_window_source_;
  // Stands last, so it is built after sink_ and destroyed before it, and its events find the sink
  // in place. The lambda gives the singing part the same flush that hosts reach by
  // FlushPendingAudioData; it captures this, so core_ must not leave the object.
  PlayerCore core_{own_unknown(), this, [this] { engine().FlushPendingAudioData(); }};
};

}  // namespace playcore::core_player2
