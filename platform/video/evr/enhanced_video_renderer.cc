/*
 * Moves decoded pictures from the graph's streaming thread into the mixer, one at a time, and
 * turns the filter's states into clock calls and messages for the presenter. Receive hands a
 * picture to the mixer, notifies the presenter, and then blocks until the presenter has pulled the
 * picture or the mixer is closed. Pictures and the end of the stream pass under streaming_mutex_,
 * while Stop, Pause and Run hold the filter lock. InitializeRenderer has to succeed before a media
 * type is accepted, so a connected filter has a presenter.
 */
#include "platform/video/evr/enhanced_video_renderer.h"

#include "platform/graph/system_time.h"
#include "platform/video/video_renderers.h"

namespace video {
namespace {

class ServiceLookup : public zenmo::Implements<IMFTopologyServiceLookup> {
 public:
  ServiceLookup(Mixer* mixer, PresenterServices* services) : mixer_(mixer), services_(services) {}

  HRESULT LookupService(const GUID& service, REFIID iid, void** out) override {
    if (service == MR_VIDEO_MIXER_SERVICE) return mixer_->QueryInterface(iid, out);
    if (service == MR_VIDEO_RENDER_SERVICE) return services_->QueryInterface(iid, out);
    return MF_E_UNSUPPORTED_SERVICE;
  }

