/*
 * Opens a splitter on its source and pushes the file's tracks downstream. The input pin hands the
 * partner's IAsyncReader to the splitter on connection and closes the splitter on disconnection.
 * An output pin takes its one media type from the splitter's file as it is constructed, so that
 * file must be there first. Start posts Send to the pin's own thread, which pulls packets from the
 * splitter and pushes them through SendPacket. BeginSegment has to come before the first packet of
 * a range.
 */
#include "codecs/splitter_pins.h"

#include <algorithm>
#include <cstring>

#include "codecs/format_names.h"
#include "codecs/splitter.h"
#include "codecs/track_type.h"

namespace codecs {
namespace {

MediaType TypeOf(const MediaFile& file, int track) {
  const MediaType* video = file.video_type(track);
  return video ? *video : TypeOfTrack(file.track(track), file.BitRate(track));
}

}  // namespace

SplitterInputPin::SplitterInputPin(Splitter* splitter, base::Lock* lock)
    : BasePin("Media file splitter input", splitter, lock, nullptr, L"", PinDirection::kInput),
      splitter_(splitter) {}

HRESULT SplitterInputPin::CompleteConnect(IPin* partner) {
  auto reader = zenmo::Query<IAsyncReader>(partner);
  return reader ? splitter_->Open(std::move(reader)) : VFW_E_NO_TRANSPORT;
}

HRESULT SplitterInputPin::BreakConnect() {
  splitter_->Close();
  return S_OK;
}

// type_ must stay declared ahead of format_name_: is_video() reads it while format_name_ is being
// initialised.
SplitterOutputPin::SplitterOutputPin(Splitter* splitter, base::Lock* lock, int track)
    : ImplementsOn("Media file splitter output", splitter, lock, nullptr, L""),
      splitter_(splitter),
      track_(track),
      type_(TypeOf(*splitter->file(), track)),
      format_name_(is_video() ? "" : FormatNameOf(*splitter->file(), track)) {}

HRESULT SplitterOutputPin::NonDelegatingQueryInterface(REFIID iid, void** out) {
  // The interface that doesn't fit the kind of track is asked of the base pin, past ImplementsOn.
  if (iid == (is_video() ? IGetAudioInfo::kIid : IOptionalPin::kIid)) {
    return BaseOutputPin::NonDelegatingQueryInterface(iid, out);
  }
  return ImplementsOn::NonDelegatingQueryInterface(iid, out);
}

HRESULT SplitterOutputPin::CheckMediaType(const MediaType* type) {
  return *type == type_ ? S_OK : VFW_E_TYPE_NOT_ACCEPTED;
}

HRESULT SplitterOutputPin::GetMediaType(int position, MediaType* out) {
  if (position < 0) return E_INVALIDARG;
  if (position > 0) return VFW_S_NO_MORE_ITEMS;
  *out = type_;
  return S_OK;
}

HRESULT SplitterOutputPin::DecideBufferSize(IMemAllocator* allocator,
                                            AllocatorProperties* requested) {
  // Packets larger than this are no error: GetBuffer enlarges the buffers when one turns up.
  requested->count = std::max<LONG>(requested->count, 1);
  requested->size = std::max<LONG>(requested->size, type_.sample_size);
  AllocatorProperties actual;
  return allocator->SetProperties(requested, &actual);
}

// ---- On the pin's thread

bool SplitterOutputPin::Start(int64_t from, int64_t to) {
  // The task holds a bare pointer to the pin, so the pin must outlive the thread's work.
  return thread_.Start() && thread_.message_loop()->PostTask("SplitterOutputPin::Start",
                                                             [this, from, to] { Send(from, to); });
}

void SplitterOutputPin::Send(int64_t from, int64_t to) {
  splitter_->RunGuarded([&] { BeginSegment(from, to); });
  // A fault downstream costs that packet only.
  HRESULT result = S_OK;
  while (result == S_OK) {
    const auto packet = splitter_->NextPacket(track_);
    // The end is exclusive: a packet that starts exactly at `to` is no longer sent.
    if (!packet || packet->start >= to) break;
    // When a fault keeps the assignment from happening, result is still the S_OK of the loop's
    // test, and the next packet follows.
    if (!splitter_->RunGuarded([&] { result = SendPacket(*packet, from); })) {
      splitter_->NotifyEvent(EC_STREAM_ERROR_STOPPED, E_UNEXPECTED, 0);
    }
  }
  // Told on each way out of the loop, also when cancelled. After a cancel neither an end of stream
  // nor an error goes out.
  splitter_->OnTrackEnded(track_);
  if (splitter_->IsCancelled()) return;
  if (result == S_OK) {
    splitter_->RunGuarded([this] { DeliverEndOfStream(); });
  } else {
    splitter_->NotifyEvent(EC_STREAM_ERROR_STOPPED, result, 0);
  }
}

void SplitterOutputPin::BeginSegment(int64_t from, int64_t to) {
  discontinuity_ = true;
  DeliverNewSegment(from, to, 1.0);
}

HRESULT SplitterOutputPin::SendPacket(const MediaFile::Packet& packet, int64_t segment_start) {
  const AVPacket& data = *packet.data;
  // S_OK lets the loop in Send go on past an empty packet, which leaves discontinuity_ set for the
  // next one.
  if (data.size <= 0) return S_OK;
  scoped_refptr<IMediaSample> sample;
  BYTE* target = nullptr;
  HRESULT result = GetBuffer(data.size, sample.Receive());
  if (SUCCEEDED(result)) result = sample->GetPointer(&target);
  if (FAILED(result)) return result;
  std::memcpy(target, data.data, data.size);
  sample->SetActualDataLength(data.size);
  // Negative for a packet before the segment, which then is preroll: with a segment at 50,000,000,
  // a packet at 49,000,000 gets -1,000,000, or 100 ms too early to be heard.
  const REFERENCE_TIME start = packet.start - segment_start;
  sample->SetTime(&start, nullptr);
  sample->SetSyncPoint(data.flags & AV_PKT_FLAG_KEY);
  sample->SetPreroll(start < 0);
  sample->SetDiscontinuity(std::exchange(discontinuity_, false));

  size_t size = 0;
  const uint8_t* trim = av_packet_get_side_data(&data, AV_PKT_DATA_SKIP_SAMPLES, &size);
  // Two little-endian counts of samples to drop, first at the beginning and then at the end: 00 04
  // 00 00 00 00 00 00 gives 1024 and 0.
  if (trim && size >= 8) {
    const LONGLONG first = AV_RL32(trim), last = AV_RL32(trim + 4);
    sample->SetMediaTime(&first, &last);
  } else {
    // Samples are used again, so the counts of an earlier packet must not stay in this one.
    sample->SetMediaTime(nullptr, nullptr);
  }
  return Deliver(sample.get());
}

HRESULT SplitterOutputPin::GetBuffer(LONG size, IMediaSample** out) {
  HRESULT result = GetDeliveryBuffer(out);
  if (FAILED(result) || (*out)->GetSize() >= size) return result;
  (*out)->Release();
  *out = nullptr;
  // The decoder is done with a sample when Deliver returns: none is out.
  AllocatorProperties wanted, actual;
  result = allocator()->GetProperties(&wanted);
  // Half as much again, so that slightly larger packets don't each rebuild the buffers: 100,000
  // asks for 150,000. The product is taken in 64 bits and capped to fit a LONG.
  wanted.size = static_cast<LONG>(std::min<int64_t>(size * int64_t{3} / 2, INT32_MAX));
  // An allocator refuses new properties while it is committed, hence this order.
  if (SUCCEEDED(result)) result = allocator()->Decommit();
  if (SUCCEEDED(result)) result = allocator()->SetProperties(&wanted, &actual);
  if (SUCCEEDED(result)) result = allocator()->Commit();
  return FAILED(result) ? result : GetDeliveryBuffer(out);
}

// ---- IGetAudioInfo

std::optional<WAVEFORMATEX> SplitterOutputPin::ConnectedFormat() {
  return IsConnected() ? std::optional(*type_.Format<WAVEFORMATEX>()) : std::nullopt;
}

HRESULT SplitterOutputPin::GetFormatName(char* buffer, int32_t size) {
  return GiveName(format_name_, buffer, size);
}

}  // namespace codecs
