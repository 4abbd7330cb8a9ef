// UTF-16 as files and wires hold it: the low byte first, at any address.
#pragma once

#include <string>
#include <string_view>

namespace base {

// A last single byte is dropped. A byte-order mark and a zero are characters like others.
std::wstring UTF16LEToWide(std::string_view bytes);
std::string WideToUTF16LE(std::wstring_view text);

}  // namespace base
