// The language tag of a KRC lyric: Base64 of a JSON object that holds the lyric
// in other languages.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "deferred/text/lyric_lines.h"

namespace lyric::internal {

// Their words have no times yet. What is malformed is left out.
std::vector<LanguageEntry> DecodeLanguageTag(std::wstring_view value);

std::string EncodeLanguageTag(const std::vector<LanguageEntry>& entries);

}  // namespace lyric::internal
