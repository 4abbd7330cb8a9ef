#include "peerhost/commands/request.h"

#include "peerhost/records/json_fields.h"

namespace transfer {

int Request::Integer(std::string_view key, int default_value) const {
  json.GetInteger(key, &default_value);
  return default_value;
}

bool Request::Boolean(std::string_view key, bool default_value) const {
  json.GetBoolean(key, &default_value);
  return default_value;
}

std::string Request::String(std::string_view key) const {
  std::string text;
  json.GetString(key, &text);
  return text;
}

std::optional<int64_t> Request::Int64(std::string_view key) const {
  int64_t value;
  return GetInt64Field(&json, key, &value) ? std::optional(value) : std::nullopt;
}

std::optional<base::MD5Digest> Request::Hash() const {
  base::MD5Digest hash;
  return GetHashField(&json, "hash", &hash) ? std::optional(hash) : std::nullopt;
}

base::MD5Digest Request::PaddedHash() const {
  base::MD5Digest hash{};
  GetHashField(&json, "hash", &hash);
  return hash;
}

std::optional<int> Request::Limit(std::string_view key) const {
  constexpr int kNone = -2;
  const int limit = Integer(key, kNone);
  return limit == kNone ? std::nullopt : std::optional(limit);
}

}  // namespace transfer
