// The table and the audio sectors of a CD, through libcdio: the same calls serve a drive
// and an image. One thread at a time uses a disc.
#pragma once

#include <memory>

#include "platform/base/file_path.h"
#include "platform/cdrom/drive.h"

struct _CdIo;

namespace cdrom {

class CdioDisc {
 public:
  enum Source { kDevice, kCueSheet };

  // Null without a table that makes sense.
  static std::unique_ptr<CdioDisc> Open(const base::FilePath& path, Source source);

  CdioDisc(const CdioDisc&) = delete;
  CdioDisc& operator=(const CdioDisc&) = delete;
  ~CdioDisc();

  const TableOfContents& table() const { return table_; }
  // False also for sectors outside the disc.
  bool ReadAudio(int32_t first, int count, void* buffer);

 private:
  explicit CdioDisc(_CdIo* handle) : handle_(handle) {}
  bool ReadTable();

  _CdIo* const handle_;
  TableOfContents table_;
};

}  // namespace cdrom
