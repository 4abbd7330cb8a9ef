/*
 * Remembers, for the whole process, the newest provider and host window that players have brought,
 * and answers from them. Writers hold the lock while the lookup only reads atomics, so a thread
 * that waits for a host's answer keeps no player from coming or going.
 */
#include "playcore/engine/graph/video_window_lookup.h"

#include <atomic>
#include <mutex>

#include "playcore/include/older_player.h"

namespace playcore {
namespace {

std::mutex lock;  // for writing the three below
int players = 0;
std::atomic<IVideoWindowProvider*> newest_provider{nullptr};
std::atomic<HWND> newest_host_window{nullptr};

thread_local const SendCancellation* thread_cancellation = nullptr;

}  // namespace

HWND GetVideoWindowHandle() {
  if (IVideoWindowProvider* provider = newest_provider) return provider->GetVideoWindow();
  HWND window = nullptr;
  // The host writes its answer through this pointer into the waiting thread's stack.
  SendCancellableMessage(newest_host_window, kPlayerAskVideoWindow,
                         reinterpret_cast<WPARAM>(&window), 0, thread_cancellation);
  return window;
}

VideoWindowSource::VideoWindowSource(IVideoWindowProvider* provider) {
  std::lock_guard hold(lock);
  ++players;
  // A null provider replaces an earlier one too, and the lookup falls back to the host window.
  newest_provider = provider;
}

VideoWindowSource::VideoWindowSource(HWND older_host_window) {
  std::lock_guard hold(lock);
  ++players;
  newest_host_window = older_host_window;
}

VideoWindowSource::~VideoWindowSource() {
  std::lock_guard hold(lock);
  if (--players > 0) return;
  newest_provider = nullptr;
  newest_host_window = nullptr;
}

void VideoWindowQuestions::BindToCurrentThread() { thread_cancellation = &cancellation_; }

}  // namespace playcore
