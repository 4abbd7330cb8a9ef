// The base of the video renderers that show each picture at its time.
#pragma once

#include "platform/graph/base_renderer.h"
#include "platform/video/pixels/picture_type.h"

namespace video {

// A paused renderer shows the picture that it holds. A running one leaves out those whose
// time is over, rather than fall behind, but shows a few each second even then.
class TimedRenderer : public base_classes_port::BaseRenderer {
 public:
  explicit TimedRenderer(REFCLSID clsid)
      : BaseRenderer(clsid, "Video renderer", nullptr, nullptr) {}

  HRESULT SetMediaType(const MediaType* type) override;
  HRESULT Receive(IMediaSample* sample) override;
  HRESULT DoRenderSample(IMediaSample* sample) override;
  void OnSampleHeld(IMediaSample* sample) override;
  HRESULT BeginFlush() override;
  HRESULT Stop() override;

 protected:
  // Pictures of this type follow. A failure refuses it.
  virtual HRESULT Prepare(const PictureType& type) = 0;
  // On the streaming thread.
  virtual void Show(const Picture& picture) = 0;

  // Any thread. False when none has been shown since the start or the last flush, and
  // none comes within 200 ms.
  bool WaitForPicture();

 private:
  bool IsLate(IMediaSample* sample);
  HRESULT ShowSample(IMediaSample* sample);

  base::WaitableEvent has_picture_{true, false};
  // The streaming thread's own.
  PictureType type_;
  bool sample_shown_ = false;
  base::TimeTicks last_shown_;
};

}  // namespace video
