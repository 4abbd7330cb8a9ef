/*
 * Checks that Disconnect waits for a slot running on another thread, and that a slot can
 * disconnect itself without a deadlock.
 */
#include "playcore/common/signal.h"

#include <gtest/gtest.h>

#include <atomic>
#include <thread>

#include "platform/base/waitable_event.h"

namespace playcore {
namespace {

TEST(Signal, DisconnectWaitsForTheCallOfAnotherThread) {
  Signal<int> signal;
  base::WaitableEvent entered(true, false);
  std::atomic<bool> left = false;
  auto connection = signal.Connect([&](int) {
    entered.Signal();
    // Keeps the slot busy while the test disconnects; a Disconnect that didn't wait would find
    // `left` still false.
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    left = true;
  });
  std::thread emitter([&signal] { signal.Emit(1); });
  entered.Wait();
  connection.Disconnect();
  EXPECT_TRUE(left);
  emitter.join();
}

TEST(Signal, ASlotMayDisconnectItself) {
  Signal<> signal;
  int calls = 0;
  // Declared ahead of Connect because the slot captures it by reference.
  Signal<>::Connection connection;
  connection = signal.Connect([&] {
    ++calls;
    connection.Disconnect();
  });
  signal.Emit();
  signal.Emit();
  EXPECT_EQ(calls, 1);
}

}  // namespace
}  // namespace playcore
