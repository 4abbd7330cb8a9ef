#include "tests/dsp/effects/doubling_effect.h"

#include <cstdlib>
#include <cstring>

#include "platform/base/native_library.h"

namespace {

DoublingEffect state;

// It crashes when this goes before its modules have quit.
struct StaticObject {
  ~StaticObject() {
    if (state.running > 0) std::abort();
  }
};

int ModifySamples(WinampDSPModule*, void* samples, int frames, int bits, int channels, int) {
  if (state.throws) throw frames;
  const int size = bits / 8 * channels;
  char* data = static_cast<char*>(samples);
  for (int i = 2 * frames - 1; i > 0; --i) std::memmove(data + i * size, data + i / 2 * size, size);
  return 2 * frames;
}

WinampDSPModule modules[2] = {
    {.description = "Twice",
     .Config = [](WinampDSPModule* module) { state.parent = module->parentWindow; },
     .Init =
         [](WinampDSPModule*) {
           static StaticObject object;
           return state.running++;
         },
     .ModifySamples = &ModifySamples,
     .Quit = [](WinampDSPModule*) { --state.running; }},
    {.description = "Never started"},
};

}  // namespace

ZENMO_EXPORT DoublingEffect* GetDoublingEffect() { return &state; }

ZENMO_EXPORT WinampDSPHeader* winampDSPGetHeader2() {
  static WinampDSPHeader header;
  header.description = state.description;
  header.getModule = [](int index) { return index < 2 ? &modules[index] : nullptr; };
  return &header;
}
