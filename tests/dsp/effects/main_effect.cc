// An older VST 2 effect, whose entry point is `main`. It changes nothing.
#include "dsp/include/vst_interface.h"
#include "platform/base/native_library.h"

ZENMO_EXPORT VstEffectRecord* MakeEffect(VstRequest*) asm("main");

VstEffectRecord* MakeEffect(VstRequest*) {
  static VstEffectRecord record{};
  record.magic = VstEffectRecord::kMagic;
  record.dispatcher = [](VstEffectRecord*, int32_t, int32_t, intptr_t, void*, float) {
    return intptr_t{0};
  };
  return &record;
}
