/*
 * Connects the EVR's calls to the negotiator, the scheduler and the engine. InitServicePointers
 * collects the mixer, clock and event sink and leaves the shutdown state; the clock's calls then
 * move the state on, and messages drive the stream. Two callbacks lead back here: OnMediaTypeSet
 * gives the scheduler its frame rate, and OnMixerResult answers what the mixer reports. Clock
 * calls nest while lock_ is held, so it must be re-entrant.
 */
#include "playcore/video/evr/presenter.h"

namespace playcore {
namespace {

template <class Interface>
HRESULT Lookup(IMFTopologyServiceLookup* lookup, const GUID& service,
               scoped_refptr<Interface>* out) {
  return lookup->LookupService(service, Interface::kIid, out->ReceiveVoid());
}

}  // namespace

// The engine is declared before the negotiator and the scheduler, so its pointer is valid when
// they are built. The scheduler gets a function for the state, and so reads the current value each
// time.
Presenter::Presenter()
    : negotiator_(engine_.get(), std::bind_front(&Presenter::OnMediaTypeSet, this)),
      scheduler_(engine_.get(), std::bind_front(&Presenter::OnMixerResult, this),
                 [this] { return state_.load(); }) {}

HRESULT Presenter::NonDelegatingQueryInterface(REFIID iid, void** out) {
  const HRESULT result = ImplementsOn::NonDelegatingQueryInterface(iid, out);
  // Only an interface that the presenter lacks is looked for on the engine; other failures go back
  // as they are. This is how a caller reaches the device manager through the presenter.
  return result == E_NOINTERFACE ? engine_->QueryInterface(iid, out) : result;
}

HRESULT Presenter::GetService(const GUID& service, REFIID iid, void** out) {
  if (service != MR_VIDEO_RENDER_SERVICE && service != MR_VIDEO_ACCELERATION_SERVICE) {
    return MF_E_UNSUPPORTED_SERVICE;
  }
  return QueryInterface(iid, out);
}

// ---- Services

HRESULT Presenter::InitServicePointers(IMFTopologyServiceLookup* lookup) {
  if (!lookup) return E_POINTER;
  scoped_refptr<IMFClock> clock;
  scoped_refptr<IMFTransform> mixer;
  scoped_refptr<IMediaEventSink> event_sink;
  // The result is ignored because the clock is optional; the mixer and the event sink below are
  // not.
  Lookup(lookup, MR_VIDEO_RENDER_SERVICE, &clock);
  HRESULT result = Lookup(lookup, MR_VIDEO_MIXER_SERVICE, &mixer);
  if (SUCCEEDED(result)) result = ValidateMixer(mixer.get());
  if (SUCCEEDED(result)) result = Lookup(lookup, MR_VIDEO_RENDER_SERVICE, &event_sink);
  // Up to here only locals have changed, so a failure leaves the presenter in its former state.
  if (FAILED(result)) return result;

  base::AutoLock hold(lock_);
  if (!scheduler_.SetServices(mixer)) return E_FAIL;
  negotiator_.SetMixer(mixer);
  engine_->SetEventSink(event_sink);
  clock_ = std::move(clock);
  event_sink_ = std::move(event_sink);
  // Comes last, when the services that the state promises are in place.
  state_ = PRESENT_STATE_STOPPED;
  return S_OK;
}

// The mixer draws into surfaces that the engine makes, so both must name the same kind of device.
// The attributes are requested only to see that the mixer has them.
HRESULT Presenter::ValidateMixer(IMFTransform* mixer) {
  const auto device = zenmo::Query<IMFVideoDeviceID>(mixer);
  IID mixers{}, ours{};
  const HRESULT result = device ? device->GetDeviceID(&mixers) : E_NOINTERFACE;
  if (FAILED(result)) return result;
  engine_->GetDeviceID(&ours);
  if (mixers != ours) return MF_E_INVALIDREQUEST;
  scoped_refptr<IMFAttributes> attributes;
  return mixer->GetAttributes(attributes.Receive());
}

HRESULT Presenter::ReleaseServicePointers() {
  base::AutoLock hold(lock_);
  // The state goes first: InvalidateMediaType reads it without lock_, and so answers MF_E_SHUTDOWN
  // before the mixer is taken away.
  state_ = PRESENT_STATE_SHUTDOWN;
  scheduler_.Stop();
  scheduler_.SetServices(nullptr);
  negotiator_.SetMixer(nullptr);
  engine_->SetEventSink(nullptr);
  clock_ = nullptr;
  event_sink_ = nullptr;
  return S_OK;
}

// ---- The clock

HRESULT Presenter::OnClockStart(LONGLONG system_time, LONGLONG offset) {
  base::AutoLock hold(lock_);
  const bool is_active = state_ == PRESENT_STATE_STARTED || state_ == PRESENT_STATE_STOPPED;
  if (is_active && offset != PRESENTATION_CURRENT_POSITION) Flush();
  return OnClockRestart(system_time);
}

HRESULT Presenter::OnClockRestart(LONGLONG) {
  base::AutoLock hold(lock_);
  if (state_ == PRESENT_STATE_SHUTDOWN) return MF_E_SHUTDOWN;
  const HRESULT result = scheduler_.Start(clock_);
  if (FAILED(result)) return result;
  // Has to come before the state is replaced, since only a resume from pause redraws.
  if (state_ == PRESENT_STATE_PAUSED) scheduler_.Redraw();
  state_ = PRESENT_STATE_STARTED;
  scheduler_.ProcessInputNotify();  // the first pass
  return S_OK;
}

HRESULT Presenter::OnClockPause(LONGLONG) {
  base::AutoLock hold(lock_);
  if (state_ == PRESENT_STATE_SHUTDOWN) return MF_E_SHUTDOWN;
  state_ = PRESENT_STATE_PAUSED;
  scheduler_.Redraw();
  return S_OK;
}

HRESULT Presenter::OnClockStop(LONGLONG) {
  base::AutoLock hold(lock_);
  state_ = PRESENT_STATE_STOPPED;
  // The scheduler stops before the black is painted; a picture shown afterwards would cover it.
  scheduler_.Stop();
  engine_->PaintBlack();
  return S_OK;
}

HRESULT Presenter::OnClockSetRate(LONGLONG, float) {
  return state_ == PRESENT_STATE_SHUTDOWN ? MF_E_SHUTDOWN : E_NOTIMPL;
}

// ---- The stream

HRESULT Presenter::ProcessMessage(MFVP_MESSAGE_TYPE message, uintptr_t) {
  switch (message) {
    case MFVP_MESSAGE_FLUSH: Flush(); return S_OK;
    case MFVP_MESSAGE_INVALIDATEMEDIATYPE: return InvalidateMediaType();
    case MFVP_MESSAGE_PROCESSINPUTNOTIFY: return ProcessInputNotify();
    case MFVP_MESSAGE_BEGINSTREAMING:
    case MFVP_MESSAGE_ENDSTREAMING: return S_OK;
    case MFVP_MESSAGE_ENDOFSTREAM:
      // Set before the check, which reports the end at once if the queue is already empty.
      // Otherwise the flag waits until OnMixerResult checks again.
      end_of_stream_pending_ = true;
      CheckEndOfStream();
      return S_OK;
    case MFVP_MESSAGE_STEP:
    case MFVP_MESSAGE_CANCELSTEP: return E_NOTIMPL;
    default: return E_INVALIDARG;
  }
}

void Presenter::Flush() {
  // An end that was announced before the flush no longer counts, so an emptied queue isn't taken
  // for a finished stream.
  end_of_stream_pending_ = false;
  scheduler_.Flush();
}

HRESULT Presenter::InvalidateMediaType() {
  return state_ == PRESENT_STATE_SHUTDOWN ? MF_E_SHUTDOWN : negotiator_.Renegotiate();
}

HRESULT Presenter::ProcessInputNotify() {
  if (!negotiator_.has_media_type()) return MF_E_TRANSFORM_TYPE_NOT_SET;
  scheduler_.ProcessInputNotify();
  return S_OK;
}

void Presenter::CheckEndOfStream() {
  // The queue is tested first, so the flag survives while pictures wait. The exchange lets only
  // one of two threads through, so each announced end gives at most one EC_COMPLETE.
  if (scheduler_.IsQueueEmpty() && end_of_stream_pending_.exchange(false) && event_sink_) {
    event_sink_->Notify(EC_COMPLETE, S_OK, 0);
  }
}

HRESULT Presenter::GetCurrentMediaType(IMFVideoMediaType** out) {
  if (!out) return E_POINTER;
  const scoped_refptr<IMFMediaType> type = negotiator_.media_type();
  if (!type) return S_FALSE;
  // QueryInterface adds the reference that the caller then owns.
  return type->QueryInterface(IMFVideoMediaType::kIid, reinterpret_cast<void**>(out));
}

void Presenter::OnMediaTypeSet(IMFMediaType* type, bool accepted) {
  // A refused type leaves the scheduler's frame rate as it was.
  if (!accepted) return;
  uint32_t numerator, denominator;  // 0 without the attribute
  MFGetAttributePair(type, MF_MT_FRAME_RATE, &numerator, &denominator);
  scheduler_.SetFrameRate(numerator, denominator);
}

void Presenter::OnMixerResult(HRESULT result, unsigned produced) {
  if (result == MF_E_TRANSFORM_TYPE_NOT_SET) {
    // A failed renegotiation is reported as EC_ERRORABORT, since this callback has no result to
    // return.
    result = InvalidateMediaType();
    if (FAILED(result) && event_sink_) event_sink_->Notify(EC_ERRORABORT, result, 0);
  } else if (result == MF_E_TRANSFORM_STREAM_CHANGE) {
    // With the type gone, ProcessInputNotify answers MF_E_TRANSFORM_TYPE_NOT_SET until a type is
    // negotiated again.
    negotiator_.Clear();
  } else if (result == MF_E_TRANSFORM_NEED_MORE_INPUT && produced == 0) {
    CheckEndOfStream();
  }
}

}  // namespace playcore
