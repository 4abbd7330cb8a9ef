/*
 * Opens a FAAD decoder from the configuration behind the WAVEFORMATEX, and turns each frame into
 * interleaved 16-bit PCM in the order of the speakers. To check a type, it opens a decoder and
 * drops it; connecting the input opens the one that stays. The rate and channel count of that one
 * shape the output type, and each decoded frame must match its channel count, so the input has to
 * be connected before an output type is asked for. A flush resets the decoder under the streaming
 * lock.
 */
#include "playcore/formats/aac/aac_decode_filter.h"

#include <neaacdec.h>

#include <algorithm>
#include <array>
#include <vector>

#include "platform/graph/pcm_type.h"

namespace playcore {
namespace {

constexpr GUID kRawAac = SubtypeOfTag(0xFF);
constexpr LONG kBuffers = 4;
// At 2048 samples a channel of 2 bytes each, 28 channels take 114,688 bytes; 29 would take
// 118,784.
constexpr LONG kBufferSize = 115'200;  // holds a frame of 28 channels

// The length of the library's table of positions, which has a byte for each channel. OpenDecoder
// refuses more, so SpeakerOrder stays within its arrays.
constexpr int kMostChannels = sizeof(NeAACDecFrameInfo::channel_position);
using Order = std::array<uint8_t, kMostChannels>;

// Which channel of a frame comes first, second and so on among the speakers.
Order SpeakerOrder(const NeAACDecFrameInfo& info) {
  // The place of each position: none, centre, left, right, two at the sides, two and a
  // single one behind, and the bass.
  constexpr uint8_t kPlaces[] = {8, 2, 0, 1, 6, 7, 4, 5, 8, 3};
  std::array<uint16_t, kMostChannels> places{};
  for (int i = 0; i < info.channels; ++i) {
    const size_t position = info.channel_position[i];
    const int place = position < std::size(kPlaces) ? kPlaces[position] : kPlaces[0];
    // The place in the high byte decides, and the channel in the low byte keeps equal places in
    // their order. Positions 1, 2, 3, 6, 7, 9 get the places 2, 0, 1, 4, 5, 3, so the order
    // becomes 1, 2, 0, 5, 3, 4.
    places[i] = static_cast<uint16_t>(place << 8 | i);
  }
  std::sort(places.begin(), places.begin() + info.channels);
  Order order;
  std::ranges::transform(places, order.begin(), [](uint16_t place) { return place & 0xFF; });
  return order;
}

// The library takes the number of the layout with eight channels for their count.
int CountChannels(std::vector<BYTE>* config, int channels) {
  // A count of 7 becomes 8 only if the configuration names layout 7. With any other it stays 7,
  // and OpenDecoder refuses the type.
  mp4AudioSpecificConfig details{};
  NeAACDecAudioSpecificConfig(config->data(), config->size(), &details);
  return details.channelsConfiguration == 7 ? 8 : channels;
}

}  // namespace

AACDecodeFilter::AACDecodeFilter(IUnknown* outer, HRESULT*)
    : TransformFilter("aac decoder", outer, kClsid) {}

zenmo::Unknown* AACDecodeFilter::CreateInstance(IUnknown* outer, HRESULT* result) {
  return new AACDecodeFilter(outer, result);
}

void AACDecodeFilter::Closer::operator()(void* decoder) const { NeAACDecClose(decoder); }

// Each refusal returns an empty Decoder, so callers need to look at the handle only. A handle
// opened before the refusal closes itself.
AACDecodeFilter::Decoder AACDecodeFilter::OpenDecoder(const MediaType& type) {
  const WAVEFORMATEX* wave = type.WaveFormat();
  if (type.subtype != kRawAac || !wave) return {};
  std::unique_ptr<void, Closer> handle(NeAACDecOpen());
  if (!handle) return {};
  NeAACDecConfigurationPtr settings = NeAACDecGetCurrentConfiguration(handle.get());
  // Transform reads the sound as int16_t, so this must be set before the decoder is initialised.
  settings->outputFormat = FAAD_FMT_16BIT;
  std::vector<BYTE> config(type.format.begin() + sizeof(WAVEFORMATEX), type.format.end());
  unsigned long rate = 0;
  unsigned char channels = 0;
  if (!NeAACDecSetConfiguration(handle.get(), settings) ||
      NeAACDecInit2(handle.get(), config.data(), wave->cbSize, &rate, &channels) < 0 || rate == 0 ||
      channels == 0 || channels > kMostChannels) {
    return {};
  }
  // The library can't tell the speakers of seven channels: the codec library's decoder can.
  const int count = CountChannels(&config, channels);
  if (count == 7) return {};
  return {std::move(handle), static_cast<int>(rate), count};
}

// Only a trial shows whether the library takes the configuration. The decoder made for it is
// closed again before the return.
HRESULT AACDecodeFilter::CheckInputType(const MediaType* type) {
  return OpenDecoder(*type).handle ? S_OK : VFW_E_TYPE_NOT_ACCEPTED;
}

// Rate and channels of the output type aren't compared with the decoder's.
HRESULT AACDecodeFilter::CheckTransform(const MediaType* in, const MediaType* out) {
  const HRESULT result = CheckInputType(in);
  if (FAILED(result)) return result;
  const bool is_pcm = out->major_type == MEDIATYPE_Audio && out->subtype == MEDIASUBTYPE_PCM;
  return is_pcm ? S_OK : VFW_E_TYPE_NOT_ACCEPTED;
}

HRESULT AACDecodeFilter::CompleteConnect(PinDirection direction, IPin* partner) {
  if (direction == PinDirection::kInput) {
    // CheckInputType keeps no decoder, so one is opened for the type agreed on. The assignment
    // closes that of an earlier connection.
    decoder_ = OpenDecoder(input()->current_type());
    if (!decoder_.handle) return E_FAIL;
  }
  return TransformFilter::CompleteConnect(direction, partner);
}

HRESULT AACDecodeFilter::GetMediaType(int position, MediaType* out) {
  if (position < 0) return E_INVALIDARG;
  if (position > 0) return VFW_S_NO_MORE_ITEMS;
  *out =
      WithSpeakers(PcmType(decoder_.rate, 16, decoder_.channels), SpeakerMask(decoder_.channels));
  return S_OK;
}

HRESULT AACDecodeFilter::DecideBufferSize(IMemAllocator* allocator,
                                          AllocatorProperties* requested) {
  *requested = {.count = kBuffers, .size = kBufferSize, .align = 1, .prefix = 0};
  AllocatorProperties actual;
  const HRESULT result = allocator->SetProperties(requested, &actual);
  if (FAILED(result)) return result;
  // An allocator may grant other numbers than it was asked for: more will do, less won't.
  return actual.count >= kBuffers && actual.size >= kBufferSize ? S_OK : E_FAIL;
}

HRESULT AACDecodeFilter::Transform(IMediaSample* in, IMediaSample* out) {
  REFERENCE_TIME start, stop;
  BYTE* data = nullptr;
  BYTE* target = nullptr;
  HRESULT result = in->GetTime(&start, &stop);
  if (SUCCEEDED(result)) result = in->GetPointer(&data);
  if (SUCCEEDED(result)) result = out->GetPointer(&target);
  if (FAILED(result)) return result;

  NeAACDecFrameInfo info{};
  const auto* sound = static_cast<const int16_t*>(
      NeAACDecDecode(decoder_.handle.get(), &info, data, in->GetActualDataLength()));
  // `samples` counts those of all channels together.
  const size_t size = info.samples * sizeof(int16_t);
  // A damaged frame may have channels of its own.
  const bool fits = info.channels == decoder_.channels && info.samplerate > 0 &&
                    size <= static_cast<size_t>(out->GetSize());
  // S_FALSE drops this frame without stopping the stream. The test must come before the divisions
  // below, as it rules out a rate of 0 and a foreign channel count.
  if (!sound || size == 0 || !fits) return S_FALSE;

  const int64_t frames = info.samples / info.channels;
  // The stop time comes from the decoded length, not from the input: 1024 frames at 44,100 Hz last
  // 232,199 units of 100 ns.
  stop = start + frames * kUnitsPerSecond / static_cast<int64_t>(info.samplerate);
  // Ends before the segment begins. It had to be decoded all the same, since the next frame needs
  // its half. One that reaches past 0 is delivered whole, with a negative start.
  if (stop <= 0) return S_FALSE;

  const Order order = SpeakerOrder(info);
  auto* to = reinterpret_cast<int16_t*>(target);
  for (int64_t frame = 0; frame < frames; ++frame, sound += info.channels) {
    for (int i = 0; i < info.channels; ++i) *to++ = sound[order[i]];
  }
  out->SetActualDataLength(static_cast<LONG>(size));
  out->SetTime(&start, &stop);
  out->SetMediaTime(nullptr, nullptr);
  out->SetSyncPoint(TRUE);
  return S_OK;
}

HRESULT AACDecodeFilter::EndFlush() {
  {
    // Keeps the reset apart from a Transform under way. The lock is released before the base class
    // ends the flush.
    base::AutoLock hold(*streaming_lock());
    if (decoder_.handle) NeAACDecPostSeekReset(decoder_.handle.get(), 0);
  }
  return TransformFilter::EndFlush();
}

}  // namespace playcore
