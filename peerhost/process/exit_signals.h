// TERM, INT and HUP as the wish that the program ends in order.
#pragma once

#include <atomic>
#include <thread>

// Made on the main thread before there are others: all threads keep these signals blocked.
// ChildProcess unblocks them for the programs that it starts.
class ExitSignals {
 public:
  // Each signal calls `end`, on a thread of its own.
  explicit ExitSignals(void (*end)());
  ExitSignals(const ExitSignals&) = delete;
  ExitSignals& operator=(const ExitSignals&) = delete;
  ~ExitSignals();

 private:
  std::atomic<bool> done_{false};
  std::thread thread_;
};
