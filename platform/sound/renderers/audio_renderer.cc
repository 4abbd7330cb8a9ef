/*
 * A filter that plays audio samples through a queue. The sender's thread fills it in
 * DoRenderSample, and the stream's thread empties it in Read and tells the clock in OnPlayed what
 * the device has got. What the clock says has been heard then gives the stream time and, with the
 * length of the queue, decides how long the sender waits. The queue has no lock, so the stream
 * must be paused or gone before it is cleared or resized; stream_mutex_ guards the stream for
 * that. Run opens the device, Pause keeps it open and Stop closes it.
 */
#include "platform/sound/renderers/audio_renderer.h"

#include "platform/sound/renderers/audio_renderers.h"

namespace sound {
namespace {

// What the device did when it failed, as EC_SNDDEV_OUT_ERROR tells it.
constexpr intptr_t kOpening = 1;
constexpr intptr_t kWriting = 9;

// How much is queued before the sender has to wait: it bridges a busy machine.
constexpr REFERENCE_TIME kQueued = 3 * kUnitsPerSecond / 10;

// None lasts that long: a damaged file may tell any time.
constexpr REFERENCE_TIME kLongestSample = 3600 * kUnitsPerSecond;

}  // namespace

AudioRenderer::AudioRenderer(REFCLSID clsid, std::shared_ptr<PcmDevice> device)
    : ImplementsOn(clsid, "Audio renderer", nullptr, nullptr),
      clsid_(clsid),
      device_(std::move(device)) {}

AudioRenderer::~AudioRenderer() = default;

HRESULT AudioRenderer::NonDelegatingQueryInterface(REFIID iid, void** out) {
  if (iid == IReferenceClock::kIid) return clock_->QueryInterface(iid, out);
  // Only a filter made as CLSID_DSoundRender answers for this interface itself; the other class
  // passes the question on to the base.
  if (iid == IAMDirectSound::kIid && clsid_ != CLSID_DSoundRender) {
    return BaseRenderer::NonDelegatingQueryInterface(iid, out);
  }
  return ImplementsOn::NonDelegatingQueryInterface(iid, out);
}

HRESULT AudioRenderer::CheckMediaType(const MediaType* type) {
  if (!type) return E_POINTER;
  const WAVEFORMATEX* wave = type->WaveFormat();
  const std::optional<PcmFormat> format = PcmFormat::From(wave);
  // The order matters: From gives none for a null pointer, so `wave` is looked at only when there
  // is one. The device is asked about what it will really get, which is two channels for mono.
  const bool plays = type->major_type == MEDIATYPE_Audio && format &&
                     device_->Accepts(PcmStream::DeviceFormat(*format),
                                      wave->wFormatTag == WAVE_FORMAT_EXTENSIBLE, false);
  // An open device keeps its format.
  if (!plays || (!IsStopped() && *format != format_)) return VFW_E_TYPE_NOT_ACCEPTED;
  return S_OK;
}

HRESULT AudioRenderer::SetMediaType(const MediaType* type) {
  // Otherwise the type has the format already in use, as CheckMediaType takes no other, and the
  // queue keeps its sound.
  if (IsStopped()) {
    format_ = *PcmFormat::From(type->WaveFormat());
    // Room for two seconds, 352800 bytes for 16-bit stereo at 44100 Hz. That is well above
    // kQueued, so the queue seldom has to grow.
    queue_.Reserve(size_t{2} * format_.sample_rate * format_.frame_bytes());
  }
  return S_OK;
}

base::TimeDelta AudioRenderer::Duration(size_t bytes) const {
  const int64_t frames = static_cast<int64_t>(bytes) / format_.frame_bytes();
  return base::TimeDelta::FromMicroseconds(frames * 1'000'000 / format_.sample_rate);
}

HRESULT AudioRenderer::StreamTime(REFERENCE_TIME* out) {
  // Without an answer from the clock, the time is that of the base class.
  const std::optional<REFERENCE_TIME> heard = clock_->Heard();
  if (!out || !heard) return BaseRenderer::StreamTime(out);
  *out = *heard;
  return S_OK;
}

HRESULT AudioRenderer::GetSampleTimes(IMediaSample* sample, REFERENCE_TIME* start,
                                      REFERENCE_TIME* end) {
  REFERENCE_TIME now;
  if (FAILED(StreamTime(&now))) return S_OK;
  // As long as nothing has been heard, a sample waits for its own start time, if it has one.
  if (!clock_->Heard()) {
    const bool timed = SUCCEEDED(sample->GetTime(start, end));
    *end = 0;  // what is queued tells better
    return timed ? S_FALSE : S_OK;
  }
  // Lets the queue shrink to kQueued first. With 500 ms queued the sample is due in 200 ms; with
  // 300 ms or less it is taken at once. Microseconds times 10 are units of 100 ns.
  const REFERENCE_TIME excess = Duration(queue_.size()).InMicroseconds() * 10 - kQueued;
  *start = now + excess;
  return excess > 0 ? S_FALSE : S_OK;
}

HRESULT AudioRenderer::DoRenderSample(IMediaSample* sample) {
  // Read once, because the stream's thread may set it at any moment. After a loss each sample is
  // refused until Stop or a new OpenStream clears the error.
  const HRESULT error = device_error_;
  if (FAILED(error)) return error;
  BYTE* data = nullptr;
  const HRESULT result = sample->GetPointer(&data);
  if (FAILED(result)) return result;
  // A torn frame would shift the channels of all that follows.
  size_t bytes = sample->GetActualDataLength();
  bytes -= bytes % format_.frame_bytes();

  REFERENCE_TIME start = 0;
  REFERENCE_TIME end = 0;
  if (FAILED(sample->GetTime(&start, &end))) StreamTime(&start);
  // Sound from before time zero is cut off only while nothing has been heard.
  const size_t early = clock_->Heard() ? 0 : std::min(bytes, BytesBeforeZero(start));
  // True for an empty sample, too, so the clock never gets a count of 0 from here.
  if (early == bytes) return S_OK;
  data += early;
  bytes -= early;
  // Before the Write: as soon as the bytes are in the queue, the other thread may play them and
  // report them to the clock.
  clock_->OnQueued(static_cast<int64_t>(bytes) / format_.frame_bytes(), format_.sample_rate,
                   std::clamp(start, REFERENCE_TIME{0}, kLargestTime));
  // Write doesn't check for room. The new size leaves space for another sample of this length.
  if (queue_.capacity() - queue_.size() < bytes) ChangeQueue(queue_.size() + 2 * bytes, false);
  queue_.Write(data, bytes);
  return S_OK;
}

size_t AudioRenderer::BytesBeforeZero(REFERENCE_TIME start) const {
  // The limit of an hour keeps the product within 64 bits: 3.6e10 units times 384000 Hz is about
  // 1.4e16. Half a second's worth of units rounds to the nearest frame, so a start of -0.1 s at
  // 44100 Hz gives 4410 frames, and one of zero or later gives none.
  const REFERENCE_TIME missed = -std::clamp(start, -kLongestSample, REFERENCE_TIME{0});
  return (missed * format_.sample_rate + kUnitsPerSecond / 2) / kUnitsPerSecond *
         format_.frame_bytes();
}

void AudioRenderer::ChangeQueue(size_t capacity, bool clear) {
  std::lock_guard hold(stream_mutex_);
  // When this returns no Read is under way, and none begins until Start. The other side of the
  // queue has to be kept still by the caller.
  if (stream_) stream_->Pause();
  if (clear)
    queue_.Clear();
  else
    queue_.Reserve(capacity);
  // A paused filter stays silent; Run starts the stream later.
  if (stream_ && IsRunning()) stream_->Start();
}

HRESULT AudioRenderer::EndOfStream() {
  const HRESULT result = BaseRenderer::EndOfStream();
  // A flush or a stop ends the segment itself, once the device is still.
  if (result == S_OK) clock_->EndSegment();
  return result;
}

base::TimeDelta AudioRenderer::GetUnplayed() {
  // An end that nobody has heard isn't reported: this waits for Stop.
  if (FAILED(device_error_)) return base::TimeDelta::FromSeconds(1);
  return clock_->Unheard();
}

HRESULT AudioRenderer::BeginFlush() {
  const HRESULT result = BaseRenderer::BeginFlush();
  // With `clear` the capacity isn't used, and the queue keeps its memory.
  ChangeQueue(0, true);
  clock_->EndSegment();
  return result;
}

HRESULT AudioRenderer::OpenStream() {
  std::lock_guard hold(stream_mutex_);
  // After a pause the same stream goes on. One that has lost its device is destroyed first, which
  // joins its thread, so that no late OnDeviceLost can set the error again after it is cleared.
  if (stream_ && SUCCEEDED(device_error_)) return S_OK;
  stream_ = nullptr;
  device_error_ = S_OK;
  HRESULT result;
  stream_ = PcmStream::Open(device_.get(), format_, this, &levels_, &result);
  return result;
}

HRESULT AudioRenderer::Run(REFERENCE_TIME start) {
  base::AutoLock hold(*filter_lock());
  if (!input()->IsConnected()) return BaseRenderer::Run(start);
  // Before the base class runs, so that a device that doesn't open leaves the filter's state as it
  // was.
  HRESULT result = OpenStream();
  if (FAILED(result)) {
    NotifyEvent(EC_SNDDEV_OUT_ERROR, kOpening, result);
    return result;
  }
  result = BaseRenderer::Run(start);
  if (FAILED(result)) return result;
  // Ahead of the stream, whose first OnPlayed may come at once.
  clock_->Run(start);
  std::lock_guard guard(stream_mutex_);
  stream_->Start();
  return result;
}

HRESULT AudioRenderer::Pause() {
  const HRESULT result = BaseRenderer::Pause();
  std::lock_guard hold(stream_mutex_);
  // Once this returns, no OnPlayed can reach the clock after its own pause.
  if (stream_) stream_->Pause();
  clock_->Pause();
  return result;
}

HRESULT AudioRenderer::Stop() {
  const HRESULT result = BaseRenderer::Stop();
  std::lock_guard hold(stream_mutex_);
  // Joins the thread. Only then may the queue be cleared and the error reset.
  stream_ = nullptr;
  queue_.Clear();
  device_error_ = S_OK;
  clock_->Pause();
  clock_->EndSegment();
  return result;
}

// May not take stream_mutex_: other threads hold it while they wait for this call to end.
int AudioRenderer::Read(void* buffer, int frames) {
  const size_t bytes = queue_.Read(buffer, size_t{1} * frames * format_.frame_bytes());
  return static_cast<int>(bytes) / format_.frame_bytes();
}

void AudioRenderer::OnPlayed(int frames, base::TimeDelta latency) {
  clock_->OnPlayed(frames, latency);
}

void AudioRenderer::OnDeviceLost(HRESULT error) {
  // Stored before the event goes out, so that whoever reacts to the event finds the error in
  // place.
  device_error_ = error;
  NotifyEvent(EC_SNDDEV_OUT_ERROR, kWriting, error);
}

HRESULT AudioRenderer::put_Volume(LONG volume) {
  if (volume < -10000 || volume > 0) return E_INVALIDARG;
  // The queue holds samples at full level and the stream scales them just before playing, so this
  // is heard without waiting for the queue to drain.
  levels_.volume = volume;
  return S_OK;
}

HRESULT AudioRenderer::get_Volume(LONG* out) {
  if (!out) return E_POINTER;
  *out = levels_.volume;
  return S_OK;
}

HRESULT AudioRenderer::put_Balance(LONG balance) {
  if (balance < -10000 || balance > 10000) return E_INVALIDARG;
  levels_.balance = balance;
  return S_OK;
}

HRESULT AudioRenderer::get_Balance(LONG* out) {
  if (!out) return E_POINTER;
  *out = levels_.balance;
  return S_OK;
}

HRESULT AudioRenderer::GetFocusWindow(HWND* window, BOOL* mixes_when_unfocused) {
  if (!window || !mixes_when_unfocused) return E_POINTER;
  *window = nullptr;
  *mixes_when_unfocused = TRUE;
  return S_OK;
}

}  // namespace sound

