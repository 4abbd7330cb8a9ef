/*
 * Opens media for hosts that give no cookie and hear of events through a window. The open calls
 * differ only in the field of the request they fill, and all end in StopAndOpen, which stops the
 * old medium, takes a cookie from the reporter and hands the request to the core. Events then come
 * back to the reporter with that cookie.
 */
#include "playcore/engine/players/older_player.h"

#include "platform/base/native_library.h"
#include "playcore/sources/memory_stream.h"

namespace playcore::older_player {

HRESULT CorePlayer::NonDelegatingQueryInterface(REFIID iid, void** out) {
  if (!out) return E_POINTER;
  // The two config faces are the older ones held by this object; singing has no older form and
  // comes from the core.
  if (iid == IDSPConfig::kIid) return Answer<IDSPConfig>(&dsp_config_, out), S_OK;
  if (iid == IPlayerConfig::kIid) return Answer<IPlayerConfig>(&player_config_, out), S_OK;
  if (iid == ISingingControl::kIid) {
    return Answer<ISingingControl>(&core_.singing_control(), out), S_OK;
  }
  return PlayerSlots::NonDelegatingQueryInterface(iid, out);
}

void CorePlayer::StopAndOpen(OpenRequest request, IOpenOptions* options) {
  Stop();
  // Taken after Stop, so the old medium is told to end before the reporter begins a new open.
  request.cookie = reporter_.BeginOpen();
  core_.Open(std::move(request), options);
}

void CorePlayer::OpenP2PStream(ILegacyP2PStream* stream, IOpenOptions* options) {
  OpenRequest request;
  request.peer_stream = stream;
  StopAndOpen(std::move(request), options);
}

void CorePlayer::OpenPath(const wchar_t* path, IOpenOptions* options) {
  OpenPathWithMixer(path, nullptr, options);
}

void CorePlayer::OpenPathWithMixer(const wchar_t* path, IMixStream* mixer, IOpenOptions* options) {
  OpenRequest request;
  // A std::wstring can't be made from null. The empty path leaves the request without a source.
  request.path = path ? path : L"";
  request.mixer = mixer;
  StopAndOpen(std::move(request), options);
}

void CorePlayer::Seek(int64_t position) {
  PlayerSlots::Seek(position);
  // Positions reported before the seek would send the host's display back, so they are dropped
  // once the seek is under way.
  reporter_.DiscardPositions();
}

bool CorePlayer::GetMediaInfoFromMemory(const void* data, int64_t size, int64_t* duration,
                                        int* bit_rate, ICodecNameSink* codec_name, int* track_count,
                                        int* sample_rate, int* channels, int* bits_per_sample) {
  if (!data || size <= 0) return false;
  // The temporary stream lives until the call returns. This interface has no room for the last two
  // results, hence the nulls.
  return GetInstantMediaInfo(zenmo::Make<MemoryStream>(data, size).get(), duration, bit_rate,
                             codec_name, track_count, sample_rate, channels, bits_per_sample,
                             nullptr, nullptr);
}

}  // namespace playcore::older_player

ZENMO_EXPORT HRESULT CreateCorePlayer(ICorePlayer** player, HWND window) {
  return player ? playcore::older_player::CorePlayer::Create(player, window) : E_POINTER;
}
ZENMO_ORDINAL(3, CreateCorePlayer)
