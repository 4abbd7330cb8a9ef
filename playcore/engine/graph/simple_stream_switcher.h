// Plays one of two sound tracks. The other one is consumed in step with the
// clock, so that a switch goes on at the same place.
#pragma once

#include <array>
#include <atomic>
#include <memory>
#include <mutex>

#include "platform/base/waitable_event.h"
#include "platform/graph/base_input_pin.h"
#include "platform/graph/base_output_pin.h"
#include "platform/graph/renderer_interfaces.h"

namespace playcore {

class SimpleStreamSwitcherInputPin;

// Connect both inputs, pins 0 and 1, before the output, pin 2: it offers what
// the first one carries.
class SimpleStreamSwitcher
    : public zenmo::ImplementsOn<base_classes_port::BaseFilter, IAMStreamSelect> {
 public:
  SimpleStreamSwitcher();
  ~SimpleStreamSwitcher() override;

  int GetPinCount() override { return 3; }
  base_classes_port::BasePin* GetPin(int index) override;
  HRESULT Stop() override;
  HRESULT Pause() override;
  HRESULT Run(REFERENCE_TIME start) override;

  // IAMStreamSelect
  HRESULT Count(DWORD* out) override;
  HRESULT Info(LONG index, MediaType* type, DWORD* flags) override { return E_NOTIMPL; }
  // 0 is the first track, anything else the second. From any thread but the
  // streaming ones. VFW_E_TYPE_NOT_ACCEPTED, and the old track plays on, when
  // the other one has another format: whoever follows can't change his.
  HRESULT Enable(LONG index, DWORD flags) override;

 private:
  friend class SimpleStreamSwitcherInputPin;
  class OutputPin;

  static constexpr int kNone = -1;

  SimpleStreamSwitcherInputPin* active_input();
  bool HaveSameFormat();
  void WakeInputs();

  base::Lock lock_;
  std::array<std::unique_ptr<SimpleStreamSwitcherInputPin>, 2> inputs_;
  const std::unique_ptr<OutputPin> output_;

  std::atomic<int> active_{0};  // kNone in the middle of a switch
  std::mutex switching_;        // around a switch, and while a flush or a segment passes
  std::mutex delivering_;       // while a sample, or the end, passes; inside the other one
};

class SimpleStreamSwitcherInputPin : public base_classes_port::BaseInputPin {
 public:
  SimpleStreamSwitcherInputPin(SimpleStreamSwitcher* switcher, base::Lock* lock, int index);

  HRESULT CheckMediaType(const MediaType* type) override { return S_OK; }
  // What isn't heard stays here until its time has come, and is dropped.
  HRESULT Receive(IMediaSample* sample) override;
  // Stays until it is heard: a switch may come after it.
  HRESULT EndOfStream() override;
  HRESULT BeginFlush() override;
  HRESULT EndFlush() override;
  HRESULT NewSegment(REFERENCE_TIME start, REFERENCE_TIME stop, double rate) override;

  // Lets a sample that waits look at the state again.
  void Wake() { wake_.Signal(); }
  void MarkDiscontinuity() { is_discontinuous_ = true; }

 private:
  bool IsActive() const { return switcher_->active_ == index_; }
  // False when this isn't the active pin, or wasn't to the end of the call.
  template <class Call>
  bool PassOn(Call call, HRESULT* result);

  SimpleStreamSwitcher* const switcher_;
  const int index_;
  base::WaitableEvent wake_{false, false};
  std::atomic<bool> is_discontinuous_{false};
};

}  // namespace playcore
