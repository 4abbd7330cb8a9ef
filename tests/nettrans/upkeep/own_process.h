// A process hears only once of its first server lists, so tests of what follows from them
// run their core in a process of its own: the same test, started again with an argument.
//
//   if (!ChildArgument()) return RunAsChild();
#pragma once

#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "tests/nettrans/network_host.h"

namespace nettrans_testing {

// Waits for the child, whose failure is this test's. The program may be a copy of this one.
void RunAsChild(const std::string& argument = "", std::string program = "");
// Nothing in the parent.
std::optional<std::string> ChildArgument();

// What the status callback has got. It outlives the network's threads.
class Statuses {
 public:
  void ListenTo(INetwork* network);
  // All of them once there are so many.
  std::vector<int32_t> WaitFor(size_t count);

 private:
  std::mutex mutex_;
  std::vector<int32_t> told_;
};

}  // namespace nettrans_testing
