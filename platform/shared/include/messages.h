// Messages to windows. Each thread has one queue for all the windows that it has
// made, and their procedures run on that thread alone:
//
//   MSG message;
//   while (GetMessageW(&message, nullptr, 0, 0)) DispatchMessageW(&message);
//
// A base::MessageLoop of TYPE_UI does this by itself. A toolkit's loop watches the
// descriptor of GetQueueDescriptor (QSocketNotifier, g_unix_fd_add) and calls
// DispatchWaitingMessages while that is readable.
//
// Any thread may post and send. Only a send ever waits for a window's thread.
#pragma once

#include <cstddef>

#include "platform/win32/types.h"

using UINT = uint32_t;
using WPARAM = uintptr_t;
using LPARAM = intptr_t;
using LRESULT = intptr_t;
using WNDPROC = LRESULT (*)(HWND window, UINT message, WPARAM wparam, LPARAM lparam);

struct MSG {
  HWND hwnd;
  UINT message;
  WPARAM wParam;
  LPARAM lParam;
};

// Comes once for what was invalidated, when no other message waits.
inline constexpr UINT WM_PAINT = 0x000F;
// The user wants the window closed.
inline constexpr UINT WM_CLOSE = 0x0010;
// lParam points to a WINDOWPOS. Only the latest one waits.
inline constexpr UINT WM_WINDOWPOSCHANGED = 0x0047;
// The last call of a procedure, and only when its own thread destroys the window.
inline constexpr UINT WM_NCDESTROY = 0x0082;
// The pointer: see PointerX. wParam is MK_LBUTTON while the button is down; until it
// comes up, the window in which it went down gets all three.
inline constexpr UINT WM_MOUSEMOVE = 0x0200;
inline constexpr UINT WM_LBUTTONDOWN = 0x0201;
inline constexpr UINT WM_LBUTTONUP = 0x0202;
inline constexpr WPARAM MK_LBUTTON = 1;

// Within the parent.
struct WINDOWPOS {
  HWND hwnd;
  int x;
  int y;
  int cx;
  int cy;
};

// From the window's top-left corner.
constexpr int PointerX(LPARAM lparam) { return static_cast<int16_t>(lparam); }
constexpr int PointerY(LPARAM lparam) { return static_cast<int16_t>(lparam >> 16); }

inline constexpr UINT PM_NOREMOVE = 0;
inline constexpr UINT PM_REMOVE = 1;

// Lets one thread call off what another sends. Only platform.so touches the flag.
struct SendCancellation {
  bool cancelled = false;
};

extern "C" {
// False for a null or dead window, and when 10,000 messages wait for its thread.
BOOL PostMessageW(HWND window, UINT message, WPARAM wparam, LPARAM lparam);
// The same, with the address of a copy of `data` as wParam. The copy lasts until the
// window's thread takes its next message, and through DispatchMessageW.
BOOL PostMessageWithData(HWND window, UINT message, const void* data, size_t size, LPARAM lparam);

// What the window's procedure answers; 0 when the window is dead, or dies first. From
// another thread it waits until the window's thread asks for messages, and meanwhile
// answers what is sent to the caller's own windows.
LRESULT SendMessageW(HWND window, UINT message, WPARAM wparam, LPARAM lparam);
// The same, but once CancelSends was called, it answers 0 unless the window's thread
// has already taken the message. `cancellation` may be null.
LRESULT SendCancellableMessage(HWND window, UINT message, WPARAM wparam, LPARAM lparam,
                               const SendCancellation* cancellation);
void CancelSends(SendCancellation* cancellation);

// Answers all that was sent to the calling thread, then gives its oldest message for
// `window` (null: for any) from `first` to `last` (both 0: of any number). False when
// there is none.
BOOL PeekMessageW(MSG* message, HWND window, UINT first, UINT last, UINT remove);
// The same, but it waits for a message and removes it. False when `window` is dead
// or another thread's.
BOOL GetMessageW(MSG* message, HWND window, UINT first, UINT last);
// Calls the procedure of the message's window, if that lives and is this thread's.
LRESULT DispatchMessageW(const MSG* message);
// Drops what was posted to one window of the calling thread, from `first` to `last`.
// Unlike a peek it calls no procedure, and the data of the last message stays.
void DiscardMessages(HWND window, UINT first, UINT last);

// For a loop that waits for other things too: readable while something waits for the
// calling thread. Don't read or close it. -1 when the system gives no descriptor.
int GetQueueDescriptor();
// The same, but -1 for a thread that has neither made a window nor asked for messages.
int FindQueueDescriptor();
// Takes and dispatches as many messages as wait now.
void DispatchWaitingMessages();
}
