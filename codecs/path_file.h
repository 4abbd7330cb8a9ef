// A file that an encoder writes by itself.
#pragma once

#include "common/unknown.h"
#include "platform/base/files.h"
#include "playcore/include/codec_library.h"

namespace codecs {

class PathFile : public zenmo::Implements<IEncoderCallback> {
 public:
  explicit PathFile(base::ScopedFD file) : file_(std::move(file)) {}
  // Null when the path can't be written. What the file holds stays until Clear.
  static scoped_refptr<PathFile> Open(const base::FilePath& path);
  bool Clear();

  int Read(void* buffer, int length) override;
  int Write(const void* buffer, int length) override;
  int Seek(int64_t offset, int origin, int64_t* new_position) override;

 private:
  const base::ScopedFD file_;
};

}  // namespace codecs
