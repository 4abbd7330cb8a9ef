// The header form of RAR 5: a CRC of 32 bits, then numbers of variable length: size, type, flags,
// the sizes of extra area and data, the fields of the type, and last the extra area.
#include <algorithm>
#include <ctime>

#include "platform/base/encodings.h"
#include "platform/base/fields.h"
#include "playcore/sources/archive/unpacking/rar/rar_headers.h"

namespace unpack {
namespace {

constexpr int kCrcSize = 4;
// With the three bytes that the size may take, which holds a header to 2 MB.
constexpr int kShortestHeader = 7;

enum Type : uint64_t { kMain = 1, kFile = 2, kEncryption = 4, kEnd = 5 };
enum HeaderFlags : uint64_t { kHasExtra = 0x01, kHasData = 0x02, kIsSplit = 0x18 };
enum FileFlags : uint64_t { kIsFolder = 1, kHasTime = 2, kHasCrc = 4, kSizeIsUnknown = 8 };
enum ExtraType : uint64_t { kEncryptionExtra = 1, kTimeExtra = 3, kLinkExtra = 5 };
enum TimeFlags : uint64_t { kIsUnixTime = 1, kHasModificationTime = 2 };

// The dictionary is 128 KB shifted by this: 64 MB.
constexpr uint64_t kLargestDictionary = 9;

// In local time, as the old form has it; 0 outside the years that it can tell.
uint32_t DosTime(time_t time) {
  tm local;
  if (!localtime_r(&time, &local) || local.tm_year < 80 || local.tm_year > 207) return 0;
  return static_cast<uint32_t>(local.tm_year - 80) << 25 | (local.tm_mon + 1) << 21 |
         local.tm_mday << 16 | local.tm_hour << 11 | local.tm_min << 5 | local.tm_sec / 2;
}

void ReadTimeExtra(base::LittleEndianReader& record, RarEntry* entry) {
  constexpr int64_t kSecondsFrom1601To1970 = 11'644'473'600;
  const uint64_t flags = record.VariableNumber();
  if (!(flags & kHasModificationTime)) return;
  if (flags & kIsUnixTime) {
    entry->dos_time = DosTime(record.Number<uint32_t>());
  } else {
    entry->dos_time = DosTime(record.Number<int64_t>() / 10'000'000 - kSecondsFrom1601To1970);
  }
}

bool ReadExtraArea(base::LittleEndianReader area, RarEntry* entry) {
  while (area.rest().size() > 0) {
    base::LittleEndianReader record(area.Bytes(area.VariableNumber()));
    const uint64_t type = record.VariableNumber();
    if (type == kEncryptionExtra) entry->refusal = Status::kEncrypted;
    if (type == kTimeExtra) ReadTimeExtra(record, entry);
    if (type == kLinkExtra) entry->has_content = false;
  }
  return area.ok();
}

bool ReadFileFields(base::LittleEndianReader& fields, RarEntry* entry) {
  const uint64_t flags = fields.VariableNumber();
  const uint64_t size = fields.VariableNumber();
  fields.VariableNumber();  // attributes
  if (flags & kHasTime) entry->dos_time = DosTime(fields.Number<uint32_t>());
  if (flags & kHasCrc) entry->crc = fields.Number<uint32_t>();
  const uint64_t compression = fields.VariableNumber();
  fields.VariableNumber();  // the system that made it
  const std::string_view name = fields.Bytes(fields.VariableNumber());

  entry->name = name.substr(0, name.find('\0'));
  entry->wide_name = base::UTF8ToWide(entry->name);
  entry->has_content = !(flags & (kIsFolder | kSizeIsUnknown));
  entry->size = entry->has_content ? std::min(size, kLargestRarSize) : 0;
  entry->is_solid = compression & 0x40;
  entry->is_stored = (compression >> 7 & 7) == 0;
  const bool is_newer = (compression & 0x3F) != 0 || (compression >> 10 & 31) > kLargestDictionary;
  if (!entry->is_stored && is_newer) entry->refusal = Status::kNewCompression;
  return fields.ok();
}

// The whole header, checked; `*body` is what follows its size.
Status LoadHeader(Input& input, int64_t position, std::string* header, std::string_view* body) {
  header->resize(kShortestHeader);
  Status status = input.Read(position, header->data(), kShortestHeader);
  if (status != Status::kOk) return status;
  base::LittleEndianReader start(*header);
  const auto crc = start.Number<uint32_t>();
  const uint64_t body_size = start.VariableNumber();
  const int size = static_cast<int>(kShortestHeader - start.rest().size() + body_size);
  if (!start.ok() || size < kShortestHeader || !input.Contains(position, size)) {
    return Status::kCorrupt;
  }
  header->resize(size);
  status = input.Read(position + kShortestHeader, header->data() + kShortestHeader,
                      size - kShortestHeader);
  if (status != Status::kOk) return status;
  const std::string_view bytes = *header;
  *body = bytes.substr(size - body_size);
  return HeaderCrc(bytes.substr(kCrcSize)) == crc ? Status::kOk : Status::kCorrupt;
}

}  // namespace

Status ReadRar5Header(Input& input, int64_t* position, RarHeaders* headers) {
  std::string header;
  std::string_view body;
  const Status status = LoadHeader(input, *position, &header, &body);
  if (status != Status::kOk) return status;

  base::LittleEndianReader fields(body);
  const uint64_t type = fields.VariableNumber();
  const uint64_t flags = fields.VariableNumber();
  const uint64_t extra_size = flags & kHasExtra ? fields.VariableNumber() : 0;
  const uint64_t data_size = flags & kHasData ? fields.VariableNumber() : 0;
  if (type == kEncryption) return Status::kEncrypted;
  if (!fields.ok() || extra_size > fields.rest().size() || data_size > kLargestRarSize ||
      (type == kMain) == (headers->main_header_end != 0)) {
    return Status::kCorrupt;
  }

  RarEntry entry;
  entry.position = *position;
  entry.data_position = *position + header.size();
  entry.packed_size = data_size;
  *position = type == kEnd ? input.size() : entry.data_position + entry.packed_size;
  if (type == kMain) headers->main_header_end = entry.data_position;
  if (type != kFile) return Status::kOk;

  if (!ReadFileFields(fields, &entry)) return Status::kCorrupt;
  if (flags & kIsSplit) entry.refusal = Status::kSplit;
  const base::LittleEndianReader extra_area(body.substr(body.size() - extra_size));
  if (!ReadExtraArea(extra_area, &entry)) return Status::kCorrupt;
  headers->entries.push_back(std::move(entry));
  return Status::kOk;
}

}  // namespace unpack
