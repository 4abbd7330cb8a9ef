// The bytes under a DSD reader: a file or any other byte stream.
//
// One thread at a time uses a medium.
#pragma once

#include <cstdint>

namespace playcore {

// What a DSD source is. Other libraries see the numbers.
enum SuperCDMediaKind {
  kNoSuperCDMedia = 0,
  kSacdMedia = 1,    // a disc, or its image
  kDsdiffMedia = 2,  // a DSDIFF file
  kDsfMedia = 3,     // a DSF file
};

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
