// The version of a program or library.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>

#include "platform/base/file_path.h"

struct FileVersion {
  std::wstring text;  // "8.2.5-beta"
  // The dotted numbers that the text begins with, 65535 at most; 0 for those it lacks.
  std::array<uint16_t, 4> fields = {};
};

// The member "version" of the JSON in an ELF file's section ".note.package", which the
// linker's option --package-metadata writes. None for any other file.
std::optional<FileVersion> GetFileVersion(const base::FilePath& path);
