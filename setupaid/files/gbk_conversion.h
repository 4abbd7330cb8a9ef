// Text files from code page 936 to Unicode.
//
// False, with the file as it was, when somebody uses it, when the disk is full, and when it
// has a zero byte or isn't valid code page 936. Both throw std::bad_alloc.
#pragma once

#include "platform/base/file_path.h"

namespace setupaid {

// Little-endian, with a byte-order mark.
bool ConvertGbkFileToUtf16(const base::FilePath& path);
// Without a mark.
bool ConvertGbkFileToUtf8(const base::FilePath& path);

}  // namespace setupaid
