/*
 * Recognizes the two forms of RAR by their signatures, collects the entries by reading header
 * after header, and then links the solid ones. The walk stops at the first failure and keeps the
 * entries found so far. Linking needs the whole list, since each solid entry takes its start from
 * the packed entry before it.
 */
#include "playcore/sources/archive/unpacking/rar/rar_headers.h"

#include <algorithm>
#include <string_view>

namespace unpack {

namespace {

void LinkSolidEntries(std::vector<RarEntry>& entries) {
  const RarEntry* before = nullptr;
  int64_t solid_bytes = 0;
  for (size_t i = 0; i < entries.size(); ++i) {
    RarEntry& entry = entries[i];
    if (!entry.is_packed()) continue;
    // A solid entry with no packed entry before it has nothing to go on from and counts as a start
    // of its own.
    const bool goes_on = entry.is_solid && before;
    entry.solid_start = goes_on ? before->solid_start : i;
    if (goes_on) {
      // Both terms are at most 2^60, so the sum fits, and the cap keeps it so for the next entry.
      solid_bytes = std::min<int64_t>(solid_bytes + before->size, kLargestRarSize);
      entry.solid_bytes_before = solid_bytes;
    }
    // The refusal passes from entry to entry, so one that can't be decoded refuses the rest of its
    // run. An entry's own reason has precedence.
    if (goes_on && entry.refusal == Status::kOk) entry.refusal = before->refusal;
    before = &entry;
  }
}

}  // namespace

RarHeaders ReadRarHeaders(Input& input) {
  // The lengths are given because each signature ends in a zero byte, at which a view of a plain
  // literal would stop.
  constexpr std::string_view kOldSignature("Rar!\x1A\x07\x00", 7);
  constexpr std::string_view kRar5Signature("Rar!\x1A\x07\x01\x00", 8);

  RarHeaders headers;
  std::string start(kRar5Signature.size(), '\0');
  headers.status = input.Read(0, start.data(), static_cast<int>(start.size()));
  if (headers.status == Status::kInputFailed) return headers;
  headers.is_rar5 = start == kRar5Signature;
  if (!headers.is_rar5 && !start.starts_with(kOldSignature)) headers.status = Status::kWrongType;

  int64_t position = (headers.is_rar5 ? kRar5Signature : kOldSignature).size();
  const auto read_header = headers.is_rar5 ? ReadRar5Header : ReadOldRarHeader;
  while (headers.status == Status::kOk && position != input.size()) {
    headers.status = read_header(input, &position, &headers);
  }
  // A file that ends right behind its signature passes the loop without a failure, but has no main
  // header.
  if (headers.status == Status::kOk && !headers.main_header_end) headers.status = Status::kCorrupt;
  LinkSolidEntries(headers.entries);
  return headers;
}

}  // namespace unpack
