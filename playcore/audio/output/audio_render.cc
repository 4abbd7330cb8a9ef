/*
 * Renders PCM and DSD through an ASIO, WASAPI or DirectSound output, which the mode selects.
 * CompleteConnect makes and opens the output, BreakConnect lets go of it, and the methods between
 * fetch it from output_ and allow for there being none. The first sample after a new segment or a
 * flush waits for its own time; later ones are paced by the free space in the output. State
 * changes reach the output as well as the base class, in an order that keeps the streaming thread
 * from being stuck in it.
 */
#include "playcore/audio/output/audio_render.h"

#include "platform/base/encodings.h"
#include "platform/sound/asio/asio_host.h"
#include "playcore/audio/output/dsound_output.h"
#include "playcore/audio/output/exclusive/asio_output.h"
#include "playcore/audio/output/exclusive/wasapi_output.h"
#include "playcore/common/sample_tag.h"
#include "playcore/include/dsd_media_type.h"

namespace playcore {

using base_classes_port::BaseReferenceClock;
using base_classes_port::BaseRenderer;
using base_classes_port::RendererInputPin;

namespace {

// A sample that waits for space comes this much later than its space is due.
constexpr REFERENCE_TIME kMargin = kUnitsPerSecond / 100;

}  // namespace

// Tells the renderer about a new segment, whose first sample is again timed by its stamp.
class AudioRender::InputPin : public RendererInputPin {
 public:
  explicit InputPin(AudioRender* renderer)
      : RendererInputPin(renderer, nullptr, L"In"), audio_render_(renderer) {}

  HRESULT NewSegment(REFERENCE_TIME start, REFERENCE_TIME stop, double rate) override {
    const HRESULT result = RendererInputPin::NewSegment(start, stop, rate);
    audio_render_->first_sample_ = true;
    return result;
  }

