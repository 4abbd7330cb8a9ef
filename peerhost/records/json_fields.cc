#include "peerhost/records/json_fields.h"

#include <algorithm>
#include <cstring>
#include <string>

#include "platform/base/numbers.h"

namespace {

std::string TextOf(const base::DictionaryValue& dictionary, std::string_view key) {
  std::string text;
  dictionary.GetString(key, &text);
  return text;
}

}  // namespace

bool GetInt64Field(const base::DictionaryValue* dictionary, std::string_view key, int64_t* out) {
  *out = 0;
  return dictionary && base::StringToInt64(TextOf(*dictionary, key), out);
}

void SetInt64Field(base::DictionaryValue* dictionary, std::string_view key, int64_t value) {
  if (dictionary) dictionary->SetString(key, std::to_string(value));
}

bool GetHashField(const base::DictionaryValue* dictionary, std::string_view key,
                  base::MD5Digest* out) {
  std::string bytes;
  if (!dictionary || !base::Base64Decode(TextOf(*dictionary, key), &bytes)) return false;
  std::memcpy(out->a, bytes.data(), std::min(bytes.size(), sizeof(out->a)));
  return bytes.size() >= sizeof(out->a);
}

void SetHashField(base::DictionaryValue* dictionary, std::string_view key,
                  const base::MD5Digest& hash) {
  if (!dictionary) return;
  const std::string_view bytes(reinterpret_cast<const char*>(hash.a), sizeof(hash.a));
  dictionary->SetString(key, base::Base64Encode(bytes));
}

bool DecodeHashText(std::string_view text, base::MD5Digest* out) {
  std::string bytes;
  if (!base::Base64Decode(text, &bytes) || bytes.size() != sizeof(out->a)) return false;
  std::memcpy(out->a, bytes.data(), sizeof(out->a));
  return true;
}
