// What statistics, logs and records tell of commands that really travelled.
#include <gmock/gmock.h>
#include <zlib.h>

#include <filesystem>
#include <future>

#include "nettrans/testing/text_bytes.h"
#include "platform/base/files.h"
#include "platform/base/strings.h"
#include "tests/nettrans/network_host.h"
#include "tests/support/servers/scripted_server.h"

namespace nettrans_testing {
namespace {

namespace fs = std::filesystem;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;
using zenmo::NetworkError;
using zenmo_network::CallStatistics;

// It begins with 1A 00, which is 26 in little-endian order, the number under which the dumps show
// it.
const std::string kPayload = TextFromHex("1A00010203");

Bytes Echo(const CommandServer::Request& request) { return request.payload; }

class CommandDiagnostics : public testing::Test {
 protected:
  // Whatever an earlier test left is deleted, since a log file that already exists asks the core
  // to write that log.
  CommandDiagnostics() {
    base::DeleteFile(WorkFolder("diagnosed"), true);
    base::CreateDirectory(PathOf(""));
  }

  static base::FilePath PathOf(const std::string& name) {
    return WorkFolder("diagnosed/network_log/" + name);
  }
  // Most logs are read after host_.reset(), because the core may hold back lines until it is
  // destroyed.
  static std::string Read(const std::string& name) {
    std::string bytes;
    EXPECT_TRUE(base::ReadFileToString(PathOf(name), &bytes)) << name;
    return bytes;
  }

  void Start(const ServiceLists& services) { host_.emplace("diagnosed", services).Start(); }
  INetwork* network() const { return host_->network.get(); }
  // The length goes in as the room in the buffer, which is ample for an echo of the five bytes.
  NetworkError SendAndWait(int32_t command_id, int32_t timeout_ms = -1) {
    char reply[16];
    int32_t length = sizeof(reply);
    return network()->SendCommandAndWait(0, command_id, kPayload.data(), 5, reply, &length,
                                         timeout_ms);
  }
  // Count, success, permillage and tries.
  std::vector<int32_t> TakeStatistics() {
    network()->GetCallStatistics(&statistics_);
    return {statistics_.callCount, statistics_.callSuccess, statistics_.permillage,
            statistics_.tryNumber};
  }

