#include "tests/dsp/effects/editor_effect.h"

#include <X11/Xlib.h>

#include <cstdlib>

#include "dsp/include/vst_interface.h"
#include "platform/base/native_library.h"

namespace {

VstEffectRecord record;
VstRectangle area{0, 0, kEditorHeight, kEditorWidth};
Display* display = nullptr;
Window window = None;

void OpenEditor(Window parent) {
  display = XOpenDisplay(nullptr);
  if (!display) std::abort();
  window =
      XCreateSimpleWindow(display, parent, 0, 0, kEditorWidth, kEditorHeight, 0, 0, kEditorColour);
  XMapWindow(display, window);
  XSync(display, False);
}

void CloseEditor() {
  if (!display) std::abort();
  XDestroyWindow(display, window);
  XCloseDisplay(display);
  display = nullptr;
}

intptr_t Answer(VstEffectRecord*, int32_t opcode, int32_t, intptr_t, void* pointer, float) {
  if (opcode == kVstOpenEditor) OpenEditor(reinterpret_cast<uintptr_t>(pointer));
  if (opcode == kVstEditorSize) *static_cast<VstRectangle**>(pointer) = &area;
  if (opcode == kVstCloseEditor) CloseEditor();
  return 0;
}

}  // namespace

ZENMO_EXPORT VstEffectRecord* VSTPluginMain(VstRequest*) {
  record = {};
  record.magic = VstEffectRecord::kMagic;
  record.dispatcher = &Answer;
  record.setParameter = [](VstEffectRecord*, int32_t, float) {};
  record.getParameter = [](VstEffectRecord*, int32_t) { return 0.0f; };
  record.flags = VstEffectRecord::kCanReplace | VstEffectRecord::kHasEditor;
  record.numInputs = record.numOutputs = 2;
  // In place, where its host has put the input.
  record.processReplacing = [](VstEffectRecord*, float**, float**, int32_t) {};
  return &record;
}
