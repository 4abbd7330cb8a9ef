// What a host's toolkit may have defined before it includes a public header, which therefore
// takes none of these names. install.cmake has each compiled behind them.
#pragma once

// GTK, by GLib.
#define FALSE (0)
#define TRUE (!FALSE)
#define MIN(a, b) (((a) < (b)) ? (a) : (b))
#define MAX(a, b) (((a) > (b)) ? (a) : (b))
#define ABS(a) (((a) < 0) ? -(a) : (a))

// Xlib.
#define Bool int
#define Status int
#define True 1
#define False 0
#define None 0L
#define Success 0
#define Always 2
#define Above 0
#define Below 1
#define Complex 0
#define Convex 2
#define Expose 12
#define FocusIn 9
#define FocusOut 10
#define KeyPress 2
#define KeyRelease 3
#define Unsorted 0

// Qt.
#define emit
#define signals public
#define slots
#define foreach(variable, container) for (variable : container)
