#include "playcore/sources/archive/streams/archive_data_reader.h"

#include <fcntl.h>
#include <sys/stat.h>

namespace playcore {

ArchiveDataReader::ArchiveDataReader(const base::FilePath& path,
                                     IAnalyzeComplexFileAbortDelegate* abort)
    // A pipe without a writer would block the caller.
    : file_(open(path.AsUTF8().c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK)), abort_(abort) {
  struct stat status;
  if (fstat(file_.get(), &status) == 0 && S_ISREG(status.st_mode)) {
    SetFile(path.AsUTF8(), status.st_size);
  } else {
    file_.reset();
  }
}

ExtractError ArchiveDataReader::RawRead(void* buffer, int32_t count) {
  if (ExtractError error = Refusal()) return error;
  const bool is_read = base::ReadFullyAt(file_.get(), buffer, count, position()) == count;
  return is_read ? nullptr : "file readed failed.";
}

ExtractError ArchiveDataReader::Refusal() {
  if (IsAborted()) return kUserAborted;
  return file_.is_valid() ? nullptr : "file is invalid.";
}

}  // namespace playcore
