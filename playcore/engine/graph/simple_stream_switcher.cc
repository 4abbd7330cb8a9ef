/*
 * Forwards the samples of one of two inputs to a single output, while the thread of the silent
 * input is held in Receive until the clock reaches its sample, which is then dropped. An input
 * learns through PassOn whether it may send. Enable changes the active input, and flushes the
 * output to free a thread that is stuck in a delivery. Where both mutexes are needed, switching_
 * is taken before delivering_. State changes and switches signal the inputs' events, so that
 * waiting threads test their conditions again.
 */
#include "playcore/engine/graph/simple_stream_switcher.h"

#include "platform/graph/base_reference_clock.h"
#include "platform/sound/pcm_format.h"

namespace playcore {

using base_classes_port::BaseFilter;
using base_classes_port::BaseInputPin;
using base_classes_port::BaseOutputPin;
using base_classes_port::BasePin;

// Passes on the buffers of the inputs.
class SimpleStreamSwitcher::OutputPin : public BaseOutputPin {
 public:
  explicit OutputPin(SimpleStreamSwitcher* switcher)
      : BaseOutputPin("StreamSwitcherOutputPin", switcher, &switcher->lock_, nullptr, L""),
        switcher_(switcher) {}

  HRESULT CheckMediaType(const MediaType* type) override {
    MediaType own;
    const HRESULT result = switcher_->active_input()->ConnectionMediaType(&own);
    return SUCCEEDED(result) && own == *type ? S_OK : S_FALSE;
  }
  HRESULT GetMediaType(int position, MediaType* out) override {
    if (position < 0) return E_INVALIDARG;
    if (position > 0) return VFW_S_NO_MORE_ITEMS;
    return switcher_->active_input()->ConnectionMediaType(out);
  }
  HRESULT DecideBufferSize(IMemAllocator*, AllocatorProperties*) override { return S_OK; }
  // The samples that go out are the very ones that came in, so the partner is told of the active
  // input's allocator instead of being asked for one.
  HRESULT DecideAllocator(IMemInputPin* partner, IMemAllocator** out) override {
    if (!partner || !out) return E_POINTER;
    const HRESULT result = switcher_->active_input()->GetAllocator(out);
    return FAILED(result) ? result : partner->NotifyAllocator(*out, FALSE);
  }

