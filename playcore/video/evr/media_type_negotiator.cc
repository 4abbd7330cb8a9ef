/*
 * Finds an output type that both the mixer and the engine can work with. Renegotiate filters each
 * type the mixer offers, copies it with fixed colour attributes, and has the mixer test the copy;
 * SetMediaType then makes the samples and sets the type for real. The lock is held through all of
 * this, including the callback, and is taken again by nested calls, so it must be re-entrant.
 */
#include "playcore/video/evr/media_type_negotiator.h"

namespace playcore {
namespace {

// For the Direct3D formats, the first 32 bits of the subtype GUID are the D3DFORMAT itself.
HRESULT GetFormat(IMFMediaType* type, D3DFORMAT* format) {
  GUID subtype{};
  const HRESULT result = type->GetGUID(MF_MT_SUBTYPE, &subtype);
  *format = static_cast<D3DFORMAT>(subtype.Data1);
  return result;
}

// The fraction counts in 65536ths and is cut off: value 10 with fract 32768 is 10.5, and gives 10.
int64_t WholePixels(const MFOffset& offset) {
  return static_cast<int64_t>(offset.value + offset.fract / 65536.0);
}

HRESULT ValidateVideoAreas(IMFMediaType* type) {
  uint32_t width, height;
  const HRESULT result = MFGetAttributePair(type, MF_MT_FRAME_SIZE, &width, &height);
  if (FAILED(result)) return result;
  for (const GUID& aperture :
       {MF_MT_PAN_SCAN_APERTURE, MF_MT_GEOMETRIC_APERTURE, MF_MT_MINIMUM_DISPLAY_APERTURE}) {
    MFVideoArea area{};
    uint32_t length = 0;
    // An aperture that is absent or has another size is passed over; it doesn't disqualify the
    // type.
    if (FAILED(type->GetBlob(aperture, &area, sizeof(area), &length)) || length != sizeof(area)) {
      continue;
    }
    // In a frame 1920 wide, an area 1920 wide at offset 8 ends at 1928 and is refused.
    if (width < WholePixels(area.OffsetX) + area.Area.cx ||
        height < WholePixels(area.OffsetY) + area.Area.cy) {
      return MF_E_INVALIDMEDIATYPE;
    }
  }
  return S_OK;
}

HRESULT CreateOptimalVideoType(IMFMediaType* proposed, IMFMediaType** optimal) {
  constexpr std::pair<GUID, uint32_t> kColours[] = {
      {MF_MT_YUV_MATRIX, MFVideoTransferMatrix_BT709},
      {MF_MT_TRANSFER_FUNCTION, MFVideoTransFunc_709},
      {MF_MT_VIDEO_PRIMARIES, MFVideoPrimaries_BT709},
      {MF_MT_VIDEO_NOMINAL_RANGE, MFNominalRange_16_235},
      {MF_MT_VIDEO_LIGHTING, MFVideoLighting_dim},
  };
  HRESULT result = MFCreateMediaType(optimal);
  // Works on a copy, so the type that the mixer offered stays unchanged.
  if (SUCCEEDED(result)) result = proposed->CopyAllItems(*optimal);
  for (const auto& [key, value] : kColours) {
    if (SUCCEEDED(result)) result = (*optimal)->SetUINT32(key, value);
  }
  return result;
}

}  // namespace

void MediaTypeNegotiator::SetMixer(scoped_refptr<IMFTransform> mixer) {
  base::AutoLock hold(lock_);
  // The old mixer moves into the parameter, and is let go only after the lock is.
  std::swap(mixer_, mixer);
}

scoped_refptr<IMFMediaType> MediaTypeNegotiator::media_type() {
  base::AutoLock hold(lock_);
  return media_type_;
}

void MediaTypeNegotiator::Clear() {
  base::AutoLock hold(lock_);
  engine_->ReleaseSamples();
  media_type_set_ = false;
  media_type_ = nullptr;
}

HRESULT MediaTypeNegotiator::Renegotiate() {
  base::AutoLock hold(lock_);
  // The engine refuses to make samples while its pool holds any, so the old ones have to go first.
  Clear();
  if (!mixer_) return E_POINTER;
  HRESULT set_failure = S_OK;
  for (DWORD index = 0;; ++index) {
    scoped_refptr<IMFMediaType> proposed, optimal;
    const HRESULT offered = mixer_->GetOutputAvailableType(0, index, proposed.Receive());
    // The way out of the loop when no type fits. A failure from SetMediaType is preferred, as it
    // says more than that the types ran out.
    if (FAILED(offered)) return FAILED(set_failure) ? set_failure : offered;
    if (FAILED(IsMediaTypeSupported(proposed.get())) ||
        FAILED(CreateOptimalVideoType(proposed.get(), optimal.Receive())) ||
        FAILED(mixer_->SetOutputType(0, optimal.get(), MFT_SET_TYPE_TEST_ONLY))) {
      continue;
    }
    set_failure = SetMediaType(optimal.get());
    if (SUCCEEDED(set_failure)) return S_OK;
  }
}

HRESULT MediaTypeNegotiator::IsMediaTypeSupported(IMFMediaType* type) {
  BOOL compressed = FALSE;
  HRESULT result = type->IsCompressedFormat(&compressed);
  if (FAILED(result)) return result;
  if (compressed) return MF_E_INVALIDMEDIATYPE;
  D3DFORMAT format;
  uint32_t interlacing = 0;
  result = GetFormat(type, &format);
  if (SUCCEEDED(result)) result = engine_->CheckFormat(format);
  if (SUCCEEDED(result)) result = type->GetUINT32(MF_MT_INTERLACE_MODE, &interlacing);
  if (FAILED(result)) return result;
  if (interlacing != MFVideoInterlace_Progressive) return MF_E_INVALIDMEDIATYPE;
  return ValidateVideoAreas(type);
}

HRESULT MediaTypeNegotiator::SetMediaType(IMFMediaType* type) {
  uint32_t width, height;
  D3DFORMAT format = D3DFMT_UNKNOWN;
  HRESULT result = MFGetAttributePair(type, MF_MT_FRAME_SIZE, &width, &height);
  if (SUCCEEDED(result)) result = GetFormat(type, &format);
  // The samples come before the mixer's type, so that a type for which none can be made is never
  // set.
  if (SUCCEEDED(result)) result = engine_->CreateSamples(width, height, format);
  if (FAILED(result)) return result;
  result = mixer_->SetOutputType(0, type, 0);
  on_media_type_(type, SUCCEEDED(result));
  if (FAILED(result)) {
    // Leaves the pool empty for the next type that Renegotiate tries.
    engine_->ReleaseSamples();
    return result;
  }
  media_type_ = type;
  // Set last, because has_media_type reads it without the lock.
  media_type_set_ = true;
  return S_OK;
}

}  // namespace playcore
