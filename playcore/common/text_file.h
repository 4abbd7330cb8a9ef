// Small text files of unknown origin, such as cue sheets.
#pragma once

#include <string>
#include <string_view>

#include "platform/base/file_path.h"

namespace playcore {

// UTF-8 and UTF-16 (little-endian), with a mark in front or recognised without
// one; any other text is code page 936. The text ends at its first zero. Empty
// when the file can't be read or has no more than two bytes.
std::wstring ReadTextFile(const base::FilePath& path);
// The same for the bytes of such a file.
std::wstring DecodeTextFile(std::string_view bytes);

}  // namespace playcore
