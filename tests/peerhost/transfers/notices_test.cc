// What the core tells on its own thread, and which hosts hear of it.
#include "tests/peerhost/transfers/transfer_tests.h"

namespace transfer {
namespace {

using testing::HasSubstr;
using testing::IsEmpty;

class Notices : public testing::Test {
 protected:
  ServiceProcess service_{R"({"p2pReady":true,"tasks":3})"};
  TestHost host_{service_.OpenSession()};
  TestHost second_{service_.OpenSession()};
};

// Takes every message of a session, and checks that their numbers rise by one.
class NumberedMessages {
 public:
  explicit NumberedMessages(TestHost* host) : channel_(host->channel()) {}

  // Skips the timer's reports: 85, 86 and the 87 behind them.
  HostChannel::Received Next() {
    for (;;) {
      HostChannel::Received message = channel_.Next(kLimit).value();
      int64_t number = message.detail ? message.detail->send_id : 0;
      int type = 0;
      if (!message.detail) {
        const base::DictionaryValue json = ToJson(message.text);
        GetInt64Field(&json, "ipcSendId", &number);
        json.GetInteger("type", &type);
      }
      EXPECT_EQ(number, ++count_);
      const int previous = std::exchange(previous_type_, type);
      if (type != 85 && type != 86 && previous != 86) return message;
    }
  }

  std::string NextText() {
    base::DictionaryValue json = ToJson(Next().text);
    json.Remove("ipcSendId");
    return ToText(json);
  }

 private:
  HostChannel& channel_;
  int64_t count_ = 0;
  int previous_type_ = 0;
};

TEST_F(Notices, EachEventOfATaskGivesItsInformationAndItsDetail) {
  NumberedMessages sessions[] = {NumberedMessages(&host_), NumberedMessages(&second_)};
  for (TestHost* host : {&host_, &second_}) host->Send(CC::kGreeting);
  for (NumberedMessages& messages : sessions) ASSERT_EQ(messages.NextText(), R"({"type":8})");

  service_.Raise(R"({"taskEvents":{"count":10000}})");
  for (NumberedMessages& messages : sessions) {
    for (int event = 0; event < 10'000 && !HasFailure(); ++event) {
      const int task = 1 + event % 3;
      const char* const last_byte[] = {"0F", "10", "11"};
      EXPECT_EQ(messages.NextText(),
                R"({"info":[{"downType":3,"fileID":)" + std::to_string(100 + task) +
                    R"(,"fileName":"歌 🎵.mp3","fileSize":"5000000000","hash":")" +
                    kHex.substr(0, 30) + last_byte[task - 1] + R"(","status":4}],"type":6})");
      const TransportDownDetail detail = messages.Next().detail.value();
      EXPECT_TRUE(detail.found && detail.hash == HashOfTask(task));
      EXPECT_EQ(detail.state.status, event);
    }
  }
}

TEST(TaskEvent, OfAnEngineThatIsNotReadyGivesOnlyTheDetail) {
  ServiceProcess service(R"({"tasks":1})");
  TestHost host(service.OpenSession());
  host.Rest();
  service.Raise(R"({"taskEvents":{"count":1}})");
  EXPECT_TRUE(host.AwaitDetail().found);
  EXPECT_THAT(host.Rest(), IsEmpty());
}

TEST_F(Notices, AnObservedTaskHasItsStateInTheDetail) {
  host_.Send(TC::kObserveTaskDetail, AboutTask(2));
  const TransportDownDetail detail = host_.AwaitDetail();
  EXPECT_TRUE(detail.found);
  EXPECT_EQ(detail.state.hash, HashOfTask(2));
  EXPECT_EQ(detail.state.fileName, L"歌 🎵.mp3");
  EXPECT_EQ(detail.state.fileSize, 5'000'000'000);
  EXPECT_THAT(second_.Rest(), IsEmpty());
}

TEST(TaskDetail, HasTheLayoutThatHostsAreTold) {
  const IPC::Message message =
      WriteTransportDownDetail({7, HashOfTask(1), true, {HashOfTask(1), L"歌", 1, 2, 3, 4}});
  EXPECT_EQ(base::HexEncode(message.payload().data(), message.payload().size()),
            "0700000000000000" + kHex + "01000000" + kHex +
                "010000004C6B0000"
                "01000000"
                "0200000000000000"
                "03000000"
                "04000000");
}

TEST_F(Notices, HostsThatObserveLocalFilesTellWhereOneLies) {
  service_.Raise(R"({"locate":{"task":1}})");
  service_.AwaitCoreLog("OnLocalFileChecked " + kHex + R"( "" 0 0)");

  for (TestHost* host : {&host_, &second_}) {
    host->Send(TC::kObserveLocalFiles, R"({"observe":true})");
    EXPECT_THAT(host->Rest(), IsEmpty());
  }
  const size_t logged = service_.CoreLog().size();
  service_.Raise(R"({"locate":{"task":1}})");
  for (TestHost* host : {&host_, &second_}) {
    EXPECT_EQ(host->Await(TC::kLocalFileCheck).text, R"({"hash":")" + kBase64 + R"(","type":54})");
  }
  host_.Send(TC::kLocalFileCheck, AboutTask(1, R"({"exists":true,"path":"/歌","size":9})"));
  host_.Rest();
  EXPECT_EQ(service_.CoreLog().substr(logged), "OnLocalFileChecked " + kHex + " \"/歌\" 9 0\n");
}

TEST_F(Notices, UploadsAreToldToTheHostsThatEnabledThem) {
  NumberedMessages messages(&host_);
  host_.Send(CU::kEnable);
  service_.AwaitCoreLog("Enable");
  service_.Raise(R"({"upload":{"sent":6,"paused":true}})");
  service_.Raise(R"({"upload":{"sent":7,"finished":true}})");
  const auto step = [](const std::string& finished, const std::string& paused, const char* sent) {
    return R"({"error":"错","estimatedTime":5,"fileSize":3,"finished":)" + finished +
           R"(,"hash":")" + kBase64 + R"(","paused":)" + paused + R"(,"result":2,"sentSize":)" +
           sent + R"(,"sessionID":"5000000000","speed":4,"type":7,"userID":1})";
  };
  EXPECT_EQ(messages.NextText(), step("false", "true", "6"));
  EXPECT_EQ(messages.NextText(), step("true", "false", "7"));
  EXPECT_THAT(messages.NextText(), HasSubstr(R"("type":87)"));

  host_.Send(CU::kDisable, R"({"sessionID":"-1"})");
  service_.AwaitCoreLog("CancelAll");
  service_.Raise(R"({"upload":{"finished":true}})");
  service_.Raise(R"({"fileInfo":{}})");
  const std::string file_info =
      R"({"error":"错","flashURL":"flash","hash":")" + kBase64 +
      R"(","htmlCode":"html","result":2,"serialID":"5000000000","type":74,"userID":1})";
  EXPECT_EQ(messages.NextText(), file_info);
  EXPECT_EQ(NumberedMessages(&second_).NextText(), file_info);
}

}  // namespace
}  // namespace transfer
