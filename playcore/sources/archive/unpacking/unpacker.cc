/*
 * Reaches an entry by decoding forward and throwing away what lies before it. Start opens the
 * decoder or goes on with it, entry by entry, and Read hands out bytes while counting down what is
 * left of the current entry. Every failure of the decoder passes through Fail, which drops the
 * place so that the next Start opens anew.
 */
#include "playcore/sources/archive/unpacking/unpacker.h"

#include <algorithm>
#include <vector>

namespace unpack {

Status Unpacker::Start(size_t first, size_t entry) {
  // After damage in entry 3, Start(0, 5) fails at once, while Start(0, 3) tries again and Start(4,
  // 5) doesn't pass it.
  if (damage_ && first <= damage_->entry && damage_->entry < entry) return damage_->status;
  Status status = Status::kOk;
  // Being at the entry already isn't enough, as some of its bytes may be gone. From entry 2,
  // Start(0, 5) goes on through 3 and 4, but Start(0, 2) opens again.
  if (!current_ || *current_ < first || *current_ >= entry) status = Enter(first, OpenAt(first));
  while (status == Status::kOk && *current_ < entry) {
    const size_t next = *current_ + 1;
    status = DiscardRest();
    if (status == Status::kOk) status = Enter(next, StepTo(next));
  }
  return status;
}

Status Unpacker::Read(void* buffer, int64_t count) {
  if (!current_ || count > left_) return Status::kCorrupt;
  // Working in pieces lets an abort take effect between them, and keeps to the limit of Decode.
  for (int64_t done = 0; done < count; done += kPieceSize) {
    const int piece = static_cast<int>(std::min<int64_t>(count - done, kPieceSize));
    const Status status = input_.IsAborted() ? Status::kInputFailed
                                             : Decode(static_cast<char*>(buffer) + done, piece);
    if (status != Status::kOk) return Fail(*current_, status);
    left_ -= piece;
  }
  return Status::kOk;
}

Status Unpacker::Enter(size_t entry, Status status) {
  if (status != Status::kOk) return Fail(entry, status);
  current_ = entry;
  left_ = SizeOf(entry);
  return status;
}

Status Unpacker::Fail(size_t entry, Status status) {
  current_.reset();
  // An abort or a failed input says nothing about the entry, so it isn't remembered and the same
  // way may be tried again.
  if (status != Status::kInputFailed) damage_ = {entry, status};
  return status;
}

// The libraries can skip by themselves, but can't be interrupted in it.
Status Unpacker::DiscardRest() {
  std::vector<char> piece(std::min<int64_t>(left_, kPieceSize));
  Status status = Status::kOk;
  while (status == Status::kOk && left_ > 0) {
    // Going through Read lowers left_, which ends the loop, and notices an abort.
    status = Read(piece.data(), std::min<int64_t>(left_, kPieceSize));
  }
  return status;
}

}  // namespace unpack
