/*
 * Holds each sample on the streaming thread until its time has come, then has it rendered. The
 * input pin passes samples to BaseRenderer::Receive, which schedules, waits and renders, and
 * starts over if the state has changed meanwhile. Stop, Pause and Run publish their changes
 * through phase_ and wake_. Stop, Pause and BeginFlush then pass through render_lock_ once, to let
 * a rendering under way finish. EndOfStream waits in the same manner for the last sample's end
 * before it reports EC_COMPLETE.
 */
#include "platform/graph/base_renderer.h"

#include <limits>

#include "platform/graph/base_reference_clock.h"

namespace base_classes_port {
namespace {

// A time that has always come.
constexpr REFERENCE_TIME kAtOnce = std::numeric_limits<REFERENCE_TIME>::min();

// The low two bits of phase_ hold the state, the rest counts changes. From 0, a change to state 2
// gives 0 + 4 + 2 = 6, and one back to state 0 gives 4 + 4 = 8, so a quick change there and back
// still shows.
constexpr int kStateBits = 3;
constexpr int kOneChange = 4;

}  // namespace

BaseRenderer::BaseRenderer(REFCLSID clsid, const char* name, IUnknown* outer, HRESULT* result)
    : BaseFilter(name, outer, &lock_, clsid, result) {}

BaseRenderer::~BaseRenderer() = default;

BasePin* BaseRenderer::GetPin(int index) { return index == 0 ? input() : nullptr; }

std::unique_ptr<RendererInputPin> BaseRenderer::MakeInputPin() {
  return std::make_unique<RendererInputPin>(this, nullptr, L"In");
}

RendererInputPin* BaseRenderer::input() {
  // Not done in the constructor, where the virtual call would not reach an override.
  if (!input_) input_ = MakeInputPin();
  return input_.get();
}

bool BaseRenderer::IsCancelled() { return IsStopped() || input()->IsFlushing(); }

void BaseRenderer::PublishState() {
  const int state = static_cast<int>(state_.load());
  const int phase = phase_;
  // A call that leaves the state as it was, such as a second Pause, keeps the phase, and a waiting
  // sample isn't scheduled anew.
  if ((phase & kStateBits) != state) phase_ = (phase & ~kStateBits) + kOneChange + state;
  wake_.Signal();
}

HRESULT BaseRenderer::Stop() {
  HRESULT result;
  {
    base::AutoLock hold(lock_);
    result = BaseFilter::Stop();
    PublishState();
  }
  WaitForRendering();
  return result;
}

HRESULT BaseRenderer::Pause() {
  HRESULT result;
  {
    base::AutoLock hold(lock_);
    // Only a start from the stopped state begins a new stream. A pause while running keeps both
    // values, so an end already reported isn't reported again.
    if (IsStopped()) {
      end_reported_ = false;
      last_end_ = 0;
    }
    result = BaseFilter::Pause();
    PublishState();
  }
  WaitForRendering();
  return result;
}

HRESULT BaseRenderer::Run(REFERENCE_TIME start) {
  base::AutoLock hold(lock_);
  const HRESULT result = BaseFilter::Run(start);
  PublishState();
  return result;
}

bool BaseRenderer::ScheduleSample(IMediaSample* sample) {
  REFERENCE_TIME start = 0;
  REFERENCE_TIME end = 0;
  const HRESULT result = GetSampleTimes(sample, &start, &end);
  if (FAILED(result)) return false;
  due_ = result == S_OK ? kAtOnce : start;
  // Ends may come out of order: 300 after 500 leaves 500, which EndOfStream waits for.
  if (end > last_end_) last_end_ = end;
  return true;
}

HRESULT BaseRenderer::GetSampleTimes(IMediaSample* sample, REFERENCE_TIME* start,
                                     REFERENCE_TIME* end) {
  if (FAILED(sample->GetTime(start, end))) return S_OK;
  if (*end < *start) return VFW_E_START_TIME_AFTER_END;
  REFERENCE_TIME now;
  if (FAILED(StreamTime(&now))) return S_OK;
  return ShouldDrawSampleNow(sample, start, end);
}

HRESULT BaseRenderer::WaitForRenderTime() {
  OnWaitStart();
  const HRESULT result = WaitUntil(due_);
  OnWaitEnd();
  return result;
}

HRESULT BaseRenderer::WaitUntil(REFERENCE_TIME time) {
  const bool running = (seen_phase_ & kStateBits) == static_cast<int>(FilterState::kRunning);
  // Looked at again after each wake-up, because PublishState signals even when the phase stays the
  // same.
  while (phase_ == seen_phase_ && !IsCancelled()) {
    if (!running) {
      wake_.Wait();
      continue;
    }
    REFERENCE_TIME now;
    // Without a time to wait for, or a clock to measure it, the sample is due at once.
    if (time == kAtOnce || FAILED(StreamTime(&now)) || now >= time) return S_OK;
    wake_.TimedWait(SleepForClock(time - now));
  }
  return S_FALSE;
}

HRESULT BaseRenderer::Receive(IMediaSample* sample) {
  for (;;) {
    // Read before anything is decided, so that a later change of state shows in the comparison
    // below.
    seen_phase_ = phase_;
    due_ = kAtOnce;
    const bool running = (seen_phase_ & kStateBits) == static_cast<int>(FilterState::kRunning);
    if (running && !ScheduleSample(sample)) return S_OK;
    if (!running) {
      base::AutoLock hold(render_lock_);
      if (!IsCancelled()) OnSampleHeld(sample);
    }
    const HRESULT due = WaitForRenderTime();

    base::AutoLock hold(render_lock_);
    // Stop and BeginFlush make the cancellation visible before they take render_lock_. Either it
    // is noticed here, or they wait until the sample is rendered.
    if (IsStopped()) return VFW_E_WRONG_STATE;
    if (input()->IsFlushing()) return S_FALSE;
    // A sample held in pause comes this way: Run changes the phase, the wait ends with S_FALSE,
    // and the next round schedules it by the clock.
    if (due != S_OK || phase_ != seen_phase_) continue;
    const HRESULT result = DoRenderSample(sample);
    // S_FALSE would end the stream.
    return FAILED(result) ? result : S_OK;
  }
}

HRESULT BaseRenderer::EndOfStream() {
  for (;;) {
    seen_phase_ = phase_;
    const HRESULT over = WaitUntil(last_end_);
    const base::TimeDelta unplayed = GetUnplayed();
    if (over == S_OK && unplayed > base::TimeDelta()) {
      // SleepForClock takes units of 100 nanoseconds: 30 milliseconds unplayed make 300'000 of
      // them and a sleep of 30'001 microseconds. Then the device is asked again.
      wake_.TimedWait(SleepForClock(unplayed.InMicroseconds() * 10));
      continue;
    }
    // Whoever has changed the state meanwhile hears of no end before it comes.
    base::AutoLock hold(render_lock_);
    if (IsCancelled()) return S_FALSE;
    if (over != S_OK || phase_ != seen_phase_) continue;
    // The exchange lets one call through until a flush or a start from the stopped state clears
    // the flag.
    if (!end_reported_.exchange(true)) NotifyEvent(EC_COMPLETE, S_OK, 0);
    return S_OK;
  }
}

HRESULT BaseRenderer::BeginFlush() {
  wake_.Signal();
  WaitForRendering();
  return S_OK;
}

HRESULT BaseRenderer::EndFlush() {
  end_reported_ = false;
  last_end_ = 0;
  return S_OK;
}

RendererInputPin::RendererInputPin(BaseRenderer* renderer, HRESULT* result, const wchar_t* pin_name)
    : BaseInputPin("Renderer input pin", renderer, renderer->filter_lock(), result, pin_name),
      renderer_(renderer) {}

HRESULT RendererInputPin::QueryId(std::wstring* out) {
  if (!out) return E_POINTER;
  *out = L"In";
  return S_OK;
}

HRESULT RendererInputPin::CheckMediaType(const MediaType* type) {
  return renderer_->CheckMediaType(type);
}

HRESULT RendererInputPin::SetMediaType(const MediaType* type) {
  // The base stores the type first, so the renderer finds it in current_type() already.
  const HRESULT result = BaseInputPin::SetMediaType(type);
  return FAILED(result) ? result : renderer_->SetMediaType(type);
}

HRESULT RendererInputPin::CompleteConnect(IPin* partner) {
  const HRESULT result = BaseInputPin::CompleteConnect(partner);
  return FAILED(result) ? result : renderer_->CompleteConnect(partner);
}

HRESULT RendererInputPin::BreakConnect() {
  renderer_->BreakConnect();
  return BaseInputPin::BreakConnect();
}

HRESULT RendererInputPin::Receive(IMediaSample* sample) {
  const HRESULT result = BaseInputPin::Receive(sample);
  return result == S_OK ? renderer_->Receive(sample) : result;
}

HRESULT RendererInputPin::EndOfStream() {
  const HRESULT result = CheckStreaming();
  return result == S_OK ? renderer_->EndOfStream() : result;
}

HRESULT RendererInputPin::BeginFlush() {
  // The flag must be up before the renderer wakes the streaming thread, which would otherwise see
  // no change and go back to waiting.
  BaseInputPin::BeginFlush();
  return renderer_->BeginFlush();
}

HRESULT RendererInputPin::EndFlush() {
  // The renderer resets its end time while the pin still turns samples away, so the end of a new
  // sample can't be wiped out.
  const HRESULT result = renderer_->EndFlush();
  BaseInputPin::EndFlush();
  return result;
}

}  // namespace base_classes_port
