// The threads that wait for the network, so that the installer never does.
#pragma once

#include <functional>
#include <system_error>
#include <thread>
#include <vector>

namespace setupaid {

// The destructor waits for all of them. For the installer's thread.
class WorkerThreads {
 public:
  // False when the system gives no thread.
  bool Start(std::function<void()> job) {
    try {
      threads_.emplace_back(std::move(job));
      return true;
    } catch (const std::system_error&) {
      return false;
    }
  }

 private:
  std::vector<std::jthread> threads_;
};

}  // namespace setupaid
