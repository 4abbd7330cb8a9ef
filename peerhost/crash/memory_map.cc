/*
 * Reads smaps line by line: a line in the header format opens a new mapping, and a later
 * "VmFlags:" line completes the latest one.
 */
#include "peerhost/crash/memory_map.h"

#include <cinttypes>
#include <cstdio>

#include "platform/base/encodings.h"
#include "platform/base/path_service.h"
#include "platform/base/strings.h"

namespace crash {

std::wstring Module::FileName() const {
  // Without a slash, rfind gives npos, and npos + 1 is 0, so the whole path is taken.
  return base::UTF8ToWide(base::WithoutDeletedMark(path.substr(path.rfind('/') + 1)));
}

std::vector<Mapping> ParseMemoryMap(const std::string& smaps) {
  std::vector<Mapping> mappings;
  for (const std::string& line : base::SplitString(smaps, '\n')) {
    // "7f10c000-7f10e000 r-xp 00026000 fe:00 1234    /usr/lib/libc.so.6"
    Mapping mapping;
    // Room for the four characters of %4s and the closing zero.
    char rights[5];
    int name_at = 0;
    // %n is stored only once all fields before it have matched, so name_at stays 0 for other
    // lines. For an unnamed mapping it is the line's length, which makes the name empty.
    std::sscanf(line.c_str(), "%" SCNx64 "-%" SCNx64 " %4s %" SCNx64 " %*s %*s %n",
                &mapping.range.begin, &mapping.range.end, rights, &mapping.file_offset, &name_at);
    if (name_at > 0) {
      mapping.name = line.substr(static_cast<size_t>(name_at));
      mapping.readable = rights[0] == 'r';
      mappings.push_back(std::move(mapping));
    } else if (line.starts_with("VmFlags:") && !mappings.empty()) {
      mappings.back().dont_dump = line.find(" dd") != line.npos;
    }
  }
  return mappings;
}

}  // namespace crash
