// The player's own presenter for the EVR. It follows the filter's clock and messages, and
// leaves the work to its three parts: the negotiator agrees on a format with the mixer,
// the scheduler pulls and times the pictures, and the engine shows them.
#pragma once

#include "playcore/video/evr/media_type_negotiator.h"
#include "playcore/video/evr/scheduler.h"

namespace playcore {

// It is shut down until InitServicePointers and after ReleaseServicePointers; what needs
// the services answers MF_E_SHUTDOWN then. It shows nothing before the clock has first
// started, and it answers the engine's interfaces as its own.
//
// Locks, each taken inside those before it: the presenter's, which only changes of the
// state take; the scheduler's; the negotiator's; the engine's two.
class Presenter
    : public zenmo::Implements<IMFVideoPresenter, IMFGetService, IMFTopologyServiceLookupClient> {
 public:
  Presenter();

  HRESULT NonDelegatingQueryInterface(REFIID iid, void** out) override;

  // Before it is given to a filter.
  HRESULT InitializeDevice() { return engine_->Initialize(); }

  // IMFVideoPresenter
  HRESULT OnClockStart(LONGLONG system_time, LONGLONG offset) override;
  HRESULT OnClockStop(LONGLONG system_time) override;
  HRESULT OnClockPause(LONGLONG system_time) override;
  HRESULT OnClockRestart(LONGLONG system_time) override;
  HRESULT OnClockSetRate(LONGLONG system_time, float rate) override;
  HRESULT ProcessMessage(MFVP_MESSAGE_TYPE message, uintptr_t parameter) override;
  // S_FALSE, and `*out` as it was, without one.
  HRESULT GetCurrentMediaType(IMFVideoMediaType** out) override;

  // IMFGetService
  HRESULT GetService(const GUID& service, REFIID iid, void** out) override;

  // IMFTopologyServiceLookupClient
  HRESULT InitServicePointers(IMFTopologyServiceLookup* lookup) override;
  HRESULT ReleaseServicePointers() override;

 private:
  HRESULT ValidateMixer(IMFTransform* mixer);
  HRESULT InvalidateMediaType();
  HRESULT ProcessInputNotify();
  void Flush();
  void CheckEndOfStream();
  void OnMediaTypeSet(IMFMediaType* type, bool accepted);
  void OnMixerResult(HRESULT result, unsigned produced);

  base::Lock lock_;
  std::atomic<PRESENT_STATE> state_{PRESENT_STATE_SHUTDOWN};
  std::atomic<bool> end_of_stream_pending_{false};
  // These change only while nothing streams.
  scoped_refptr<IMFClock> clock_;  // may be null
  scoped_refptr<IMediaEventSink> event_sink_;

  const scoped_refptr<PresenterEngine> engine_ = zenmo::Make<PresenterEngine>();
  MediaTypeNegotiator negotiator_;
  Scheduler scheduler_;  // the last member: its thread ends first
};

}  // namespace playcore