 private:
  AudioRender* const audio_render_;
};

AudioRender::AudioRender(int mode, int device)
    : ImplementsOn(GUID_NULL, "", nullptr, nullptr), mode_(mode), device_(device) {}

std::vector<std::wstring> AudioRender::GetAsioDeviceNames() {
  std::vector<std::wstring> names;
  for (const std::string& driver : GetAsioDriverNames()) {
    names.push_back(L"ASIO：" + base::SysNativeMBToWide(driver));
  }
  return names;
}

std::vector<std::wstring> AudioRender::GetWasapiDeviceNames() { return GetWasapiEndpointNames(); }

std::unique_ptr<RendererInputPin> AudioRender::MakeInputPin() {
  return std::make_unique<InputPin>(this);
}

// The clock is made only when somebody asks for it; other interfaces go the usual way.
HRESULT AudioRender::NonDelegatingQueryInterface(REFIID iid, void** out) {
  if (out && iid == IReferenceClock::kIid) return AnswerClock(out);
  return ImplementsOn::NonDelegatingQueryInterface(iid, out);
}

HRESULT AudioRender::AnswerClock(void** out) {
  // Under the lock, so that callers at the same time get one clock.
  base::AutoLock hold(clock_lock_);
  if (!clock_) {
    clock_ = zenmo::Make<BaseReferenceClock>("", nullptr, nullptr);
    // The renderer runs by the clock that it hands out. If that can't be set, the clock is dropped
    // and the next query tries again.
    const HRESULT result = SetSyncSource(clock_.get());
    if (FAILED(result)) {
      clock_ = nullptr;
      *out = nullptr;
      return result;
    }
  }
  return clock_->QueryInterface(IReferenceClock::kIid, out);
}

// ---- The connection

HRESULT AudioRender::CheckMediaType(const MediaType* type) {
  if (!type) return E_INVALIDARG;
  if (type->major_type != MEDIATYPE_Audio || type->format.empty()) return VFW_E_TYPE_NOT_ACCEPTED;
  // DSD is let through before the wave format is looked at.
  if (type->subtype == MEDIASUBTYPE_DSD) return S_OK;
  const WAVEFORMATEX* format = type->WaveFormat();
  // A tag of 0 stands for a format that can't be played.
  return format && SampleTag(*format) != 0 ? S_OK : VFW_E_TYPE_NOT_ACCEPTED;
}

// A mode that is none of the three gives null, which makes CompleteConnect fail.
std::unique_ptr<IOutput> AudioRender::MakeOutput() const {
  std::unique_ptr<IOutput> output;
  if (mode_ == kAsio) output = std::make_unique<ASIOOutput>();
  if (mode_ == kWasapi) output = std::make_unique<WASAPIOutput>(device_);
  if (mode_ == kDirectSound) output = std::make_unique<DSoundOutput>();
  if (output) output->SetDevice(device_);
  return output;
}

HRESULT AudioRender::CompleteConnect(IPin* partner) {
  HRESULT result = BaseRenderer::CompleteConnect(partner);
  if (FAILED(result)) return result;
  const std::shared_ptr<IOutput> output = MakeOutput();
  const MediaType& type = input()->current_type();
  const auto* format = type.Format<WAVEFORMATEX>();
  if (!output || !format) return E_FAIL;
  format_ = {.sample_rate = static_cast<int>(format->nSamplesPerSec),
             .channels = format->nChannels,
             .bits_per_sample = format->wBitsPerSample};
  const bool is_float =
      type.subtype != MEDIASUBTYPE_DSD && SampleTag(*format) == WAVE_FORMAT_IEEE_FLOAT;
  result = output->Open(format_.sample_rate, format_.channels, format_.bits_per_sample, is_float);
  // Published only once it is open, so other methods never find an output that failed to open.
  if (SUCCEEDED(result)) output_.Set(output);
  return result;
}

HRESULT AudioRender::BreakConnect() {
  output_.Set(nullptr);
  return BaseRenderer::BreakConnect();
}

// ---- The pace

HRESULT AudioRender::GetSampleTimes(IMediaSample* sample, REFERENCE_TIME* start,
                                    REFERENCE_TIME* end) {
  const HRESULT result = BaseRenderer::GetSampleTimes(sample, start, end);
  // The base class answers with this error when a sample ends before it starts. S_OK has it played
  // at once instead of dropped.
  return result == VFW_E_START_TIME_AFTER_END ? S_OK : result;
}

HRESULT AudioRender::ShouldDrawSampleNow(IMediaSample* sample, REFERENCE_TIME* start,
                                         REFERENCE_TIME* end) {
  // S_FALSE has the base wait until the start time, here the sample's own; S_OK would play it at
  // once. The exchange clears the mark, so this happens once per start.
  if (first_sample_.exchange(false)) return S_FALSE;
  const auto output = output_.Get();
  if (!output) return S_OK;
  // The bytes that don't fit yet. With none, or without a stream time, the sample is played at
  // once.
  const int64_t excess = int64_t{sample->GetActualDataLength()} - output->GetFreeSpace();
  REFERENCE_TIME now;
  if (excess <= 0 || FAILED(StreamTime(&now))) return S_OK;
  // Counted in bits, since a sample may be narrower than a byte. For 44,100 Hz, 16-bit stereo,
  // 17,640 excess bytes are 4,410 frames, or 100 ms; with the margin the sample is due 110 ms from
  // now.
  const int64_t frames = excess * 8 / (format_.channels * format_.bits_per_sample);
  const REFERENCE_TIME wait = frames * kUnitsPerSecond / format_.sample_rate;
  *start = now + wait + kMargin;
  *end = *start + wait;
  return S_FALSE;
}

HRESULT AudioRender::DoRenderSample(IMediaSample* sample) {
  BYTE* data = nullptr;
  if (FAILED(sample->GetPointer(&data))) return E_FAIL;
  const int bytes = sample->GetActualDataLength();
  // Nothing to write is a success, even without an output.
  if (bytes == 0) return S_OK;
  const auto output = output_.Get();
  const HRESULT result = output ? output->Write(data, bytes) : E_POINTER;
  // The event tells the graph that playback has broken off; the result alone only reaches the
  // streaming thread.
  if (FAILED(result)) NotifyEvent(EC_ERRORABORT, result, 0);
  return result;
}

HRESULT AudioRender::EndOfStream() {
  // Drained first, so that the base learns of the end after the output has been told to finish
  // what is queued.
  if (const auto output = output_.Get()) output->Drain();
  return BaseRenderer::EndOfStream();
}

// ---- State. The base waits until the streaming thread has left the output:
// whatever it may wait for there is ended first.

HRESULT AudioRender::BeginFlush() {
  if (const auto output = output_.Get()) output->Reset();
  return BaseRenderer::BeginFlush();
}

HRESULT AudioRender::EndFlush() {
  // Drops what the streaming thread may still have written since BeginFlush. The next sample is
  // then timed by its stamp again.
  if (const auto output = output_.Get()) output->Reset();
  first_sample_ = true;
  return BaseRenderer::EndFlush();
}

HRESULT AudioRender::Run(REFERENCE_TIME start) {
  base::AutoLock hold(*filter_lock());
  if (const auto output = output_.Get()) output->StartIfReady();
  return BaseRenderer::Run(start);
}

HRESULT AudioRender::Pause() {
  if (const auto output = output_.Get()) output->Pause();
  return BaseRenderer::Pause();
}

// What is queued was not heard, and comes again with the next start.
HRESULT AudioRender::Stop() {
  const auto output = output_.Get();
  // The first Reset ends a wait in the output, so that the base can stop. The second drops what
  // was written in between.
  if (output) output->Reset();
  const HRESULT result = BaseRenderer::Stop();
  if (output) output->Reset();
  return result;
}

// ---- Volume and balance

HRESULT AudioRender::put_Volume(LONG volume) {
  const auto output = output_.Get();
  // Without an output the volume isn't kept for a later one, and the call still succeeds.
  return output ? output->SetVolume(volume) : S_OK;
}

HRESULT AudioRender::get_Volume(LONG* out) {
  const auto output = output_.Get();
  // Without an output the caller's variable stays as it was.
  return output && out ? output->GetVolume(out) : S_OK;
}

HRESULT AudioRender::put_Balance(LONG balance) {
  const auto output = output_.Get();
  return output ? output->SetPan(balance) : S_OK;
}

HRESULT AudioRender::get_Balance(LONG* out) {
  const auto output = output_.Get();
  return output && out ? output->GetPan(out) : S_OK;
}

}  // namespace playcore
