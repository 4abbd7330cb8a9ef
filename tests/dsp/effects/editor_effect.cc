#include "tests/dsp/effects/editor_effect.h"

#include <xcb/xcb.h>

#include <cstdlib>

#include "dsp/include/vst_interface.h"
#include "platform/base/native_library.h"

namespace {

VstEffectRecord record;
VstRectangle area{0, 0, kEditorHeight, kEditorWidth};
xcb_connection_t* connection = nullptr;

void OpenEditor(xcb_window_t parent) {
  connection = xcb_connect(nullptr, nullptr);
  if (xcb_connection_has_error(connection)) std::abort();
  const xcb_window_t window = xcb_generate_id(connection);
  xcb_create_window(connection, 0, window, parent, 0, 0, kEditorWidth, kEditorHeight, 0, 0, 0,
                    XCB_CW_BACK_PIXEL, &kEditorColour);
  if (xcb_request_check(connection, xcb_map_window_checked(connection, window))) std::abort();
}

intptr_t Answer(VstEffectRecord*, int32_t opcode, int32_t, intptr_t, void* pointer, float) {
  if (opcode == kVstOpenEditor) OpenEditor(reinterpret_cast<uintptr_t>(pointer));
  if (opcode == kVstEditorSize) *static_cast<VstRectangle**>(pointer) = &area;
  if (opcode == kVstCloseEditor) {
    if (!connection) std::abort();
    xcb_disconnect(connection);
    connection = nullptr;
  }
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
