/*
 * Offers an Endpoint through the IAudioClient interface, with the render service on the same
 * object. Initialize checks the request against the endpoint's quirks, opens the output and
 * creates the stream, on which all playing depends. Sound passes through one buffer: GetBuffer
 * hands it out, and ReleaseBuffer gives its contents to the stream. Once the stream has lost its
 * device, calls that go through State answer that the device is invalidated.
 */
#include "platform/sound/endpoints/audio_client.h"

#include <algorithm>
#include <optional>

#include "common/unknown.h"
#include "platform/sound/endpoints/client_stream.h"
#include "platform/sound/endpoints/endpoint.h"

namespace sound {
namespace {

// Times are in units of 100 nanoseconds, so this is 10 ms.
constexpr REFERENCE_TIME kPeriod = kUnitsPerSecond / 100;
constexpr REFERENCE_TIME kLongestPeriod = 5 * kUnitsPerSecond;

class AudioClient : public zenmo::Implements<IAudioClient, IAudioRenderClient> {
 public:
  explicit AudioClient(Endpoint* endpoint) : endpoint_(endpoint) {}

  HRESULT IsFormatSupported(AUDCLNT_SHAREMODE, const WAVEFORMATEX* wave) override {
    // The share mode plays no part: both modes get the same answer.
    const std::optional<PcmFormat> format = PcmFormat::From(wave);
    return format && endpoint_->Takes(*format) ? S_OK : AUDCLNT_E_UNSUPPORTED_FORMAT;
  }

  HRESULT GetDevicePeriod(REFERENCE_TIME* usual, REFERENCE_TIME* shortest) override {
    if (usual) *usual = kPeriod;
    if (shortest) *shortest = kPeriod;
    return S_OK;
  }

  HRESULT Initialize(AUDCLNT_SHAREMODE mode, DWORD flags, REFERENCE_TIME duration,
                     REFERENCE_TIME period, const WAVEFORMATEX* wave) override {
    // A buffer size above zero marks a client as used, even if the alignment was refused below and
    // there is no stream. The caller then needs a new client.
    if (buffer_frames_ > 0) return AUDCLNT_E_ALREADY_INITIALIZED;
    const Endpoint::ClientQuirks& quirks = endpoint_->quirks;
    by_event_ = flags & AUDCLNT_STREAMFLAGS_EVENTCALLBACK;
    // The buffer is exactly one period long. The upper limit also keeps the frame count below well
    // within an int.
    if (duration != period || period <= 0 || period > kLongestPeriod) return E_INVALIDARG;
    if (by_event_ && quirks.refuses_events) return E_INVALIDARG;
    HRESULT result = IsFormatSupported(mode, wave);
    if (FAILED(result)) return result;

    const PcmFormat format = *PcmFormat::From(wave);
    // Rounds to the nearest frame: at 44,100 Hz a period of 101,587 units is 447.9987 frames and
    // gives 448, where cutting off would give 447.
    const int64_t asked = (period * format.sample_rate + kUnitsPerSecond / 2) / kUnitsPerSecond;
    const int frames = std::max({static_cast<int>(asked), quirks.least_frames.load(), 1});
    if (const int beyond = frames % quirks.alignment) {
      // The next aligned size is kept for GetBufferSize, so the caller can learn it after the
      // failure. With an alignment of 128, 441 frames are 57 beyond 384 and become 512.
      buffer_frames_ = frames - beyond + quirks.alignment;
      return AUDCLNT_E_BUFFER_SIZE_NOT_ALIGNED;
    }
    std::shared_ptr<PcmOutput> output = endpoint_->Open(format, &result);
    if (!output) {
      return result == kDeviceBusy ? AUDCLNT_E_DEVICE_IN_USE : AUDCLNT_E_DEVICE_INVALIDATED;
    }
    buffer_frames_ = frames;
    handed_out_.resize(size_t{1} * frames * format.frame_bytes());
    stream_.emplace(std::move(output), format, frames);
    return S_OK;
  }

  HRESULT SetEventHandle(base::WaitableEvent* event) override {
    if (!stream_) return AUDCLNT_E_NOT_INITIALIZED;
    if (!event || !by_event_) return E_INVALIDARG;
    // A plain pointer: the event stays the caller's and must live as long as the stream may signal
    // it.
    event_ = event;
    return S_OK;
  }

  HRESULT GetBufferSize(ULONG* frames) override {
    if (!frames) return E_POINTER;
    *frames = buffer_frames_;
    return buffer_frames_ > 0 ? S_OK : AUDCLNT_E_NOT_INITIALIZED;
  }

  HRESULT GetService(REFIID iid, void** out) override {
    // The services belong to this very object and share its reference count, but they are handed
    // out only once there is a stream.
    return stream_ ? QueryInterface(iid, out) : AUDCLNT_E_NOT_INITIALIZED;
  }

  HRESULT Start() override {
    // A client that asked for events can't start until SetEventHandle has been called.
    if (by_event_ && !event_) return AUDCLNT_E_EVENTHANDLE_NOT_SET;
    if (stream_) stream_->Start(event_);
    return State();
  }

  HRESULT Stop() override {
    if (stream_) stream_->Stop();
    return State();
  }

  HRESULT GetCurrentPadding(ULONG* frames) override {
    if (!frames) return E_POINTER;
    *frames = stream_ ? stream_->padding() : 0;
    return State();
  }

  // The stream's latency comes in microseconds, each of which is ten units.
  HRESULT GetStreamLatency(REFERENCE_TIME* out) override {
    if (!out) return E_POINTER;
    *out = stream_ ? stream_->latency().InMicroseconds() * 10 : 0;
    return State();
  }

  HRESULT GetBuffer(ULONG frames, BYTE** out) override {
    if (!out) return E_POINTER;
    *out = handed_out_.data();
    // While the stream runs, only the room beside the padding may be asked for; while it stands
    // still, the whole buffer may be.
    return Check(frames, stream_ && stream_->is_running());
  }

  HRESULT ReleaseBuffer(ULONG frames, DWORD flags) override {
    const bool silent = flags & AUDCLNT_BUFFERFLAGS_SILENT;
    const HRESULT result = Check(frames, !silent);
    // A null pointer tells the stream to add silence, so the contents of the buffer don't matter
    // then.
    if (SUCCEEDED(result)) stream_->Add(silent ? nullptr : handed_out_.data(), frames);
    return result;
  }

 private:
  HRESULT State() const {
    if (!stream_) return AUDCLNT_E_NOT_INITIALIZED;
    return stream_->is_lost() ? AUDCLNT_E_DEVICE_INVALIDATED : S_OK;
  }

  HRESULT Check(ULONG frames, bool beside_padding) const {
    const HRESULT state = State();
    // Must come before the padding is read, because without a stream there is none to ask.
    if (FAILED(state)) return state;
    // With a buffer of 441 frames and a padding of 141 the room is 300 frames, or all 441 if the
    // padding isn't counted.
    const ULONG room = buffer_frames_ - (beside_padding ? stream_->padding() : 0);
    return frames <= room ? S_OK : AUDCLNT_E_BUFFER_TOO_LARGE;
  }

  // Not owned: the endpoint has to outlive its clients.
  Endpoint* const endpoint_;
  bool by_event_ = false;
  base::WaitableEvent* event_ = nullptr;
  int buffer_frames_ = 0;
  std::vector<BYTE> handed_out_;
  std::optional<ClientStream> stream_;
};

}  // namespace

scoped_refptr<IAudioClient> NewAudioClient(Endpoint* endpoint) {
  return zenmo::Make<AudioClient>(endpoint);
}

}  // namespace sound
