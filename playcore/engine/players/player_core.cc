/*
 * Wires the engine to its listener, the sound processing, the statistics and the singing control.
 * A state or notification goes first to the listener, whose answer decides whether the statistics
 * see it; a volume level goes to the manager and then to the singing control. Open fills in the
 * request and sets the track mode before the engine gets the request.
 */
#include "playcore/engine/players/player_core.h"

#include <functional>

#include "playcore/engine/control/playback_statistics.h"

namespace playcore {

// engine_ is declared after the members that take its address or read it through a lambda. They
// may keep these while being built, but not use them yet.
PlayerCore::PlayerCore(IUnknown* player, PlayerListener* listener, base::Closure flush_for_singer)
    : listener_(listener),
      manager_(GetASPManager()),
      dsp_config_(player, manager_),
      player_config_(player, &engine_),
      singing_control_(
          player, [this] { return engine_.volume(); }, std::move(flush_for_singer)) {
  // Connected in the body, when every member exists: a callback that comes at once finds the
  // engine built.
  errors_ = MediaErrorReporter::GetInstance()->Connect(
      std::bind_front(&PlayerListener::OnMediaError, listener_));
  spectrum_ = manager_->ConnectSpectrumSlot([this](const float** bands, int channels, int bins) {
    listener_->OnSpectrum(engine_.cookie(), bands, channels, bins);
  });
}

// The controller's flush callback calls the engine, which goes before the face.
PlayerCore::~PlayerCore() { singing_control_.DestroySingingControl(); }

void PlayerCore::Open(OpenRequest request, IOpenOptions* options) {
  // Null options leave start, end and insert_pitch as the caller set them.
  if (options) {
    request.start = options->GetStartPosition();
    request.end = options->GetEndPosition();
    request.insert_pitch = options->GetPitchFilterFlag() != 0;
  }
  // Set for each open, so the mode of an earlier one doesn't carry over.
  engine_.SetTrackMode(options ? options->GetTrackMode() : 0);
  engine_.Open(request);
}

void PlayerCore::OnPlaybackState(intptr_t cookie, PlaybackState state) {
  if (!listener_->OnState(cookie, state)) return;
  PlaybackStatistics* statistics = PlaybackStatistics::GetInstance();
  if (state == PlaybackState::kOpening) statistics->StartStallTimer();
  if (state == PlaybackState::kPlaying || state == PlaybackState::kBufferingDone) {
    statistics->StopStallTimer();
  }
}

void PlayerCore::OnPlaybackNotification(intptr_t cookie, PlaybackNotification notification,
                                        int64_t value) {
  const bool counts = listener_->OnNotification(cookie, notification, value);
  if (!counts) return;
  PlaybackStatistics* statistics = PlaybackStatistics::GetInstance();
  if (notification == PlaybackNotification::kBufferingPercent) statistics->StartStallTimer();
  if (notification == PlaybackNotification::kPosition) {
    statistics->AddPlayedTime(static_cast<double>(value) / 1e7);
  }
}

void PlayerCore::OnVolumeLevel(int level) {
  manager_->OnVolumeChanged(level);
  singing_control_.OnMusicVolumeChanged(level);
}

}  // namespace playcore
