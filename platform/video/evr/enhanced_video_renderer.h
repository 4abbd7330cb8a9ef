// The Enhanced Video Renderer: it puts each picture into its mixer, and tells a presenter
// of it and of the graph's states. It never waits for a picture's time, and draws nothing.
#pragma once

#include "platform/graph/base_renderer.h"
#include "platform/video/evr/mixer.h"
#include "platform/video/evr/presenter_services.h"

namespace video {

// The presenter is called with no lock of the mixer, the clock or the event sink held.
class EnhancedVideoRenderer
    : public zenmo::ImplementsOn<base_classes_port::BaseRenderer, IMFGetService, IMFVideoRenderer> {
 public:
  EnhancedVideoRenderer();
  ~EnhancedVideoRenderer() override;

  HRESULT GetService(const GUID& service, REFIID iid, void** out) override;
  HRESULT InitializeRenderer(IMFTransform* mixer, IMFVideoPresenter* presenter) override;

  HRESULT CheckMediaType(const MediaType* type) override;
  HRESULT SetMediaType(const MediaType* type) override;
  // Returns when the presenter has taken the picture, or at a stop or a flush.
  HRESULT Receive(IMediaSample* sample) override;
  HRESULT DoRenderSample(IMediaSample* sample) override;
  HRESULT EndOfStream() override;
  HRESULT BeginFlush() override;
  HRESULT EndFlush() override;

  HRESULT Stop() override;
  HRESULT Pause() override;
  HRESULT Run(REFERENCE_TIME start) override;

 private:
  HRESULT Tell(MFVP_MESSAGE_TYPE message) { return presenter_->ProcessMessage(message, 0); }
  // In mid-stream: a failure aborts the graph.
  HRESULT Renegotiate();
  // Returns when the streaming thread has left, and the presenter hears no more of it.
  void CutStream();

  const scoped_refptr<Mixer> mixer_ = zenmo::Make<Mixer>();
  const scoped_refptr<PresenterServices> services_ = zenmo::Make<PresenterServices>(this);
  scoped_refptr<IMFVideoPresenter> presenter_;  // there is one while it is connected
  std::atomic<bool> clock_starts_anew_{true};

  std::mutex streaming_mutex_;  // held while a picture or the end passes
  PictureType type_;
};

}  // namespace video
