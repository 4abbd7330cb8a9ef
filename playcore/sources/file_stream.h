// A local file as a byte stream.
#pragma once

#include "platform/base/files.h"
#include "playcore/sources/stream_cache.h"

namespace playcore {

class FileStream : public CachedStream<ISourceStream> {
 public:
  // Null when the path isn't a file that can be read.
  static scoped_refptr<FileStream> Open(const base::FilePath& path);

  // For a stream that is a part of `outer`. `*result` becomes E_FAIL when the
  // path isn't a file that can be read; such a stream has no bytes. A result
  // that is a failure already stays, and nothing is opened.
  FileStream(const base::FilePath& path, IUnknown* outer, HRESULT* result);
  // Of a file that is open for reading. The file's own position doesn't matter.
  explicit FileStream(base::ScopedFD file) : CachedStream(nullptr), file_(std::move(file)) {}

 protected:
  int64_t RawRead(void* buffer, int64_t size) override;
  int64_t RawSeek(int64_t position) override;
  // Asked each time: the file may grow.
  int64_t RawSize() override;

 private:
  base::ScopedFD file_;
  int64_t raw_position_ = 0;
};

}  // namespace playcore
