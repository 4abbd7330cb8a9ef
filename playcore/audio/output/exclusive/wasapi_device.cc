/*
 * Opens an active playback endpoint in exclusive mode and lists the names of such endpoints. Both
 * walk the same enumeration, so a position in the names picks the endpoint to open while the set
 * of active endpoints stays the same. Opening settles the format first, then initializes the
 * client for events or, failing that, for a timer, and at the end asks for the buffer size and the
 * render client. The work is done on a local WasapiDevice, moved to the caller after the last step
 * has succeeded.
 */
#include "playcore/audio/output/exclusive/wasapi_device.h"

#include "platform/sound/endpoints/device_enumerator.h"
#include "playcore/audio/output/wave_format.h"

namespace playcore {
namespace {

using sound::PcmFormat;

HRESULT EnumerateEndpoints(scoped_refptr<IMMDeviceCollection>* endpoints) {
  scoped_refptr<IMMDeviceEnumerator> enumerator;
  if (FAILED(CoCreateInstance(CLSID_MMDeviceEnumerator, nullptr, IMMDeviceEnumerator::kIid,
                              enumerator.ReceiveVoid()))) {
    return E_FAIL;
  }
  return enumerator->EnumAudioEndpoints(eRender, DEVICE_STATE_ACTIVE, endpoints->Receive());
}

// The stream's own samples, then the widest ones. For a 32-bit stream the other kind of 32
// bits is so the first fallback.
HRESULT ChooseFormat(const PcmFormat& stream, WasapiDevice* device) {
  const auto ask = [device](const PcmFormat& format) {
    // Stored before the question: the loop stops asking after S_OK, so the format accepted is the
    // one that stays in the device.
    device->format = format;
    const WAVEFORMATEXTENSIBLE wave = ExtensibleWaveFormat(format);
    return device->client->IsFormatSupported(AUDCLNT_SHAREMODE_EXCLUSIVE, &wave.Format);
  };
  HRESULT result = ask(stream);
  // A 16-bit stream on an endpoint with 24 bits alone asks for 16, 32 as integers, 32 as floats
  // and then 24.
  for (const auto& [bits, is_float] :
       {std::pair(32, false), {32, true}, {24, false}, {16, false}}) {
    const PcmFormat other{stream.sample_rate, stream.channels, bits, is_float};
    if (result != S_OK && other != stream) result = ask(other);
  }
  return result;
}

HRESULT Initialize(IMMDevice* endpoint, bool by_event, WasapiDevice* device) {
  device->by_event = by_event;
  REFERENCE_TIME period = 0;
  const auto initialize = [&] {
    const DWORD flags =
        (by_event ? AUDCLNT_STREAMFLAGS_EVENTCALLBACK : 0) | AUDCLNT_STREAMFLAGS_NOPERSIST;
    const WAVEFORMATEXTENSIBLE wave = ExtensibleWaveFormat(device->format);
    // Exclusive mode with events needs the buffer's length and the period to be equal. Both are
    // read by reference, so the second call uses the corrected period.
    return device->client->Initialize(AUDCLNT_SHAREMODE_EXCLUSIVE, flags, period, period,
                                      &wave.Format);
  };
  HRESULT result = device->client->GetDevicePeriod(nullptr, &period);
  if (SUCCEEDED(result)) result = initialize();
  // Success leaves here too; just the alignment is worth another attempt.
  if (result != AUDCLNT_E_BUFFER_SIZE_NOT_ALIGNED) return result;

  // The client tells the size that would do, and is of no use after that.
  ULONG frames = 0;
  result = device->client->GetBufferSize(&frames);
  if (FAILED(result)) return result;
  // In units of 100 ns, rounded: 448 frames at 44100 Hz give 101587.
  period = static_cast<REFERENCE_TIME>(1e7 / device->format.sample_rate * frames + 0.5);
  // Stays null when Activate fails, which tells OpenWasapiDevice that there is no client to try
  // again with.
  device->client = nullptr;
  result = endpoint->Activate(IAudioClient::kIid, device->client.ReceiveVoid());
  return FAILED(result) ? result : initialize();
}

}  // namespace

std::vector<std::wstring> GetWasapiEndpointNames() {
  scoped_refptr<IMMDeviceCollection> endpoints;
  ULONG count = 0;
  if (FAILED(EnumerateEndpoints(&endpoints)) || FAILED(endpoints->GetCount(&count))) return {};
  std::vector<std::wstring> names;
  for (ULONG i = 0; i < count; ++i) {
    scoped_refptr<IMMDevice> endpoint;
    std::wstring name;
    if (FAILED(endpoints->Item(i, endpoint.Receive())) ||
        FAILED(endpoint->GetFriendlyName(&name))) {
      // Skipping the endpoint instead would shift the later names away from their indices.
      break;
    }
    names.push_back(name);
  }
  return names;
}

HRESULT OpenWasapiDevice(int index, const PcmFormat& stream, base::WaitableEvent* event,
                         WasapiDevice* device) {
  scoped_refptr<IMMDeviceCollection> endpoints;
  scoped_refptr<IMMDevice> endpoint;
  WasapiDevice opened;
  HRESULT result = EnumerateEndpoints(&endpoints);
  if (SUCCEEDED(result)) result = endpoints->Item(index, endpoint.Receive());
  if (FAILED(result)) return result;
  result = endpoint->Activate(IAudioClient::kIid, opened.client.ReceiveVoid());
  if (SUCCEEDED(result)) result = ChooseFormat(stream, &opened);
  if (FAILED(result)) return result;

  result = Initialize(endpoint.get(), /*by_event=*/true, &opened);
  if (FAILED(result) && opened.client) {
    result = Initialize(endpoint.get(), /*by_event=*/false, &opened);
  }
  // A client initialized for events must have its handle before it is started.
  if (SUCCEEDED(result) && opened.by_event) result = opened.client->SetEventHandle(event);
  if (FAILED(result)) return result;

  ULONG frames = 0;
  result = opened.client->GetBufferSize(&frames);
  if (FAILED(result)) return result;
  opened.buffer_frames = static_cast<int>(frames);
  result = opened.client->GetService(IAudioRenderClient::kIid, opened.render_client.ReceiveVoid());
  if (SUCCEEDED(result)) *device = std::move(opened);
  return result;
}

}  // namespace playcore
