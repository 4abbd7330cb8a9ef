/*
 * A filter that converts NV12, YV12 and YUY2 samples to top-down RGB32 of the same size.
 * RgbTypeFor() derives the output type from the input type, both when it is offered and when it is
 * checked, so just that one type is accepted. Its sample size then sets the buffer size, and
 * Transform() reads both current types anew for each sample.
 */
#include "platform/video/renderers/colour_converter.h"

#include "platform/video/pixels/picture_type.h"
#include "platform/video/video_renderers.h"

namespace video {
namespace {

// Of a type that the input takes.
MediaType RgbTypeFor(const MediaType& yuv) {
  PictureLayout layout = PictureType::Read(yuv)->layout;
  layout.format = PixelFormat::kRgb32;
  MediaType rgb = yuv;
  rgb.subtype = MEDIASUBTYPE_RGB32;
  rgb.sample_size = static_cast<ULONG>(layout.Bytes());
  BITMAPINFOHEADER& header = rgb.AllocateFormat<VIDEOINFOHEADER2>()->bmiHeader;
  // Negative for top-down rows, which PictureType::Read() demands of RGB32 when Transform() reads
  // the output type.
  header.biHeight = -layout.height;
  header.biPlanes = 1;
  header.biBitCount = 32;
  header.biCompression = BI_RGB;
  header.biSizeImage = rgb.sample_size;
  return rgb;
}

std::optional<Picture> PictureIn(IMediaSample* sample, const MediaType& type) {
  return PictureType::Read(type)->PictureIn(sample);
}

}  // namespace

ColourConverter::ColourConverter() : TransformFilter("Colour converter", nullptr, CLSID_AVIDec) {}

HRESULT ColourConverter::CheckInputType(const MediaType* type) {
  return PictureType::ReadYuv(*type) ? S_OK : VFW_E_TYPE_NOT_ACCEPTED;
}

HRESULT ColourConverter::CheckTransform(const MediaType* in, const MediaType* out) {
  // RgbTypeFor() uses the result of Read() unchecked, so the input type has to be accepted first.
  return CheckInputType(in) == S_OK && *out == RgbTypeFor(*in) ? S_OK : VFW_E_TYPE_NOT_ACCEPTED;
}

HRESULT ColourConverter::GetMediaType(int position, MediaType* out) {
  if (position < 0) return E_INVALIDARG;
  if (position > 0) return VFW_S_NO_MORE_ITEMS;
  *out = RgbTypeFor(input()->current_type());
  return S_OK;
}

HRESULT ColourConverter::DecideBufferSize(IMemAllocator* allocator,
                                          AllocatorProperties* requested) {
  return RequestBuffers(allocator, requested, 1, output()->current_type().sample_size);
}

HRESULT ColourConverter::Transform(IMediaSample* in, IMediaSample* out) {
  // The matrix follows from the height: 576 lines are converted as BT.601, 720 as BT.709.
  const std::optional<Picture> from = PictureIn(in, input()->current_type());
  const std::optional<Picture> to = PictureIn(out, output()->current_type());
  return from && to && scaler_.Convert(*from, *to) ? S_OK : E_FAIL;
}

}  // namespace video
