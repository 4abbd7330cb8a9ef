// What a host's toolkit may have defined before it includes a public header, which therefore
// takes none of these names. install.cmake has each compiled behind them.
#pragma once

#include <X11/Xlib.h>

// GTK, by GLib.
#define FALSE (0)
#define TRUE (!FALSE)
#define MIN(a, b) (((a) < (b)) ? (a) : (b))
#define MAX(a, b) (((a) > (b)) ? (a) : (b))
#define ABS(a) (((a) < 0) ? -(a) : (a))

// Qt.
#define emit
#define signals public
#define slots
#define foreach(variable, container) for (variable : container)
