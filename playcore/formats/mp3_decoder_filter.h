// Decodes MPEG audio, Layer I to III, to 16-bit PCM.
#pragma once

#include <vector>

#include "platform/graph/transform_filter.h"

struct mpg123_handle_struct;

namespace playcore {

// Errors in the data never stop the stream: the decoder begins anew with the
// next sample. So it does after a flush and with a new segment.
class MP3DecoderFilter : public base_classes_port::TransformFilter {
 public:
  static constexpr CLSID kClsid = GUID::Parse("829B6B13-68E9-4CD2-AB2A-4F89996A30F3");

  MP3DecoderFilter(IUnknown* outer, HRESULT* result);
  ~MP3DecoderFilter() override;

  // For the decoder candidates. The object counts no reference yet.
  static zenmo::Unknown* CreateInstance(IUnknown* outer, HRESULT* result);

  HRESULT CheckInputType(const MediaType* type) override;
  HRESULT CheckTransform(const MediaType* in, const MediaType* out) override;
  HRESULT DecideBufferSize(IMemAllocator* allocator, AllocatorProperties* requested) override;
  HRESULT GetMediaType(int position, MediaType* out) override;

  // The first two samples give no sound; the third brings that of all three.
  HRESULT Receive(IMediaSample* sample) override;
  HRESULT BeginFlush() override;
  HRESULT NewSegment(REFERENCE_TIME start, REFERENCE_TIME stop, double rate) override;
};

}  // namespace playcore
