// The reader of an extractor that is opened by a path.
#pragma once

#include <cstdio>
#include <memory>

#include "playcore/sources/archive/extractors/data_reader.h"

namespace playcore {

// Without the C library's buffering: the extractors read large pieces.
class Std_File_Reader : public File_Reader {
 public:
  // The path is UTF-8.
  ExtractError Open(const std::string& path);

 private:
  ExtractError RawRead(void* buffer, int32_t count) override;
  ExtractError RawSeek(int64_t position) override;

  std::unique_ptr<FILE, int (*)(FILE*)> file_{nullptr, fclose};
};

}  // namespace playcore