 private:
  const scoped_refptr<Mixer> mixer_;
  const scoped_refptr<PresenterServices> services_;
};

}  // namespace

EnhancedVideoRenderer::EnhancedVideoRenderer()
    : ImplementsOn(CLSID_EnhancedVideoRenderer, "Enhanced video renderer", nullptr, nullptr) {}

EnhancedVideoRenderer::~EnhancedVideoRenderer() {
  // The presenter may still hold services_ after this, so its raw pointer to the filter is cleared
  // first; a later Notify then finds null.
  services_->ForgetFilter();
  if (auto client = zenmo::Query<IMFTopologyServiceLookupClient>(presenter_)) {
    client->ReleaseServicePointers();
  }
}

HRESULT EnhancedVideoRenderer::GetService(const GUID& service, REFIID iid, void** out) {
  if (service == MR_VIDEO_MIXER_SERVICE) return mixer_->QueryInterface(iid, out);
  if (service != MR_VIDEO_RENDER_SERVICE || !presenter_) return MF_E_UNSUPPORTED_SERVICE;
  return MFGetService(presenter_.get(), service, iid, out);
}

HRESULT EnhancedVideoRenderer::InitializeRenderer(IMFTransform* mixer,
                                                  IMFVideoPresenter* presenter) {
  if (mixer) return E_NOTIMPL;
  if (presenter_) return MF_E_INVALIDREQUEST;
  const auto client = zenmo::Query<IMFTopologyServiceLookupClient>(presenter);
  if (!client) return E_NOINTERFACE;
  const HRESULT result =
      client->InitServicePointers(zenmo::Make<ServiceLookup>(mixer_.get(), services_.get()).get());
  // A presenter that refuses the pointers is not kept, so InitializeRenderer can be tried again.
  if (SUCCEEDED(result)) presenter_ = presenter;
  return result;
}

// ---- The stream

HRESULT EnhancedVideoRenderer::CheckMediaType(const MediaType* type) {
  // Without a presenter no type is accepted; the streaming methods count on this when they use
  // presenter_ unchecked.
  return presenter_ && PictureType::ReadYuv(*type) ? S_OK : VFW_E_TYPE_NOT_ACCEPTED;
}

HRESULT EnhancedVideoRenderer::SetMediaType(const MediaType* type) {
  type_ = *PictureType::Read(*type);
  // The mixer learns the type before the presenter hears of it, because the presenter may ask for
  // output types during the message.
  mixer_->SetInputType(type_);
  return IsStopped() ? Tell(MFVP_MESSAGE_INVALIDATEMEDIATYPE) : Renegotiate();
}

HRESULT EnhancedVideoRenderer::Renegotiate() {
  const HRESULT result = Tell(MFVP_MESSAGE_INVALIDATEMEDIATYPE);
  if (FAILED(result)) NotifyEvent(EC_ERRORABORT, result, 0);
  return result;
}

HRESULT EnhancedVideoRenderer::Receive(IMediaSample* sample) {
  std::lock_guard hold(streaming_mutex_);
  const HRESULT result = DoRenderSample(sample);
  // After a failure the mixer may still hold a picture whose memory belongs to this sample. Once
  // closed, it refuses further pictures until Open.
  if (FAILED(result)) mixer_->Close();  // the picture's memory goes back
  // S_FALSE comes from a closed mixer. After a stop it becomes VFW_E_WRONG_STATE; after a flush it
  // stays S_FALSE.
  return result == S_FALSE && IsStopped() ? VFW_E_WRONG_STATE : result;
}

HRESULT EnhancedVideoRenderer::DoRenderSample(IMediaSample* sample) {
  const std::optional<Picture> picture = type_.PictureIn(sample);
  if (!picture) return E_INVALIDARG;
  // A new display is dealt with here, before Put, so that this picture already meets the newly
  // negotiated type.
  HRESULT result = services_->TakeDisplayChange() ? Renegotiate() : S_OK;
  if (FAILED(result)) return result;

  REFERENCE_TIME start, end;
  const bool timed = SUCCEEDED(sample->GetTime(&start, &end));
  if (!mixer_->Put(*picture, timed ? std::optional(start) : std::nullopt)) return S_FALSE;
  result = Tell(MFVP_MESSAGE_PROCESSINPUTNOTIFY);
  // The presenter found no output type set. The picture is still in the mixer, so after
  // negotiating only the notification is repeated, and only once.
  if (result == MF_E_TRANSFORM_TYPE_NOT_SET) {
    result = Renegotiate();
    if (SUCCEEDED(result)) result = Tell(MFVP_MESSAGE_PROCESSINPUTNOTIFY);
  }
  if (FAILED(result)) return result;
  return mixer_->WaitUntilTaken() ? S_OK : S_FALSE;
}

HRESULT EnhancedVideoRenderer::EndOfStream() {
  std::lock_guard hold(streaming_mutex_);
  const HRESULT result = input()->CheckStreaming();
  if (result != S_OK) return result;
  // This precedes the message because the presenter may answer with EC_COMPLETE during the call,
  // and Notify disregards one that is not expected.
  services_->ExpectEnd();
  return Tell(MFVP_MESSAGE_ENDOFSTREAM);
}

void EnhancedVideoRenderer::CutStream() {
  // Closing comes before locking: a thread blocked in WaitUntilTaken holds streaming_mutex_, and
  // Close is what wakes it if the presenter pulls nothing.
  mixer_->Close();
  std::lock_guard hold(streaming_mutex_);
  services_->Rewind();
  clock_starts_anew_ = true;
}

HRESULT EnhancedVideoRenderer::BeginFlush() {
  CutStream();
  return presenter_ ? Tell(MFVP_MESSAGE_FLUSH) : S_OK;
}

HRESULT EnhancedVideoRenderer::EndFlush() {
  mixer_->Open();
  // A stop may have come at any moment, on another thread.
  if (IsStopped()) mixer_->Close();
  return S_OK;
}

// ---- States

HRESULT EnhancedVideoRenderer::Stop() {
  base::AutoLock hold(*filter_lock());
  // Asked before BaseRenderer::Stop, which changes the state.
  const bool streams = !IsStopped() && input()->IsConnected();
  const HRESULT result = BaseRenderer::Stop();
  if (!streams) return result;
  // Pause freezes the current stream time and CutStream then sets it to 0. In the other order the
  // old time would survive the stop.
  services_->Pause();
  CutStream();
  presenter_->OnClockStop(SystemTime());
  Tell(MFVP_MESSAGE_ENDSTREAMING);
  return result;
}

HRESULT EnhancedVideoRenderer::Pause() {
  base::AutoLock hold(*filter_lock());
  if (input()->IsConnected()) {
    if (IsStopped()) {
      const HRESULT result = Tell(MFVP_MESSAGE_BEGINSTREAMING);
      if (FAILED(result)) return result;
      // A closed mixer refuses pictures, so it opens before the base class changes state.
      mixer_->Open();
    }
    services_->Pause();
    const HRESULT result = presenter_->OnClockPause(SystemTime());
    if (FAILED(result)) return result;
  }
  return BaseRenderer::Pause();
}

HRESULT EnhancedVideoRenderer::Run(REFERENCE_TIME start) {
  base::AutoLock hold(*filter_lock());
  if (IsRunning()) return S_OK;
  const HRESULT result = BaseRenderer::Run(start);
  if (FAILED(result) || !input()->IsConnected()) return result;
  scoped_refptr<IReferenceClock> clock;
  GetSyncSource(clock.Receive());
  // The services get their clock first, so a presenter that asks for the time while it starts gets
  // the running one.
  services_->Run(std::move(clock), start);
  // The first Run after a stop or flush starts the presenter's clock at 0; a Run after a mere
  // pause restarts it. The exchange uses up the flag, so run, pause, run gives one start and one
  // restart.
  return clock_starts_anew_.exchange(false) ? presenter_->OnClockStart(SystemTime(), 0)
                                            : presenter_->OnClockRestart(SystemTime());
}

}  // namespace video