 private:
  SimpleStreamSwitcher* const switcher_;
};

SimpleStreamSwitcher::SimpleStreamSwitcher()
    : ImplementsOn("StreamSwitcher", nullptr, &lock_, GUID_NULL, nullptr),
      inputs_{std::make_unique<SimpleStreamSwitcherInputPin>(this, &lock_, 0),
              std::make_unique<SimpleStreamSwitcherInputPin>(this, &lock_, 1)},
      output_(std::make_unique<OutputPin>(this)) {}

SimpleStreamSwitcher::~SimpleStreamSwitcher() = default;

BasePin* SimpleStreamSwitcher::GetPin(int index) {
  if (index == 2) return output_.get();
  return index == 0 || index == 1 ? inputs_[index].get() : nullptr;
}

// Needs an active_ of 0 or 1: kNone is no index into the array.
SimpleStreamSwitcherInputPin* SimpleStreamSwitcher::active_input() {
  return inputs_[active_].get();
}

// ---- State

HRESULT SimpleStreamSwitcher::Stop() {
  // The base class changes the state first. A thread woken before that would find the old state
  // and go back to sleep.
  const HRESULT result = BaseFilter::Stop();
  WakeInputs();
  return result;
}

HRESULT SimpleStreamSwitcher::Pause() {
  const HRESULT result = BaseFilter::Pause();
  WakeInputs();
  return result;
}

HRESULT SimpleStreamSwitcher::Run(REFERENCE_TIME start) {
  const HRESULT result = BaseFilter::Run(start);
  WakeInputs();
  return result;
}

void SimpleStreamSwitcher::WakeInputs() {
  for (const auto& input : inputs_) input->Wake();
}

// ---- Switching

HRESULT SimpleStreamSwitcher::Count(DWORD* out) {
  if (!out) return E_POINTER;
  *out = 2;
  return S_OK;
}

bool SimpleStreamSwitcher::HaveSameFormat() {
  std::optional<sound::PcmFormat> formats[2];
  for (int i = 0; i < 2; ++i) {
    MediaType type;
    if (FAILED(inputs_[i]->ConnectionMediaType(&type))) return false;
    formats[i] = sound::PcmFormat::From(type.WaveFormat());
  }
  // The first test matters when neither type could be read as PCM: two empty optionals compare
  // equal, and would pass for the same format.
  return formats[0] && formats[0] == formats[1];
}

HRESULT SimpleStreamSwitcher::Enable(LONG index, DWORD) {
  const int wanted = index != 0;
  std::lock_guard hold(switching_);
  if (wanted == active_) return S_OK;
  if (!HaveSameFormat()) return VFW_E_TYPE_NOT_ACCEPTED;
  active_ = kNone;  // neither track sends while the old sound is thrown away
  // The flush makes a delivery that is blocked downstream return. It must begin before delivering_
  // is taken, because the blocked thread holds that mutex.
  output_->DeliverBeginFlush();
  {
    // Once this is held the last delivery is over, and kNone keeps a new one from starting. Ending
    // the flush earlier could let an old sample through behind it.
    std::lock_guard delivered(delivering_);
    output_->DeliverEndFlush();
  }
  // Marked before the pin becomes active, so that its first sample already carries the
  // discontinuity.
  inputs_[wanted]->MarkDiscontinuity();
  active_ = wanted;
  WakeInputs();
  return S_OK;
}

// ---- The inputs

SimpleStreamSwitcherInputPin::SimpleStreamSwitcherInputPin(SimpleStreamSwitcher* switcher,
                                                           base::Lock* lock, int index)
    : BaseInputPin("StreamSwitcherInputPin", switcher, lock, nullptr, L""),
      switcher_(switcher),
      index_(index) {}

// The first test spares the silent track a wait for the mutex, and the second catches a switch
// made during that wait. When a switch comes during the call itself, the last test gives false,
// and the caller doesn't take the result of a flushed delivery for its own.
template <class Call>
bool SimpleStreamSwitcherInputPin::PassOn(Call call, HRESULT* result) {
  if (!IsActive()) return false;
  std::lock_guard hold(switcher_->delivering_);
  if (!IsActive()) return false;
  *result = call(switcher_->output_.get());
  return IsActive();
}

HRESULT SimpleStreamSwitcherInputPin::Receive(IMediaSample* sample) {
  HRESULT result = BaseInputPin::Receive(sample);
  if (result != S_OK) return result;
  // GetTime may leave this alone when a sample has no time; with 0 it then counts as due as soon
  // as the clock has started.
  REFERENCE_TIME start = 0, end, now;
  sample->GetTime(&start, &end);
  auto deliver = [&](auto* output) {
    // Read and cleared in one step, and only on the way out, so a dropped sample doesn't use up
    // the mark.
    if (is_discontinuous_.exchange(false)) sample->SetDiscontinuity(TRUE);
    return output->Deliver(sample);
  };
  while (!PassOn(deliver, &result)) {
    // Ends the wait when the pin has been stopped or flushed in the meantime.
    result = CheckStreaming();
    if (result != S_OK) return result;
    if (!switcher_->IsRunning()) {
      // Without a running clock there is no time to wait for, only a signal from a state change, a
      // switch or a flush.
      wake_.Wait();
    } else if (FAILED(switcher_->StreamTime(&now)) || now >= start) {
      return S_OK;
    } else {
      // With a start of 50,000,000 and a clock at 48,000,000, the difference is 2,000,000 units,
      // or 0.2 s. A switch cuts the wait short, and the loop then delivers this same sample
      // through PassOn.
      wake_.TimedWait(base_classes_port::SleepForClock(start - now));
    }
  }
  return result;
}

HRESULT SimpleStreamSwitcherInputPin::EndOfStream() {
  HRESULT result = CheckStreaming();
  while (result == S_OK &&
         !PassOn([](auto* output) { return output->DeliverEndOfStream(); }, &result)) {
    // No time limit here: the end has no time of its own, so only a switch, a flush or a stop gets
    // the thread out.
    wake_.Wait();
    result = CheckStreaming();
  }
  return result;
}

HRESULT SimpleStreamSwitcherInputPin::BeginFlush() {
  HRESULT result = BaseInputPin::BeginFlush();
  // The base class has marked the pin as flushing, so the woken thread leaves Receive or
  // EndOfStream through CheckStreaming. This comes before the mutex, and so doesn't depend on a
  // switch that is under way.
  Wake();
  std::lock_guard hold(switcher_->switching_);
  // A flush of the silent track stays here, or it would cut off the sound of the other.
  return IsActive() ? switcher_->output_->DeliverBeginFlush() : result;
}

HRESULT SimpleStreamSwitcherInputPin::EndFlush() {
  std::lock_guard hold(switcher_->switching_);
  // Downstream leaves its flush before this pin takes samples again; in the other order a new
  // sample could run into a renderer that still refuses it.
  const HRESULT result = IsActive() ? switcher_->output_->DeliverEndFlush() : S_OK;
  BaseInputPin::EndFlush();
  return result;
}

HRESULT SimpleStreamSwitcherInputPin::NewSegment(REFERENCE_TIME start, REFERENCE_TIME stop,
                                                 double rate) {
  std::lock_guard hold(switcher_->switching_);
  return IsActive() ? switcher_->output_->DeliverNewSegment(start, stop, rate) : S_OK;
}

}  // namespace playcore
