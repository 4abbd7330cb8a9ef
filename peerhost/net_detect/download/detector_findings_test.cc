#include "peerhost/net_detect/download/detector_findings.h"

#include <gmock/gmock.h>

#include <string>
#include <vector>

#include "platform/base/numbers.h"

namespace zenmo_network::detail {
namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;

// Peers 1 and 2; a negative id ends the nine owners that the reply announces.
constexpr char kTwoOwners[] =
    "00 9000 00000000 0900 "
    "01000000 7F0000010100 00000000 "
    "02000000 7F0000010200 00000000 "
    "FFFFFFFF 07";

// Behind the command and the hash.
RecvPackage Message(std::string hex) {
  std::erase(hex, ' ');
  RecvPackage message;
  base::HexStringToBytes(std::string(36, '0') + hex, &message.buffer);
  return message;
}

class Findings : public testing::Test {
 protected:
  Findings() {
    findings_.OnLookupAsked({});
    findings_.OnLookupReply(Message(kTwoOwners));
  }

  // That the next step asks for.
  std::vector<uint32_t> Blocks() {
    std::vector<SourceRequest> requests;
    findings_.StepSources(&requests);
    std::vector<uint32_t> blocks;
    for (const SourceRequest& request : requests) {
      if (request.block) blocks.push_back(*request.block);
    }
    return blocks;
  }

  std::vector<std::string> lines_;
  DetectorFindings findings_{{}, [this](bool, const std::string& line) { lines_.push_back(line); }};
};

TEST_F(Findings, AnUnknownResultHidesNoRow) {
  EXPECT_EQ(lines_.back(), "moreResult=7");
  findings_.OnChecksumReply(Message("00000000 01000000 00C800"));
  lines_.clear();
  findings_.PrintSourceTable();
  findings_.OnChecksumReply(Message("00000000 02000000 000000"));
  EXPECT_THAT(lines_, ElementsAre(HasSubstr("==="), HasSubstr("PeerID"), HasSubstr("|       200 "),
                                  HasSubstr("NO_REPLY"), HasSubstr("===")));
}

TEST_F(Findings, ANegativeSizeIsNoneAndTheLargestDoesNotOverflow) {
  findings_.OnChecksumReply(Message("00F0FFFF 01000000 000000"));
  EXPECT_THAT(Blocks(), ElementsAre(0));
  findings_.OnChecksumReply(Message("FFFFFF7F 01000000 000000"));
  EXPECT_THAT(Blocks(), ElementsAre()) << "a second ALLOW restarts nothing";
  findings_.OnChecksumReply(Message("01000000 02000000 000000"));
  EXPECT_THAT(Blocks(), ElementsAre(0, 2097151));
}

TEST_F(Findings, TheOnlyBlockOfAFileIsItsFirstAndLast) {
  findings_.OnChecksumReply(Message("00040000 01000000 000000"));
  EXPECT_THAT(Blocks(), ElementsAre(0));
  findings_.OnBlockReply(Message("09000000 00 00000000 0004"));
  EXPECT_FALSE(findings_.has_block()) << "that came from a stranger";
  RecvPackage of_another_file = Message("01000000 00 00000000 0004");
  of_another_file.buffer[2] = 5;
  findings_.OnBlockReply(of_another_file);
  EXPECT_FALSE(findings_.has_block()) << "another host asks for that one";
  findings_.OnBlockReply(Message("01000000 00 00000000 0004"));
  EXPECT_TRUE(findings_.has_block());
  Blocks();
  findings_.PrintSourceTable();
  EXPECT_THAT(lines_, Contains(HasSubstr("FINISH")));
}

TEST(OwnersOfAFile, CountOnlyFromAServerThatWasAskedForIt) {
  const zenmo::SocketAddress asked{zenmo::StringToSockAddr("127.0.0.1"), 80};
  const struct {
    const char* what;
    zenmo::SocketAddress sender;
    bool is_relayed;
    uint8_t file;
    bool counts;
  } cases[] = {
      {"the server", asked, false, 0, true},
      {"the server, for another file", asked, false, 5, false},
      {"a stranger", {asked.ip, 81}, false, 0, false},
      {"a stranger who claims to relay the server", asked, true, 0, false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    DetectorFindings findings({}, nullptr);
    findings.OnLookupAsked(asked);
    RecvPackage message = Message(kTwoOwners);
    message.socket = c.sender;
    message.userProxy = c.is_relayed;
    message.buffer[5] = c.file;
    findings.OnLookupReply(message);
    EXPECT_EQ(findings.has_sources(), c.counts);
  }
}

}  // namespace
}  // namespace zenmo_network::detail
