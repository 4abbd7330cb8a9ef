// The bytes under a DSD reader: a file or any other byte stream.
//
// One thread at a time uses a medium.
#pragma once

#include <cstdint>

#include "playcore/include/super_cd_stream.h"

namespace playcore {

class sacd_media_t {
 public:
  explicit sacd_media_t(SuperCDMediaKind kind) : kind_(kind) {}
  virtual ~sacd_media_t() = default;

  SuperCDMediaKind Kind() const { return kind_; }

  // To an absolute position.
  virtual bool Seek(int64_t position) = 0;
  virtual int64_t Position() = 0;
  virtual int64_t Size() = 0;
  // Returns how many bytes came: fewer at the end and after a failure.
  virtual int64_t Read(void* buffer, int64_t count) = 0;

  bool ReadAll(void* buffer, int64_t count) { return Read(buffer, count) == count; }

 private:
  const SuperCDMediaKind kind_;
};

}  // namespace playcore
