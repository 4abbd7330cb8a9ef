/*
 * Opens a RAR archive by walking its headers, picks the unpacker for its form, and serves the
 * bytes of its entries. Stored entries are copied straight from the input; packed ones go through
 * the unpacker, which keeps its place between reads. The unpacker holds a pointer to the header
 * list, so the list must stay in place as long as the unpacker is used.
 */
#include "playcore/sources/archive/unpacking/rar/rar_archive.h"

#include "playcore/sources/archive/unpacking/rar/old_rar_unpacker.h"
#include "playcore/sources/archive/unpacking/rar/rar5_unpacker.h"

namespace unpack {

Status RarArchive::Open() {
  headers_ = ReadRarHeaders(input_);
  // Only a missing main header fails the opening. Damage further on stays in the status that
  // list_status gives.
  if (!headers_.main_header_end) return headers_.status;
  if (headers_.is_rar5) {
    unpacker_ = std::make_unique<Rar5Unpacker>(&input_, &headers_);
  } else {
    OldRarUnpacker::DecodeNames(input_.path(), &headers_);
    unpacker_ = std::make_unique<OldRarUnpacker>(&input_, &headers_);
  }
  return Status::kOk;
}

Status RarArchive::Read(size_t index, int64_t offset, void* buffer, int count) {
  const RarEntry& entry = entries()[index];
  if (entry.refusal != Status::kOk) return entry.refusal;
  if (entry.is_stored) {
    if (offset + count > entry.packed_size) return Status::kCorrupt;
    return input_.Read(entry.data_position + offset, buffer, count);
  }
  // Offset 0 starts the entry anew, even if it was just being read. Any other offset isn't
  // compared with the unpacker's place: the next bytes are given.
  const Status status = offset == 0 ? unpacker_->Start(entry.solid_start, index) : Status::kOk;
  return status == Status::kOk ? unpacker_->Read(buffer, count) : status;
}

}  // namespace unpack
