// Decodes MPEG audio, Layer I to III, to 16-bit PCM.
#pragma once

#include <optional>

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

  // S_FALSE when the sample gave no sound. The first two never do: the decoder
  // wants to see the next header, and then tells the format. The third brings
  // the sound of all three, under the time of the first.
  HRESULT Receive(IMediaSample* sample) override;
  HRESULT BeginFlush() override;
  HRESULT NewSegment(REFERENCE_TIME start, REFERENCE_TIME stop, double rate) override;

 private:
  struct Deleter {
    void operator()(mpg123_handle_struct* decoder) const;
  };

  bool RestartDecoder();
  HRESULT DeliverSound(IMediaSample* from, REFERENCE_TIME* time, const void* data, size_t size);
  const WAVEFORMATEX& input_format();

  std::unique_ptr<mpg123_handle_struct, Deleter> decoder_;
  std::atomic<bool> restart_{true};
  std::optional<REFERENCE_TIME> begin_;  // of the sound that the decoder hasn't given yet
};

}  // namespace playcore
