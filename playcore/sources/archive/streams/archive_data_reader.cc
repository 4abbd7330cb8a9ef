/*
 * Reads an archive's file at given offsets for File_Reader, after asking through Refusal whether
 * the host has aborted or the file failed to open.
 */
#include "playcore/sources/archive/streams/archive_data_reader.h"

#include "platform/base/regular_file.h"

namespace playcore {

ArchiveDataReader::ArchiveDataReader(const base::FilePath& path,
                                     IAnalyzeComplexFileAbortDelegate* abort)
    : file_(base::OpenRegularFile(path)), abort_(abort) {
  if (file_.is_valid()) SetFile(path.AsUTF8(), base::SizeOf(file_));
}

ExtractError ArchiveDataReader::RawRead(void* buffer, int32_t count) {
  if (ExtractError error = Refusal()) return error;
  // Fewer bytes than asked for, as at the file's end, count as an error.
  const bool is_read = base::ReadFullyAt(file_.get(), buffer, count, position()) == count;
  return is_read ? nullptr : "file readed failed.";
}

ExtractError ArchiveDataReader::Refusal() {
  if (IsAborted()) return kUserAborted;
  return file_.is_valid() ? nullptr : "file is invalid.";
}

}  // namespace playcore
