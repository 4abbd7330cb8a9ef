// What is mapped where in a process.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace crash {

struct AddressRange {
  uint64_t begin = 0;
  uint64_t end = 0;

  uint64_t size() const { return end - begin; }
  bool Holds(uint64_t address) const { return address >= begin && address < end; }
};

struct Mapping {
  AddressRange range;
  uint64_t file_offset = 0;
  std::string name;  // a path, "[stack]" or the like, or empty
  bool readable = false;
  bool dont_dump = false;  // marked with MADV_DONTDUMP, as the shadow of a sanitizer is

  bool is_file() const { return name.starts_with('/'); }
};

// A mapped ELF file, from its first mapping to its last.
struct Module {
  AddressRange range;
  std::string path;

  std::wstring FileName() const;
};

// The text of /proc/<pid>/smaps. The mappings are in the order of their addresses.
std::vector<Mapping> ParseMemoryMap(const std::string& smaps);

}  // namespace crash
