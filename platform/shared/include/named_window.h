// Windows that the user's other processes can find, by kind, class and title.
//
// Such a window listens on a socket in the private runtime folder, with or without a
// display. What others post and send arrives through its thread's queue. Any thread may
// make any call.
#pragma once

#include <memory>

#include "platform/shared/include/window.h"

enum class WindowKind { kTopLevel, kMessageOnly };

// lParam points to a COPYDATASTRUCT, which lasts until the procedure returns.
inline constexpr UINT WM_COPYDATA = 0x004A;
inline constexpr DWORD kLargestCopyData = 64 << 10;

struct COPYDATASTRUCT {
  uintptr_t dwData;
  DWORD cbData;
  const void* lpData;
};

// A connection to such a window, for one thread at a time.
struct RemoteWindow;

extern "C" {
// A top-level window, as CreateWindowW makes it. Also null when it can't listen.
HWND CreateNamedWindow(const wchar_t* class_name, const wchar_t* title, int x, int y, int width,
                       int height, WNDPROC procedure);
// It has no pixels and needs no display. Null when it can't listen.
HWND CreateMessageOnlyWindow(const wchar_t* class_name, const wchar_t* title, WNDPROC procedure);

// Null when there is none; case doesn't count. This and the next two work while the
// window's process hangs.
RemoteWindow* FindRemoteWindow(WindowKind kind, const wchar_t* class_name, const wchar_t* title);
// 0 for a process that ours can't see.
DWORD GetRemoteProcessId(const RemoteWindow* window);
// False when the window has gone, or too much waits for it. The messages of messages.h
// that carry a pointer or end a window's life never arrive, nor does WM_COPYDATA.
BOOL PostRemoteMessage(RemoteWindow* window, UINT message, WPARAM wparam, LPARAM lparam);
// Waits for the procedure's answer. 0 when the window goes first, or the data is too large.
LRESULT SendCopyData(RemoteWindow* window, const COPYDATASTRUCT* data);
// What was posted still arrives.
void CloseRemoteWindow(RemoteWindow* window);
}

struct RemoteWindowCloser {
  void operator()(RemoteWindow* window) const { CloseRemoteWindow(window); }
};
using ScopedRemoteWindow = std::unique_ptr<RemoteWindow, RemoteWindowCloser>;
