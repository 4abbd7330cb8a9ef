// The file of an encoder, as the codec library writes it.
#pragma once

#include <iostream>

#include "common/unknown.h"
#include "playcore/include/codec_library.h"

namespace playcore {

// The stream outlives it. A failure stays: all that follows fails too.
class FileIO : public zenmo::Implements<IEncoderCallback> {
 public:
  explicit FileIO(std::iostream* file) : file_(file) {}

  int Read(void* buffer, int length) override;
  int Write(const void* buffer, int length) override;
  int Seek(int64_t offset, int origin, int64_t* new_position) override;

 private:
  std::iostream* const file_;
};

}  // namespace playcore
