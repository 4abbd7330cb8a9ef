// The threads of the test's own process, as the system lists them.
#pragma once

#include <filesystem>
#include <fstream>
#include <string>

namespace test {

// Only the first 15 bytes of a name count. A thread is listed a moment longer than its join
// takes, so a test waits for it to go.
inline int CountThreads(const std::string& name) {
  int count = 0;
  for (const auto& task : std::filesystem::directory_iterator("/proc/self/task")) {
    std::string its_name;
    std::getline(std::ifstream(task.path() / "comm"), its_name);
    count += its_name == name.substr(0, 15);
  }
  return count;
}

inline bool HasThread(const std::string& name) { return CountThreads(name) > 0; }

}  // namespace test
