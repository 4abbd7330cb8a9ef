// Temporary files that have no name: they show only among a process's descriptors.
#pragma once

#include <filesystem>
#include <string>

namespace test {

// Those that this process has open.
inline int CountNamelessFiles() {
  int count = 0;
  for (const auto& entry : std::filesystem::directory_iterator("/proc/self/fd")) {
    std::error_code gone;
    const bool is_standard = std::stoi(entry.path().filename()) <= 2;
    count +=
        !is_standard && std::filesystem::read_symlink(entry, gone).string().ends_with("(deleted)");
  }
  return count;
}

}  // namespace test
