/*
 * Turns a host's calls into open requests and settings, and engine events into calls of the host's
 * sink. The open calls first stop what plays, then pack source and cookie into an OpenRequest for
 * the PlayerCore. That cookie returns with the events, where OnState, OnNotification and
 * OnMediaError pick the sink's method by the kind of event. The sink may be null, so it is tested
 * before each use. The exported function at the end makes the object.
 */
#include "playcore/engine/players/core_player.h"

#include "platform/base/native_library.h"
#include "playcore/formats/dsd/super_cd_stream.h"
#include "playcore/sources/cd/cd_stream.h"
#include "playcore/video/screen/video_screen_control_registry.h"

namespace playcore::core_player2 {
namespace {

// The cookie is only carried as a number and never dereferenced, so a host may pass a value that
// is no pointer. Start and end keep their 0, which plays the whole medium.
OpenRequest MakeRequest(ISourceStream* stream, void* cookie) {
  OpenRequest request;
  request.stream = stream;
  request.cookie = reinterpret_cast<intptr_t>(cookie);
  return request;
}

}  // namespace

HRESULT CorePlayer::NonDelegatingQueryInterface(REFIID iid, void** out) {
  if (!out) return E_POINTER;
  // The faces handed out are parts of core_, not objects of their own. The comma drops what Answer
  // yields and returns S_OK.
  if (iid == IDSPConfig2::kIid) return Answer<IDSPConfig2>(&core_.dsp_config(), out), S_OK;
  if (iid == IPlayerConfig2::kIid) return Answer<IPlayerConfig2>(&core_.player_config(), out), S_OK;
  if (iid == ISingingControl::kIid) {
    return Answer<ISingingControl>(&core_.singing_control(), out), S_OK;
  }
  return PlayerSlots::NonDelegatingQueryInterface(iid, out);
}

// ---- Opening

void CorePlayer::OpenStream(ISourceStream* stream, void* cookie, IOpenOptions* options) {
  Stop();
  core_.Open(MakeRequest(stream, cookie), options);
}

void CorePlayer::OpenP2PStream(ILegacyP2PStream* stream, void* cookie, IOpenOptions* options) {
  Stop();
  // The stream stays null, so the peer's stream is the one source that is set.
  OpenRequest request = MakeRequest(nullptr, cookie);
  request.peer_stream = stream;
  core_.Open(std::move(request), options);
}

void CorePlayer::OpenStreamWithMixer(ISourceStream* stream, void* cookie, IOpenOptions* options,
                                     IMixStream* mixer) {
  Stop();
  OpenRequest request = MakeRequest(stream, cookie);
  request.mixer = mixer;
  core_.Open(std::move(request), options);
}

// Tries the disc as a CD first and as a Super CD when that fails; the second attempt overwrites
// result, so false needs both to fail. The old playback has ended even then, since Stop comes
// before the checks. True means that a stream was made and handed on; how the open went is told to
// the sink.
bool CorePlayer::OpenDisc(const wchar_t* path, void* cookie, IOpenOptions* options) {
  Stop();
  if (!path) return false;
  HRESULT result = S_OK;
  const base::FilePath disc(path);
  scoped_refptr<ISourceStream> stream = zenmo::Make<CDStream>(disc, nullptr, &result);
  if (FAILED(result)) {
    // The track is needed for the second kind of disc only; without options it is 0.
    const int track = options ? options->GetDiscTrackIndex() : 0;
    stream = zenmo::Make<SuperCDStream>(disc, track, nullptr, &result);
  }
  if (FAILED(result)) return false;
  core_.Open(MakeRequest(stream.get(), cookie), options);
  return true;
}

// ---- Settings and questions

void CorePlayer::SetVolume(int volume) {
  PlayerSlots::SetVolume(volume);
  // The sink hears the volume as read back from the player, after the base has dealt with it, and
  // not the argument.
  if (sink_) sink_->OnVolumeChanged(GetVolume());
}

void CorePlayer::SetMute(int mute) {
  PlayerSlots::SetMute(mute);
  if (sink_) sink_->OnMuteChanged(mute);
}

void CorePlayer::SetInitialBufferDuration(int milliseconds) {
  // Kept in settings that all players of the process share, so a value set through one player is
  // what another one reads.
  PlayerSettings::GetInstance()->SetInitialBufferDuration(
      base::TimeDelta::FromMilliseconds(milliseconds));
}

int64_t CorePlayer::GetInitialBufferDuration() {
  return PlayerSettings::GetInstance()->GetInitialBufferDuration().InMilliseconds();
}

// A null listener is passed on like another, and the answer is true either way.
bool CorePlayer::OnMediaErrorEvent(IMediaErrorEventSink* listener) {
  engine().SetErrorListener(listener);
  return true;
}

// ---- What the sink hears

bool CorePlayer::OnState(intptr_t cookie, PlaybackState state) {
  if (!sink_) return true;
  switch (state) {
    case PlaybackState::kOpening: sink_->OnOpening(cookie); break;
    case PlaybackState::kOpened: sink_->OnOpened(cookie); break;
    case PlaybackState::kPaused: sink_->OnPaused(cookie); break;
    case PlaybackState::kPlaying: sink_->OnPlaying(cookie); break;
    case PlaybackState::kStopped: sink_->OnStopped(cookie); break;
    case PlaybackState::kEnded: sink_->OnEnded(cookie); break;
    case PlaybackState::kBufferingDone: sink_->OnBufferingDone(cookie); break;
  }
  return true;
}

bool CorePlayer::OnNotification(intptr_t cookie, PlaybackNotification notification, int64_t value) {
  if (!sink_) return true;
  switch (notification) {
    case PlaybackNotification::kBufferingPercent: sink_->OnBufferingProgress(cookie, value); break;
    case PlaybackNotification::kPosition: sink_->OnPosition(cookie, value); break;
    case PlaybackNotification::kDuration: sink_->OnDuration(cookie, value); break;
    // The system's volume belongs to no open, so the cookie is left out.
    case PlaybackNotification::kSystemVolume: sink_->OnSystemVolumeChanged(value); break;
  }
  return true;
}

void CorePlayer::OnSpectrum(intptr_t cookie, const float** bands, int channels, int bins) {
  // The band pointers go through as they came; no copy is made here.
  if (sink_) sink_->OnSpectrum(cookie, bands, channels, bins);
}

void CorePlayer::OnMediaError(intptr_t cookie, int event_type, uint32_t value1, int value2) {
  if (!sink_) return;
  // Only a general error carries its two values to the sink. Event types without a case here are
  // dropped silently.
  switch (event_type) {
    case kGeneralError: return sink_->OnGeneralError(cookie, value1, value2);
    case kNoAudioDevice: return sink_->OnNoAudioDevice();
    case kUnrecognizedMedia: return sink_->OnUnrecognizedMedia(cookie);
  }
}

}  // namespace playcore::core_player2

ZENMO_EXPORT HRESULT CreatePlayer2(ICorePlayer2** player, ICorePlayer2Sink* sink,
                                   IVideoWindowProvider* video_provider) {
  if (!player) return E_POINTER;
  // The flag is global to the process and is cleared before the player exists. A call that fails
  // for a null pointer leaves it as it was.
  playcore::g_forward_nc_destroy = false;
  return playcore::core_player2::CorePlayer::Create(player, sink, video_provider);
}

// 5: there are hosts that ask for it; it says no.
ZENMO_EXPORT bool ReservedExport5(int, int, int, int, int, int) { return false; }
ZENMO_ORDINAL(5, ReservedExport5)
