// Turns compressed sound into PCM, sample for sample from where a seek goes to.
#pragma once

#include "codecs/sound_decoder.h"
#include "platform/graph/transform_filter.h"
#include "playcore/include/gap_times.h"

namespace codecs {

// Takes the tracks of our splitter, and what other splitters describe by a wave
// format that libavcodec knows. Errors in the data never stop the stream.
class DecoderFilter : public zenmo::ImplementsOn<base_classes_port::TransformFilter, IGapTimes> {
 public:
  static constexpr CLSID kClsid = GUID::Parse("10136B34-0057-4838-B742-9D30B4A74A10");

  explicit DecoderFilter(IUnknown* outer) : ImplementsOn("Sound decoder", outer, kClsid) {}

  HRESULT CheckInputType(const MediaType* type) override;
  HRESULT CheckTransform(const MediaType* in, const MediaType* out) override;
  HRESULT CompleteConnect(PinDirection direction, IPin* partner) override;
  HRESULT DecideBufferSize(IMemAllocator* allocator, AllocatorProperties* requested) override;
  HRESULT GetMediaType(int position, MediaType* out) override;

  HRESULT Receive(IMediaSample* sample) override;
  HRESULT EndOfStream() override;
  HRESULT NewSegment(REFERENCE_TIME start, REFERENCE_TIME stop, double rate) override;

  // IGapTimes
  void CountGaps() override { counts_gaps_ = true; }

 private:
  HRESULT DeliverDecoded();
  // Without what lies outside of the segment.
  HRESULT DeliverBlock(const SoundDecoder::Block& block);
  // As much as a buffer holds; `frames` says how much that was.
  HRESULT DeliverPiece(std::span<const uint8_t> pcm, int64_t first_frame, int64_t* frames);
  int64_t FramesIn(REFERENCE_TIME span) const;

  std::unique_ptr<SoundDecoder> decoder_;
  bool from_our_splitter_ = false;
  bool counts_gaps_ = false;
  const ffmpeg::Packet packet_{av_packet_alloc()};

  // In PCM frames, counted from the start of the segment.
  std::optional<int64_t> next_frame_;  // nothing before the first block
  int64_t missing_ = 0;                // in the file's gaps, if the samples' times count them
  int64_t end_frame_ = 0;
  bool from_beginning_ = true;  // of the song
  bool discontinuity_ = true;
};

}  // namespace codecs
