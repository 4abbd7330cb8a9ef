// Tells the host of an older player what happens, by messages to its window.
#pragma once

#include <atomic>
#include <mutex>

#include "playcore/engine/players/player_core.h"
#include "playcore/include/older_player.h"

namespace playcore {

class WindowReporter final : public PlayerListener {
 public:
  // The window may be null or dead.
  explicit WindowReporter(HWND window) : window_(window) {}

  // On the window's thread. The first drops all that waits, makes every earlier open of
  // the process stale, and gives the cookie of the new one.
  intptr_t BeginOpen();
  void DiscardPositions();

  bool OnState(intptr_t cookie, PlaybackState state) override;
  bool OnNotification(intptr_t cookie, PlaybackNotification notification, int64_t value) override;
  void OnSpectrum(intptr_t cookie, const float** bands, int channels, int bins) override;
  void OnMediaError(intptr_t cookie, int event_type, uint32_t value1, int value2) override;

 private:
  void Post(PlayerMessage message, uint32_t value);
  void PostTime(PlayerMessage message, int64_t time);

  const HWND window_;
  // No open comes between the test for a stale event and its post.
  std::mutex lock_;
  std::atomic<intptr_t> last_no_device_sequence_{-1};
};

}  // namespace playcore
