// Where video finds the host's window: at the provider of the newest ICorePlayer2, or
// else by asking the window of the newest older player.
#pragma once

#include "platform/shared/include/messages.h"

struct IVideoWindowProvider;

namespace playcore {

// On an engine's thread; it may wait until the host asks for messages. Null when the
// host names no window, or the asking player is being destroyed.
HWND GetVideoWindowHandle();

// What one player brings to the lookup; it outlives the player's engine. With the last
// player of the process all is forgotten, and the host may free its provider.
class VideoWindowSource {
 public:
  // Either may be null.
  explicit VideoWindowSource(IVideoWindowProvider* provider);
  explicit VideoWindowSource(HWND older_host_window);
  VideoWindowSource(const VideoWindowSource&) = delete;
  VideoWindowSource& operator=(const VideoWindowSource&) = delete;
  ~VideoWindowSource();
};

// Frees an engine's thread from its wait for a host that in turn waits for the thread.
class VideoWindowQuestions {
 public:
  // The calling thread's questions are these from now on. It ends before this object.
  void BindToCurrentThread();
  // From any thread. Those that the host hasn't taken, and all later ones, get no window.
  void Withdraw() { CancelSends(&cancellation_); }

 private:
  SendCancellation cancellation_;
};

}  // namespace playcore