namespace {

HRESULT Create(REFCLSID clsid, std::shared_ptr<sound::PcmDevice> device, REFIID iid, void** out) {
  if (!out) return E_POINTER;
  return zenmo::Make<sound::AudioRenderer>(clsid, std::move(device))->QueryInterface(iid, out);
}

}  // namespace

HRESULT CreateDSoundRender(IUnknown* outer, REFIID iid, void** out) {
  if (outer) return CLASS_E_NOAGGREGATION;
  return Create(CLSID_DSoundRender, sound::DefaultPcmDevice(), iid, out);
}

// The same device as above; the class decides whether IAMDirectSound is offered.
HRESULT CreateWaveOutRender(IUnknown* outer, REFIID iid, void** out) {
  if (outer) return CLASS_E_NOAGGREGATION;
  return Create(CLSID_AudioRender, sound::DefaultPcmDevice(), iid, out);
}

std::vector<AudioRendererDevice> GetAudioRendererDevices() {
  std::vector<AudioRendererDevice> renderers;
  // Looks the default device up when the renderer is created, not when the list is made.
  renderers.push_back({L"Default DirectSound Device", [](REFIID iid, void** out) {
                         return CreateDSoundRender(nullptr, iid, out);
                       }});
  for (const auto& device : sound::FurtherPcmDevices()) {
    // The copy of the pointer keeps the device alive as long as the entry exists.
    renderers.push_back({device->name(), [device](REFIID iid, void** out) {
                           return Create(CLSID_DSoundRender, device, iid, out);
                         }});
  }
  return renderers;
}
