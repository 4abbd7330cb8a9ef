// Decodes AAC to 16-bit PCM.
#pragma once

#include "platform/graph/transform_filter.h"

namespace playcore {

// Takes frames without headers, one a sample; the format block carries the decoder's
// configuration. Those that can't be decoded are skipped. The first one, also after a flush,
// gives no sound: half of what it decodes to lies in the frame before. So a segment may begin
// with frames of the time before it, which aren't heard.
class AACDecodeFilter : public base_classes_port::TransformFilter {
 public:
  static constexpr CLSID kClsid = GUID::Parse("E9D48F16-74C3-4FE5-8374-CF9AD3A0C61F");

  AACDecodeFilter(IUnknown* outer, HRESULT* result);

  // For the decoder candidates. The object counts no reference yet.
  static zenmo::Unknown* CreateInstance(IUnknown* outer, HRESULT* result);

  HRESULT CheckInputType(const MediaType* type) override;
  HRESULT CheckTransform(const MediaType* in, const MediaType* out) override;
  HRESULT DecideBufferSize(IMemAllocator* allocator, AllocatorProperties* requested) override;
  HRESULT GetMediaType(int position, MediaType* out) override;
  HRESULT CompleteConnect(PinDirection direction, IPin* partner) override;
  HRESULT Transform(IMediaSample* in, IMediaSample* out) override;
  HRESULT EndFlush() override;

 private:
  struct Closer {
    void operator()(void* decoder) const;
  };
  struct Decoder {
    std::unique_ptr<void, Closer> handle;  // null when the type is none of ours
    int rate = 0;
    int channels = 0;
  };

  static Decoder OpenDecoder(const MediaType& type);

  Decoder decoder_;  // of the connection
};

}  // namespace playcore
