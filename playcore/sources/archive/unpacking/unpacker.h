// Gives the bytes of any entry out of a decoder that only goes forward.
#pragma once

#include <cstddef>
#include <optional>

#include "playcore/sources/archive/unpacking/input.h"

namespace unpack {

// Entries count from 0, in the archive's order. The decoder is kept while it can go on to the
// entry asked for, and is opened anew for a way back and after any failure. One thread at a time.
class Unpacker {
 public:
  virtual ~Unpacker() = default;

  // Goes to the entry's first byte. `first` is the entry at which decoding must begin to get
  // there: in a solid archive, an entry repeats bytes of those before it. Fails at once when
  // the way leads through the entry that has failed last.
  Status Start(size_t first, size_t entry);
  // The next bytes of that entry, all or a failure. Start comes next after a failure.
  Status Read(void* buffer, int64_t count);

 protected:
  explicit Unpacker(Input* input) : input_(*input) {}

  // Each leaves the decoder at the first byte of `entry`: a new decoder, or the one that has
  // given all bytes of the entry before.
  virtual Status OpenAt(size_t entry) = 0;
  virtual Status StepTo(size_t entry) = 0;
  // At most kPieceSize bytes.
  virtual Status Decode(void* buffer, int count) = 0;
  // How many bytes Decode gives of the entry.
  virtual int64_t SizeOf(size_t entry) const = 0;

  Input& input_;

 private:
  struct Damage {
    size_t entry;
    Status status;
  };

  Status Enter(size_t entry, Status status);
  Status Fail(size_t entry, Status status);
  Status DiscardRest();

  std::optional<size_t> current_;  // none without a decoder that can go on
  int64_t left_ = 0;               // of that entry
  std::optional<Damage> damage_;
};

}  // namespace unpack
