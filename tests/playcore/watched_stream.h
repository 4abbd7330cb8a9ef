// A host's stream in which a test lets things happen.
#pragma once

#include <fcntl.h>

#include <functional>

#include "host/descriptor_stream.h"

namespace test {

// A file. `before_read` gets the position of each read, on the thread that reads.
class WatchedStream : public DescriptorStream {
 public:
  WatchedStream(const std::string& path, std::function<void(int64_t)> before_read)
      : DescriptorStream(base::ScopedFD(open(path.c_str(), O_RDONLY))),
        before_read_(std::move(before_read)) {}

  HRESULT Read(void* buffer, uint32_t length, uint32_t* read) override {
    int64_t position = 0;
    GetPosition(&position);
    before_read_(position);
    return DescriptorStream::Read(buffer, length, read);
  }

 private:
  const std::function<void(int64_t)> before_read_;
};

}  // namespace test
