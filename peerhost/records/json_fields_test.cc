#include "peerhost/records/json_fields.h"

#include <gtest/gtest.h>

#include "platform/base/numbers.h"

namespace {

TEST(JsonFields, ReadsNumbersOutOfText) {
  const struct {
    base::Value member;
    bool is_number;
    int64_t number;
  } cases[] = {
      {"-5", true, -5},     {"9007199254740993", true, 9007199254740993},
      {"12abc", false, 12}, {"", false, 0},
      {7, false, 0},
  };
  for (const auto& c : cases) {
    base::DictionaryValue dictionary;
    dictionary.Set("id", c.member);
    int64_t number = 99;
    EXPECT_EQ(GetInt64Field(&dictionary, "id", &number), c.is_number);
    EXPECT_EQ(number, c.number);
    EXPECT_FALSE(GetInt64Field(&dictionary, "other", &number));
    EXPECT_EQ(number, 0);
  }
}

TEST(JsonFields, ReadsHashesOutOfBase64) {
  const struct {
    size_t bytes;
    bool is_field, is_hash_text;
    size_t stored;
  } cases[] = {
      {0, false, false, 0},
      {12, false, false, 12},
      {16, true, true, 16},
      {20, true, false, 16},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.bytes);
    const std::string text = base::Base64Encode(std::string(c.bytes, 'x'));
    base::DictionaryValue dictionary;
    dictionary.SetString("hash", text);
    base::MD5Digest hash{};
    EXPECT_EQ(GetHashField(&dictionary, "hash", &hash), c.is_field);
    EXPECT_EQ(std::count(std::begin(hash.a), std::end(hash.a), 'x'), c.stored);
    EXPECT_EQ(DecodeHashText(text, &hash), c.is_hash_text);
  }
}

TEST(JsonFields, GivesBackWhatWasSet) {
  base::DictionaryValue dictionary;
  SetInt64Field(&dictionary, "id", INT64_MIN);
  const base::MD5Digest hash{{0, 1, 2, 0xFF}};
  SetHashField(&dictionary, "hash", hash);
  int64_t id;
  base::MD5Digest read{};
  EXPECT_TRUE(GetInt64Field(&dictionary, "id", &id) && GetHashField(&dictionary, "hash", &read));
  EXPECT_EQ(id, INT64_MIN);
  EXPECT_EQ(read, hash);
}

}  // namespace
