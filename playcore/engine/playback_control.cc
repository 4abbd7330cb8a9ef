/*
 * Builds, drives and drops one filter graph. Open lets go of the old graph first and keeps the new
 * builder only once the steps that can fail have worked, so a graph is held whole or not at all.
 * Run, Pause and Stop query the graph for its control at each call, while seeks and positions use
 * the interface that Open kept. Volume, balance and track go straight to a filter found by name
 * and aren't remembered, so they have to be set again after the next Open.
 */
#include "playcore/engine/playback_control.h"

#include "playcore/audio/asp_manager.h"
#include "playcore/common/volume_conversion.h"

namespace playcore {

HRESULT PlaybackControl::Open(IBaseFilter* source) {
  Stop();
  play_info_ = {};
  auto builder = std::make_unique<PlaybackGraphBuilder>();
  HRESULT result = builder->Build(source, GetASPManager());
  if (FAILED(result)) return result;
  // The builder is still local here, so an early return destroys the graph with it, and seeking_
  // is null again.
  seeking_ = zenmo::Query<IMediaSeeking>(builder->graph());
  if (!seeking_) return E_NOINTERFACE;
  builder->GetPlayInfo(&play_info_);
  builder_ = std::move(builder);
  return S_OK;
}

HRESULT PlaybackControl::Run() {
  auto control = zenmo::Query<IMediaControl>(graph());
  return control ? control->Run() : E_UNEXPECTED;
}

HRESULT PlaybackControl::Pause() {
  auto control = zenmo::Query<IMediaControl>(graph());
  return control ? control->Pause() : E_UNEXPECTED;
}

HRESULT PlaybackControl::Stop() {
  auto control = zenmo::Query<IMediaControl>(graph());
  HRESULT result = control ? control->Stop() : S_OK;
  // The interface belongs to the graph, so it is released before the builder that holds the graph.
  seeking_ = nullptr;
  builder_ = nullptr;
  return result;
}

HRESULT PlaybackControl::Seek(int64_t position) {
  if (!seeking_) return E_UNEXPECTED;
  // The stop position is left alone, so an end given to SetEnd outlasts a seek.
  return seeking_->SetPositions(&position, AM_SEEKING_AbsolutePositioning, nullptr,
                                AM_SEEKING_NoPositioning);
}

HRESULT PlaybackControl::SetEnd(int64_t position) {
  if (!seeking_) return E_UNEXPECTED;
  return seeking_->SetPositions(nullptr, AM_SEEKING_NoPositioning, &position,
                                AM_SEEKING_AbsolutePositioning);
}

HRESULT PlaybackControl::GetPosition(int64_t* position) {
  return seeking_ ? seeking_->GetCurrentPosition(position) : E_UNEXPECTED;
}

HRESULT PlaybackControl::SelectAudioTrack(int track) {
  if (!builder_) return E_FAIL;
  // The index is 0 for track 0 and 1 for other values: track 3 asks for the same stream as track
  // 1.
  auto selector = builder_->Find<IAMStreamSelect>(kStreamSelector);
  return selector ? selector->Enable(track != 0, 0) : E_FAIL;
}

void PlaybackControl::SetVolume(int volume) {
  if (!builder_) return;
  if (auto audio = builder_->Find<IBasicAudio>(kAudioRenderer)) {
    audio->put_Volume(LinearToDirectShowVolume(volume * 100));
  }
}

void PlaybackControl::SetBalance(int balance) {
  if (!builder_) return;
  if (auto audio = builder_->Find<IBasicAudio>(kAudioRenderer)) {
    // Maps 0, 50 and 100 to -10000, 0 and 10000, DirectShow's range from left to right.
    audio->put_Balance(balance * 200 - 10000);
  }
}

scoped_refptr<IBufferingControl> PlaybackControl::GetBufferingControl() const {
  return builder_ ? builder_->Find<IBufferingControl>(kMediaSplitter) : nullptr;
}

}  // namespace playcore
