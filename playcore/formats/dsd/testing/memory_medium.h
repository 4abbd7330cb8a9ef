// The bytes of a file as the medium of a reader.
#pragma once

#include <string>
#include <utility>

#include "common/unknown.h"
#include "playcore/formats/dsd/sacd_media_wrapper.h"
#include "playcore/sources/memory_stream.h"

namespace playcore {

class MemoryMedium {
 public:
  MemoryMedium(std::string bytes, SuperCDMediaKind kind)
      : bytes_(std::move(bytes)),
        wrapper_(zenmo::Make<MemoryStream>(bytes_.data(), bytes_.size()), kind) {}

  sacd_media_t* get() { return &wrapper_; }

 private:
  const std::string bytes_;
  SACDMediaWrapper wrapper_;
};

}  // namespace playcore
