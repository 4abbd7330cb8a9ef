// libxcb, with replies that free themselves and a guard against its one way to end the
// process.
#pragma once

#include <signal.h>
#include <xcb/xcb.h>

#include <cstdlib>
#include <memory>

#include "platform/win32/types.h"

namespace platform {

// The top three of an id's 32 bits are 0.
inline constexpr uintptr_t kX11IdLimit = 1 << 29;

// True for null too, which is XCB_NONE.
inline bool IsX11Id(HWND handle) { return reinterpret_cast<uintptr_t>(handle) < kX11IdLimit; }
inline xcb_window_t ToX11Id(HWND handle) { return reinterpret_cast<uintptr_t>(handle); }
inline HWND ToHandle(xcb_window_t id) { return reinterpret_cast<HWND>(uintptr_t{id}); }

// A reply, an event or an error, or null.
template <class T>
auto Owned(T* allocated) {
  return std::unique_ptr<T, void (*)(void*)>(allocated, &std::free);
}

// Around all calls that may write to the server: one that has just gone raises SIGPIPE.
class ScopedIgnoreSigpipe {
 public:
  ScopedIgnoreSigpipe() {
    sigemptyset(&pipe_);
    sigaddset(&pipe_, SIGPIPE);
    pthread_sigmask(SIG_BLOCK, &pipe_, &before_);
  }
  ScopedIgnoreSigpipe(const ScopedIgnoreSigpipe&) = delete;
  ScopedIgnoreSigpipe& operator=(const ScopedIgnoreSigpipe&) = delete;
  ~ScopedIgnoreSigpipe() {
    if (sigismember(&before_, SIGPIPE)) return;
    const timespec no_wait{};
    sigtimedwait(&pipe_, nullptr, &no_wait);
    pthread_sigmask(SIG_UNBLOCK, &pipe_, nullptr);
  }

 private:
  sigset_t pipe_;
  sigset_t before_;
};

}  // namespace platform
