// Finds an endpoint, agrees on a format with it, and opens it in exclusive mode.
#pragma once

#include <string>
#include <vector>

#include "platform/sound/endpoints/audio_client.h"
#include "platform/sound/pcm_format.h"

namespace playcore {

// In the order of their indices. The first failure ends the list.
std::vector<std::wstring> GetWasapiEndpointNames();

struct WasapiDevice {
  scoped_refptr<IAudioClient> client;
  scoped_refptr<IAudioRenderClient> render_client;
  // The stream's, or with the best other samples that the endpoint takes.
  sound::PcmFormat format;
  int buffer_frames = 0;
  bool by_event = false;
};

// Where the endpoint can, it asks for buffers through `event`. Failures are those of the
// endpoint, and leave `device` as it was.
HRESULT OpenWasapiDevice(int index, const sound::PcmFormat& stream, base::WaitableEvent* event,
                         WasapiDevice* device);

}  // namespace playcore
