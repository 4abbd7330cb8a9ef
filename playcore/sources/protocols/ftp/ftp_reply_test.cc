/*
 * Gives hand-made replies to both port parsers: with and without parentheses, with numbers
 * missing, and with a port one above the highest.
 */
#include "playcore/sources/protocols/ftp/ftp_reply.h"

#include <gtest/gtest.h>

namespace playcore {
namespace {

using Port = std::pair<const char*, std::optional<uint16_t>>;

TEST(FtpReply, FindsThePortOfTheDataConnection) {
  // 451 and 336 leave 195 and 80 when divided by 256, hence 50000 again.
  const Port passive[] = {
      {" Well, passive (127,0,0,1,195,80).", 50000},
      {" =127,0,0,1,451,336", 50000},
      {" (127,0,0,1,195)", {}},
      {" (127,0,0,1,195,)", {}},
      {"", {}},
  };
  for (const auto& [text, port] : passive)
    EXPECT_EQ((FtpReply{227, text}.PassivePort()), port) << text;

  const Port extended[] = {
      {" Extended (|||50000|)", 50000}, {" (|||65536|)", {}}, {")", {}}, {"", {}}};
  for (const auto& [text, port] : extended) {
    EXPECT_EQ((FtpReply{229, text}.ExtendedPassivePort()), port) << text;
  }
}

}  // namespace
}  // namespace playcore
