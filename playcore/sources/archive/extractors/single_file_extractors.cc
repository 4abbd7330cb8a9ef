/*
 * Presents a plain file as one entry, and a gzip file as its unpacked content. Rewinding sets an
 * entry that covers the file as it is; for gzip, Stat then looks for the magic bytes and takes
 * size and CRC from the trailer. From then on is_seekable tells the gzip FormatRead which of the
 * two it has.
 */
#include "playcore/sources/archive/extractors/single_file_extractors.h"

#include "platform/base/strings.h"

namespace playcore {
namespace {

constexpr int64_t kShortestGzipFile = 18;

}  // namespace

ExtractError Whole_File_Extractor::FormatRewind() {
  // Without a slash, rfind gives npos, and npos + 1 wraps to 0, so the whole path is the name.
  const std::string& path = reader().path();
  SetEntry(
      {.name = path.substr(path.rfind('/') + 1), .size = reader().size(), .is_seekable = true});
  return nullptr;
}

ExtractError Whole_File_Extractor::FormatRead(void* buffer, int32_t count) {
  return reader().ReadAt(entry_position(), buffer, count);
}

ExtractError Gzip_Extractor::FormatRewind() {
  Whole_File_Extractor::FormatRewind();
  if (base::ToLowerASCII(name()).ends_with(".gz")) entry().name.resize(name().size() - 3);
  return nullptr;
}

ExtractError Gzip_Extractor::FormatStat() {
  if (reader().size() < kShortestGzipFile) return nullptr;
  uint8_t magic[2];
  if (ExtractError error = reader().ReadAt(0, magic, sizeof(magic))) return error;
  if (magic[0] != 0x1F || magic[1] != 0x8B) return nullptr;

  struct {
    uint32_t crc;
    uint32_t size;
  } trailer;
  const int64_t trailer_position = reader().size() - sizeof(trailer);
  if (ExtractError error = reader().ReadAt(trailer_position, &trailer, sizeof(trailer))) {
    return error;
  }
  if (trailer.size > INT32_MAX) return " unsupported file feature; gzip larger than 2GB";
  entry().size = trailer.size;
  entry().crc = trailer.crc;
  entry().is_seekable = false;
  return nullptr;
}

ExtractError Gzip_Extractor::FormatRead(void* buffer, int32_t count) {
  if (entry().is_seekable) return Whole_File_Extractor::FormatRead(buffer, count);
  // Position 0 means the first read or a way back, so the stream starts anew. Other reads continue
  // it.
  if (entry_position() == 0) {
    const ExtractError error =
        inflater_.Start(Inflater::Mode::kGzip, &reader(), 0, reader().size());
    if (error) return error;
  }
  return inflater_.Read(buffer, count);
}

}  // namespace playcore
