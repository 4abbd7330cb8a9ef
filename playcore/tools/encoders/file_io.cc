/*
 * Lends a standard stream to a codec as its callback, with 0 for success and -1 for failure.
 */
#include "playcore/tools/encoders/file_io.h"

namespace playcore {

int FileIO::Read(void* buffer, int length) {
  file_->read(static_cast<char*>(buffer), length);
  // A read that runs past the end fails, even though the bytes before it are in the buffer.
  return file_->good() ? 0 : -1;
}

int FileIO::Write(const void* buffer, int length) {
  file_->write(static_cast<const char*>(buffer), length);
  return file_->good() ? 0 : -1;
}

int FileIO::Seek(int64_t offset, int origin, int64_t* new_position) {
  constexpr std::ios::seekdir kOrigins[] = {std::ios::beg, std::ios::cur, std::ios::end};
  // Reading and writing share one position.
  if (origin >= 0 && origin <= 2) file_->seekp(offset, kOrigins[origin]);
  *new_position = file_->tellp();
  // The answer is 0 even after a failure, which shows in the position instead: tellp gives -1
  // then.
  return 0;
}

}  // namespace playcore
