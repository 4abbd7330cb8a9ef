/*
 * Lists the sound outputs once, the system's renderers first, then the ASIO and the WASAPI ones,
 * each with a function that makes its renderer on demand. CreateRenderer runs that function and
 * turns to the system's defaults when it gives nothing. An entry's place in the list is its number
 * for CreateRenderer, so the order of the steps matters.
 */
#include "playcore/engine/devices/audio_output_device_list.h"

#include "platform/base/at_exit.h"
#include "platform/sound/renderers/audio_renderers.h"
#include "playcore/audio/output/audio_render.h"
#include "playcore/engine/devices/setup_lock.h"

namespace playcore {

const AudioOutputDeviceList* AudioOutputDeviceList::GetInstance() {
  return base::LazyInstance<AudioOutputDeviceList>::Get();
}

AudioOutputDeviceList::AudioOutputDeviceList() {
  base::AutoLock hold(GetSetupLock());
  for (const AudioRendererDevice& device : GetAudioRendererDevices()) {
    devices_.push_back({device.name, [create = device.create] {
                          scoped_refptr<IBaseFilter> renderer;
                          create(IBaseFilter::kIid, renderer.ReceiveVoid());
                          return renderer;
                        }});
  }
  auto add_native = [this](const std::wstring& prefix, const std::vector<std::wstring>& names,
                           AudioRender::Mode mode) {
    // i counts within one mode's names, not within devices_: the first WASAPI device is made with
    // 0, whatever stands before it.
    for (int i = 0; i < static_cast<int>(names.size()); ++i) {
      devices_.push_back(
          {prefix + names[i],
           [mode, i]() -> scoped_refptr<IBaseFilter> { return zenmo::Make<AudioRender>(mode, i); },
           true});
    }
  };
  add_native(L"", AudioRender::GetAsioDeviceNames(), AudioRender::kAsio);
  add_native(L"WASAPI:", AudioRender::GetWasapiDeviceNames(), AudioRender::kWasapi);
}

scoped_refptr<IBaseFilter> AudioOutputDeviceList::CreateRenderer(int index) const {
  scoped_refptr<IBaseFilter> renderer = devices_[index].create_renderer();
  // The first that can be made ends the loop; a renderer from the device itself skips both.
  for (const CLSID& fallback : {CLSID_DSoundRender, CLSID_AudioRender}) {
    if (renderer) break;
    CoCreateInstance(fallback, nullptr, IBaseFilter::kIid, renderer.ReceiveVoid());
  }
  return renderer;
}

}  // namespace playcore
