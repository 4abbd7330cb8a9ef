#include "playcore/formats/mp3/mp3_decoder_filter.h"

#include <mpg123.h>

#include <algorithm>
#include <cstring>
#include <span>
#include <utility>

#include "platform/graph/media_time.h"
#include "platform/graph/pcm_type.h"

namespace playcore {
namespace {

constexpr GUID kMpegLayer3 = SubtypeOfTag(0x55);
constexpr int kBytesPerSample = 2;

bool IsMpegRate(DWORD rate) {
  const long* rates;
  size_t count;
  mpg123_rates(&rates, &count);
  return std::ranges::count(std::span(rates, count), static_cast<long>(rate)) > 0;
}

bool IsMpegAudio(const MediaType& type) {
  const auto* wave = type.Format<WAVEFORMATEX>();
  if (!wave || (type.subtype != MEDIASUBTYPE_MPEG1AudioPayload && wave->wFormatTag != 0x50)) {
    return type.subtype == kMpegLayer3;
  }
  const auto* mpeg = type.Format<MPEG1WAVEFORMAT>();
  return mpeg && (mpeg->fwHeadLayer == 1 || mpeg->fwHeadLayer == 2 || mpeg->fwHeadLayer == 4);
}

}  // namespace

MP3DecoderFilter::MP3DecoderFilter(IUnknown* outer, HRESULT*)
    : TransformFilter("MP3Decoder", outer, kClsid) {}

MP3DecoderFilter::~MP3DecoderFilter() = default;

zenmo::Unknown* MP3DecoderFilter::CreateInstance(IUnknown* outer, HRESULT* result) {
  return new MP3DecoderFilter(outer, result);
}

void MP3DecoderFilter::Deleter::operator()(mpg123_handle* decoder) const { mpg123_delete(decoder); }

HRESULT MP3DecoderFilter::CheckInputType(const MediaType* type) {
  const auto* wave = type->Format<WAVEFORMATEX>();
  const bool fits = wave && wave->wFormatTag == type->subtype.Data1 && wave->nChannels >= 1 &&
                    wave->nChannels <= 2 && IsMpegRate(wave->nSamplesPerSec);
  return fits && IsMpegAudio(*type) ? S_OK : E_FAIL;
}

HRESULT MP3DecoderFilter::CheckTransform(const MediaType* in, const MediaType* out) {
  const bool is_pcm = out->major_type == MEDIATYPE_Audio && out->subtype == MEDIASUBTYPE_PCM &&
                      out->format_type == FORMAT_WaveFormatEx;
  return is_pcm && IsMpegAudio(*in) ? S_OK : E_FAIL;
}

const WAVEFORMATEX& MP3DecoderFilter::input_format() {
  return *input()->current_type().Format<WAVEFORMATEX>();
}

HRESULT MP3DecoderFilter::GetMediaType(int position, MediaType* out) {
  if (position < 0) return E_INVALIDARG;
  if (position > 0) return VFW_S_NO_MORE_ITEMS;
  const WAVEFORMATEX& wave = input_format();
  *out = PcmType(wave.nSamplesPerSec, kBytesPerSample * 8, wave.nChannels);
  out->sample_size = 0;
  return S_OK;
}

HRESULT MP3DecoderFilter::DecideBufferSize(IMemAllocator* allocator,
                                           AllocatorProperties* requested) {
  const WAVEFORMATEX& wave = input_format();
  const LONG second = wave.nSamplesPerSec * wave.nChannels * kBytesPerSample;
  return RequestBuffers(allocator, requested, 8, second);
}

HRESULT MP3DecoderFilter::BeginFlush() {
  restart_ = true;
  return TransformFilter::BeginFlush();
}

HRESULT MP3DecoderFilter::NewSegment(REFERENCE_TIME start, REFERENCE_TIME stop, double rate) {
  restart_ = true;
  return TransformFilter::NewSegment(start, stop, rate);
}

// A part in another rate or with other channels comes out like the rest: the
// connection has one format.
bool MP3DecoderFilter::RestartDecoder() {
  const WAVEFORMATEX& wave = input_format();
  const long rate = wave.nSamplesPerSec;
  if (!decoder_) decoder_.reset(mpg123_new(nullptr, nullptr));
  mpg123_handle* decoder = decoder_.get();
  return decoder &&
         mpg123_param(decoder, MPG123_ADD_FLAGS, MPG123_GAPLESS | MPG123_FUZZY | MPG123_QUIET, 0) ==
             MPG123_OK &&
         mpg123_param(decoder, MPG123_FORCE_RATE, rate, 0) == MPG123_OK &&
         mpg123_format_none(decoder) == MPG123_OK &&
         mpg123_format(decoder, rate, wave.nChannels == 1 ? MPG123_MONO : MPG123_STEREO,
                       MPG123_ENC_SIGNED_16) == MPG123_OK &&
         mpg123_open_feed(decoder) == MPG123_OK;
}

HRESULT MP3DecoderFilter::Receive(IMediaSample* sample) {
  if (sample->GetStreamId() != AM_STREAM_MEDIA) return output()->Deliver(sample);
  BYTE* data = nullptr;
  HRESULT result = sample->GetPointer(&data);
  if (FAILED(result)) return result;
  const bool restarts = restart_.exchange(false);
  if (restarts && !RestartDecoder()) return E_FAIL;

  REFERENCE_TIME time, stop;
  if (FAILED(sample->GetTime(&time, &stop))) time = -1;
  if (restarts) begin_ = time;
  if (mpg123_feed(decoder_.get(), data, sample->GetActualDataLength()) != MPG123_OK) return S_FALSE;
  for (bool delivered = false;;) {
    unsigned char* sound = nullptr;
    size_t size = 0;
    const int state = mpg123_decode_frame(decoder_.get(), nullptr, &sound, &size);
    if (size > 0) {
      if (begin_) time = *std::exchange(begin_, std::nullopt);
      result = DeliverSound(sample, &time, sound, size);
      if (FAILED(result)) return result;
      delivered = true;
    }
    if (state == MPG123_OK) continue;
    if (state == MPG123_NEED_MORE) return delivered ? S_OK : S_FALSE;
    if (state != MPG123_NEW_FORMAT) restart_ = true;
    return S_FALSE;
  }
}

HRESULT MP3DecoderFilter::DeliverSound(IMediaSample* from, REFERENCE_TIME* time, const void* data,
                                       size_t size) {
  scoped_refptr<IMediaSample> sample;
  HRESULT result = output()->GetDeliveryBuffer(sample.Receive());
  if (FAILED(result)) return result;
  MediaType type;
  if (sample->GetMediaType(&type) == S_OK) output()->SetMediaType(&type);

  const WAVEFORMATEX& wave = input_format();
  const LONG length = std::min<LONG>(static_cast<LONG>(size), sample->GetSize());
  const LONG bytes_per_second = wave.nChannels * kBytesPerSample * wave.nSamplesPerSec;
  const REFERENCE_TIME end = *time + length * kUnitsPerSecond / bytes_per_second;
  BYTE* target = nullptr;
  result = sample->GetPointer(&target);
  if (FAILED(result)) return result;
  std::memcpy(target, data, length);
  sample->SetActualDataLength(length);
  sample->SetTime(time, &end);
  sample->SetMediaTime(nullptr, nullptr);
  sample->SetDiscontinuity(from->IsDiscontinuity() == S_OK);
  sample->SetPreroll(from->IsPreroll() == S_OK);
  sample->SetSyncPoint(from->IsSyncPoint() == S_OK);
  result = output()->Deliver(sample.get());
  if (result == S_OK) *time = end;
  return result;
}

}  // namespace playcore
