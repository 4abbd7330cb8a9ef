/*
 * Keeps one picture between the renderer and the presenter, offers an RGB output type derived from
 * the input type, and draws the picture into the presenter's sample under an optional
 * single-colour overlay. Put stores a picture while the mixer is open, ProcessOutput draws and
 * removes it, and WaitUntilTaken blocks the renderer until that has happened or Close has dropped
 * it. Each SetInputType calls for a new SetOutputType before anything is drawn. One mutex guards
 * this state and stays held while drawing, so Close cannot release a picture that is being read.
 */
#include "platform/video/evr/mixer.h"

#include <algorithm>
#include <cmath>

#include "platform/video/direct3d/surfaces.h"

namespace video {
namespace {

constexpr GUID kOutputSubtype = SubtypeOfTag(D3DFMT_X8R8G8B8);
constexpr GUID kProgressiveMode = GUID::Parse("5A54A0C9-C7EC-4BD9-8EDE-F3C75DC4393B");
constexpr UINT kSoftwareDevice = 4;
constexpr uint32_t kUsualFrameRate = 30;

// Height times aspect ratio, rounded to the nearest pixel by adding half the divisor: 576 lines at
// 16:9 give (9216 + 4) / 9 = 1024. The product is 64 bits wide so that it cannot overflow before
// the clamp. aspect.cy must not be 0.
uint32_t WidthInSquarePixels(const PictureType& type) {
  const int64_t width =
      (int64_t{type.layout.height} * type.aspect.cx + type.aspect.cy / 2) / type.aspect.cy;
  return static_cast<uint32_t>(std::clamp<int64_t>(width, 1, kLargestSide));
}

// Mixes one colour into every pixel in 256ths. At alpha 0.5 the share is 128, so black over a blue
// of 200 gives (200 * 128 + 128) >> 8 = 100. Without the alpha flag the share is 256 and the
// colour replaces the picture.
void Blend(uint32_t colour, const MFVideoAlphaBitmapParams& parameters, MemorySurface* surface) {
  constexpr uint32_t kWhole = 256;
  const float alpha = parameters.dwFlags & MFVideoAlphaBitmap_Alpha ? parameters.fAlpha : 1;
  const auto share = static_cast<uint32_t>(std::lround(std::clamp(alpha, 0.0f, 1.0f) * kWhole));
  if (share == 0) return;
  const Picture& picture = surface->picture();
  // Red and blue have room for their products in one number.
  const uint32_t red_blue = (colour & 0xFF00FF) * share + 0x800080;
  // The added constant is half of 256 at the channel's position, so the shift rounds instead of
  // cutting off.
  const uint32_t green = (colour & 0xFF00) * share + 0x8000;
  for (int y = 0; y < picture.height; ++y) {
    std::transform(picture.Row(y), picture.Row(y) + picture.width, picture.Row(y),
                   [=](uint32_t pixel) {
                     // The two weights add up to 256, so no channel spills into its neighbour. The
                     // masks leave the unused top byte 0.
                     return (((pixel & 0xFF00FF) * (kWhole - share) + red_blue) >> 8 & 0xFF00FF) |
                            (((pixel & 0xFF00) * (kWhole - share) + green) >> 8 & 0xFF00);
                   });
  }
}

}  // namespace

// ---- The filter's side

void Mixer::SetInputType(const PictureType& type) {
  std::lock_guard hold(mutex_);
  input_type_ = type;
  // Until SetOutputType is called, ProcessOutput answers MF_E_TRANSFORM_TYPE_NOT_SET.
  has_output_type_ = false;
}

bool Mixer::Put(const Picture& picture, std::optional<REFERENCE_TIME> time) {
  std::lock_guard hold(mutex_);
  if (!open_) return false;
  // This replaces any picture still held; the renderer avoids that by waiting, or closing the
  // mixer, before its next Put.
  picture_ = picture;
  time_ = time;
  return true;
}

bool Mixer::WaitUntilTaken() {
  std::unique_lock hold(mutex_);
  // ProcessOutput and Close both reset the picture before they notify, so one condition covers
  // both ways out. If it is already gone, there is no wait.
  emptied_.wait(hold, [this] { return !picture_; });
  return open_;
}

void Mixer::Close() {
  std::lock_guard hold(mutex_);
  open_ = false;
  picture_.reset();
  emptied_.notify_all();
}

void Mixer::Open() {
  std::lock_guard hold(mutex_);
  open_ = true;
}

// ---- IMFTransform

HRESULT Mixer::GetOutputAvailableType(DWORD, DWORD index, IMFMediaType** out) {
  std::lock_guard hold(mutex_);
  if (!input_type_) return MF_E_TRANSFORM_TYPE_NOT_SET;
  if (index > 0) return MF_E_NO_MORE_TYPES;
  const HRESULT result = MFCreateMediaType(out);
  if (FAILED(result)) return result;
  IMFMediaType* type = *out;
  type->SetGUID(MF_MT_SUBTYPE, kOutputSubtype);
  type->SetUINT32(MF_MT_INTERLACE_MODE, MFVideoInterlace_Progressive);
  MFSetAttributePair(type, MF_MT_FRAME_SIZE, WidthInSquarePixels(*input_type_),
                     input_type_->layout.height);
  // A presenter waits in whole milliseconds, and no longer than a frame: at a rate that
  // claims less it would race through the film.
  const REFERENCE_TIME frame_time = input_type_->frame_time;
  // The rate is a fraction of units per second over frame time; in units of 100 ns, 400000 gives
  // 25 frames a second. Zero and negative times fall under the lower limit, and the upper one
  // keeps the denominator within 32 bits.
  if (frame_time < kUnitsPerSecond / 1000 || frame_time > UINT32_MAX) {
    return MFSetAttributePair(type, MF_MT_FRAME_RATE, kUsualFrameRate, 1);
  }
  return MFSetAttributePair(type, MF_MT_FRAME_RATE, kUnitsPerSecond,
                            static_cast<uint32_t>(frame_time));
}

HRESULT Mixer::SetOutputType(DWORD, IMFMediaType* type, DWORD flags) {
  if (!type) return E_POINTER;
  // Stays zero if the type names no subtype, and the comparison then refuses it.
  GUID subtype{};
  type->GetGUID(MF_MT_SUBTYPE, &subtype);
  if (subtype != kOutputSubtype) return MF_E_INVALIDMEDIATYPE;
  std::lock_guard hold(mutex_);
  if (!input_type_) return MF_E_TRANSFORM_TYPE_NOT_SET;
  if (!(flags & MFT_SET_TYPE_TEST_ONLY)) has_output_type_ = true;
  return S_OK;
}

HRESULT Mixer::ProcessOutput(IMFSample* sample) {
  scoped_refptr<IDirect3DSurface9> surface;
  const HRESULT result = GetSampleSurface(sample, &surface);
  if (FAILED(result)) return result;
  D3DSURFACE_DESC description;
  surface->GetDesc(&description);
  if (description.Format != D3DFMT_X8R8G8B8) return E_INVALIDARG;
  MemorySurface* target = MemorySurface::From(surface.get());

  std::lock_guard hold(mutex_);
  if (!has_output_type_) return MF_E_TRANSFORM_TYPE_NOT_SET;
  LONGLONG time;
  // The sample's time decides the work: with one, its own picture is redrawn and the waiting one
  // stays; without one, the waiting picture is taken. The presenter therefore has to clear a
  // sample before reusing it for a new picture.
  const bool is_drawn_anew = SUCCEEDED(sample->GetSampleTime(&time));
  if (!is_drawn_anew && !picture_) return MF_E_TRANSFORM_NEED_MORE_INPUT;
  is_drawn_anew ? target->ShowAgain() : target->Show(*picture_);
  if (overlay_) Blend(overlay_->colour, overlay_->parameters, target);
  if (is_drawn_anew) return S_OK;
  if (time_) sample->SetSampleTime(*time_);
  // Only now, with the drawing done, may the streaming thread wake, since the picture's memory
  // need not outlast its wait.
  picture_.reset();
  emptied_.notify_all();
  return S_OK;
}

HRESULT Mixer::GetDeviceID(IID* out) {
  if (!out) return E_POINTER;
  *out = IDirect3DDevice9::kIid;
  return S_OK;
}

// ---- IMFVideoProcessor

HRESULT Mixer::GetAvailableVideoProcessorModes(UINT* count, GUID** modes) {
  // The caller owns the returned array and frees it with CoTaskMemFree.
  if (!count) return E_POINTER;
  *count = 1;
  if (!modes) return S_OK;
  *modes = static_cast<GUID*>(CoTaskMemAlloc(sizeof(GUID)));
  if (!*modes) return E_OUTOFMEMORY;
  **modes = kProgressiveMode;
  return S_OK;
}

HRESULT Mixer::GetVideoProcessorCaps(const GUID* mode, DXVA2_VideoProcessorCaps* out) {
  if (!mode || !out) return E_POINTER;
  *out = {kSoftwareDevice};
  // The caps are filled in for an unknown mode too; only the result tells the difference.
  return *mode == kProgressiveMode ? S_OK : E_INVALIDARG;
}

HRESULT Mixer::SetVideoProcessorMode(const GUID* mode) {
  return mode && *mode == kProgressiveMode ? S_OK : E_INVALIDARG;
}

// ---- IMFVideoMixerBitmap

HRESULT Mixer::SetAlphaBitmap(const MFVideoAlphaBitmap* bitmap) {
  if (!bitmap || !bitmap->bitmap) return E_POINTER;
  const Picture source = bitmap->bitmap->Part(bitmap->params.rcSrc);
  if (source.format != PixelFormat::kRgb32 || source.bounds() != RECT{0, 0, 1, 1} ||
      bitmap->params.nrcDest != NormalizedRect{0, 0, 1, 1}) {
    return E_NOTIMPL;
  }
  std::lock_guard hold(mutex_);
  // The pixel's value is copied, so the bitmap may go away after the call.
  overlay_ = {*source.Row(0), bitmap->params};
  return S_OK;
}

HRESULT Mixer::GetAlphaBitmapParameters(MFVideoAlphaBitmapParams* out) {
  if (!out) return E_POINTER;
  std::lock_guard hold(mutex_);
  if (!overlay_) return MF_E_INVALIDREQUEST;
  *out = overlay_->parameters;
  return S_OK;
}

HRESULT Mixer::UpdateAlphaBitmapParameters(const MFVideoAlphaBitmapParams* parameters) {
  if (!parameters) return E_POINTER;
  std::lock_guard hold(mutex_);
  if (!overlay_) return MF_E_INVALIDREQUEST;
  // Without the alpha flag the call succeeds and changes nothing.
  if (parameters->dwFlags & MFVideoAlphaBitmap_Alpha) {
    overlay_->parameters.dwFlags |= MFVideoAlphaBitmap_Alpha;
    overlay_->parameters.fAlpha = parameters->fAlpha;
  }
  return S_OK;
}

}  // namespace video
