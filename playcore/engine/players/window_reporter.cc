/*
 * Turns the events of a player into messages posted to a window. States, notifications and general
 * errors are dropped unless their cookie is that of the newest open; the spectrum and a missing
 * device go out without that test. The sequence of opens is shared by all reporters, so an open
 * through one silences the others.
 */
#include "playcore/engine/players/window_reporter.h"

namespace playcore {
namespace {

// The cookie of the newest open of all older players.
std::atomic<intptr_t> open_sequence{0};

bool IsStaleRequest(intptr_t cookie) { return cookie != open_sequence; }

}  // namespace

intptr_t WindowReporter::BeginOpen() {
  std::lock_guard hold(lock_);
  // Both steps are under the lock: an old event of this reporter that passed its test between them
  // would post a message behind the discard.
  DiscardMessages(window_, kFirstPlayerMessage, kLastPlayerMessage);
  return ++open_sequence;
}

void WindowReporter::DiscardPositions() {
  DiscardMessages(window_, kPlayerPosition, kPlayerPosition);
}

bool WindowReporter::OnState(intptr_t cookie, PlaybackState state) {
  std::lock_guard hold(lock_);
  if (IsStaleRequest(cookie)) return false;
  if (state == PlaybackState::kStopped || state == PlaybackState::kEnded) {
    // Posted first, so the host finds position 0 ahead of the new state.
    PostTime(kPlayerPosition, 0);
  }
  if (state == PlaybackState::kBufferingDone) {
    Post(kPlayerBuffering, 100);
  } else {
    Post(kPlayerState, static_cast<uint32_t>(state));
  }
  return true;
}

bool WindowReporter::OnNotification(intptr_t cookie, PlaybackNotification notification,
                                    int64_t value) {
  std::lock_guard hold(lock_);
  if (IsStaleRequest(cookie)) return false;
  switch (notification) {
    case PlaybackNotification::kBufferingPercent: Post(kPlayerBuffering, value); break;
    case PlaybackNotification::kPosition: PostTime(kPlayerPosition, value); break;
    case PlaybackNotification::kDuration: PostTime(kPlayerDuration, value); break;
    case PlaybackNotification::kSystemVolume: Post(kPlayerSystemVolume, value); break;
  }
  return true;
}

void WindowReporter::OnSpectrum(intptr_t, const float** bands, int, int bins) {
  // Only the first channel is sent: 512 bins make 2048 bytes, with the count beside them.
  PostMessageWithData(window_, kPlayerSpectrum, bands[0], sizeof(float) * bins, bins);
}

void WindowReporter::OnMediaError(intptr_t cookie, int event_type, uint32_t, int) {
  if (event_type == kNoAudioDevice) {
    Post(kPlayerState, kNoAudioDevice);
    // Keeps the number of the newest open, whatever cookie came with the error. If that is 7, a
    // later general error for 7 is dropped, and one for open 8 is told again.
    last_no_device_sequence_ = open_sequence.load();
  } else if (event_type == kGeneralError) {
    std::lock_guard hold(lock_);
    // A missing device also fails the open, which is no news then.
    if (IsStaleRequest(cookie) || cookie == last_no_device_sequence_) return;
    Post(kPlayerState, kGeneralError);
  }
}

void WindowReporter::Post(PlayerMessage message, uint32_t value) {
  PostMessageW(window_, message, value, 0);
}

void WindowReporter::PostTime(PlayerMessage message, int64_t time) {
  // The low half goes in wParam and the high half in lParam: 10,000,000,000 is sent as
  // 1,410,065,408 and 2.
  PostMessageW(window_, message, static_cast<uint32_t>(time), static_cast<uint32_t>(time >> 32));
}

}  // namespace playcore
