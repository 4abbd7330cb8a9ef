#include "nettrans/diagnostics/diagnostics.h"

#include <gmock/gmock.h>
#include <zlib.h>

#include "platform/base/numbers.h"
#include "platform/base/path_service.h"

namespace zenmo_network::detail {
namespace {

class DiagnosticsTest : public testing::Test {
 protected:
  DiagnosticsTest() {
    base::PathService::Get(base::DIR_APP_DATA, &folder_);
    folder_ = folder_.Append(L"diagnostics");
    base::DeleteFile(folder_, true);
    diagnostics_.OpenLogs(folder_);
  }

  // The records of the file in hexadecimal digits; nothing when no file is written.
  std::optional<std::vector<std::string>> WriteAndRead() {
    const base::FilePath path = folder_.Append(L"network_log/net_connectivity.dat");
    base::DeleteFile(path);
    diagnostics_.WriteConnectivityFile({});
    std::string file;
    if (!base::ReadFileToString(path, &file)) return std::nullopt;
    std::memcpy(&header_, file.data(), sizeof(header_));
    std::vector<Bytef> bytes(header_.record_count * 32);
    uLongf size = bytes.size();
    EXPECT_EQ(
        uncompress(bytes.data(), &size, reinterpret_cast<Bytef*>(&file[32]), file.size() - 32),
        Z_OK);
    std::vector<std::string> records;
    for (size_t at = 0; at < size; at += 32) records.push_back(base::HexEncode(&bytes[at], 32));
    return records;
  }

  static RecvPackage Message(uint8_t word, uint8_t protocol, int32_t http_status = 0) {
    return {.socket = {0x0100007F, 0x1234},
            .protocolVer = protocol,
            .httpVerb = http_status ? 3 : 0,
            .httpResponseCode = http_status,
            .buffer = {word, 0}};
  }

  base::FilePath folder_;
  Servers servers_;
  Diagnostics diagnostics_{&servers_};
  ConnectivityRecorder& recorder_ = diagnostics_.connectivity();
  ConnectivityFileHeader header_;
};

TEST_F(DiagnosticsTest, RecordsTellHowEachMessageTravelled) {
  const uint8_t payload[] = {0xFE, 0xFF, 0};
  CommandPackage package{.serial = 9,
                         .commandTag = 3,
                         .data = payload,
                         .audience = CommandPackage::kNobody,
                         .sendType = kByHttp,
                         .destServer = {0x0200007F, 80}};
  recorder_.AddSendRecord(package);
  package.data = package.data.first(2);
  for (const int32_t status : {204, 400, 404}) {
    recorder_.AddReplyRecord(Message(1, 1, status), package);
  }
  recorder_.AddIncomingRecord(Message(7, 100));

  for (const uint8_t word : {6, 42, 50, 51, 52, 253})
    recorder_.AddIncomingRecord(Message(word, 100));
  for (const uint8_t protocol : {0, 0xFF}) recorder_.AddIncomingRecord(Message(7, protocol));
  package.urlRequest.emplace();
  recorder_.AddSendRecord(package);
  recorder_.AddReplyRecord(Message(1, 1), package);

  // clang-format off
  EXPECT_THAT(WriteAndRead().value(), testing::ElementsAre(
      // serial          word       tag        flags      status port   address    time
      "0900000000000000" "FEFFFFFF" "03000000" "00010100" "0000" "5000" "7F000002" "00000000",
      "0900000000000000" "03000000" "03000000" "01000100" "CC00" "3412" "7F000001" "00000000",
      "0900000000000000" "03000000" "03000000" "01000104" "9001" "3412" "7F000001" "00000000",
      "0900000000000000" "03000000" "03000000" "01000101" "9401" "3412" "7F000001" "00000000",
      "0000000000000000" "07000000" "00000000" "01010000" "0000" "3412" "7F000001" "00000000"));
  // clang-format on
}

TEST_F(DiagnosticsTest, WritingSwitchesTheRecordingOff) {
  EXPECT_FALSE(WriteAndRead()) << "no records";
  recorder_.AddIncomingRecord(Message(7, 100));
  recorder_.SetCheckConnectivity(true);
  EXPECT_FALSE(WriteAndRead()) << "it was off all the same";

  recorder_.SetCheckConnectivity(true);
  recorder_.AddIncomingRecord(Message(7, 100));
  recorder_.SetCheckConnectivity(false);
  EXPECT_FALSE(WriteAndRead());

  recorder_.SetCheckConnectivity(true);
  servers_.SetServerTime(0x01020300);
  recorder_.AddIncomingRecord(Message(8, 100));
  EXPECT_THAT(WriteAndRead().value(),
              testing::ElementsAre(testing::MatchesRegex("0{16}08.*030201")));
  EXPECT_NEAR(header_.check_time, base::Time::Now().ToTimeT(), 60);
}

TEST_F(DiagnosticsTest, KeepsTheFirstRecordsAndTheNewestTargets) {
  for (uint32_t i = 1; i <= 70'000; ++i) {
    const CommandPackage package{.serial = i, .commandID = 1, .tryNumber = 1, .destServer = {i, 1}};
    diagnostics_.RecordSend(package);
    diagnostics_.unanswered().NoteUnansweredTarget(package);
  }
  const std::vector<std::string> records = WriteAndRead().value();
  EXPECT_EQ(records.size(), 65'536u);
  EXPECT_THAT(records.back(), testing::StartsWith("00000100"));
  const std::vector<UnansweredTarget> targets = diagnostics_.unanswered().GetUnansweredServers();
  EXPECT_EQ(targets.size(), 1000u);
  EXPECT_EQ(targets.front().address.ip, 69'001u);
}

TEST_F(DiagnosticsTest, StatisticsDontOverflow) {
  const CommandPackage package{
      .startTime = base::TimeTicks::Now() - base::TimeDelta::FromSeconds(2),
      .errorCode = zenmo::NetworkError::kReplyTooLong,
      .tryNumber = 1000};
  for (int i = 0; i < 2'200'000; ++i) {
    diagnostics_.calls().CountCall();
    diagnostics_.calls().AddResult(package);
  }
  const CallStatistics sums = diagnostics_.GetCallStatistics(1);
  EXPECT_EQ(sums.permillage, 1000);
  EXPECT_EQ(sums.callTime, INT32_MAX);
  EXPECT_EQ(sums.tryNumber, INT32_MAX);
}

}  // namespace
}  // namespace zenmo_network::detail
