/*
 * Turns samples into pictures and leaves out late ones, within limits. SetMediaType must come
 * first, as type_ tells ShowSample how to read a sample. Receive clears sample_shown_, so
 * OnSampleHeld draws a sample only if it hasn't been shown yet. has_picture_ stays signalled until
 * a flush or a stop, and WaitForPicture returns at once in between.
 */
#include "platform/video/renderers/timed_renderer.h"

#include <algorithm>

namespace video {
namespace {

constexpr base::TimeDelta kLongestWait = base::TimeDelta::FromMilliseconds(200);
constexpr base::TimeDelta kLongestGap = base::TimeDelta::FromMilliseconds(250);
// Some streams don't tell how long a picture lasts.
constexpr REFERENCE_TIME kUsualFrameTime = kUnitsPerSecond / 25;

}  // namespace

HRESULT TimedRenderer::SetMediaType(const MediaType* type) {
  const std::optional<PictureType> read = PictureType::Read(*type);
  if (!read) return VFW_E_TYPE_NOT_ACCEPTED;
  type_ = *read;
  return Prepare(type_);
}

HRESULT TimedRenderer::Receive(IMediaSample* sample) {
  sample_shown_ = false;
  return BaseRenderer::Receive(sample);
}

HRESULT TimedRenderer::DoRenderSample(IMediaSample* sample) {
  // A late sample is dropped if the last picture was shown 100 ms ago, but shown if that was 250
  // ms ago or if there was none since a flush.
  const bool can_skip =
      has_picture_.IsSignaled() && base::TimeTicks::Now() - last_shown_ < kLongestGap;
  return can_skip && IsLate(sample) ? S_OK : ShowSample(sample);
}

void TimedRenderer::OnSampleHeld(IMediaSample* sample) {
  if (!sample_shown_) ShowSample(sample);
}

bool TimedRenderer::IsLate(IMediaSample* sample) {
  REFERENCE_TIME start, end, now;
  // A picture with start and end both at 1000 ms is late after 1040 ms; with its end at 1100 ms,
  // after 1100 ms. If either time can't be had, it isn't late.
  return SUCCEEDED(sample->GetTime(&start, &end)) && SUCCEEDED(StreamTime(&now)) &&
         now > std::max(end, start + kUsualFrameTime);
}

HRESULT TimedRenderer::ShowSample(IMediaSample* sample) {
  const std::optional<Picture> picture = type_.PictureIn(sample);
  if (!picture) return E_INVALIDARG;
  Show(*picture);
  sample_shown_ = true;
  last_shown_ = base::TimeTicks::Now();
  has_picture_.Signal();
  return S_OK;
}

HRESULT TimedRenderer::BeginFlush() {
  const HRESULT result = BaseRenderer::BeginFlush();
  has_picture_.Reset();
  return result;
}

HRESULT TimedRenderer::Stop() {
  const HRESULT result = BaseRenderer::Stop();
  has_picture_.Reset();
  return result;
}

bool TimedRenderer::WaitForPicture() { return has_picture_.TimedWait(kLongestWait); }

}  // namespace video
