// The challenge, the rule book and the file header of a Real session.
#include <gtest/gtest.h>

#include "platform/base/numbers.h"
#include "playcore/sources/protocols/rtsp/real/asm_rule_book.h"
#include "playcore/sources/protocols/rtsp/real/real_challenge.h"
#include "playcore/sources/protocols/rtsp/real/rm_headers.h"
#include "tests/support/servers/streaming/wire.h"

namespace playcore {
namespace {

using test::BigEndian;
using test::BigEndianAt;

std::optional<RmHeaders> HeadersOf(const std::string& sdp) {
  const auto description = RealDescription::From(Sdp::Parse(sdp), 100'000);
  return description ? BuildRmHeaders(*description) : std::nullopt;
}

TEST(RealChallenge, CutsOneOfFortyCharactersAndTakesTheKeyOfTheSetting) {
  const std::string challenge = "0123456789abcdef0123456789abcdef12345678";
  EXPECT_EQ(BuildRealChallengeResponse(challenge).checksum, "d0769cd50a");
  EXPECT_EQ(BuildRealChallengeResponse(std::string(999, 'x')).response,
            BuildRealChallengeResponse(std::string(56, 'x')).response);
  setenv("ZENMO_RTSP_CHALLENGE_KEY", (std::string(90, '0') + "AABBCCDD").c_str(), 1);
  EXPECT_EQ(BuildRealChallengeResponse("").response, "3b5d3c7d207e37dceeedd301e35e2e58aabbccdd");
  unsetenv("ZENMO_RTSP_CHALLENGE_KEY");
}

TEST(AsmRuleBook, TellsTheRulesThatMatch) {
  const auto nested = [](size_t depth) {
    return "#" + std::string(depth, '(') + "1" + std::string(depth, ')') + ";";
  };
  const std::pair<std::string, std::vector<size_t>> cases[] = {
      {"#($Bandwidth < 67959),a=1;#($Bandwidth >= 67959),a=2;", {1}},
      {"a=1;b=2", {0, 1}},
      {"#($Bandwidth > 1) && ($OldPNMPlayer);#$Other || $Bandwidth == 67959;#2<=1", {1}},
      {"#1 && 1 && 0;#(1 && 1 && 1) && 0;#=;#;#1 = 0", {0, 4}},
      {nested(32) + nested(33) + nested(100'000), {0}},
      {"", {}},
  };
  for (const auto& [book, rules] : cases) {
    EXPECT_EQ(ParseAsmRuleBook(book, 67959), rules) << book.substr(0, 80);
  }
}

TEST(RmHeaders, EstimateThePackets) {
  const auto headers = HeadersOf(
      "a=Title:buffer;\"SGkA\"\nm=audio\na=MaxBitRate:integer;128000\r\n"
      "a=MaxPacketSize:integer;558\na=length:npt=10.000\n");
  ASSERT_TRUE(headers);
  const std::string& bytes = headers->bytes;
  EXPECT_EQ(headers->data_size, 159'588);
  EXPECT_EQ(BigEndianAt(bytes, 14, 4), 5u);
  EXPECT_EQ(BigEndianAt(bytes, 44, 4), 286u);
  EXPECT_EQ(bytes.substr(78, 4), BigEndian(2, 2) + "Hi");
  EXPECT_EQ(bytes.substr(BigEndianAt(bytes, 60, 4)),
            "DATA" + BigEndian(159'588, 4) + BigEndian(286, 6) + BigEndian(0, 4));

  EXPECT_EQ(HeadersOf("m=audio\na=MaxBitRate:integer;8\na=length:npt=9\n").value().data_size, 0);
  EXPECT_FALSE(HeadersOf("m=audio\na=StreamName:string;" + std::string(256, 'x')));
  EXPECT_FALSE(HeadersOf("m=audio\na=control:streamid=65536"));
}

TEST(RealDescription, TakesTheDataOfTheFirstRuleThatMatches) {
  const std::string table = "MLTI" + BigEndian(3, 2) + BigEndian(1, 2) + BigEndian(1, 2) +
                            BigEndian(9, 2) + BigEndian(2, 2) + BigEndian(1, 4) + "a" +
                            BigEndian(1, 4) + "b";
  const auto data = [](const std::string& table, const std::string& book) -> std::string {
    const auto description =
        RealDescription::From(Sdp::Parse("m=\na=OpaqueData:buffer;" + base::Base64Encode(table) +
                                         "\na=ASMRuleBook:string;" + book),
                              1);
    return description ? description->streams[0].type_specific_data : "refused";
  };
  EXPECT_EQ(data(table, "#0;#1;#1;"), "b");
  EXPECT_EQ(data(table, "#0;"), "a");
  EXPECT_EQ(data(table, "#0;#0;#1;"), "");
  EXPECT_EQ(data(table, "#0;#0;#0;#1;"), "");
  EXPECT_EQ(data(table.substr(0, table.size() - 1), "#1;"), "refused");
  EXPECT_EQ(data("plain", "#1;"), "plain");
}

}  // namespace
}  // namespace playcore
