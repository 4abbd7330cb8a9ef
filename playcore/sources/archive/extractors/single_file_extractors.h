// Files that are no archives, seen as archives of one entry.
#pragma once

#include "playcore/sources/archive/extractors/fex.h"
#include "playcore/sources/archive/extractors/inflater.h"

namespace playcore {

// Any file as it is, under its own name.
class Whole_File_Extractor : public fex_t {
 protected:
  ExtractError FormatOpen() override { return FormatRewind(); }
  ExtractError FormatRewind() override;
  ExtractError FormatRead(void* buffer, int32_t count) override;
};

// The content of a gzip file, under the file's name without ".gz". A file that isn't packed is
// given as it is. Stat refuses content of 2 GB and more.
class Gzip_Extractor : public Whole_File_Extractor {
 private:
  ExtractError FormatRewind() override;
  ExtractError FormatStat() override;
  ExtractError FormatRead(void* buffer, int32_t count) override;

  Inflater inflater_;
};

}  // namespace playcore
