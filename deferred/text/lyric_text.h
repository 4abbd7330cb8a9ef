// From the bytes of lyric files to their text, and back. Any thread.
#pragma once

#include <string>
#include <string_view>

#include "platform/base/file_path.h"

namespace lyric::internal {

// Of the text in a KRC payload, in bytes.
inline constexpr size_t kLongestKrcText = 204'800;

// The text of an LRC or other plain file. Empty when it can't be read or is
// longer than 16 MB.
std::wstring ReadLyricFile(const base::FilePath& path);

// UTF-8 or UTF-16LE by the byte-order mark; without one, text of unknown code
// page. Fewer than 4 bytes are no text.
std::wstring DecodeLyricText(std::string_view bytes);

// A KRC payload is "krc", one byte of any value, and the text in UTF-8,
// compressed by zlib and scrambled. All three give an empty text for anything
// else, and for text longer than kLongestKrcText.
std::string ReadKrcFile(const base::FilePath& path);
std::string DecodeKrcPayload(std::string_view payload);
std::string EncodeKrcPayload(std::string_view text);

}  // namespace lyric::internal
