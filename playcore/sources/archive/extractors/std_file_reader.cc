/*
 * Opens a file, takes its size by seeking to the end, and serves exact reads and seeks on it, with
 * failures turned into error texts.
 */
#include "playcore/sources/archive/extractors/std_file_reader.h"

#include <cerrno>

namespace playcore {

ExtractError Std_File_Reader::Open(const std::string& path) {
  file_.reset(fopen(path.c_str(), "rbe"));
  if (!file_) {
    return errno == ENOENT ? kFileNotFound : errno == ENOMEM ? kOutOfMemory : kCannotOpenFile;
  }
  // Has to come before any other operation on the stream.
  setvbuf(file_.get(), nullptr, _IONBF, 0);
  const int64_t size = fseeko(file_.get(), 0, SEEK_END) == 0 ? ftello(file_.get()) : -1;
  if (size < 0) return kReadWriteError;
  SetFile(path, size);
  return RawSeek(0);
}

ExtractError Std_File_Reader::RawRead(void* buffer, int32_t count) {
  // Asks for one item of count bytes, so fread gives 1 only if all came, and a short read is an
  // error.
  if (fread(buffer, count, 1, file_.get()) == 1) return nullptr;
  RawSeek(position());  // some of the bytes may have come
  return kReadWriteError;
}

ExtractError Std_File_Reader::RawSeek(int64_t position) {
  return fseeko(file_.get(), position, SEEK_SET) == 0 ? nullptr : kReadWriteError;
}

}  // namespace playcore
