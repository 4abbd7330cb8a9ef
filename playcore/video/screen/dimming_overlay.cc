/*
 * Darkens video by having the renderer's mixer blend one black pixel, stretched over the whole
 * picture. Both functions try the EVR's mixer service first and then the VMR's mixer bitmap.
 * Installing sets the bitmap and its place; updating changes the alpha of what is installed, so it
 * has to come second.
 */
#include "playcore/video/screen/dimming_overlay.h"

#include "platform/video/evr/evr_interfaces.h"

namespace playcore {
namespace {

// Leaves 37.5 percent of the picture's brightness: a white of 255 becomes about 96.
constexpr float kDimmedAlpha = 0.625f;
constexpr DWORD kColourKey = 1;  // not black, so nothing is keyed out
constexpr NormalizedRect kWholePicture{0, 0, 1, 1};

}  // namespace

HRESULT InstallDimmingOverlay(IUnknown* renderer) {
  video::PictureBuffer black;
  if (!black.Allocate({video::PixelFormat::kRgb32, 1, 1})) return E_OUTOFMEMORY;
  const video::Picture& pixel = black.picture();

  scoped_refptr<IMFVideoMixerBitmap> evr;
  if (SUCCEEDED(MFGetService(renderer, MR_VIDEO_MIXER_SERVICE, &evr))) {
    const MFVideoAlphaBitmap bitmap{
        &pixel,
        {MFVideoAlphaBitmap_Alpha, kColourKey, pixel.bounds(), kWholePicture, kDimmedAlpha, 0}};
    return evr->SetAlphaBitmap(&bitmap);
  }
  const auto vmr = QueryVmr<IVMRMixerBitmap>(renderer, VmrVersion::k9);
  const VMRAlphaBitmap bitmap{
      VMRAlphaBitmap_Pixels, &pixel, pixel.bounds(), kWholePicture, kDimmedAlpha, kColourKey, 0};
  return vmr ? vmr->SetAlphaBitmap(&bitmap) : E_NOINTERFACE;
}

HRESULT UpdateDimmingOverlay(IUnknown* renderer, bool dimmed) {
  // Zero hides the bitmap but leaves it installed, so dimming again takes only another update.
  const float alpha = dimmed ? kDimmedAlpha : 0;
  scoped_refptr<IMFVideoMixerBitmap> evr;
  if (SUCCEEDED(MFGetService(renderer, MR_VIDEO_MIXER_SERVICE, &evr))) {
    MFVideoAlphaBitmapParams parameters{};
    const HRESULT result = evr->GetAlphaBitmapParameters(&parameters);
    // The flags name the parameters to apply, so this limits the update to the alpha.
    parameters.dwFlags = MFVideoAlphaBitmap_Alpha;
    parameters.fAlpha = alpha;
    return FAILED(result) ? result : evr->UpdateAlphaBitmapParameters(&parameters);
  }
  const auto vmr = QueryVmr<IVMRMixerBitmap>(renderer);
  VMRAlphaBitmap bitmap{};
  const HRESULT result = vmr ? vmr->GetAlphaBitmapParameters(&bitmap) : E_NOINTERFACE;
  bitmap.fAlpha = alpha;
  bitmap.clrSrcKey = kColourKey;
  // Without a VMR the result is already E_NOINTERFACE, so the null pointer isn't used.
  return FAILED(result) ? result : vmr->UpdateAlphaBitmapParameters(&bitmap);
}

}  // namespace playcore
