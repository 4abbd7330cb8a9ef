#include "playcore/audio/gap_filler.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <utility>

namespace playcore {
namespace {

// Nobody notices less, and the times of a file are seldom exact.
constexpr REFERENCE_TIME kShortestGap = kUnitsPerSecond / 25;
// What seems longer is a jump of the times.
constexpr REFERENCE_TIME kLongestGap = 60 * kUnitsPerSecond;
// Between the end of a block and the time of the next.
constexpr REFERENCE_TIME kTolerance = kUnitsPerSecond / 100;

}  // namespace

GapFiller::GapFiller()
    : TransInPlaceFilter("GapFiller", nullptr, GUID_NULL, nullptr, /*modifies_data=*/false) {}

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

REFERENCE_TIME GapFiller::TimeOf(int64_t frames) const {
  return begin_ + frames * kUnitsPerSecond / format_.sample_rate;
}

HRESULT GapFiller::NewSegment(REFERENCE_TIME start, REFERENCE_TIME stop, double rate) {
  begin_ = frames_ = 0;
  may_begin_anew_ = true;
  waiting_.reset();
  return TransInPlaceFilter::NewSegment(start, stop, rate);
}

HRESULT GapFiller::EndFlush() {
  {
    base::AutoLock hold(*streaming_lock());
    may_begin_anew_ = true;
    waiting_.reset();
  }
  return TransInPlaceFilter::EndFlush();
}

HRESULT GapFiller::Transform(IMediaSample* sample) {
  const int bytes = sample->GetActualDataLength();
  const int64_t frames = bytes / format_.frame_bytes();
  REFERENCE_TIME start, end;
  if (FAILED(sample->GetTime(&start, &end))) start = waiting_ ? waiting_->end : TimeOf(frames_);
  start = std::clamp(start, -kLargestTime, kLargestTime);
  if (std::exchange(may_begin_anew_, false) && sample->IsDiscontinuity() == S_OK) {
    begin_ = start;
    frames_ = 0;
  }
  if (waiting_) {
    const HRESULT result = SendWaiting(std::abs(start - waiting_->end) <= kTolerance);
    if (result != S_OK) return result;
  }
  const REFERENCE_TIME gap = start - TimeOf(frames_);
  if (gap <= kShortestGap || gap > kLongestGap) {
    frames_ += frames;
    return S_OK;
  }
  BYTE* data = nullptr;
  const HRESULT result = sample->GetPointer(&data);
  if (FAILED(result)) return result;
  end = start + frames * kUnitsPerSecond / format_.sample_rate;
  waiting_ = {start, end, {data, data + bytes}};
  return S_FALSE;
}

HRESULT GapFiller::EndOfStream() {
  if (waiting_) SendWaiting(false);
  return TransInPlaceFilter::EndOfStream();
}

HRESULT GapFiller::SendWaiting(bool behind_gap) {
  const Block block = *std::exchange(waiting_, std::nullopt);
  HRESULT result = S_OK;
  if (behind_gap) {
    // The picture goes on without sound while a slow stream brings the other side of the gap.
    REFERENCE_TIME now;
    if (IsRunning() && SUCCEEDED(StreamTime(&now)) && now > TimeOf(frames_)) {
      begin_ = std::min(now, block.start);
      frames_ = 0;
    }
    const REFERENCE_TIME gap = block.start - TimeOf(frames_);
    result = Send(gap * format_.sample_rate / kUnitsPerSecond, nullptr);
  }
  if (result != S_OK) return result;
  return Send(std::ssize(block.pcm) / format_.frame_bytes(), block.pcm.data());
}

HRESULT GapFiller::Send(int64_t frames, const BYTE* pcm) {
  HRESULT result = S_OK;
  while (frames > 0 && result == S_OK) {
    scoped_refptr<IMediaSample> sample;
    BYTE* target = nullptr;
    result = output()->GetDeliveryBuffer(sample.Receive());
    if (SUCCEEDED(result)) result = sample->GetPointer(&target);
    if (FAILED(result)) return result;
    const int64_t count = std::min<int64_t>(frames, sample->GetSize() / format_.frame_bytes());
    if (count == 0) return E_FAIL;
    const size_t bytes = count * format_.frame_bytes();
    if (pcm) {
      std::memcpy(target, pcm, bytes);
      pcm += bytes;
    } else {
      std::memset(target, format_.silence(), bytes);
    }
    sample->SetActualDataLength(static_cast<LONG>(bytes));
    sample->SetMediaTime(nullptr, nullptr);
    sample->SetSyncPoint(TRUE);
    sample->SetPreroll(FALSE);
    sample->SetDiscontinuity(frames_ == 0);  // the filters behind take this time over
    const REFERENCE_TIME start = TimeOf(frames_), end = TimeOf(frames_ += count);
    sample->SetTime(&start, &end);
    result = output()->Deliver(sample.get());
    frames -= count;
  }
  return result;
}

}  // namespace playcore
