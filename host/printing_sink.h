// Prints what a player reports.
#pragma once

#include <atomic>
#include <functional>

#include "common/unknown.h"
#include "platform/base/waitable_event.h"
#include "playcore/include/core_player.h"
#include "status_lines.h"

// The host calls set_player, opens and plays, then waits in WaitForEnd while the player calls the
// On... methods. Events with an empty body are ignored.
class PrintingSink : public zenmo::Implements<ICorePlayer2Sink> {
 public:
  // `on_finished` is called on the player's thread, when WaitForEnd would return.
  explicit PrintingSink(std::function<void()> on_finished = [] {})
      : on_finished_(std::move(on_finished)) {}

  // Before the player opens anything.
  void set_player(ICorePlayer2* player);

  // Until the medium has ended. False when it couldn't be played.
  bool WaitForEnd();

  void OnOpening(intptr_t) override;
  void OnOpened(intptr_t) override;
  void OnPaused(intptr_t) override {}
  void OnPlaying(intptr_t) override {}
  void OnStopped(intptr_t) override {}
  void OnEnded(intptr_t) override;
  void Reserved9() override {}
  void OnPlaybackState8(intptr_t) override {}
  void OnBufferingProgress(intptr_t, int64_t percent) override { lines_.PrintWaiting(percent); }
  void OnBufferingDone(intptr_t) override {}
  void OnPosition(intptr_t, int64_t position) override { lines_.PrintPosition(position); }
  void OnDuration(intptr_t, int64_t duration) override { lines_.set_duration(duration); }
  void OnGeneralError(intptr_t, uint32_t result, int) override;
  void OnNoAudioDevice() override;
  void OnUnrecognizedMedia(intptr_t) override;
  void OnSpectrum(intptr_t, const float**, int, int) override {}
  void Reserved19() override {}
  void OnVolumeChanged(int) override {}
  void OnMuteChanged(int) override {}
  void OnSystemVolumeChanged(int64_t) override {}

 private:
  // Hears the sound device's errors, which come by an interface of their own. Being nested, it can
  // reach `failed_` and Fail.
  class DeviceFailures;

  void Fail();
  void Finish();

  // Does nothing by default, so Finish calls it without a test.
  const std::function<void()> on_finished_;
  // Not owned. OnOpened uses it unchecked, hence the need for set_player before anything opens.
  ICorePlayer2* player_ = nullptr;
  StatusLines lines_;
  // Atomic, as the player's thread writes it and the waiting host reads it.
  std::atomic<bool> failed_{false};
  // Stays signalled once set, so WaitForEnd returns at once if the medium ended before it was
  // called.
  base::WaitableEvent finished_{true, false};
};
