#include "platform/video/video_renderers.h"

#include "platform/video/evr/enhanced_video_renderer.h"
#include "platform/video/renderers/colour_converter.h"
#include "platform/video/renderers/mixing_renderer.h"

namespace {

template <class T, auto... arguments>
HRESULT Create(IUnknown* outer, REFIID iid, void** out) {
  if (!out) return E_POINTER;
  *out = nullptr;
  if (outer) return CLASS_E_NOAGGREGATION;
  return zenmo::Make<T>(arguments...)->QueryInterface(iid, out);
}

}  // namespace

bool RegisterVideoClasses() {
  using namespace video;
  RegisteredClass(CLSID_EnhancedVideoRenderer, &Create<EnhancedVideoRenderer>);
  RegisteredClass(CLSID_VideoMixingRenderer, &Create<MixingRenderer, VmrVersion::k7>);
  RegisteredClass(CLSID_VideoMixingRenderer9, &Create<MixingRenderer, VmrVersion::k9>);
  RegisteredClass(CLSID_AllocPresenter, &Create<VideoCanvas>);
  RegisteredClass(CLSID_VideoRenderer, &Create<WindowedRenderer>);
  RegisteredClass(CLSID_AVIDec, &Create<ColourConverter>);
  return true;
}
