/*
 * Carries a host's calls to the playback engine and the engine's news back to the host's sink. An
 * open first stops what plays, then packs stream, cookie and range into one request; the cookie
 * returns with the later events. States and positions reach the sink first and then feed the stall
 * timer and the played time, which all players of the process share. Without a sink the player
 * still works and still counts, but connects to neither errors nor spectrum.
 */
#include "playcore/engine/core_player.h"

#include <algorithm>

#include "platform/base/native_library.h"
#include "playcore/common/player_settings.h"
#include "playcore/engine/playback_statistics.h"
#include "playcore/formats/dsd/super_cd_stream.h"

namespace playcore::core_player2 {

CorePlayer::CorePlayer(ICorePlayer2Sink* sink) : sink_(sink), manager_(GetASPManager()) {
  // The two callbacks below, and OnMediaError behind the first, use sink_ without a test, so they
  // are connected only when there is one.
  if (!sink_) return;
  errors_ = MediaErrorReporter::GetInstance()->Connect(
      [this](intptr_t cookie, int event_type, uint32_t value1, int value2) {
        OnMediaError(cookie, event_type, value1, value2);
      });
  // The cookie is read at each call, so the bands carry the one that the engine holds at that
  // moment.
  spectrum_ = manager_->ConnectSpectrumSlot([this](const float** bands, int channels, int bins) {
    sink_->OnSpectrum(engine_.cookie(), bands, channels, bins);
  });
}

// The three faces named here are members, so the pointers handed out lead into this object. The
// comma drops Answer's own result and returns S_OK.
HRESULT CorePlayer::NonDelegatingQueryInterface(REFIID iid, void** out) {
  if (!out) return E_POINTER;
  if (iid == IDSPConfig2::kIid) return Answer<IDSPConfig2>(&dsp_config_, out), S_OK;
  if (iid == IPlayerConfig2::kIid) return Answer<IPlayerConfig2>(&player_config_, out), S_OK;
  if (iid == ISingingControl::kIid) return Answer<ISingingControl>(&singing_control_, out), S_OK;
  return ImplementsOn::NonDelegatingQueryInterface(iid, out);
}

// ---- Opening

void CorePlayer::StopAndOpen(ISourceStream* stream, void* cookie, IOpenOptions* options) {
  Stop();
  Open(stream, cookie, options);
}

// Without options the start, end and pitch flag keep the defaults of OpenRequest. Callers stop the
// engine first.
void CorePlayer::Open(ISourceStream* stream, void* cookie, IOpenOptions* options,
                      IMixStream* mixer) {
  OpenRequest request;
  request.stream = stream;
  request.mixer = mixer;
  request.cookie = reinterpret_cast<intptr_t>(cookie);
  if (options) {
    request.start = options->GetStartPosition();
    request.end = options->GetEndPosition();
    request.insert_pitch = options->GetPitchFilterFlag() != 0;
  }
  // Set for each open, before the request goes out; 0 without options keeps the mode of the former
  // medium from staying in force.
  engine_.SetTrackMode(options ? options->GetTrackMode() : 0);
  engine_.Open(request);
}

void CorePlayer::OpenStream(ISourceStream* stream, void* cookie, IOpenOptions* options) {
  StopAndOpen(stream, cookie, options);
}

// Without a stream the open fails, and the sink hears of it.
void CorePlayer::OpenP2PStream(ILegacyP2PStream*, void* cookie, IOpenOptions* options) {
  StopAndOpen(nullptr, cookie, options);
}

void CorePlayer::OpenStreamWithMixer(ISourceStream* stream, void* cookie, IOpenOptions* options,
                                     IMixStream* mixer) {
  Stop();
  Open(stream, cookie, options, mixer);
}

bool CorePlayer::OpenDisc(const wchar_t* path, void* cookie, IOpenOptions* options) {
  // The old medium stops before the disc is tried, so a path that can't be opened returns false
  // and leaves the player stopped, with no request sent to the engine.
  Stop();
  HRESULT result = S_OK;
  int track = options ? options->GetDiscTrackIndex() : 0;
  auto stream = zenmo::Make<SuperCDStream>(base::FilePath(path), track, nullptr, &result);
  if (FAILED(result)) return false;
  Open(stream.get(), cookie, options);
  return true;
}

// ---- Settings and questions

void CorePlayer::SetVolume(int volume) {
  // The sink hears the limited value: 250 is set and told as 200.
  volume = std::clamp(volume, 0, 200);
  engine_.SetVolume(volume);
  if (sink_) sink_->OnVolumeChanged(volume);
}

void CorePlayer::SetMute(int mute) {
  engine_.SetMute(mute != 0);
  if (sink_) sink_->OnMuteChanged(mute);
}

void CorePlayer::SetBalance(int balance) { engine_.SetBalance(std::clamp(balance, 0, 100)); }

int CorePlayer::GetPlayInfo(PlayInfo* info) {
  if (info) engine_.GetPlayInfo(info);
  return 0;
}

int CorePlayer::StartRecording(const wchar_t* path, int64_t max_duration, IUnknown* events,
                               int format, int id) {
  engine_.StartRecording(path, max_duration, events, format, id);
  return 0;
}

int CorePlayer::StopRecording(int id) {
  engine_.StopRecording(id);
  return 0;
}

// The buffer durations go to PlayerSettings and not to engine_, so one player's change is what
// another reads back.
void CorePlayer::SetBufferDuration(int milliseconds) {
  PlayerSettings::GetInstance()->SetBufferDuration(base::TimeDelta::FromMilliseconds(milliseconds));
}

int64_t CorePlayer::GetBufferDuration() {
  return PlayerSettings::GetInstance()->GetBufferDuration().InMilliseconds();
}

void CorePlayer::SetInitialBufferDuration(int milliseconds) {
  PlayerSettings::GetInstance()->SetInitialBufferDuration(
      base::TimeDelta::FromMilliseconds(milliseconds));
}

int64_t CorePlayer::GetInitialBufferDuration() {
  return PlayerSettings::GetInstance()->GetInitialBufferDuration().InMilliseconds();
}

bool CorePlayer::OnMediaErrorEvent(IMediaErrorEventSink* listener) {
  engine_.SetErrorListener(listener);
  return true;
}

// ---- What the sink hears

void CorePlayer::OnPlaybackState(intptr_t cookie, PlaybackState state) {
  if (sink_) TellSink(cookie, state);
  PlaybackStatistics* statistics = PlaybackStatistics::GetInstance();
  // A wait begins with an opening here, or with a buffering percentage in OnPlaybackNotification;
  // either of the two states below ends it.
  if (state == PlaybackState::kOpening) statistics->StartStallTimer();
  if (state == PlaybackState::kPlaying || state == PlaybackState::kBufferingDone) {
    statistics->StopStallTimer();
  }
}

void CorePlayer::TellSink(intptr_t cookie, PlaybackState state) {
  switch (state) {
    case PlaybackState::kOpening: return sink_->OnOpening(cookie);
    case PlaybackState::kOpened: return sink_->OnOpened(cookie);
    case PlaybackState::kPaused: return sink_->OnPaused(cookie);
    case PlaybackState::kPlaying: return sink_->OnPlaying(cookie);
    case PlaybackState::kStopped: return sink_->OnStopped(cookie);
    case PlaybackState::kEnded: return sink_->OnEnded(cookie);
    case PlaybackState::kBufferingDone: return sink_->OnBufferingDone(cookie);
  }
}

void CorePlayer::OnPlaybackNotification(intptr_t cookie, PlaybackNotification notification,
                                        int64_t value) {
  PlaybackStatistics* statistics = PlaybackStatistics::GetInstance();
  switch (notification) {
    case PlaybackNotification::kBufferingPercent:
      if (sink_) sink_->OnBufferingProgress(cookie, value);
      // Comes with each percentage; a timer that runs already keeps its start, so the wait counts
      // from the first one.
      statistics->StartStallTimer();
      break;
    case PlaybackNotification::kPosition:
      if (sink_) sink_->OnPosition(cookie, value);
      manager_->OnPosition(value);
      // Positions are in units of 100 ns: 15,000,000 becomes 1.5 seconds.
      statistics->AddPlayedTime(static_cast<double>(value) / 1e7);
      break;
    case PlaybackNotification::kDuration:
      if (sink_) sink_->OnDuration(cookie, value);
      break;
    case PlaybackNotification::kSystemVolume:
      if (sink_) sink_->OnSystemVolumeChanged(value);
      break;
  }
}

void CorePlayer::OnVolumeLevel(int level) { manager_->OnVolumeChanged(level); }

void CorePlayer::OnMediaError(intptr_t cookie, int event_type, uint32_t value1, int value2) {
  switch (event_type) {
    case kGeneralError: return sink_->OnGeneralError(cookie, value1, value2);
    case kNoAudioDevice: return sink_->OnNoAudioDevice();
    case kUnrecognizedMedia: return sink_->OnUnrecognizedMedia(cookie);
  }
}

}  // namespace playcore::core_player2

ZENMO_EXPORT HRESULT CreatePlayer2(ICorePlayer2** player, ICorePlayer2Sink* sink,
                                   IVideoWindowProvider*) {
  if (!player) return E_POINTER;
  auto made = zenmo::Make<playcore::core_player2::CorePlayer>(sink);
  // Without a thread the object ends with made, and *player stays as it was. Otherwise Detach
  // passes the reference to the caller, who has to release it.
  if (!made->IsRunning()) return E_OUTOFMEMORY;
  *player = made.Detach();
  return S_OK;
}

// 5: there are hosts that ask for it; it says no.
ZENMO_EXPORT bool ReservedExport5(int, int, int, int, int, int) { return false; }
ZENMO_ORDINAL(5, ReservedExport5)
