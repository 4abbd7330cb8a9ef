/*
 * Lists a zip archive by its central directory, held whole in directory_, and reads entries from
 * the file. Opening finds the end record in the file's tail, takes the directory that ends there,
 * and seeks to the first entry. Seeks walk only the headers in memory; offset_ is that of the
 * current header, and equals the directory's size behind the last one. A local header is read no
 * sooner than the entry's first data, and data_position_ is 0 until then. Stored bytes are copied
 * from the file, deflated ones pass through inflater_.
 */
#include "playcore/sources/archive/extractors/zip_extractor.h"

#include <algorithm>
#include <string_view>

#include "common/little_endian.h"

namespace playcore {
namespace {

using zenmo::ReadLittleEndian;

#pragma pack(push, 1)
// What the local and the central header of an entry both say.
struct Description {
  uint8_t version_needed;
  uint8_t unused;
  uint16_t flags;
  uint16_t method;
  uint32_t dos_time;
  uint32_t crc;
  uint32_t packed_size;
  uint32_t size;
  uint16_t name_size;
  uint16_t extra_size;
};
struct LocalHeader {
  static constexpr uint32_t kSignature = 0x04034B50;
  uint32_t signature;
  Description entry;
};
struct CentralHeader {
  static constexpr uint32_t kSignature = 0x02014B50;
  uint32_t signature;
  uint8_t version_made_by;
  uint8_t host_system;
  Description entry;
  uint16_t comment_size;
  uint8_t disk_and_attributes[8];
  uint32_t local_header_position;
};
struct EndRecord {
  static constexpr uint32_t kSignature = 0x06054B50;
  uint32_t signature;
  uint8_t disks_and_counts[12];
  uint32_t directory_position;
  uint16_t comment_size;
};
#pragma pack(pop)
static_assert(sizeof(LocalHeader) == 30 && sizeof(CentralHeader) == 46 && sizeof(EndRecord) == 22);

constexpr int64_t kTailSize = 8192;
constexpr int64_t kPageSize = 4096;
constexpr uint16_t kStored = 0;
constexpr uint16_t kDeflated = 8;
constexpr uint16_t kEncryptedFlag = 1;
constexpr int kNewestVersion = 20;
constexpr int kUnixHost = 3;

// Its offset in the file's tail; negative without one.
int64_t FindEndRecord(const std::vector<uint8_t>& tail) {
  // Starts at the last place where a whole record fits and goes backward, so the signature nearest
  // the end wins. A tail under 22 bytes starts below 0 and isn't looked at.
  int64_t offset = std::ssize(tail) - int64_t{sizeof(EndRecord)};
  while (offset >= 0 && ReadLittleEndian<uint32_t>(&tail[offset]) != EndRecord::kSignature) {
    --offset;
  }
  return offset;
}

bool IsHidden(const CentralHeader& header, std::string_view name) {
  if ((name.ends_with('/') || name.ends_with('\\')) && header.entry.size == 0) return true;
  // Without a slash rfind gives npos, and adding 1 wraps to 0, so the whole name is taken.
  const std::string_view last = name.substr(name.rfind('/') + 1);
  return header.host_system == kUnixHost && (last.starts_with('.') || last == "Icon\r");
}

}  // namespace

ExtractError Zip_Extractor::FormatOpen() {
  const int64_t size = reader().size();
  // Rounded down to a page: a file of 20,000 bytes gives 11,808, then 8192, so its tail has 11,808
  // bytes. A file under 12,288 bytes is read whole.
  const int64_t tail_position = std::max<int64_t>(size - kTailSize, 0) / kPageSize * kPageSize;
  std::vector<uint8_t> tail(size - tail_position);
  if (ExtractError error = reader().ReadAt(tail_position, tail.data(), tail.size())) return error;
  const int64_t end_offset = FindEndRecord(tail);
  if (end_offset < 0) return kWrongFileType;

  const int64_t begin = ReadLittleEndian<EndRecord>(&tail[end_offset]).directory_position;
  const int64_t end = tail_position + end_offset;
  if (begin > end) return kCorruptFile;
  if (begin < tail_position) {
    if (ExtractError error = LoadDirectory(begin, end - begin)) return error;
  } else {
    // Stays within the tail even when begin equals end, as the 22 bytes of the end record follow.
    // Equal means an empty directory, which is accepted.
    const auto signature = ReadLittleEndian<uint32_t>(&tail[begin - tail_position]);
    if (begin != end && signature != CentralHeader::kSignature) return kWrongFileType;
    directory_.assign(tail.begin() + (begin - tail_position), tail.begin() + end_offset);
  }
  return FormatRewind();
}

// A wrong position would have the whole archive loaded, so the signature comes first.
ExtractError Zip_Extractor::LoadDirectory(int64_t position, int64_t size) {
  uint32_t signature;
  if (ExtractError error = reader().ReadAt(position, &signature, sizeof(signature))) return error;
  if (signature != CentralHeader::kSignature) return kWrongFileType;
  if (size > INT32_MAX) return kCorruptFile;
  directory_.resize(size);
  return reader().ReadAt(position, directory_.data(), static_cast<int32_t>(size));
}

// To the first entry at or behind the offset.
ExtractError Zip_Extractor::FormatSeek(int64_t offset) {
  // Ends exactly at the directory's size, which next_offset_ can't pass. Then no entry is set, and
  // that is no error.
  for (offset_ = offset; offset_ != std::ssize(directory_); offset_ = next_offset_) {
    const int64_t name_offset = offset_ + sizeof(CentralHeader);
    if (name_offset > std::ssize(directory_)) return kCorruptFile;
    const auto header = ReadLittleEndian<CentralHeader>(&directory_[offset_]);
    const Description entry = header.entry;
    // The three sizes come from the file, so their sum is checked before the name is touched. With
    // a name of 8 bytes and nothing else, the entry at 0 is followed by one at 54.
    next_offset_ = name_offset + entry.name_size + entry.extra_size + header.comment_size;
    if (header.signature != CentralHeader::kSignature || next_offset_ > std::ssize(directory_)) {
      return kCorruptFile;
    }
    std::string_view name(reinterpret_cast<char*>(directory_.data()) + name_offset,
                          entry.name_size);
    name = name.substr(0, name.find('\0'));
    if (IsHidden(header, name)) continue;
    // Makes the first read of the new entry look up its own local header.
    data_position_ = 0;
    SetEntry({.name = std::string(name),
              .size = entry.size,
              .dos_time = entry.dos_time == UINT32_MAX ? 0 : entry.dos_time,
              .crc = uint32_t{entry.crc},
              .is_seekable = entry.method == kStored});
    break;
  }
  return nullptr;
}

ExtractError Zip_Extractor::FormatRead(void* buffer, int32_t count) {
  if (ExtractError error = data_position_ ? nullptr : ReadLocalHeader()) return error;
  const Description described = ReadLittleEndian<CentralHeader>(&directory_[offset_]).entry;
  if (described.method == kStored) {
    // A stored entry's size and packed_size are separate fields and may differ; reading past the
    // packed bytes would return those of whatever follows.
    if (entry_position() + count > described.packed_size) return kCorruptFile;
    return reader().ReadAt(data_position_ + entry_position(), buffer, count);
  }
  if (entry_position() == 0) {
    const ExtractError error = inflater_.Start(Inflater::Mode::kRawDeflate, &reader(),
                                               data_position_, described.packed_size);
    if (error) return error;
  }
  return inflater_.Read(buffer, count);
}

ExtractError Zip_Extractor::ReadLocalHeader() {
  const auto central = ReadLittleEndian<CentralHeader>(&directory_[offset_]);
  if (central.entry.flags & kEncryptedFlag) return kUnsupportedFeature;
  if ((central.entry.method != kStored && central.entry.method != kDeflated) ||
      central.entry.version_needed > kNewestVersion) {
    return " unsupported file feature; compression method";
  }
  LocalHeader local;
  if (ExtractError error = reader().ReadAt(central.local_header_position, &local, sizeof(local))) {
    return error;
  }
  if (local.signature != LocalHeader::kSignature) return kCorruptFile;
  // The local name and extra field may differ in size from the central ones, so the local sizes
  // count: a header at 1000 with 5 and 28 bytes puts the data at 1063.
  if (ExtractError error = reader().Skip(local.entry.name_size + local.entry.extra_size)) {
    return error;
  }
  // A packer that couldn't go back to the header has left 0 there.
  if (local.entry.crc != 0) entry().crc = uint32_t{local.entry.crc};
  data_position_ = reader().position();
  return nullptr;
}

}  // namespace playcore
