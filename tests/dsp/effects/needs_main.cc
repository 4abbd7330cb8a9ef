// No effect: it only needs a library with a `main`.
#include "platform/base/native_library.h"

ZENMO_EXPORT void* Main() asm("main");
ZENMO_EXPORT void* CallMain() { return Main(); }
