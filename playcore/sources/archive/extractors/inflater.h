// Inflates a range of a file, piece by piece.
#pragma once

#include <zlib.h>

#include <vector>

#include "playcore/sources/archive/extractors/data_reader.h"

namespace playcore {

class Inflater {
 public:
  enum class Mode { kRawDeflate, kGzip };

  Inflater() = default;
  Inflater(const Inflater&) = delete;
  Inflater& operator=(const Inflater&) = delete;
  ~Inflater() { inflateEnd(&stream_); }

  // Begins anew. `file` must last while Read is called.
  ExtractError Start(Mode mode, File_Reader* file, int64_t position, int64_t size);
  // Exactly so many bytes: " corrupt file" when the data ends before.
  ExtractError Read(void* buffer, int32_t count);

 private:
  ExtractError Fill(int64_t most);

  z_stream stream_{};
  std::vector<Bytef> input_;
  File_Reader* file_ = nullptr;
  int64_t position_ = 0;  // of the next fill
  int64_t end_ = 0;
};

}  // namespace playcore
