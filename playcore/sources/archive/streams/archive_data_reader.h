// The reader of an archive's file that a host can abort.
#pragma once

#include "platform/base/files.h"
#include "platform/base/ref_counted.h"
#include "playcore/include/complex_file.h"
#include "playcore/sources/archive/extractors/data_reader.h"

namespace playcore {

// Asks the delegate before every read and seek, which fail with "user aborted." when it says so.
class ArchiveDataReader : public File_Reader {
 public:
  // `abort` may be null. What is no file that can be read has no bytes.
  ArchiveDataReader(const base::FilePath& path, IAnalyzeComplexFileAbortDelegate* abort);

  bool IsAborted() override { return abort_ && abort_->ShouldAbort(); }

 private:
  ExtractError RawRead(void* buffer, int32_t count) override;
  // Reads tell their position, so there is nothing to move.
  ExtractError RawSeek(int64_t) override { return Refusal(); }
  ExtractError Refusal();

  base::ScopedFD file_;
  const scoped_refptr<IAnalyzeComplexFileAbortDelegate> abort_;
};

}  // namespace playcore
