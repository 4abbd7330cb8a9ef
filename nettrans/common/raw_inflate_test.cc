#include "nettrans/common/raw_inflate.h"

#include <gtest/gtest.h>

#include "tests/support/media.h"

namespace zenmo_network::detail {
namespace {

std::string Gzip(const std::string& bytes) {
  const std::string path = test::WriteFile("plain", bytes);
  EXPECT_EQ(system(("gzip -fn '" + path + "'").c_str()), 0);
  return test::ReadFile(path + ".gz");
}

TEST(RawInflate, GivesAllBytesOrNone) {
  const std::string letters(1'000'000, 'a');
  const std::string packed = Gzip(letters);
  std::string wrong_checksum = packed;
  wrong_checksum[packed.size() - 6] ^= 1;
  const struct {
    const char* what;
    std::string input;
    size_t limit;
    std::optional<std::string> output;
  } cases[] = {
      {"a thousand times its size", packed, letters.size(), letters},
      {"one byte above the limit", packed, letters.size() - 1, {}},
      {"two members", Gzip("ab") + Gzip("cd"), 10, "abcd"},
      {"no header", packed.substr(10, packed.size() - 18), letters.size(), letters},
      {"an empty file", Gzip(""), 10, ""},
      {"cut short", packed.substr(0, packed.size() - 1), letters.size(), {}},
      {"a wrong checksum", wrong_checksum, letters.size(), {}},
      {"nothing", "", 10, {}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const auto output = RawInflate(std::vector<uint8_t>(c.input.begin(), c.input.end()), c.limit);
    ASSERT_EQ(output.has_value(), c.output.has_value());
    EXPECT_TRUE(!output || std::string(output->begin(), output->end()) == *c.output);
  }
}

}  // namespace
}  // namespace zenmo_network::detail
