// The query of a request to one of the lyric services: "a=1&b=x".
#pragma once

#include <string>
#include <string_view>

#include "platform/base/md5.h"

namespace lyric::internal {

// Each appends "key=value&".
void AppendQueryInt(std::string_view key, int value, std::string* query);
// The text as it is: who has text of unknown origin encodes it first.
void AppendQueryText(std::string_view key, std::string_view text, std::string* query);
void AppendQueryDigest(std::string_view key, const base::MD5Digest& digest, std::string* query);

// Without the last "&".
std::string FinishQuery(std::string query);

}  // namespace lyric::internal
