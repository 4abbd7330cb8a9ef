/*
 * Unpacks a deflate or gzip range of a file into exactly as many bytes as are asked for. Start
 * resets the zlib stream and fills the input buffer for the first time; each Read goes on where
 * the last one ended and refills the buffer when zlib has used it up. TextOf turns zlib's codes
 * into error texts.
 */
#include "playcore/sources/archive/extractors/inflater.h"

#include <algorithm>

namespace playcore {
namespace {

constexpr int64_t kBufferSize = 16384;
constexpr int64_t kFirstFill = 4096;
constexpr int kRawWindowBits = -15;
constexpr int kGzipWindowBits = 31;

ExtractError TextOf(int code) {
  if (code == Z_OK) return nullptr;
  if (code == Z_MEM_ERROR) return kOutOfMemory;
  // The last two: the stream, or its input, has ended with bytes still owed.
  if (code == Z_DATA_ERROR || code == Z_STREAM_END || code == Z_BUF_ERROR) return kCorruptFile;
  const char* message = zError(code);
  return *message ? message : " operation failed; problem unzipping data";
}

}  // namespace

ExtractError Inflater::Start(Mode mode, File_Reader* file, int64_t position, int64_t size) {
  // Frees the old state before the stream is zeroed, which would lose it. On a stream that was
  // never started this does nothing.
  inflateEnd(&stream_);
  stream_ = {};
  input_.resize(kBufferSize);
  file_ = file;
  position_ = position;
  end_ = std::min(position + size, file->size());
  const int code = inflateInit2(&stream_, mode == Mode::kGzip ? kGzipWindowBits : kRawWindowBits);
  return code == Z_OK ? Fill(kFirstFill) : TextOf(code);
}

ExtractError Inflater::Read(void* buffer, int32_t count) {
  stream_.next_out = static_cast<Bytef*>(buffer);
  stream_.avail_out = count;
  while (stream_.avail_out > 0) {
    if (ExtractError error = stream_.avail_in == 0 ? Fill(kBufferSize) : nullptr) return error;
    const int code = inflate(&stream_, Z_NO_FLUSH);
    if (code == Z_STREAM_END && stream_.avail_out == 0) break;
    if (code != Z_OK) return TextOf(code);
  }
  return nullptr;
}

ExtractError Inflater::Fill(int64_t most) {
  const auto count = static_cast<int32_t>(std::min(end_ - position_, most));
  // At the end of the range nothing is loaded, but inflate still runs, as it may have output left
  // to give. Once it can't go on, it returns Z_BUF_ERROR.
  if (count <= 0) return nullptr;
  if (ExtractError error = file_->ReadAt(position_, input_.data(), count)) return error;
  position_ += count;
  stream_.next_in = input_.data();
  stream_.avail_in = count;
  return nullptr;
}

}  // namespace playcore
