// A block of memory that counts how often it is read.
#pragma once

#include "playcore/sources/memory_stream.h"

namespace test {

class CountingStream : public playcore::MemoryStream {
 public:
  using MemoryStream::MemoryStream;
  HRESULT Read(void* buffer, uint32_t length, uint32_t* read) override {
    ++reads;
    return MemoryStream::Read(buffer, length, read);
  }
  int reads = 0;
};

}  // namespace test
