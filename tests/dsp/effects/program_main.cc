// No effect: its `main` is a program's.
#include <cstdlib>

#include "platform/base/native_library.h"

ZENMO_EXPORT int RunProgram(int, char**) asm("main");
int RunProgram(int, char**) { std::abort(); }
