/*
 * Owns the Direct3D device, a small pool of video samples and the picture on screen. A sample goes
 * round: GetFreeSample lends it, the caller has it filled, PresentSample shows it, and the next
 * picture sends it back to the pool. device_lock_ covers the device, window and shown picture, and
 * is taken again by nested calls, so it must be re-entrant. pool_lock_ covers the two sample
 * lists, and comes second where both are held.
 */
#include "playcore/video/evr/presenter_engine.h"

#include <algorithm>

#include "platform/video/pixels/drawing.h"
#include "playcore/video/monitor_adapter.h"

namespace playcore {
namespace {

constexpr int kPoolSize = 3;
constexpr DWORD kOpaqueBlack = 0xFF000000;
// The attribute under which a sample keeps its swap chain.
constexpr GUID kSampleSwapChain = GUID::Parse("9DF87688-418D-465A-9EFB-FD14A1432DE8");

D3DPRESENT_PARAMETERS VideoParameters(UINT width, UINT height, D3DFORMAT format, HWND window) {
  return {.BackBufferWidth = width,
          .BackBufferHeight = height,
          .BackBufferFormat = format,
          .hDeviceWindow = window,
          .Flags = D3DPRESENTFLAG_VIDEO};
}

// Drops all that its last picture has left, but not the swap chain.
HRESULT ClearSample(IMFSample* sample) {
  scoped_refptr<IUnknown> swap_chain;
  const HRESULT result =
      sample->GetUnknown(kSampleSwapChain, IID_IUnknown, swap_chain.ReceiveVoid());
  if (FAILED(result)) return result;
  const auto desired = zenmo::Query<IMFDesiredSample>(sample);
  if (!desired) return E_NOINTERFACE;
  // Clear removes the sample's attributes, the swap chain among them. The local reference keeps
  // the chain alive until it is put back below.
  desired->Clear();
  return sample->SetUnknown(kSampleSwapChain, swap_chain.get());
}

}  // namespace

HRESULT PresenterEngine::NonDelegatingQueryInterface(REFIID iid, void** out) {
  // A null `out` is left to the base class to answer, before anything here writes to it.
  if (!out || iid != IDirect3DDeviceManager9::kIid) {
    return ImplementsOn::NonDelegatingQueryInterface(iid, out);
  }
  base::AutoLock hold(device_lock_);
  *out = scoped_refptr(device_manager_).Detach();
  // The caller owns the reference that was detached. Before Initialize there is no manager, so
  // `out` gets null along with the failure.
  return *out ? S_OK : MF_E_UNSUPPORTED_SERVICE;
}

// Presenter::ValidateMixer compares this with the mixer's answer, and refuses a mixer that
// differs.
HRESULT PresenterEngine::GetDeviceID(IID* out) {
  if (!out) return E_POINTER;
  *out = IDirect3DDevice9::kIid;
  return S_OK;
}

void PresenterEngine::SetEventSink(scoped_refptr<IMediaEventSink> sink) {
  base::AutoLock hold(device_lock_);
  std::swap(event_sink_, sink);
}

// Reads event_sink_ without taking a lock, so the caller must hold device_lock_. Without a sink
// the event is dropped, and that counts as success.
HRESULT PresenterEngine::Notify(LONG code, intptr_t parameter) {
  return event_sink_ ? event_sink_->Notify(code, parameter, 0) : S_OK;
}

// ---- The device

HRESULT PresenterEngine::Initialize() {
  base::AutoLock hold(device_lock_);
  // A second call changes nothing once there is a device.
  if (device_) return S_OK;
  HRESULT result = Direct3DCreate9Ex(D3D_SDK_VERSION, d3d_.Receive());
  if (FAILED(result)) return result;
  result = DXVA2CreateDirect3DDeviceManager9(&reset_token_, device_manager_.Receive());
  return FAILED(result) ? result : CreateDevice();
}

HRESULT PresenterEngine::CreateDevice() {
  if (!device_manager_ || !d3d_) return E_FAIL;
  // The adapter follows the window's monitor, which is why SetVideoWindow creates the device anew.
  const std::optional<UINT> adapter = FindAdapterForWindow(d3d_.get(), window_);
  if (!adapter) return E_FAIL;
  D3DCAPS9 caps{};
  HRESULT result = d3d_->GetDeviceCaps(*adapter, D3DDEVTYPE_HAL, &caps);
  if (FAILED(result)) return result;
  // The device is used from more than one thread, hence the multithreaded flag. The last flag
  // keeps Direct3D from lowering the floating-point precision of the calling thread.
  const DWORD flags =
      (caps.DevCaps & D3DDEVCAPS_HWTRANSFORMANDLIGHT ? D3DCREATE_HARDWARE_VERTEXPROCESSING
                                                     : D3DCREATE_SOFTWARE_VERTEXPROCESSING) |
      D3DCREATE_NOWINDOWCHANGES | D3DCREATE_MULTITHREADED | D3DCREATE_FPU_PRESERVE;
  // Its own back buffer is never shown.
  const D3DPRESENT_PARAMETERS parameters = VideoParameters(8, 8, D3DFMT_UNKNOWN, window_);
  scoped_refptr<IDirect3DDevice9Ex> device;
  result =
      d3d_->CreateDeviceEx(*adapter, D3DDEVTYPE_HAL, window_, flags, &parameters, device.Receive());
  if (SUCCEEDED(result)) result = device_manager_->ResetDevice(device.get(), reset_token_);
  // device_ is replaced only after the manager has accepted the new device, so a failure keeps the
  // old one.
  if (SUCCEEDED(result)) device_ = std::move(device);
  return result;
}

HRESULT PresenterEngine::CheckDeviceState() {
  base::AutoLock hold(device_lock_);
  HRESULT result = device_ ? device_->CheckDeviceState(window_) : E_UNEXPECTED;
  // A lost or hung device is replaced on the spot, and the sink hears of a display change. Other
  // failures, or a replacement that fails, are reported as EC_ERRORABORT and returned.
  if (result == D3DERR_DEVICELOST || result == D3DERR_DEVICEHUNG) {
    result = CreateDevice();
    if (SUCCEEDED(result)) return Notify(EC_DISPLAY_CHANGED, 0);
  }
  if (FAILED(result)) Notify(EC_ERRORABORT, result);
  return result;
}

HRESULT PresenterEngine::CheckFormat(D3DFORMAT format) {
  base::AutoLock hold(device_lock_);
  if (!d3d_) return E_FAIL;
  // Until there is a device, the first adapter and a hardware device stand in for its parameters.
  D3DDEVICE_CREATION_PARAMETERS creation{0, D3DDEVTYPE_HAL};
  D3DDISPLAYMODE mode{};
  HRESULT result = device_ ? device_->GetCreationParameters(&creation) : S_OK;
  if (SUCCEEDED(result)) result = d3d_->GetAdapterDisplayMode(creation.AdapterOrdinal, &mode);
  if (FAILED(result)) return result;
  // Asks whether this back buffer format works in a window (the TRUE) over the desktop's current
  // format.
  return d3d_->CheckDeviceType(creation.AdapterOrdinal, creation.DeviceType, mode.Format, format,
                               TRUE);
}

// ---- The pool

HRESULT PresenterEngine::CreateSamples(uint32_t width, uint32_t height, D3DFORMAT format) {
  base::AutoLock hold(device_lock_);
  // The old pool has to be released first, because samples of two sizes or formats must not mix.
  // The pool's lock is held only for this test.
  if (std::lock_guard hold_pool(pool_lock_); !pool_.empty()) return E_FAIL;
  // Else a device that is lost between two pulls would end the video here.
  HRESULT result = CheckDeviceState();
  D3DDEVICE_CREATION_PARAMETERS creation{};
  if (SUCCEEDED(result)) result = device_->GetCreationParameters(&creation);
  D3DPRESENT_PARAMETERS parameters = VideoParameters(width, height, format, window_);
  if (creation.DeviceType != D3DDEVTYPE_HAL) parameters.Flags |= D3DPRESENTFLAG_LOCKABLE_BACKBUFFER;

  // The samples gather in a local list, so a failure halfway releases those already made and
  // leaves the pool empty.
  std::vector<scoped_refptr<IMFSample>> samples(kPoolSize);
  for (auto& sample : samples) {
    if (SUCCEEDED(result)) result = CreateSample(parameters, sample.Receive());
  }
  if (FAILED(result)) return result;
  video_width_ = width;
  video_height_ = height;
  std::lock_guard hold_pool(pool_lock_);
  // free_samples_ shrinks and grows as samples are lent, while pool_ keeps the full set, by which
  // ReturnSample knows its own.
  free_samples_.assign(samples.begin(), samples.end());
  pool_ = std::move(samples);
  return S_OK;
}

HRESULT PresenterEngine::CreateSample(const D3DPRESENT_PARAMETERS& parameters, IMFSample** out) {
  scoped_refptr<IDirect3DSwapChain9> swap_chain;
  scoped_refptr<IDirect3DSurface9> surface;
  // Each sample has a swap chain of its own, so one can be presented while another is being drawn.
  HRESULT result = device_->CreateAdditionalSwapChain(&parameters, swap_chain.Receive());
  if (SUCCEEDED(result)) result = swap_chain->GetBackBuffer(0, surface.Receive());
  // A new surface has undefined content; the fill makes it black until a picture is drawn.
  if (SUCCEEDED(result)) result = device_->ColorFill(surface.get(), kOpaqueBlack);
  if (SUCCEEDED(result)) result = MFCreateVideoSampleFromSurface(surface.get(), out);
  // The attribute holds a reference, so the swap chain lives as long as the sample does.
  return FAILED(result) ? result : (*out)->SetUnknown(kSampleSwapChain, swap_chain.get());
}

// Samples that are lent out or on screen live on through their other references. When they come
// back they are no longer in pool_, and ReturnSample drops them.
void PresenterEngine::ReleaseSamples() {
  std::lock_guard hold(pool_lock_);
  free_samples_.clear();
  pool_.clear();
}

HRESULT PresenterEngine::GetFreeSample(scoped_refptr<IMFSample>* out) {
  // Done before the pool's lock is taken, since it takes device_lock_, which comes first in the
  // order.
  HRESULT result = CheckDeviceState();
  if (FAILED(result)) return result;
  std::lock_guard hold(pool_lock_);
  if (free_samples_.empty()) return MF_E_SAMPLEALLOCATOR_EMPTY;
  // The sample is cleared while still in the list, so a failure doesn't lose it from the pool.
  result = ClearSample(free_samples_.front().get());
  if (FAILED(result)) return result;
  *out = std::move(free_samples_.front());
  free_samples_.pop_front();
  return S_OK;
}

void PresenterEngine::ReturnSample(scoped_refptr<IMFSample> sample) {
  std::lock_guard hold(pool_lock_);
  if (std::ranges::count(pool_, sample)) free_samples_.push_back(std::move(sample));
}

// ---- The window

HRESULT PresenterEngine::PresentSample(scoped_refptr<IMFSample> sample) {
  base::AutoLock hold(device_lock_);
  // The previous picture becomes free only when another replaces it, so the mixer isn't given the
  // one on screen. With 3 samples, one shown leaves 2 to draw into or queue.
  ReturnSample(std::exchange(shown_, std::move(sample)));
  return Present(shown_.get());
}

HRESULT PresenterEngine::Present(IMFSample* sample) {
  scoped_refptr<IDirect3DSurface9> surface;
  scoped_refptr<IDirect3DSwapChain9> swap_chain;
  HRESULT result = GetSampleSurface(sample, &surface);
  if (FAILED(result)) return result;
  // The surface is the back buffer of its swap chain, so its container leads back to the chain to
  // present.
  result = surface->GetContainer(IDirect3DSwapChain9::kIid, swap_chain.ReceiveVoid());
  const RECT place = FittedDestination();
  // A null source means the whole back buffer, which is scaled into the fitted rectangle.
  return FAILED(result) ? result : swap_chain->Present(nullptr, &place, window_);
}

void PresenterEngine::Redraw(IMFTransform* mixer) {
  base::AutoLock hold(device_lock_);
  // The mixer draws again into the sample on screen, so no free one is needed. If it fails,
  // nothing is presented.
  if (shown_ && SUCCEEDED(mixer->ProcessOutput(shown_.get()))) Present(shown_.get());
}

HRESULT PresenterEngine::RepaintVideo() {
  base::AutoLock hold(device_lock_);
  return shown_ ? Present(shown_.get()) : PaintBlack();
}

HRESULT PresenterEngine::PaintBlack() {
  base::AutoLock hold(device_lock_);
  // With nothing shown, RepaintVideo paints black too until the next PresentSample.
  ReturnSample(std::exchange(shown_, nullptr));
  return video::FillBlack(window_, {FittedDestination()}) ? S_OK : S_FALSE;
}

RECT PresenterEngine::FittedDestination() const {
  // Before the first CreateSamples there is no video size; returning here also avoids a division
  // by zero.
  if (video_width_ == 0 || video_height_ == 0) return destination_;
  const auto width = static_cast<float>(video_width_), height = static_cast<float>(video_height_);
  // The smaller scale keeps the whole picture inside. For 1280x720 video in a 640x480 area the
  // scales are 0.67 and 0.5; 0.5 gives 640x360, with 60 lines free above and below.
  const float scale = std::min(static_cast<float>(Height(destination_)) / height,
                               static_cast<float>(Width(destination_)) / width);
  const auto fitted_width = static_cast<LONG>(width * scale);
  const auto fitted_height = static_cast<LONG>(height * scale);
  const LONG left = destination_.left + (Width(destination_) - fitted_width) / 2;
  const LONG top = destination_.top + (Height(destination_) - fitted_height) / 2;
  return {left, top, left + fitted_width, top + fitted_height};
}

HRESULT PresenterEngine::SetVideoPosition(const NormalizedRect*, const RECT* destination) {
  if (!destination) return E_POINTER;
  base::AutoLock hold(device_lock_);
  // Nothing is repainted here; the new place takes effect the next time something is presented or
  // painted.
  destination_ = *destination;
  return S_OK;
}

HRESULT PresenterEngine::SetVideoWindow(HWND window) {
  base::AutoLock hold(device_lock_);
  // Setting the same window again is free, as it doesn't build a new device.
  if (std::exchange(window_, window) == window) return S_OK;
  const HRESULT result = CreateDevice();
  if (FAILED(result)) return result;
  Notify(EC_DISPLAY_CHANGED, 0);
  return S_OK;
}

}  // namespace playcore
