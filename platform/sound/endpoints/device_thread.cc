/*
 * Runs a loop on its own thread that waits for room in the output and has the feed fill it, until
 * the owner closes it or a call fails.
 */
#include "platform/sound/endpoints/device_thread.h"

#include <chrono>

#include "platform/base/thread.h"
#include "platform/sound/endpoints/real_time_priority.h"

namespace sound {
namespace {

// A device that keeps no time always has room, and a real-time thread mustn't spin.
constexpr std::chrono::milliseconds kShortestTurn(1);

}  // namespace

DeviceThread::DeviceThread(PcmOutput* output, std::function<HRESULT(int)> feed,
                           std::function<void()> lost)
    : output_(output),
      feed_(std::move(feed)),
      lost_(std::move(lost)),
      thread_(&DeviceThread::Run, this) {}

DeviceThread::~DeviceThread() {
  closing_ = true;
  // The flag is read only between calls, so this waits for a turn under way to finish.
  thread_.join();
}

void DeviceThread::Run() {
  base::SetCurrentThreadName("Endpoint output");
  const RealTimePriority priority;
  while (!closing_) {
    // Measured from before the wait, so a turn that took 1 ms or longer adds no sleep.
    const auto next_turn = std::chrono::steady_clock::now() + kShortestTurn;
    int room = 0;
    HRESULT result = output_->WaitForRoom(&room);
    if (SUCCEEDED(result) && room > 0 && !closing_) result = feed_(room);
    if (FAILED(result)) return lost_();
    std::this_thread::sleep_until(next_turn);
  }
}

}  // namespace sound
