/*
 * Replaces Xlib's default error handler, which ends the process, with one that ignores errors, but
 * keeps a handler set by others.
 */
#include <X11/Xlib.h>

#include "platform/base/native_library.h"
#include "platform/shared/include/window.h"

ZENMO_EXPORT void SurviveXlibErrors() {
  constexpr XErrorHandler survive = [](Display*, XErrorEvent*) { return 0; };
  // Null stands for Xlib's own.
  const XErrorHandler present = XSetErrorHandler(nullptr);
  // Returns the default that the line before has put in place, the value to compare with.
  const XErrorHandler own = XSetErrorHandler(survive);
  if (present != own) XSetErrorHandler(present);
}
