// Looks like an effect library of both kinds, and throws something that only it
// knows.
#include "platform/base/native_library.h"

namespace {

int failures = 0;

struct Failure {
  Failure() { ++failures; }
  Failure(const Failure&) { ++failures; }
  ~Failure() { --failures; }
};

}  // namespace

ZENMO_EXPORT void* VSTPluginMain(void*) { throw Failure(); }
ZENMO_EXPORT void* winampDSPGetHeader2() { throw Failure(); }
