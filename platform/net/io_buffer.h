// Bytes that a read fills, at once or later.
#pragma once

#include <cstdint>
#include <vector>

#include "platform/base/ref_counted.h"

namespace net {

class IOBuffer : public base::RefCounted<IOBuffer> {
 public:
  explicit IOBuffer(size_t size) : bytes_(size) {}
  uint8_t* data() { return bytes_.data(); }

 private:
  friend class base::RefCounted<IOBuffer>;
  ~IOBuffer() = default;

  std::vector<uint8_t> bytes_;
};

}  // namespace net
