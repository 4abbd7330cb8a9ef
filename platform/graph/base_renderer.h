// The base of filters that present each sample at its time.
#pragma once

#include <memory>

#include "platform/base/waitable_event.h"
#include "platform/graph/base_input_pin.h"

namespace base_classes_port {

class RendererInputPin;

// A derived renderer supplies CheckMediaType and DoRenderSample.
//
// A sample stays in Receive, and with it the streaming thread, until it has been
// rendered: while the filter is paused, and then until its time has come. Stop
// and BeginFlush end the wait. Pause, Stop and BeginFlush return only when no
// DoRenderSample is under way: that one may not wait for the filter's lock, nor
// for something that only a later call brings.
class BaseRenderer : public BaseFilter {
 public:
  BaseRenderer(REFCLSID clsid, const char* name, IUnknown* outer, HRESULT* result);
  ~BaseRenderer() override;

  virtual HRESULT CheckMediaType(const MediaType* type) = 0;
  // On the streaming thread. A failure goes back to the sender, who then stops
  // sending.
  virtual HRESULT DoRenderSample(IMediaSample* sample) = 0;

  // Decides for a sample, while running. False drops it. The base asks
  // GetSampleTimes, and notes the time for WaitForRenderTime.
  virtual bool ScheduleSample(IMediaSample* sample);
  // S_OK: render it now. S_FALSE: not before *start. A failure drops the sample.
  // The base reads the sample's times and asks ShouldDrawSampleNow, which may
  // change them; without times or without a clock the answer is S_OK, and
  // VFW_E_START_TIME_AFTER_END when they are in the wrong order.
  virtual HRESULT GetSampleTimes(IMediaSample* sample, REFERENCE_TIME* start, REFERENCE_TIME* end);
  virtual HRESULT ShouldDrawSampleNow(IMediaSample* sample, REFERENCE_TIME* start,
                                      REFERENCE_TIME* end) {
    return S_FALSE;
  }
  // S_OK when the sample is due. The base waits while the filter is paused and
  // until the time noted; a renderer that keeps no time returns S_OK at once.
  virtual HRESULT WaitForRenderTime();
  // Before a sample waits in the paused filter, under the rules of DoRenderSample.
  virtual void OnSampleHeld(IMediaSample* sample) {}
  // Around the wait.
  virtual void OnWaitStart() {}
  virtual void OnWaitEnd() {}

  // The input pin's events, whose own handling is done.
  virtual HRESULT SetMediaType(const MediaType* type) { return S_OK; }
  virtual HRESULT CompleteConnect(IPin* partner) { return S_OK; }
  virtual HRESULT BreakConnect() { return S_OK; }
  virtual HRESULT Receive(IMediaSample* sample);
  // Waits until the filter runs, the last sample's time is over and nothing is
  // unplayed, then tells the graph, once.
  virtual HRESULT EndOfStream();
  // How long the device will go on with what it has been given.
  virtual base::TimeDelta GetUnplayed() { return {}; }
  virtual HRESULT BeginFlush();
  virtual HRESULT EndFlush();

  int GetPinCount() override { return 1; }
  BasePin* GetPin(int index) override;
  HRESULT Stop() override;
  HRESULT Pause() override;
  HRESULT Run(REFERENCE_TIME start) override;

 protected:
  // Made on first use, with the pin name "In". A renderer with a pin of its own
  // overrides it.
  virtual std::unique_ptr<RendererInputPin> MakeInputPin();
  RendererInputPin* input();

 private:
  // Flushed or stopped: nothing of the stream is wanted any more.
  bool IsCancelled();
  // S_OK when the filter runs and its clock has reached `time`; S_FALSE when
  // the state has changed since `seen_phase_`, or the stream is cancelled.
  HRESULT WaitUntil(REFERENCE_TIME time);
  // Under the filter's lock: lets the streaming thread see the state.
  void PublishState();
  void WaitForRendering() { base::AutoLock hold(render_lock_); }

  base::Lock lock_;
  // Held while a sample is rendered. It is taken inside the filter's lock.
  base::Lock render_lock_;
  std::unique_ptr<RendererInputPin> input_;

  // The state and how often it has changed, in one number: a sample is
  // scheduled once for each time that the filter runs.
  std::atomic<int> phase_{0};
  base::WaitableEvent wake_{false, false};
  std::atomic<REFERENCE_TIME> last_end_{0};
  std::atomic<bool> end_reported_{false};
  // The streaming thread's own.
  int seen_phase_ = 0;
  REFERENCE_TIME due_ = 0;
};

class RendererInputPin : public BaseInputPin {
 public:
  RendererInputPin(BaseRenderer* renderer, HRESULT* result, const wchar_t* pin_name);

  HRESULT QueryId(std::wstring* out) override;  // "In"
  HRESULT CheckMediaType(const MediaType* type) override;
  HRESULT SetMediaType(const MediaType* type) override;
  HRESULT CompleteConnect(IPin* partner) override;
  HRESULT BreakConnect() override;

  HRESULT Receive(IMediaSample* sample) override;
  HRESULT EndOfStream() override;
  HRESULT BeginFlush() override;
  HRESULT EndFlush() override;

 protected:
  BaseRenderer* const renderer_;
};

}  // namespace base_classes_port
