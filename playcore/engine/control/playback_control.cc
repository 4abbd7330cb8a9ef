/*
 * Builds the graph for a source, steers it through its interfaces and takes it down again. Where
 * the graph fades, pausing, seeking, stopping and the volume go through AudioFading, otherwise
 * straight to the graph or its renderer. Open and both ways to a new renderer meet in
 * PrepareRenderer, which hands on the settings kept from before. Stop puts a fading that may still
 * be at work into a list, so that the next graph needn't wait for it.
 */
#include "playcore/engine/control/playback_control.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <thread>

#include "playcore/audio/asp_manager.h"
#include "playcore/audio/mixing/pitch_transform_filter.h"
#include "playcore/common/volume_conversion.h"
#include "playcore/engine/devices/audio_output_device_list.h"
#include "playcore/engine/devices/output_device_config.h"
#include "playcore/engine/graph/channel_select.h"
#include "playcore/video/screen/video_screen_control.h"

namespace playcore {
namespace {

constexpr int kShortestFade = 600;  // milliseconds
// A fade's duration is divided by this to get the time of one level: 600 ms make 60 ms each.
constexpr int kLevels = 10;
// Until a dimmed picture has come through to the window.
constexpr std::chrono::milliseconds kDimmingTime(200);

LONG Attenuation(int volume) { return LinearToDirectShowVolume(volume * 100); }

// Rounds to whole percents, so that small differences from converting there and back don't count:
// -796 gives 40.
int Volume(LONG attenuation) {
  return static_cast<int>(std::lround(DirectShowToLinearVolume(attenuation) / 100.0));
}

bool PlaysOnNativeDevice() {
  return AudioOutputDeviceList::GetInstance()->IsNativeDevice(
      OutputDeviceConfig::GetInstance()->selected_audio_device());
}

}  // namespace

HRESULT PlaybackControl::Open(IBaseFilter* source, IMixStream* mixer, bool insert_pitch) {
  Stop();
  play_info_ = {};
  auto builder = std::make_unique<PlaybackGraphBuilder>();
  HRESULT result =
      mixer ? builder->BuildWithMixRenderer(source, GetASPManager(), mixer, nullptr, insert_pitch)
            : builder->Build(source, GetASPManager(), insert_pitch);
  if (FAILED(result)) return result;
  // Asked of the local builder: if the graph can't seek, it goes away with the builder, and the
  // members stay empty as Stop has left them.
  seeking_ = zenmo::Query<IMediaSeeking>(builder->graph());
  if (!seeking_) return E_NOINTERFACE;
  builder->GetPlayInfo(&play_info_);
  // Has to come before the settings below, which find their filters through builder_.
  builder_ = std::move(builder);
  SetPitch(pitch_);
  // A picture would have to fade together with the sound.
  PrepareRenderer(/*fades=*/!builder_->HasVideoRenderer());
  // Gives the AudioFading that was just made its intervals, so it must follow PrepareRenderer.
  EnableAudioFading(fading_enabled_);
  return S_OK;
}

scoped_refptr<IMediaControl> PlaybackControl::control() const {
  return zenmo::Query<IMediaControl>(graph());
}

scoped_refptr<IBasicAudio> PlaybackControl::renderer() const {
  return builder_ ? builder_->Find<IBasicAudio>(kAudioRenderer) : nullptr;
}

// ---- Playing

HRESULT PlaybackControl::Run() {
  if (!seeking_) return E_UNEXPECTED;
  // A dark picture would stay until the next one.
  VideoScreenControl* screen = builder_->GetVideoScreenControl();
  if (screen && screen->SupportsDimming()) screen->SetDimmed(false);
  if (fading_) fading_->FadeIn();
  const HRESULT result = control()->Run();
  // With a fade, the graph's own result is dropped.
  return fading_ ? S_OK : result;
}

HRESULT PlaybackControl::Pause() {
  if (!fading_) return PauseGraph();
  fading_->Pause();
  return S_OK;
}

HRESULT PlaybackControl::PauseGraph() { return builder_ ? control()->Pause() : E_UNEXPECTED; }

HRESULT PlaybackControl::Stop() {
  HRESULT result = S_OK;
  if (fading_) {
    // A native device is free for the next graph only when this one has stopped.
    fading_->Stop(!PlaysOnNativeDevice());
    // Kept alive here to finish its fade after builder_ is gone. One that has already stopped is
    // dropped by the next line; the others go at a later Stop or in CutFadesShort.
    last_fades_.push_back(std::move(fading_));
    std::erase_if(last_fades_, [](const auto& fading) { return fading->has_stopped(); });
  } else if (builder_) {
    result = control()->Stop();
    // Others may hold the graph for a while, and the next one may need the same card.
    builder_->RemoveAudioRenderer();
  }
  seeking_ = nullptr;
  builder_ = nullptr;
  return result;
}

void PlaybackControl::CutFadesShort() {
  for (const auto& fading : last_fades_) fading->Stop(/*fade=*/false);
  last_fades_.clear();
}

void PlaybackControl::HoldOutput(bool hold) {
  VideoScreenControl* screen = builder_ ? builder_->GetVideoScreenControl() : nullptr;
  if (!screen) return;
  if (screen->SupportsDimming()) {
    screen->SetDimmed(hold);
    if (hold) std::this_thread::sleep_for(kDimmingTime);
  } else {
    // A renderer that can't dim shows its current picture as a still image instead; null takes
    // that away again.
    screen->SetStillImage(hold ? screen->CaptureCurrentImage() : nullptr);
  }
}

// ---- Positions

HRESULT PlaybackControl::Seek(int64_t position) {
  // A negative position doesn't start a fade; the graph itself answers for it.
  if (!fading_ || position < 0) return SeekGraph(position);
  fading_->Seek(position);
  return S_OK;
}

HRESULT PlaybackControl::SeekGraph(int64_t position) {
  if (!seeking_) return E_UNEXPECTED;
  return seeking_->SetPositions(&position, AM_SEEKING_AbsolutePositioning, nullptr,
                                AM_SEEKING_NoPositioning);
}

HRESULT PlaybackControl::SetEnd(int64_t position) {
  if (!seeking_) return E_UNEXPECTED;
  return seeking_->SetPositions(nullptr, AM_SEEKING_NoPositioning, &position,
                                AM_SEEKING_AbsolutePositioning);
}

HRESULT PlaybackControl::GetPosition(int64_t* position) {
  if (!seeking_) return E_UNEXPECTED;
  // Read before the graph's position. If the seek were carried out between the two calls, the
  // other order could give the old position with no target to replace it.
  const std::optional<int64_t> target = fading_ ? fading_->pending_seek() : std::nullopt;
  const HRESULT result = seeking_->GetCurrentPosition(position);
  if (target) *position = *target;
  return result;
}

// Seeks to where the graph already is, as a seek makes it flush. It uses SeekGraph because Seek
// would fade first.
void PlaybackControl::FlushQueuedSound() {
  int64_t position = -1;
  if (!seeking_ || FAILED(seeking_->GetCurrentPosition(&position)) || position < 0) return;
  SeekGraph(position);
}

// ---- Sound

HRESULT PlaybackControl::SelectAudioTrack(int track) {
  if (!builder_) return E_FAIL;
  // A stream selector goes before the channel selector. It gets stream 0 for track 0 and stream 1
  // for any other.
  if (auto tracks = builder_->Find<IAMStreamSelect>(kStreamSelector)) {
    return tracks->Enable(track != 0, 0);
  }
  auto channels = builder_->Find<IChannelSelect>(kChannelSelector);
  return channels ? channels->SetChannel(track == 0) : VFW_E_NOT_FOUND;
}

void PlaybackControl::PrepareRenderer(bool fades) {
  // Replaced before the volume is set, because SetVolume goes through fading_ when there is one
  // and to the renderer when not.
  fading_ = fades ? AudioFading::Create(renderer().get()) : nullptr;
  SetVolume(volume_);
  SetBalance(balance_);
}

void PlaybackControl::SetVolume(int volume) {
  volume_ = volume;
  if (fading_) {
    fading_->SetVolume(Attenuation(volume));
  } else if (auto audio = renderer()) {
    audio->put_Volume(Attenuation(volume));
  }
}

void PlaybackControl::SetBalance(int balance) {
  balance_ = balance;
  // Maps 0, 50 and 100 to -10000, 0 and 10000, the range of IBasicAudio.
  if (auto audio = renderer()) audio->put_Balance(balance * 200 - 10000);
}

void PlaybackControl::SetPitch(int pitch) {
  pitch_ = pitch;
  if (auto config = builder_ ? builder_->GetPitchConfig() : nullptr) config->SetPitch(pitch);
}

std::optional<int> PlaybackControl::GetForeignVolume() const {
  // During a fade the renderer is meant to be at the fade's level, not at volume_; compared with
  // volume_, each fade would look like somebody else's change.
  const int own = Volume(fading_ ? fading_->level() : Attenuation(volume_));
  LONG level = 0;
  auto audio = renderer();
  if (!audio || FAILED(audio->get_Volume(&level)) || Volume(level) == own) return std::nullopt;
  return Volume(level);
}

// ---- Fades

void PlaybackControl::SetFadingDuration(int fade_in, int fade_out) {
  fade_in_duration_ = std::max(fade_in, kShortestFade);
  fade_out_duration_ = std::max(fade_out, kShortestFade);
  if (fading_) fading_->SetIntervals(fade_in_duration_ / kLevels, fade_out_duration_ / kLevels);
}

void PlaybackControl::EnableAudioFading(bool enabled) {
  fading_enabled_ = enabled;
  if (!fading_) return;
  fading_->SetIntervals((enabled ? fade_in_duration_ : kShortestFade) / kLevels,
                        (enabled ? fade_out_duration_ : kShortestFade) / kLevels);
}

void PlaybackControl::EndFading() {
  if (fading_) fading_->Finish();
  fading_ = nullptr;
}

// ---- Another renderer

PlaybackControl::Recovery PlaybackControl::RecoverAudioRenderer() {
  // The caller tries again and again: this leaves others their turn.
  std::this_thread::sleep_for(std::chrono::milliseconds(1));
  // A graph with a picture isn't recovered here; the caller gets kHopeless and the graph is left
  // as it was.
  if (!builder_ || builder_->HasVideoRenderer()) return Recovery::kHopeless;
  EndFading();
  control()->Stop();
  if (FAILED(builder_->ReconnectAudioRenderer())) return Recovery::kHopeless;
  // Without a fading, the volume goes straight to the new renderer.
  PrepareRenderer(/*fades=*/false);
  int64_t position = 0;
  seeking_->GetCurrentPosition(&position);
  if (SUCCEEDED(control()->Run())) return Recovery::kWorked;
  // Each attempt would take the position a little further.
  control()->Stop();
  // Back to the position read before Run, so that the next attempt starts from the same place.
  SeekGraph(position);
  return Recovery::kFailed;
}

bool PlaybackControl::ResetAudioRenderer(bool run) {
  // Leaves the graph untouched when there is no renderer to replace.
  if (!builder_ || !builder_->Find<IBaseFilter>(kAudioRenderer)) return false;
  PauseGraph();
  EndFading();
  control()->Stop();
  if (FAILED(builder_->ReconnectAudioRenderer())) return false;
  // Unlike a recovery, this gives a graph without a picture a new fading for its new renderer.
  PrepareRenderer(/*fades=*/!builder_->HasVideoRenderer());
  // In a stopped graph a wait for data would never end.
  if (!run) PauseGraph();
  // When not asked to run, the answer is false even though the move has worked.
  return run && SUCCEEDED(control()->Run());
}

scoped_refptr<IBufferingControl> PlaybackControl::GetBufferingControl() const {
  return builder_ ? builder_->Find<IBufferingControl>(kMediaSplitter) : nullptr;
}

}  // namespace playcore
