#include "playcore/audio/gap_filler.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <utility>

#include "playcore/include/gap_times.h"

namespace playcore {
namespace {

// Nobody notices less.
constexpr REFERENCE_TIME kShortestGap = kUnitsPerSecond / 25;
// Times may be rounded, run a little faster than the sound, or be noted late by a recorder and
// catch up in steps of any size: that is no gap.
constexpr REFERENCE_TIME kTolerance = kUnitsPerSecond / 100;

}  // namespace

GapFiller::GapFiller(bool beside_picture)
    : TransInPlaceFilter("GapFiller", nullptr, GUID_NULL, nullptr, /*modifies_data=*/false),
      beside_picture_(beside_picture) {}

HRESULT GapFiller::CheckInputType(const MediaType* type) {
  const bool fits =
      type->major_type == MEDIATYPE_Audio && sound::PcmFormat::From(type->WaveFormat());
  return fits ? S_OK : E_FAIL;
}

HRESULT GapFiller::SetMediaType(PinDirection direction, const MediaType* type) {
  format_ = *sound::PcmFormat::From(type->WaveFormat());
  return TransInPlaceFilter::SetMediaType(direction, type);
}

// ---- The stream

REFERENCE_TIME GapFiller::DurationOf(int64_t frames) const {
  return frames * kUnitsPerSecond / format_.sample_rate;
}

HRESULT GapFiller::NewSegment(REFERENCE_TIME start, REFERENCE_TIME stop, double rate) {
  Restart();
  return TransInPlaceFilter::NewSegment(start, stop, rate);
}

HRESULT GapFiller::EndFlush() {
  {
    base::AutoLock hold(*streaming_lock());
    Restart();
  }
  return TransInPlaceFilter::EndFlush();
}

void GapFiller::Restart() {
  end_.reset();
  missing_ = 0;
  waiting_.reset();
}

HRESULT GapFiller::Transform(IMediaSample* sample) {
  const int bytes = sample->GetActualDataLength();
  REFERENCE_TIME start, end;
  if (FAILED(sample->GetTime(&start, &end))) start = end_.value_or(0);
  start = std::clamp(start, -kLargestTime, kLargestTime);
  if (!end_) end_ = sample->IsDiscontinuity() == S_OK ? start : 0;
  const REFERENCE_TIME step = start - *std::exchange(end_, start + DurationOf(FramesIn(bytes)));
  const bool goes_on = std::abs(step) <= kTolerance;
  if (waiting_) {
    const HRESULT result = SendWaiting(goes_on);
    if (result != S_OK) return result;
  }
  if (std::abs(step) <= IGapTimes::kLongestGap) missing_ += step;
  if (std::abs(missing_) <= kTolerance) missing_ = 0;
  if (missing_ <= kShortestGap) return S_OK;

  BYTE* data = nullptr;
  const HRESULT result = sample->GetPointer(&data);
  if (FAILED(result)) return result;
  waiting_ = {start, {data, data + bytes}};
  return S_FALSE;
}

HRESULT GapFiller::EndOfStream() {
  if (waiting_) SendWaiting(false);
  return TransInPlaceFilter::EndOfStream();
}

HRESULT GapFiller::SendWaiting(bool behind_gap) {
  const Block block = *std::exchange(waiting_, std::nullopt);
  if (behind_gap) {
    REFERENCE_TIME start = block.start - std::exchange(missing_, 0);
    REFERENCE_TIME now;
    if (beside_picture_ && IsRunning() && SUCCEEDED(StreamTime(&now))) {
      // What lies before 0 is dropped behind this filter.
      const REFERENCE_TIME passed = now - std::max<REFERENCE_TIME>(start, 0);
      start += std::clamp<REFERENCE_TIME>(passed, 0, block.start - start);
    }
    const int64_t frames = (block.start - start) * format_.sample_rate / kUnitsPerSecond;
    const HRESULT result = Send(start, frames, nullptr);
    if (result != S_OK) return result;
  }
  return Send(block.start, FramesIn(block.pcm.size()), block.pcm.data());
}

HRESULT GapFiller::Send(REFERENCE_TIME start, int64_t frames, const BYTE* pcm) {
  HRESULT result = S_OK;
  for (int64_t sent = 0; sent < frames && result == S_OK;) {
    scoped_refptr<IMediaSample> sample;
    BYTE* target = nullptr;
    result = output()->GetDeliveryBuffer(sample.Receive());
    if (SUCCEEDED(result)) result = sample->GetPointer(&target);
    if (FAILED(result)) return result;
    const int64_t count = std::min(frames - sent, FramesIn(sample->GetSize()));
    if (count == 0) return E_FAIL;
    const size_t bytes = count * format_.frame_bytes();
    if (pcm) {
      std::memcpy(target, pcm + sent * format_.frame_bytes(), bytes);
    } else {
      std::memset(target, format_.silence(), bytes);
    }
    sample->SetActualDataLength(static_cast<LONG>(bytes));
    sample->SetMediaTime(nullptr, nullptr);
    sample->SetSyncPoint(TRUE);
    sample->SetPreroll(FALSE);
    // The filters behind take over where the silence begins.
    sample->SetDiscontinuity(!pcm && sent == 0);
    const REFERENCE_TIME first = start + DurationOf(sent), last = start + DurationOf(sent += count);
    sample->SetTime(&first, &last);
    result = output()->Deliver(sample.get());
  }
  return result;
}

}  // namespace playcore
