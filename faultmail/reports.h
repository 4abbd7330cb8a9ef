// The three kinds of report. Each deletes its file, also when nothing was sent. Only when
// its server isn't set, it says so on standard error and leaves the file.
#pragma once

#include <string_view>

#include "platform/base/file_path.h"

namespace faultmail {

// To REPORT_SERVER. Both give the number that the reply begins with, else 0.
int SendStack(const base::FilePath& file);
// A zlib stream of the file, and the 16 bytes that the key spells.
int SendCompressedDump(const base::FilePath& file, std::string_view key_text);

// To CRASH_STATISTICS_HOST, with the fields of "version|flag|hash|exe|" in the query. The
// program's name is also noted in "zenmo.ini". A line with fewer fields does nothing.
void SendZippedDump(const base::FilePath& file, std::string_view report_line);

}  // namespace faultmail
