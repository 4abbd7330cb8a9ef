// The header form of RAR 1.5 to 4: CRC (16 bits), type (8), flags (16), size (16), then the
// fields of the type.
#include "platform/base/fields.h"
#include "playcore/sources/archive/unpacking/rar/rar_headers.h"

namespace unpack {
namespace {

constexpr int kCommonSize = 7;
constexpr size_t kMainSize = 13;

enum Type : uint8_t { kMain = 0x73, kFile = 0x74, kService = 0x7A, kEnd = 0x7B };

constexpr uint16_t kHasData = 0x8000;
constexpr uint16_t kMainHasComment = 0x0002;
constexpr uint16_t kMainEncryptsHeaders = 0x0080;
constexpr uint16_t kFileIsSplit = 0x0003;
constexpr uint16_t kFileIsEncrypted = 0x0004;
constexpr uint16_t kFileHasComment = 0x0008;
constexpr uint16_t kFileIsSolid = 0x0010;
constexpr uint16_t kFileIsFolder = 0x00E0;
constexpr uint16_t kFileIsLarge = 0x0100;
constexpr uint16_t kFileHasUnicodeName = 0x0200;

constexpr uint8_t kMethodStore = 0x30;
constexpr uint32_t kDosFolderAttribute = 0x10;
constexpr int kFirstKnownVersion = 20;

Status RefusalOf(const RarEntry& entry, uint16_t flags) {
  if (flags & kFileIsEncrypted) return Status::kEncrypted;
  if (flags & kFileIsSplit) return Status::kSplit;
  if (!entry.is_stored && entry.version < kFirstKnownVersion) return Status::kOldCompression;
  return Status::kOk;
}

// Service headers have the same fields.
bool ReadFileFields(base::LittleEndianReader& fields, uint16_t flags, RarEntry* entry) {
  uint64_t packed_size = fields.Number<uint32_t>();
  uint64_t size = fields.Number<uint32_t>();
  fields.Bytes(1);  // the system that made it
  entry->crc = fields.Number<uint32_t>();
  entry->dos_time = fields.Number<uint32_t>();
  entry->version = fields.Number<uint8_t>();
  entry->is_stored = fields.Number<uint8_t>() == kMethodStore;
  const auto name_size = fields.Number<uint16_t>();
  const auto attributes = fields.Number<uint32_t>();
  if (flags & kFileIsLarge) {
    packed_size |= uint64_t{fields.Number<uint32_t>()} << 32;
    size |= uint64_t{fields.Number<uint32_t>()} << 32;
  }
  const std::string_view name = fields.Bytes(name_size);
  if (!fields.ok() || packed_size > kLargestRarSize || size > kLargestRarSize) return false;

  entry->packed_size = packed_size;
  entry->size = size;
  entry->name = name.substr(0, name.find('\0'));
  entry->has_unicode_name = flags & kFileHasUnicodeName;
  entry->is_solid = flags & kFileIsSolid;
  entry->has_content = (flags & kFileIsFolder) != kFileIsFolder &&
                       !(entry->version < kFirstKnownVersion && (attributes & kDosFolderAttribute));
  entry->refusal = RefusalOf(*entry, flags);
  return true;
}

}  // namespace

Status ReadOldRarHeader(Input& input, int64_t* position, RarHeaders* headers) {
  std::string header(kCommonSize, '\0');
  Status status = input.Read(*position, header.data(), kCommonSize);
  if (status != Status::kOk) return status;
  base::LittleEndianReader common(header);
  const auto crc = common.Number<uint16_t>();
  const auto type = common.Number<uint8_t>();
  const auto flags = common.Number<uint16_t>();
  const auto size = common.Number<uint16_t>();
  if (size < kCommonSize || (type == kMain) == (headers->main_header_end != 0)) {
    return Status::kCorrupt;
  }
  header.resize(size);
  status = input.Read(*position + kCommonSize, header.data() + kCommonSize, size - kCommonSize);
  if (status != Status::kOk) return status;

  base::LittleEndianReader fields(std::string_view(header).substr(kCommonSize));
  RarEntry entry;
  entry.position = *position;
  entry.data_position = *position + size;
  size_t covered = size;  // by the CRC: a comment within a header has its own
  if (type == kFile || type == kService) {
    if (!ReadFileFields(fields, flags, &entry)) return Status::kCorrupt;
    if (flags & kFileHasComment) covered -= fields.rest().size();
  } else if (type == kMain) {
    if (flags & kMainHasComment) covered = kMainSize;
  } else if (flags & kHasData) {
    entry.packed_size = fields.Number<uint32_t>();
  }
  // The types between are extras of RAR 2, whose CRCs cover other bytes, or none.
  const bool is_checked = type <= kFile || type >= kService;
  const uint16_t actual = HeaderCrc(std::string_view(header).substr(2, covered - 2));
  if (!fields.ok() || (is_checked && actual != crc)) return Status::kCorrupt;

  if (type == kMain && (flags & kMainEncryptsHeaders)) return Status::kEncrypted;
  if (type == kMain) headers->main_header_end = entry.data_position;
  *position = type == kEnd ? input.size() : entry.data_position + entry.packed_size;
  if (type == kFile) headers->entries.push_back(std::move(entry));
  return Status::kOk;
}

}  // namespace unpack
