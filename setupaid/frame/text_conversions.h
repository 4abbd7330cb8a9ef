// Texts as the report servers want them. Both work on the text's UTF-8.
#pragma once

#include <string>
#include <string_view>

namespace setupaid {

// Keeps A-Z a-z 0-9 - . _ ~, turns a blank into "+", and every other byte into %XX.
std::wstring UrlEncodeAnsi(std::wstring_view text);

// 32 digits in upper case.
std::wstring Md5Hex(std::wstring_view text);

}  // namespace setupaid
