// One JSON message of the host, as a handler reads it.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "platform/base/md5.h"
#include "platform/base/values.h"

namespace transfer {

// Valid while its handler runs. A member that is missing or of another kind counts as
// its default.
struct Request {
  int Integer(std::string_view key, int default_value = 0) const;
  bool Boolean(std::string_view key, bool default_value = false) const;
  std::string String(std::string_view key) const;
  // None unless the member is text that is a number as a whole.
  std::optional<int64_t> Int64(std::string_view key) const;
  // The host's own number for the request.
  std::optional<int64_t> Serial() const { return Int64("serialID"); }
  // "hash": none unless it is Base64 of 16 bytes or more, or else filled up with zeros.
  std::optional<base::MD5Digest> Hash() const;
  base::MD5Digest PaddedHash() const;
  // "msTimeout" or "tryCount". -2 says that there is none, since -1 asks for the core's default.
  std::optional<int> Limit(std::string_view key) const;

  // A channel carries less than 2 GiB.
  int32_t body_size() const { return static_cast<int32_t>(body.size()); }

  const base::DictionaryValue& json;
  const std::string& body;  // empty for the kinds of message that have none
};

}  // namespace transfer
