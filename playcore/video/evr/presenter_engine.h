// The Direct3D side of the presenter: the device for the host's window, and a pool of
// three samples, each a swap chain that the mixer draws into.
#pragma once

#include <deque>
#include <mutex>
#include <vector>

#include "common/unknown.h"
#include "platform/base/lock.h"
#include "platform/graph/filter_graph.h"
#include "platform/video/evr/evr_interfaces.h"

namespace playcore {

// Any thread may call it. The sample that was shown last stays out of the pool, for
// repaints, until the next one is shown.
//
// The pool's lock is taken inside the device's, and nothing inside the pool's.
class PresenterEngine : public zenmo::Implements<IMFVideoDeviceID, IMFVideoDisplayControl> {
 public:
  // Also answers IDirect3DDeviceManager9, once there is one.
  HRESULT NonDelegatingQueryInterface(REFIID iid, void** out) override;

  // Makes Direct3D, the device manager and a first device, unless they are there.
  HRESULT Initialize();
  // Null for none.
  void SetEventSink(scoped_refptr<IMediaEventSink> sink);

  // Whether a windowed back buffer can have the format.
  HRESULT CheckFormat(D3DFORMAT format);
  // Of the frames that follow. E_FAIL while there is a pool; any other failure leaves none.
  HRESULT CreateSamples(uint32_t width, uint32_t height, D3DFORMAT format);
  // Samples that are out are dropped when they come back.
  void ReleaseSamples();

  // Checks the device first. MF_E_SAMPLEALLOCATOR_EMPTY when all are out.
  HRESULT GetFreeSample(scoped_refptr<IMFSample>* out);
  // One that wasn't shown.
  void ReturnSample(scoped_refptr<IMFSample> sample);
  // Shows it and takes it back.
  HRESULT PresentSample(scoped_refptr<IMFSample> sample);
  // The picture that is shown, if any, as the mixer would draw it now.
  void Redraw(IMFTransform* mixer);
  // In place of the picture, which isn't repainted any more. S_FALSE without a window.
  HRESULT PaintBlack();

  // IMFVideoDeviceID
  HRESULT GetDeviceID(IID* out) override;

  // IMFVideoDisplayControl. The picture keeps the frame's aspect ratio, and is always whole.
  HRESULT SetVideoPosition(const NormalizedRect* source, const RECT* destination) override;
  HRESULT SetVideoWindow(HWND window) override;
  HRESULT RepaintVideo() override;
  HRESULT SetRenderingPrefs(DWORD flags) override { return E_NOTIMPL; }

 private:
  // All under the device's lock.
  // A failure keeps the old device.
  HRESULT CreateDevice();
  HRESULT CreateSample(const D3DPRESENT_PARAMETERS& parameters, IMFSample** out);
  HRESULT Present(IMFSample* sample);
  RECT FittedDestination() const;
  HRESULT Notify(LONG code, intptr_t parameter);

  // Replaces a lost or hung device. Any other failure aborts the graph.
  HRESULT CheckDeviceState();

  base::Lock device_lock_;
  scoped_refptr<IDirect3D9Ex> d3d_;
  scoped_refptr<IDirect3DDeviceManager9> device_manager_;
  UINT reset_token_ = 0;
  scoped_refptr<IDirect3DDevice9Ex> device_;
  scoped_refptr<IMediaEventSink> event_sink_;
  HWND window_ = nullptr;
  RECT destination_{0, 0, 1, 1};
  uint32_t video_width_ = 0;
  uint32_t video_height_ = 0;
  scoped_refptr<IMFSample> shown_;

  std::mutex pool_lock_;
  std::vector<scoped_refptr<IMFSample>> pool_;  // free or not
  std::deque<scoped_refptr<IMFSample>> free_samples_;
};

}  // namespace playcore
