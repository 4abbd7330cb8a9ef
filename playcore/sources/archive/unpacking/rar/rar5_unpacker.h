// Unpacks the compression of RAR 5, through libarchive.
#pragma once

#include <memory>
#include <optional>

#include "playcore/sources/archive/unpacking/libarchive_reader.h"
#include "playcore/sources/archive/unpacking/rar/rar_headers.h"
#include "playcore/sources/archive/unpacking/unpacker.h"

namespace unpack {

// The library can only begin at an archive's start, and gives up at the first entry that it
// can't handle. So it is shown an archive of the main header, the first entry that is needed,
// and the solid entries that go on from it.
class Rar5Unpacker : public Unpacker {
 public:
  // Both outlive the unpacker.
  Rar5Unpacker(Input* input, const RarHeaders* headers) : Unpacker(input), headers_(*headers) {}

 private:
  Status OpenAt(size_t entry) override;
  Status StepTo(size_t entry) override;
  Status Decode(void* buffer, int count) override { return reader_->Read(buffer, count); }
  int64_t SizeOf(size_t entry) const override;

  const RarHeaders& headers_;
  std::unique_ptr<Input> excerpt_;
  std::optional<LibarchiveReader> reader_;
};

}  // namespace unpack
