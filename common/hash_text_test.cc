/*
 * Checks that ParseHashText reads digits of mixed case, and that both of its forms refuse
 * malformed texts without touching the digest.
 */
#include "common/hash_text.h"

#include <gtest/gtest.h>

TEST(HashText, TakesExactly32Digits) {
  const std::string digits = "00112233445566778899aAbBccddeeff";
  base::MD5Digest hash = {};
  ASSERT_TRUE(zenmo::ParseHashText(digits, &hash));
  EXPECT_EQ(base::MD5DigestToBase16(hash), "00112233445566778899aabbccddeeff");

  const base::MD5Digest before = hash;
  // 30 and 34 digits are whole bytes, so those two test the count and not just the parsing.
  for (std::string bad : {std::string(), digits.substr(1), digits.substr(2), digits + "00",
                          digits.substr(1) + "g", " " + digits.substr(1)}) {
    EXPECT_FALSE(zenmo::ParseHashText(bad, &hash)) << bad;
    EXPECT_FALSE(zenmo::ParseHashText(std::wstring(bad.begin(), bad.end()), &hash)) << bad;
  }
  EXPECT_FALSE(zenmo::ParseHashText(std::wstring(32, L'\uFF11'), &hash));  // a wide digit 1
  EXPECT_EQ(hash, before);
}