  CallStatistics statistics_;
  // Optional, so that a test can destroy the core before it reads the files.
  std::optional<NetworkHost> host_;
};

TEST_F(CommandDiagnostics, TellOfFourCommandsOfWhichOneIsUnanswered) {
  CommandServer server([](const CommandServer::Request& request) {
    // The upper half of a serial counts the commands. The first command here has 2 and stays
    // unanswered on every try, the other three have 3 to 5.
    return request.message.serial >> 32 == 2 ? Bytes() : request.payload;
  });
  // The empty files ask for the logs. The .bin file is only such a request: the dump itself is
  // read from CommandIDPackgeLog.txt below.
  for (const char* name : {"communicateLog.txt", "qualityLog.txt", "CommandIDPackgeLog.bin"}) {
    base::ReplaceFile(PathOf(name), "");
  }
  base::ReplaceFile(PathOf("CommandIDPackgeList.txt"), "3");
  Start(OneService(8, {{server.item()}}));
  network()->SetClientVersion(1010);
  EXPECT_EQ(SendAndWait(3), NetworkError::kTimedOut);
  for (int i = 0; i < 3; ++i) EXPECT_EQ(SendAndWait(3), NetworkError::kOk);

  // Three of four make 3 * 1000 / 4 = 750. There are more tries than commands because the
  // unanswered one is sent again.
  EXPECT_THAT(TakeStatistics(), testing::ElementsAre(4, 3, 750, 5));
  const int32_t call_time = statistics_.callTime;
  EXPECT_GE(call_time, 6000);
  EXPECT_THAT(TakeStatistics(), testing::Each(0));
  EXPECT_EQ(statistics_.callTime, 0);
  EXPECT_EQ(statistics_.connType, 1);
  // Each of the two takings has written a line. Time and tries are averages there, 5 / 4 being cut
  // to 1, and a taking without commands gives zeros.
  EXPECT_EQ(
      Read("qualityLog.txt"),
      "quality:|count:4|success:3|permillage:750|time:" + std::to_string(call_time / 4) +
          "|tryNumber:1|type:1|loadResult:0\r\n"
          "quality:|count:0|success:0|permillage:0|time:0|tryNumber:0|type:1|loadResult:0\r\n");

  network()->Stop();
  network()->SetUserInfo({1001, 0, 0x04030201, 0x0605});
  network()->WriteConnectivityFile();
  const std::string file = Read("net_connectivity.dat");
  // The header shows numbers set above in little-endian order: F2 03 is the version 1010, E9 03
  // the user 1001, and 20 00 is 32, the length of the header itself. The compressed records begin
  // right behind it.
  ASSERT_THAT(file, StartsWith("zmcc" + TextFromHex("F2030000"
                                                    "0000000000000000"
                                                    "E9030000"
                                                    "01020304"
                                                    "0506"
                                                    "2000"
                                                    "08000000")));
  std::string records(1000, '\0');
  // Goes in as the room for the records and comes out as their real length.
  uLongf size = records.size();
  EXPECT_EQ(uncompress(reinterpret_cast<Bytef*>(records.data()), &size,
                       reinterpret_cast<const Bytef*>(&file[32]), file.size() - 32),
            Z_OK);
  EXPECT_EQ(size, 256u);
  EXPECT_THAT(records, StartsWith(TextFromHex("E9030000020000001A00000003000000")));

  host_.reset();
  EXPECT_THAT(Read("CommandIDPackgeLog.txt"),
              StartsWith("CommunicateWithServer:3,0.0.0.0,1A00010203\r\n"));
  EXPECT_EQ(fs::status(PathOf("CommandIDPackgeLog.txt").AsUTF8()).permissions(), fs::perms(0600));
  const std::string address = "127.0.0.1:" + std::to_string(server.port());
  // The serial is 5 * 4294967296 + 1001, so this is the last of the four commands, which was
  // answered at its first try.
  const std::string last =
      "|serial:21474837481|filterID:0|commandID:3|url:|destIsServer:1|destServer:" + address +
      "|sid:0|proxy:0.0.0.0:0|errorCode:0|responseCode:0|tryNumber:1";
  const std::string log = Read("communicateLog.txt");
  EXPECT_THAT(log, HasSubstr("\nsendPackage:" + last + "|sendType:0x70000003\r\n"));
  EXPECT_THAT(log,
              HasSubstr("\ncommand:" + last + "|callTime:" + std::to_string(call_time) + "\r\n"));
  EXPECT_THAT(log, HasSubstr("\nrecvPackage:|serial:21474837481|socket:" + address +
                             "|protocolVer:" + std::to_string(zenmo_network::detail::kCrc32Frame) +
                             "|httpVerb:0|httpVersion:0|httpResponseCode:0|sessionID:0"
                             "|proxy:0.0.0.0:0|userProxy:0|validPackage:1\r\n"));
}

TEST_F(CommandDiagnostics, CountCommandsWithACompletionAndMakeNoLogUnasked) {
  CommandServer echo(Echo);
  CommandServer silent;
  const test::ScriptedServer web(test::HttpAnswer(200, ""));
  ServiceLists lists = OneService(8, {{echo.item()}});
  // Command 3 goes to the echo by service 8, and command 5 to the silent server by service 7.
  lists.merge(OneService(7, {{silent.item()}}));
  host_.emplace("diagnosed", lists);
  EXPECT_EQ(SendAndWait(3), NetworkError::kNotRunning);
  host_->Start();

  std::atomic<int> ended{0};
  // It takes any arguments, as the callbacks of these calls differ. They use a local counter, so
  // the test must see all four before it returns.
  const auto count = [&](auto...) { ++ended; };
  network()->SendCommand(0, 3, network()->NewSerialID(), "\3\0", 2, -1, count);
  network()->SendCommand(0, 5, network()->NewSerialID(), "\5\0", 2, 100, count);
  network()->NonblockingHttpWithHostPort(web.port(), false, false, network()->NewSerialID(), "\3\0",
                                         2, -1, "127.0.0.1", count);
  network()->NonblockingHttpGet(web.Url(), {}, -1, count);
  WaitUntil([&] { return ended == 4; });
  // Five calls were made, with the one refused before the start, but only three are counted. One
  // of them succeeded, and 1000 / 3 is cut to 333.
  EXPECT_THAT(TakeStatistics(), testing::ElementsAre(3, 1, 333, 1));
  host_.reset();
  // No log file existed at the start, so none may have been made.
  EXPECT_TRUE(fs::is_empty(PathOf("").AsUTF8()));
}

TEST_F(CommandDiagnostics, LogAUrlWithoutItsLogin) {
  const test::ScriptedServer web(test::HttpAnswer(200, ""));
  // The %s must appear in the log as it is, which fails if the URL is ever used as a format.
  const std::string place = "127.0.0.1:" + std::to_string(web.port()) + "/a%s";
  base::ReplaceFile(PathOf("communicateLog.txt"), "");
  Start({});
  std::promise<void> ended;
  network()->NonblockingHttpGet("http://user:secret@" + place, {}, -1,
                                [&](auto...) { ended.set_value(); });
  ended.get_future().wait();
  host_.reset();
  EXPECT_THAT(Read("communicateLog.txt"), HasSubstr("|url:http://" + place + "|destIsServer:0|"));
  EXPECT_THAT(Read("communicateLog.txt"), Not(HasSubstr("secret")));
}

TEST_F(CommandDiagnostics, DumpPostsAndMessagesOnceTheListNamesThem) {
  CommandServer peer(Echo, CommandServer::kForget);
  base::ReplaceFile(PathOf("CommandIDPackgeLog.bin"), "");
  Start({});
  // Written after the start, so the running core has to pick it up. The line without a number is
  // passed over, and the blank before 26 and the words after it do no harm.
  base::ReplaceFile(PathOf("CommandIDPackgeList.txt"), "x\r\n 26 is the one\r\n");
  // Each is large enough to be written at once.
  const std::string large = kPayload + std::string(20'000, 'x');
  // It begins with 1B, that is 27, but is posted with 26 as well. As it must not appear in the
  // dump, the list is matched against the data and not against the argument.
  const std::string other = "\x1B" + large.substr(1);
  base::TimeTicks next;
  WaitUntil([&] {
    // Sends a pair every 200 ms at most, however often the condition is polled. The first pair
    // goes at once, as next starts at zero.
    if (base::TimeTicks::Now() < next) return false;
    next = base::TimeTicks::Now() + base::TimeDelta::FromMilliseconds(200);
    for (const std::string& data : {other, large}) {
      network()->Post(26, peer.address().ip, peer.port(), 0, data.data(), data.size(), 0, nullptr,
                      true);
    }
    return Read("CommandIDPackgeLog.txt").find("NotifyCommandIDReply") != std::string::npos;
  });
  host_.reset();
  // The set folds the repeated rounds into one entry for each kind of line. Every line is cut at
  // 7878, the hex of the first two x, which leaves the five bytes of the payload.
  std::set<std::string> beginnings;
  for (const std::string& line : base::SplitString(Read("CommandIDPackgeLog.txt"), '\n')) {
    if (!line.empty()) beginnings.insert(line.substr(0, line.find("7878")));
  }
  EXPECT_THAT(beginnings, testing::ElementsAre("NotifyCommandIDReply:26,1A00010203",
                                               "NotifyReceiverByCommandID:26,1A00010203",
                                               "Post:26,127.0.0.1,1A00010203"));
}

std::string Target(int connect_type, uint16_t port) {
  return base::StringPrintf(R"({"connectType":%d,"ip":16777343,"port":%d})", connect_type, port);
}

TEST_F(CommandDiagnostics, ListASilentServerOfCommand1ForEachTry) {
  CommandServer silent;
  Start(OneService(2, {{silent.item()}}));
  EXPECT_EQ(SendAndWait(2, 100), NetworkError::kTimedOut);
  EXPECT_EQ(network()->GetUnansweredServers(), "[]\n");
  // Within 4000 ms the command is sent twice, and each try adds the server once more. The timeout
  // of command 2 before it has added nothing.
  EXPECT_EQ(SendAndWait(1, 4000), NetworkError::kTimedOut);
  const std::string target = Target(0, silent.port());
  EXPECT_EQ(network()->GetUnansweredServers(), '[' + target + ',' + target + "]\n");
}

TEST_F(CommandDiagnostics, ListTheServerThatWasLeftAndNotTheOneThatAnswered) {
  CommandServer silent;
  CommandServer echo(Echo);
  const test::ReservedPort dead;
  // The first group fails by both of its ports before the second group answers. The list keeps
  // that order, with two tries on the silent port and one on the dead one.
  Start(OneService(2, {{{"127.0.0.1", "", silent.port(), dead.number()}}, {echo.item()}}));
  EXPECT_EQ(SendAndWait(1), NetworkError::kOk);
  const std::string by_udp = Target(0, silent.port());
  EXPECT_EQ(network()->GetUnansweredServers(),
            '[' + by_udp + ',' + by_udp + ',' + Target(1, dead.number()) + "]\n");
}

}  // namespace
}  // namespace nettrans_testing
