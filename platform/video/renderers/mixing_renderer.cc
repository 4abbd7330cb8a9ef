/*
 * Routes the pictures of a YUV stream, and a host's window calls, to whoever draws them.
 * SetRenderingMode picks the route before the connection, and in a renderless mode an allocator
 * must be advised before Prepare accepts a type. From then on feeder_ decides: if it is set, it is
 * connected, started, fed and stopped along with the filter, else the base class draws on the
 * canvas. control() makes the same choice for the IVMRWindowlessControl calls.
 */
#include "platform/video/renderers/mixing_renderer.h"

namespace video {

MixingRenderer::MixingRenderer(VmrVersion version)
    : ImplementsOn(version == VmrVersion::k9 ? CLSID_VideoMixingRenderer9
                                             : CLSID_VideoMixingRenderer),
      version_(version) {}

MixingRenderer::~MixingRenderer() {
  if (feeder_) feeder_->ReleaseAllocator();
}

HRESULT MixingRenderer::NonDelegatingQueryInterface(REFIID iid, void** out) {
  if (!out) return E_POINTER;
  *out = nullptr;
  const bool windowed = mode_ == VMRMode_Windowed;
  if (iid == IidOf<IVMRFilterConfig>(version_)) {
    Answer<IVMRFilterConfig>(this, out);
  } else if (iid == IidOf<IVMRWindowlessControl>(version_)) {
    // The forwarding methods use control() unchecked, so the interface is handed out only when
    // there is something to forward to.
    if (!windowed && control()) Answer<IVMRWindowlessControl>(this, out);
  } else if (iid == IVMRAspectRatioControl::kIid) {
    if (version_ == VmrVersion::k7) Answer<IVMRAspectRatioControl>(this, out);
  } else if (iid == IVMRSurfaceAllocatorNotify::kIid) {
    if (mode_ == VMRMode_Renderless && !feeder_) Answer<IVMRSurfaceAllocatorNotify>(this, out);
  } else if (iid == IVMRSurfaceAllocatorNotify9::kIid) {
    if (feeder_) Answer<IVMRSurfaceAllocatorNotify9>(feeder_.get(), out);
  } else {
    // Passing over WindowedRenderer's answer hides the interfaces of a window that
    // SetRenderingMode has closed.
    return windowed ? WindowedRenderer::NonDelegatingQueryInterface(iid, out)
                    : TimedRenderer::NonDelegatingQueryInterface(iid, out);
  }
  return *out ? S_OK : E_NOINTERFACE;
}

HRESULT MixingRenderer::SetRenderingMode(VMRMode mode) {
  // The mode leaves VMRMode_Windowed at most once. Asking for VMRMode_Windowed itself changes
  // nothing and keeps the choice open.
  if (mode_ != VMRMode_Windowed || input()->IsConnected()) return VFW_E_WRONG_STATE;
  mode_ = mode;
  if (mode == VMRMode_Windowed) return S_OK;
  CloseWindow();
  if (mode == VMRMode_Renderless && version_ == VmrVersion::k9) {
    feeder_ = zenmo::Make<SurfaceFeeder>();
  } else {
    lacks_allocator_ = mode == VMRMode_Renderless;
  }
  return S_OK;
}

HRESULT MixingRenderer::AdviseSurfaceAllocator(uintptr_t, IVMRSurfaceAllocator* allocator) {
  auto* canvas = dynamic_cast<VideoCanvas*>(allocator);
  if (!canvas) return E_INVALIDARG;
  // The cast comes first, so a foreign allocator doesn't use up the one turn. The exchange then
  // clears the flag, and a second call fails, as does one in a mode that never set it.
  if (!std::exchange(lacks_allocator_, false)) return VFW_E_WRONG_STATE;
  canvas_ = canvas;
  return S_OK;
}

// ---- The stream

HRESULT MixingRenderer::CheckMediaType(const MediaType* type) {
  return PictureType::ReadYuv(*type) ? S_OK : VFW_E_TYPE_NOT_ACCEPTED;
}

HRESULT MixingRenderer::Prepare(const PictureType& type) {
  if (lacks_allocator_) return VFW_E_NO_ALLOCATOR;
  return feeder_ ? feeder_->Connect(type) : WindowedRenderer::Prepare(type);
}

HRESULT MixingRenderer::BreakConnect() {
  if (feeder_) feeder_->Disconnect();
  return S_OK;
}

HRESULT MixingRenderer::Pause() {
  // Only the step from stopped starts the presenter, not a pause while running. It comes before
  // the base call, so a presenter that can't start leaves the filter stopped.
  const bool starts = IsStopped() && input()->IsConnected();
  const HRESULT result = starts && feeder_ ? feeder_->StartPresenting() : S_OK;
  return FAILED(result) ? result : WindowedRenderer::Pause();
}

HRESULT MixingRenderer::Stop() {
  // Read before the base call, which changes the state.
  const bool stops = !IsStopped() && input()->IsConnected();
  const HRESULT result = WindowedRenderer::Stop();
  if (stops && feeder_) feeder_->StopPresenting();
  return result;
}

void MixingRenderer::Show(const Picture& picture) {
  if (feeder_) return feeder_->Present(picture);
  WindowedRenderer::Show(picture);
}

// ---- IVMRWindowlessControl

IVMRWindowlessControl* MixingRenderer::control() const {
  return feeder_ ? feeder_->windowless_control() : canvas_.get();
}

HRESULT MixingRenderer::GetNativeVideoSize(LONG* width, LONG* height, LONG* aspect_x,
                                           LONG* aspect_y) {
  return control()->GetNativeVideoSize(width, height, aspect_x, aspect_y);
}

HRESULT MixingRenderer::SetVideoPosition(const RECT* source, const RECT* destination) {
  return control()->SetVideoPosition(source, destination);
}

// Also reached through IVMRAspectRatioControl, which only a VMR-7 answers. That one never has a
// feeder, so control() is its canvas.
HRESULT MixingRenderer::SetAspectRatioMode(DWORD mode) {
  return control()->SetAspectRatioMode(mode);
}

HRESULT MixingRenderer::SetVideoClippingWindow(HWND window) {
  return control()->SetVideoClippingWindow(window);
}

HRESULT MixingRenderer::RepaintVideo(HWND window) { return control()->RepaintVideo(window); }

HRESULT MixingRenderer::GetCurrentImage(BYTE** bitmap) {
  return WaitForPicture() ? control()->GetCurrentImage(bitmap) : E_FAIL;
}

}  // namespace video
