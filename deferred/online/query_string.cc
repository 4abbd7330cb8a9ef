#include "deferred/online/query_string.h"

namespace lyric::internal {

void AppendQueryInt(std::string_view key, int value, std::string* query) {
  AppendQueryText(key, std::to_string(value), query);
}

void AppendQueryText(std::string_view key, std::string_view text, std::string* query) {
  query->append(key).append("=").append(text).append("&");
}

void AppendQueryDigest(std::string_view key, const base::MD5Digest& digest, std::string* query) {
  AppendQueryText(key, base::MD5DigestToBase16(digest), query);
}

std::string FinishQuery(std::string query) {
  if (!query.empty()) query.pop_back();
  return query;
}

}  // namespace lyric::internal
