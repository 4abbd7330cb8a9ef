// Walks the headers of a RAR archive, in the old form and in that of RAR 5.
#pragma once

#include <zlib.h>

#include <optional>
#include <string>
#include <vector>

#include "playcore/sources/archive/unpacking/input.h"

namespace unpack {

struct RarEntry {
  int64_t position = 0;  // of its header
  int64_t data_position = 0;
  int64_t packed_size = 0;
  int64_t size = 0;
  std::string name;               // as stored
  bool has_unicode_name = false;  // old form: the header holds a second, coded name
  std::wstring wide_name;         // empty when the header doesn't say how the name is coded
  std::optional<uint32_t> crc;
  uint32_t dos_time = 0;
  int version = 0;  // of the old form's compression; 0 in RAR 5
  bool is_stored = false;
  bool is_solid = false;    // its decoding goes on from the packed entry before
  bool has_content = true;  // not a folder, a link, or of unknown size
  size_t solid_start = 0;   // of a packed entry: the one at which its decoding begins
  // How much must have been unpacked to get there, by a reader that takes all entries in order.
  int64_t solid_bytes_before = 0;
  // Why its bytes can't be had, if its header says so, or that of an entry that it goes on from.
  Status refusal = Status::kOk;

  bool is_packed() const { return has_content && !is_stored; }
};

struct RarHeaders {
  bool is_rar5 = false;
  int64_t main_header_end = 0;  // 0 when the file doesn't begin as an archive that can be read
  std::vector<RarEntry> entries;
  // What has ended the walk before the archive's end. The entries so far are good.
  Status status = Status::kOk;
};

// Checks each header's CRC and always moves forward.
RarHeaders ReadRarHeaders(Input& input);

// The two forms. Each reads the header at `*position` into `headers` and moves the position
// behind its data, or to the input's end after the last one.
Status ReadOldRarHeader(Input& input, int64_t* position, RarHeaders* headers);
Status ReadRar5Header(Input& input, int64_t* position, RarHeaders* headers);

inline uint32_t HeaderCrc(std::string_view bytes) {
  return crc32_z(0, reinterpret_cast<const Bytef*>(bytes.data()), bytes.size());
}

// No size is larger, so that a few of them add up without overflow.
inline constexpr uint64_t kLargestRarSize = uint64_t{1} << 60;

}  // namespace unpack
