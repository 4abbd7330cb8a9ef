// The kinds of extractors, by the extension of their files.
#pragma once

#include <memory>
#include <string_view>

#include "playcore/sources/archive/extractors/rar_extractor.h"
#include "playcore/sources/archive/extractors/single_file_extractors.h"
#include "playcore/sources/archive/extractors/zip7_extractor.h"
#include "playcore/sources/archive/extractors/zip_extractor.h"

namespace playcore {

// A search that compares path endings from the top must reach the empty extension last, since it
// fits each path.
struct ExtractorType {
  std::string_view extension;
  // The caller owns the result.
  std::unique_ptr<fex_t> (*make)();
  std::string_view name;
};

// Gives different classes one function signature, so that a constant table can hold them. The
// class needs fex_t as a base and a default constructor.
template <class Extractor>
std::unique_ptr<fex_t> MakeExtractor() {
  return std::make_unique<Extractor>();
}

// The last one takes any file.
inline constexpr ExtractorType kExtractorTypes[] = {
    {".zip", MakeExtractor<Zip_Extractor>, "ZIP archive"},
    {".7z", MakeExtractor<Zip7_Extractor>, "7-zip archive"},
    {".rar", MakeExtractor<Rar_Extractor>, "RAR archive"},
    {".gz", MakeExtractor<Gzip_Extractor>, "gzipped file"},
    {"", MakeExtractor<Whole_File_Extractor>, "file"},
};

}  // namespace playcore
