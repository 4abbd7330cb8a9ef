// INI files: "[section]" lines, "key=value" lines, and comments that begin with ";".
//
// Names match in any case, and the first of two equal ones counts. Blanks around names
// and values don't count. A file is UTF-16LE by its mark, else text of an unknown code
// page. Any thread or process may read and write.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/base/file_path.h"

// A file that can't be read is like an empty one.
std::wstring GetPrivateProfileString(std::wstring_view section, std::wstring_view key,
                                     std::wstring_view default_value, const base::FilePath& file);
// The number that the value begins with, or 0; the default for a missing or empty value.
int GetPrivateProfileInt(std::wstring_view section, std::wstring_view key, int default_value,
                         const base::FilePath& file);
// The section's lines, without empty ones and comments.
std::vector<std::wstring> GetPrivateProfileSection(std::wstring_view section,
                                                   const base::FilePath& file);
std::vector<std::wstring> GetPrivateProfileSectionNames(const base::FilePath& file);

// Writing replaces the file in the encoding that it had; other lines stay byte for byte.
// A missing file is made, in UTF-8, but a missing folder isn't. False, with the file as it
// was, when that fails, or for text that would read back as something else: one with a
// line end, or a key with "=".
bool WritePrivateProfileString(std::wstring_view section, std::wstring_view key,
                               std::wstring_view value, const base::FilePath& file);
// The lines take the place of all that the section had.
bool WritePrivateProfileSection(std::wstring_view section, const std::vector<std::wstring>& lines,
                                const base::FilePath& file);
