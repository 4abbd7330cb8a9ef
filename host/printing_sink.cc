/*
 * Prints the player's events and ends the host's wait. The end of the medium goes straight to
 * Finish, and errors go through Fail, which first records that playing didn't succeed.
 */
#include "printing_sink.h"

#include <cstdio>

#include "playcore/include/media_error_event.h"

// The player itself would try again until the device is back.
class PrintingSink::DeviceFailures : public zenmo::Implements<IMediaErrorEventSink> {
 public:
  explicit DeviceFailures(PrintingSink* sink) : sink_(sink) {}

  void OnOpenFailure(intptr_t, HRESULT) override {}
  void OnPlaybackFailure(intptr_t, LONG, intptr_t, intptr_t result) override {
    // Only the first failure is printed and ends the wait; repeated ones would call `on_finished_`
    // again.
    if (sink_->failed_) return;
    printf("The sound device can't be used: error 0x%08X\n", static_cast<uint32_t>(result));
    sink_->Fail();
  }
  void OnRecoveryStarted(intptr_t) override {}
  void OnRecoverySlow(intptr_t) override {}

 private:
  // A bare pointer, so the PrintingSink has to outlive the player's use of this object.
  PrintingSink* const sink_;
};

void PrintingSink::set_player(ICorePlayer2* player) {
  player_ = player;
  zenmo::Query<IMediaErrorEvent>(player)->OnMediaErrorEvent(
      zenmo::Make<DeviceFailures>(this).get());
}

bool PrintingSink::WaitForEnd() {
  finished_.Wait();
  return !failed_;
}

void PrintingSink::OnOpening(intptr_t) { puts("Opening"); }

void PrintingSink::OnOpened(intptr_t) {
  PlayInfo info{};
  player_->GetPlayInfo(&info);
  lines_.PrintOpened(info);
}

void PrintingSink::OnEnded(intptr_t) {
  puts("\nEnded");
  Finish();
}

void PrintingSink::OnGeneralError(intptr_t, uint32_t result, int) {
  if (failed_) return;
  printf("Can't play this: error 0x%08X\n", result);
  Fail();
}

void PrintingSink::OnNoAudioDevice() {
  puts("There is no audio device");
  Fail();
}

void PrintingSink::OnUnrecognizedMedia(intptr_t) {
  puts("Can't play this: no known format");
  Fail();
}

void PrintingSink::Fail() {
  // Set before the signal, so that a woken WaitForEnd already sees the failure.
  failed_ = true;
  Finish();
}

void PrintingSink::Finish() {
  // Signalled before the callback, so a host that the callback sets going finds WaitForEnd ready
  // to return.
  finished_.Signal();
  on_finished_();
}
