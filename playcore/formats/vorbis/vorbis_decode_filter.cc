/*
 * Decodes Vorbis packets and gathers the sound into samples of at least 20 ms, the last one
 * excepted. SetMediaType builds decoder_ from the headers in the input type; the output types, the
 * buffer size and Receive depend on it, so the input needs its type first. Receive decodes a
 * packet, and TakeBuffer, FillBuffer and DeliverGathered move its sound through gathered_ to the
 * output. A buffer that is still too short waits there for the next packet; EndOfStream sends it
 * off, while EndFlush and StopStreaming drop it.
 */
#include "playcore/formats/vorbis/vorbis_decode_filter.h"

#include <algorithm>
#include <utility>

#include "platform/graph/pcm_type.h"
#include "playcore/formats/vorbis/vorbis_format.h"

namespace playcore {
namespace {

// The stream's first header is the format block, and the others come as samples.
constexpr GUID kOggVorbis = GUID::Parse("60891713-C24F-4767-B6C9-6CA05B3338FC");
constexpr GUID kNoSubtype = GUID::Parse("E436EB8E-524F-11CE-9F53-0020AF0BA770");
constexpr GUID kFirstHeader = GUID::Parse("95388704-162C-42A9-8149-C3577C12AAF9");

constexpr REFERENCE_TIME kShortestSample = 200'000;
constexpr int kBytesPerSample = 2;

bool IsOf(const MediaType& type, const GUID& major, const GUID& subtype, const GUID& format) {
  return type.major_type == major && type.subtype == subtype && type.format_type == format;
}

bool IsPlainVorbis(const MediaType& type) {
  return IsOf(type, MEDIATYPE_Audio, MEDIASUBTYPE_Vorbis, FORMAT_VorbisFormat);
}

// With the kOggVorbis form true means only that the first header was good: the decoder then waits
// for two more, which Receive feeds it as samples.
bool ReadHeaders(const MediaType& type, VorbisDecoder* decoder) {
  std::span<const BYTE> rest = type.format;
  if (IsOf(type, kOggVorbis, kNoSubtype, kFirstHeader)) return decoder->Decode(rest);
  const auto* format = type.Format<VorbisHeadersFormat>();
  if (!IsOf(type, MEDIATYPE_Audio, MEDIASUBTYPE_VorbisHeaders, FORMAT_VorbisHeaders) || !format) {
    return false;
  }
  rest = rest.subspan(sizeof(*format));
  for (const DWORD size : format->header_size) {
    if (size > rest.size() || !decoder->Decode(rest.first(size))) return false;
    rest = rest.subspan(size);
  }
  return true;
}

}  // namespace

VorbisDecodeFilter::VorbisDecodeFilter(IUnknown* outer, HRESULT*)
    : TransformFilter("VorbisDecodeFilter", outer, kClsid) {}

zenmo::Unknown* VorbisDecodeFilter::CreateInstance(IUnknown* outer, HRESULT* result) {
  return new VorbisDecodeFilter(outer, result);
}

// ---- Types

HRESULT VorbisDecodeFilter::CheckInputType(const MediaType* type) {
  // The plain type says nothing that the headers didn't.
  if (IsPlainVorbis(*type)) return decoder_ ? S_OK : E_FAIL;
  // A decoder for this question alone, so that asking about a type leaves decoder_ as it was.
  VorbisDecoder decoder;
  return ReadHeaders(*type, &decoder) ? S_OK : E_FAIL;
}

HRESULT VorbisDecodeFilter::SetMediaType(PinDirection direction, const MediaType* type) {
  // A decoder counts its headers and can't take a second set, so new headers need a new one. The
  // plain type brings none and keeps the decoder that is there.
  if (direction == PinDirection::kInput && !IsPlainVorbis(*type)) {
    decoder_ = std::make_unique<VorbisDecoder>();
    ReadHeaders(*type, decoder_.get());
  }
  return TransformFilter::SetMediaType(direction, type);
}

HRESULT VorbisDecodeFilter::CheckTransform(const MediaType* in, const MediaType* out) {
  const bool is_pcm = IsOf(*out, MEDIATYPE_Audio, MEDIASUBTYPE_PCM, FORMAT_WaveFormatEx);
  return is_pcm ? CheckInputType(in) : E_FAIL;
}

HRESULT VorbisDecodeFilter::GetMediaType(int position, MediaType* out) {
  if (position < 0) return E_INVALIDARG;
  if (position > 1) return VFW_S_NO_MORE_ITEMS;
  const int channels = decoder_->channels();
  *out = PcmType(decoder_->rate(), kBytesPerSample * 8, channels);
  if (position == 0 && channels > 2) *out = WithSpeakers(*out, SpeakerMask(channels));
  return S_OK;
}

HRESULT VorbisDecodeFilter::DecideBufferSize(IMemAllocator* allocator,
                                             AllocatorProperties* requested) {
  // A second of sound, 44,100 * 2 * 2 = 176,400 bytes for stereo at 44.1 kHz, leaves ample room
  // above the 20 ms at which Receive delivers.
  const LONG second = decoder_->rate() * decoder_->channels() * kBytesPerSample;
  return RequestBuffers(allocator, requested, 16, second);
}

// ---- The stream

HRESULT VorbisDecodeFilter::Receive(IMediaSample* sample) {
  if (sample->GetStreamId() != AM_STREAM_MEDIA) return output()->Deliver(sample);
  BYTE* data = nullptr;
  HRESULT result = sample->GetPointer(&data);
  if (FAILED(result)) return result;
  // Kept until the next delivery, as this packet may not complete a buffer.
  if (sample->IsDiscontinuity() == S_OK) discontinuity_ = true;
  REFERENCE_TIME start = 0, stop = 0;
  const bool has_time = SUCCEEDED(sample->GetTime(&start, &stop)) && start >= 0;
  // Headers that come as samples may have no time, so a missing or negative one drops a packet
  // only once the decoder has all three.
  if (!has_time && decoder_->has_headers()) return S_OK;
  if (!decoder_->Decode({data, static_cast<size_t>(sample->GetActualDataLength())})) return S_FALSE;

  // At 44.1 kHz a packet of 576 frames lasts 13 ms and waits in gathered_; 576 more make 26 ms and
  // go out. The start time counts only for a buffer that is newly taken, and it moves on before
  // the delivery, which empties gathered_.
  while (decoder_->available() > 0) {
    if (!gathered_) result = TakeBuffer(start);
    if (FAILED(result)) return result;
    FillBuffer();
    if (GatheredTime() < kShortestSample) break;
    start = gathered_start_ + GatheredTime();
    result = DeliverGathered();
    if (result != S_OK) return result;
  }
  return S_OK;
}

HRESULT VorbisDecodeFilter::TakeBuffer(REFERENCE_TIME start) {
  const HRESULT result = output()->GetDeliveryBuffer(gathered_.Receive());
  if (FAILED(result)) return result;
  MediaType type;
  if (gathered_->GetMediaType(&type) == S_OK) output()->SetMediaType(&type);
  gathered_start_ = start;
  // FillBuffer writes behind the actual length, so a new buffer has to begin at 0.
  return gathered_->SetActualDataLength(0);
}

void VorbisDecodeFilter::FillBuffer() {
  BYTE* data = nullptr;
  gathered_->GetPointer(&data);
  const LONG length = gathered_->GetActualDataLength();
  const int frame_size = decoder_->channels() * kBytesPerSample;
  const int room = (gathered_->GetSize() - length) / frame_size;
  const int frames = decoder_->Read(reinterpret_cast<int16_t*>(data + length), room);
  gathered_->SetActualDataLength(length + frames * frame_size);
}

REFERENCE_TIME VorbisDecodeFilter::GatheredTime() {
  const int frame_size = decoder_->channels() * kBytesPerSample;
  // Whole frames first, then time: 3,528 bytes of stereo are 882 frames, and 882 * 10,000,000 /
  // 44,100 = 200,000, just 20 ms.
  return gathered_->GetActualDataLength() / frame_size * kUnitsPerSecond / decoder_->rate();
}

HRESULT VorbisDecodeFilter::DeliverGathered() {
  if (!gathered_) return S_OK;
  const REFERENCE_TIME stop = gathered_start_ + GatheredTime();
  gathered_->SetTime(&gathered_start_, &stop);
  gathered_->SetMediaTime(nullptr, nullptr);
  gathered_->SetDiscontinuity(std::exchange(discontinuity_, false));
  gathered_->SetSyncPoint(TRUE);
  return output()->Deliver(std::exchange(gathered_, nullptr).get());
}

HRESULT VorbisDecodeFilter::EndOfStream() {
  DeliverGathered();
  return TransformFilter::EndOfStream();
}

HRESULT VorbisDecodeFilter::EndFlush() {
  {
    base::AutoLock hold(*streaming_lock());
    gathered_ = nullptr;
    // The headers still hold after a flush; only the overlap with the packets before it has to go.
    if (decoder_) decoder_->Restart();
  }
  return TransformFilter::EndFlush();
}

// A buffer that stays out would keep the allocator from being set up anew.
HRESULT VorbisDecodeFilter::StopStreaming() {
  gathered_ = nullptr;
  return TransformFilter::StopStreaming();
}

}  // namespace playcore
