// Temporary files that have no name: they show only among a process's descriptors.
#pragma once

#include <filesystem>
#include <string>
#include <vector>

namespace test {

// Those that this process has open, by paths that lead to them.
inline std::vector<std::filesystem::path> NamelessFiles() {
  std::vector<std::filesystem::path> files;
  for (const auto& entry : std::filesystem::directory_iterator("/proc/self/fd")) {
    std::error_code gone;
    const bool is_standard = std::stoi(entry.path().filename()) <= 2;
    if (!is_standard &&
        std::filesystem::read_symlink(entry, gone).string().ends_with("(deleted)")) {
      files.push_back(entry);
    }
  }
  return files;
}

inline int CountNamelessFiles() { return static_cast<int>(NamelessFiles().size()); }

}  // namespace test
