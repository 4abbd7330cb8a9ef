/*
 * Decodes compressed samples and delivers PCM whose times come from a running count of frames.
 * Connecting the input opens the decoder, and the output type and buffer size follow from its
 * format, so the input has to come first. NewSegment restarts the count and sets the end. Receive
 * makes a packet of each sample, then the blocks that come out are cut to the segment and copied
 * piece by piece into downstream buffers. A block's own time sets the start of the count and can
 * show gaps, but doesn't otherwise move it.
 */
#include "codecs/decoder_filter.h"

#include <algorithm>
#include <cstring>

#include "codecs/track_type.h"
#include "platform/graph/media_time.h"
#include "platform/graph/pcm_type.h"

namespace codecs {
namespace {

// Packets say how many PCM frames to leave out at both ends.
void SetTrim(AVPacket* packet, LONGLONG first, LONGLONG last) {
  constexpr int kSize = 10;
  uint8_t* trim = av_packet_new_side_data(packet, AV_PKT_DATA_SKIP_SAMPLES, kSize);
  // Without memory for it the packet is still decoded, just untrimmed.
  if (!trim) return;
  AV_WL32(trim, static_cast<uint32_t>(first));
  AV_WL32(trim + 4, static_cast<uint32_t>(last));
  trim[8] = trim[9] = 0;  // the reasons
}

}  // namespace

// ---- Types

HRESULT DecoderFilter::CheckInputType(const MediaType* type) {
  const ffmpeg::Parameters track = ReadTrackType(*type);
  return track && avcodec_find_decoder(track->codec_id) ? S_OK : VFW_E_TYPE_NOT_ACCEPTED;
}

HRESULT DecoderFilter::CheckTransform(const MediaType*, const MediaType* out) {
  MediaType offered;
  // The comparison is with S_OK because GetMediaType also answers with a success code,
  // VFW_S_NO_MORE_ITEMS, while there is no decoder.
  const bool fits = GetMediaType(0, &offered) == S_OK && *out == offered;
  return fits ? S_OK : VFW_E_TYPE_NOT_ACCEPTED;
}

HRESULT DecoderFilter::CompleteConnect(PinDirection direction, IPin* partner) {
  if (direction == PinDirection::kInput) {
    decoder_ = SoundDecoder::Open(ReadTrackType(input()->current_type()));
    if (!decoder_) return VFW_E_TYPE_NOT_ACCEPTED;
    from_our_splitter_ = input()->current_type().subtype == kTrackSubtype;
  }
  return TransformFilter::CompleteConnect(direction, partner);
}

HRESULT DecoderFilter::GetMediaType(int position, MediaType* out) {
  if (position < 0) return E_INVALIDARG;
  if (position > 0 || !decoder_) return VFW_S_NO_MORE_ITEMS;
  const PcmFormat& format = decoder_->format();
  *out = PcmType(format.sample_rate, format.bits, format.channels,
                 format.is_float ? WAVE_FORMAT_IEEE_FLOAT : WAVE_FORMAT_PCM);
  if (format.channels > 2) *out = WithSpeakers(*out, format.speakers);
  return S_OK;
}

HRESULT DecoderFilter::DecideBufferSize(IMemAllocator* allocator, AllocatorProperties* requested) {
  if (!decoder_) return E_UNEXPECTED;
  const PcmFormat& format = decoder_->format();
  // At 44,100 Hz in 16-bit stereo this is 4410 * 4 = 17,640 bytes. Longer blocks are split. The 1
  // keeps room for a frame at very low rates.
  const LONG tenth_of_second = std::max(format.sample_rate / 10, 1) * format.frame_bytes();
  return RequestBuffers(allocator, requested, 4, tenth_of_second);
}

// ---- The stream

int64_t DecoderFilter::FramesIn(REFERENCE_TIME span) const {
  return std::clamp(av_rescale(span, decoder_->format().sample_rate, kUnitsPerSecond),
                    -kLargestTime, kLargestTime);
}

HRESULT DecoderFilter::NewSegment(REFERENCE_TIME start, REFERENCE_TIME stop, double rate) {
  decoder_->Restart();
  next_frame_.reset();
  missing_ = 0;
  discontinuity_ = true;
  from_beginning_ = from_our_splitter_ && start <= 0;
  // Other splitters tell a duration here, and round it.
  end_frame_ = from_our_splitter_ && stop != INT64_MAX ? FramesIn(stop - start) : kLargestTime;
  return TransformFilter::NewSegment(start, stop, rate);
}

HRESULT DecoderFilter::Receive(IMediaSample* sample) {
  if (sample->GetStreamId() != AM_STREAM_MEDIA) return output()->Deliver(sample);
  BYTE* data = nullptr;
  const HRESULT result = sample->GetPointer(&data);
  if (FAILED(result)) return result;
  AVPacket* packet = packet_.get();
  av_packet_unref(packet);
  const LONG size = sample->GetActualDataLength();
  // Empty samples, and those there is no memory for, are skipped without stopping the stream.
  if (size <= 0 || av_new_packet(packet, size) < 0) return S_OK;
  std::memcpy(packet->data, data, size);
  REFERENCE_TIME start, stop;
  if (SUCCEEDED(sample->GetTime(&start, &stop))) packet->pts = packet->dts = start;
  LONGLONG first, last;
  // Our splitter uses the media time for the frames to trim, not for a time.
  if (from_our_splitter_ && SUCCEEDED(sample->GetMediaTime(&first, &last))) {
    SetTrim(packet, first, last);
  }
  decoder_->Send(packet);
  return DeliverDecoded();
}

HRESULT DecoderFilter::EndOfStream() {
  decoder_->Send(nullptr);
  // The rest must go out before the end is passed on. Its result is ignored, so that the end gets
  // through regardless.
  DeliverDecoded();
  return TransformFilter::EndOfStream();
}

HRESULT DecoderFilter::DeliverDecoded() {
  while (const auto block = decoder_->Receive()) {
    const HRESULT result = DeliverBlock(*block);
    // S_FALSE from downstream stops the loop as well, not just errors.
    if (result != S_OK) return result;
  }
  return S_OK;
}

HRESULT DecoderFilter::DeliverBlock(const SoundDecoder::Block& block) {
  const int frame_bytes = decoder_->format().frame_bytes();
  const int64_t frames = static_cast<int64_t>(block.pcm.size()) / frame_bytes;
  // What is heard is counted on. Before that a later time may be a better one.
  if (!next_frame_ || (*next_frame_ < 0 && block.time)) {
    next_frame_ = FramesIn(block.time.value_or(0));
  }
  // Times that a file rounds to milliseconds may put the first ones just before the song.
  if (from_beginning_ && *next_frame_ >= -FramesIn(kUnitsPerSecond / 1000)) {
    // At 44,100 Hz a millisecond is 44 frames, so a start at -30 becomes 0. Otherwise those frames
    // would be cut off below as lying before the segment.
    next_frame_ = std::max<int64_t>(*next_frame_, 0);
  }
  const int64_t block_start = *next_frame_;
  *next_frame_ += frames;
  if (block.time && counts_gaps_) {
    const int64_t missing = FramesIn(*block.time) - block_start;
    // A jump of more than the longest gap over the last value is taken for a wrong time and
    // ignored. The gap shifts the delivered times, not next_frame_.
    if (missing - missing_ <= FramesIn(kLongestGap)) missing_ = std::max<int64_t>(missing, 0);
  }

  // A block of 1024 frames from -100 on, with the segment's end at 500, is delivered from its
  // frame 100 to 600.
  int64_t frame = std::clamp<int64_t>(-block_start, 0, frames);
  const int64_t end = std::clamp<int64_t>(end_frame_ - block_start, frame, frames);
  while (frame < end) {
    int64_t delivered = 0;
    const HRESULT result =
        DeliverPiece(block.pcm.subspan(frame * frame_bytes, (end - frame) * frame_bytes),
                     block_start + frame, &delivered);
    if (result != S_OK) return result;
    frame += delivered;
  }
  return S_OK;
}

HRESULT DecoderFilter::DeliverPiece(std::span<const uint8_t> pcm, int64_t first_frame,
                                    int64_t* frames) {
  scoped_refptr<IMediaSample> sample;
  BYTE* target = nullptr;
  HRESULT result = output()->GetDeliveryBuffer(sample.Receive());
  if (SUCCEEDED(result)) result = sample->GetPointer(&target);
  if (FAILED(result)) return result;

  const PcmFormat& format = decoder_->format();
  *frames = std::min<int64_t>(pcm.size(), sample->GetSize()) / format.frame_bytes();
  // A piece of no frames would keep DeliverBlock's loop going forever.
  if (*frames == 0) return E_FAIL;
  const int64_t bytes = *frames * format.frame_bytes();
  std::memcpy(target, pcm.data(), bytes);
  sample->SetActualDataLength(static_cast<LONG>(bytes));
  first_frame += missing_;
  const REFERENCE_TIME start = av_rescale(first_frame, kUnitsPerSecond, format.sample_rate);
  // Both times come from the frame count, so rounding doesn't add up and the next piece starts
  // where this one ends.
  const REFERENCE_TIME end = av_rescale(first_frame + *frames, kUnitsPerSecond, format.sample_rate);
  sample->SetTime(&start, &end);
  sample->SetMediaTime(nullptr, nullptr);
  sample->SetSyncPoint(TRUE);
  sample->SetPreroll(FALSE);
  sample->SetDiscontinuity(std::exchange(discontinuity_, false));
  return output()->Deliver(sample.get());
}

}  // namespace codecs
