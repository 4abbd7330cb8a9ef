// The filter that turns NV12, YV12 and YUY2 into 32-bit RGB, for a renderer that takes
// nothing else.
#pragma once

#include "platform/graph/transform_filter.h"
#include "platform/video/pixels/picture_scaler.h"

namespace video {

class ColourConverter : public base_classes_port::TransformFilter {
 public:
  ColourConverter();

  HRESULT CheckInputType(const MediaType* type) override;
  HRESULT CheckTransform(const MediaType* in, const MediaType* out) override;
  HRESULT GetMediaType(int position, MediaType* out) override;
  HRESULT DecideBufferSize(IMemAllocator* allocator, AllocatorProperties* requested) override;
  HRESULT Transform(IMediaSample* in, IMediaSample* out) override;

 private:
  PictureScaler scaler_;
};

}  // namespace video
