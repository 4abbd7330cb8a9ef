// Decodes Vorbis to 16-bit PCM.
#pragma once

#include "platform/graph/transform_filter.h"
#include "playcore/formats/vorbis/vorbis_decoder.h"

namespace playcore {

// Takes the headers out of the format block, and packets as samples. What they decode
// to is gathered until it lasts 20 ms. Packets that begin before the segment aren't
// decoded, and those that can't be are skipped.
class VorbisDecodeFilter : public base_classes_port::TransformFilter {
 public:
  static constexpr CLSID kClsid = GUID::Parse("05A1D945-A794-44EF-B41A-2F851A117155");

  VorbisDecodeFilter(IUnknown* outer, HRESULT* result);

  // For the decoder candidates. The object counts no reference yet.
  static zenmo::Unknown* CreateInstance(IUnknown* outer, HRESULT* result);

  HRESULT CheckInputType(const MediaType* type) override;
  HRESULT CheckTransform(const MediaType* in, const MediaType* out) override;
  HRESULT DecideBufferSize(IMemAllocator* allocator, AllocatorProperties* requested) override;
  HRESULT GetMediaType(int position, MediaType* out) override;
  HRESULT SetMediaType(PinDirection direction, const MediaType* type) override;
  HRESULT StopStreaming() override;

  HRESULT Receive(IMediaSample* sample) override;
  // What was gathered is still heard.
  HRESULT EndOfStream() override;
  HRESULT EndFlush() override;

 private:
  HRESULT TakeBuffer(REFERENCE_TIME start);
  void FillBuffer();
  REFERENCE_TIME GatheredTime();
  HRESULT DeliverGathered();

  std::unique_ptr<VorbisDecoder> decoder_;  // of the connection
  scoped_refptr<IMediaSample> gathered_;
  REFERENCE_TIME gathered_start_ = 0;
  bool discontinuity_ = false;
};

}  // namespace playcore
