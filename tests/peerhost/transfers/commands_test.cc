// What each command asks of the core, and what it answers.
#include <signal.h>

#include "platform/base/strings.h"
#include "tests/peerhost/transfers/transfer_tests.h"

namespace transfer {
namespace {

using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

struct Exchange {
  MessageId id;
  std::string members;
  std::string calls = {};
  std::vector<std::string> answers = {};
};

class Commands : public testing::Test {
 protected:
  Commands() { CallsFor(TC::kReply, "{}"); }

  std::string CallsFor(MessageId id, const std::string& members) {
    const size_t before = service_.CoreLog().size();
    host_.Send(id, members);
    answers_ = host_.Rest();
    return base::TrimWhitespace(service_.CoreLog().substr(before));
  }

  void Expect(const std::vector<Exchange>& exchanges) {
    for (const Exchange& exchange : exchanges) {
      SCOPED_TRACE(std::to_string(exchange.id.type) + " " + exchange.members);
      EXPECT_EQ(CallsFor(exchange.id, exchange.members), exchange.calls);
      EXPECT_EQ(answers_, exchange.answers);
    }
  }

  // As the core got it.
  base::DictionaryValue Configure(const std::string& members) {
    const auto lines = base::SplitString(CallsFor(TC::kTransferConfig, members), '\n');
    EXPECT_THAT(lines, ElementsAre(testing::StartsWith("SetConfig {"), "SetSessionActive 1"));
    return ToJson(lines.at(0).substr(lines[0].find('{')));
  }

  ServiceProcess service_{R"({"p2pReady":true,"tasks":2})"};
  TestHost host_{service_.OpenSession()};
  std::vector<std::string> answers_;
};

// The first 15 bytes of task 1's hash.
constexpr char kShortHash[] = R"({"serialID":"5","sessionID":"5","hash":"AAECAwQFBgcICQoLDA0O"})";

TEST_F(Commands, EachKeyOfTheConfigurationFillsItsField) {
  const base::DictionaryValue defaults = Configure("{}");
  ASSERT_EQ(defaults.size(), 101u);
  base::DictionaryValue all;
  std::vector<std::string> flags;
  int number = 100;
  for (const auto& [key, value] : defaults) {
    if (bool flag; value.GetAsBoolean(&flag)) {
      flags.push_back(key);
      all.SetBoolean(key, false);
    } else if (std::string text; value.GetAsString(&text)) {
      all.SetString(key, "歌" + key);
    } else {
      all.SetInteger(key, key == "speedMode" ? 2 : ++number);
    }
  }
  for (const std::string& flag : flags) {
    all.SetBoolean(flag, true);
    EXPECT_EQ(ToText(Configure(ToText(all))), ToText(all));
    all.SetBoolean(flag, false);
  }
}

TEST_F(Commands, EveryConfigurationStartsFromTheDefaults) {
  Configure(R"({"maxSource":9,"vipPlayingAccelerate":false,"cloudBufferAddress":"a"})");
  base::DictionaryValue set;
  for (const auto& [key, value] : Configure(R"({"speedMode":3,"maxUpBand":-1,"maxDownBand":5.0,
                                               "defaultISP":258,"channelID":70000,"isNetbar":1})")) {
    if (value != 0 && value != false && value != "") set.Set(key, value);
  }
  EXPECT_EQ(ToText(set), R"({"channelID":70000,"defaultISP":2,"maxUpBand":-1,)"
                         R"("next_buffer_percent_for_stop":100,"vipDownloadAccelerate":true,)"
                         R"("vipDownloadAccelerateConfig":true,"vipPlayingAccelerate":true})");
}

TEST_F(Commands, SteerTheTasks) {
  Expect({
      {TC::kNextPlaying, AboutTask(2), "SetNextPlayingTask 2 1"},
      {TC::kNextPlaying, R"({"nextPlaying":false})", "SetNextPlayingTask -1 0"},
      {TC::kNextPlaying, kShortHash, "SetNextPlayingTask -1 1"},
      {TC::kLowMode, R"({"low":true})", "SetLowMode 1"},
      {TC::kLowMode, "{}", "SetLowMode 0"},
      {TC::kSleep, R"({"sleep":true})", "SetSleep 1"},
      {TC::kTransferMode, R"({"mode":2})", "SetMode 2"},
      {TC::kTransferMode, R"({"mode":7})", "SetMode 0"},
      {TC::kTaskFlagA,
       AboutTask(1),
       "",
       {R"({"enabled":false,"exists":true,"flag":7,"serialID":"5","type":74})"}},
      {TC::kTaskFlagB,
       AboutTask(1),
       "",
       {R"({"enabled":true,"exists":true,"flag":8,"serialID":"5","type":74})"}},
      {TC::kTaskFlagB,
       AboutTask(3),
       "",
       {R"({"enabled":false,"exists":false,"flag":0,"serialID":"5","type":74})"}},
      {TC::kTaskFlagA, R"({"hash":")" + kBase64 + "\"}"},
      {TC::kTaskDownloadedKB,
       AboutTask(1),
       "",
       {R"({"downKBCdn":4,"downKBP2p":3,"serialID":"5","type":74})"}},
      {TC::kLocalFileCheck, AboutTask(1, R"({"path":"/a","size":1})"),
       "OnLocalFileChecked " + kHex + R"( "" 0 0)"},
      {TC::kCloudRequestInfos, "{}"},
      {TC::kCloudRequestInfos,
       R"({"serialID":"5"})",
       "",
       {R"({"info":[],"serialID":"5","type":74})"}},
      {kP2PTestControl, R"({"commandID":0,"isp":[1,2,300]})"},
  });
}

TEST_F(Commands, ThatNeedAWholeHashAreDroppedWithoutIt) {
  for (MessageId id : std::vector<MessageId>{TC{38}, TC{39}, TC{40}, TC{41}, TC{54}, TC{55}, TC{56},
                                             CU{57}, CU{58}, CU{59}, CU{61}, CU{63}}) {
    Expect({{id, kShortHash}});
  }
}

TEST_F(Commands, LimitAndReportWhatPeersGet) {
  Expect({
      {TC::kUploadBandLimit, R"({"maxUpBand":-1})", "SetUploadLimit -1"},
      {TC::kUploadBandLimit, "{}", "SetUploadLimit 0"},
      {TC::kUploadChannelCount, R"({"uploadChannel":3})", "SetUploadChannel 3"},
      {TC::kUploadStatistics, "{}"},
      {TC::kUploadStatistics,
       R"({"serialID":"5"})",
       "ResetUploadStat",
       {R"({"channelTimes":[2,3,4],"checksumHtml5Count":7,"lifeTime":1,"serialID":"5",)"
        R"("sourcesUploadData":[{"peerIP":8,"speed":9},{"peerIP":10,"speed":11}],)"
        R"("totalUploadTime":5,"type":74,"uploadTotalKBytes":6})"}},
  });
}

TEST_F(Commands, DriveTheUploader) {
  const std::string file = AboutTask(1, R"({"sessionID":"5000000000"})");
  const std::string of_file = " 5000000000 " + kHex;
  Expect({
      {CU::kEnable, R"({"sessionID":"-3"})", "Enable\nResumeSession -3"},
      {CU::kEnable, R"({"sessionID":"4"})", "ResumeSession 4"},
      {CU::kDisable, R"({"sessionID":"0"})"},
      {CU::kDisable, R"({"sessionID":"-2"})"},
      {CU::kDisable, R"({"sessionID":"5x"})"},
      {CU::kDisable, R"({"sessionID":"5"})", "PauseSession 5"},
      {CU::kDisable, R"({"sessionID":"-1"})", "CancelAll"},
      {CU::kEnable, "{}", "Enable"},
      {CU::kUploadUrls, R"({"urls":";a;;b;"})", "SetUploadUrls <><a><b><>"},
      {CU::kUploadUrls, R"({"urls":"aa; b"})", "SetUploadUrls <aa>< b>"},
      {CU::kUploadUrls, R"({"urls":""})"},
      {CU::kAddFile, AboutTask(1, R"({"sessionID":"6","path":"/歌"})")},
      {CU::kAddFile, AboutTask(1, R"({"sessionID":"6","userID":7})")},
      {CU::kAddFile, AboutTask(1, R"({"sessionID":"6","userID":7,"path":"/歌"})"),
       "AddTask 6 " + kHex + R"( "/歌" 7 0)"},
      {CU::kAddFile, AboutTask(1, R"({"sessionID":"6","userID":0,"path":""})"),
       "AddTask 6 " + kHex + R"( "" 0 0)"},
      {CU::kRemoveFile, file, "RemoveTask" + of_file},
      {CU::kPauseFile, file, "PauseTask" + of_file},
      {CU::kResumeFile, file, "ResumeTask" + of_file},
      {CU::kPauseSession, file, "PauseSession 5000000000"},
      {CU::kResumeSession, file, "ResumeSession 5000000000"},
      {CU::kResumeSession, R"({"sessionID":"0"})"},
      {CU::kQueryFileInfo, AboutTask(1, R"({"userID":7})"), "QueryUploadFileInfo 5 " + kHex + " 7"},
  });
}

TEST(EndOfASession, StopsTheTasksUnlessTheHostSaidOtherwise) {
  const struct {
    const char* stop;
    bool by_signal;
    const char* calls;
  } cases[] = {
      {nullptr, false, "SetObserver 0\nStopAllTasks\nResetTimeStat\nreleased\n"},
      {R"({"stop":true})", true, "SetObserver 0\nStopAllTasks\nResetTimeStat\nreleased\n"},
      {"{}", false, "SetObserver 0\nResetTimeStat\nreleased\n"},
  };
  for (const auto& c : cases) {
    ServiceProcess service(R"({"p2pReady":true,"tasks":2})");
    TestHost host(service.OpenSession());
    if (c.stop) host.Send(TC::kStopTasksOnClose, c.stop);
    host.Send(CU::kEnable);
    host.Rest();
    for (int i = 0; i < 20; ++i) {
      service.Raise(
          R"({"taskEvents":{"count":100},"finished":{"task":1},"upload":{},"fileInfo":{}})");
    }
    host.AwaitDetail();
    if (c.by_signal) {
      kill(service.id(), SIGTERM);
    } else {
      host.Leave();
    }
    EXPECT_EQ(service.WaitForExitCode(), 0);
    EXPECT_THAT(service.CoreLog(), EndsWith(c.calls));
  }
}

TEST(WithoutTheObjects, EveryCommandLeavesTheSessionWorking) {
  ServiceProcess service(
      R"({"results":{"CreateP2PInstance":-2147467263,"CreateUploaderInstance":-2147467263}})");
  TestHost host(service.OpenSession());
  const std::string members = AboutTask(1, R"({"sessionID":"5","userID":1,"path":"a","urls":"a"})");
  for (int type : {16, 18, 24, 25, 26, 29, 30, 34,  38,  39,  40,
                   41, 50, 53, 54, 55, 56, 92, 100, 101, 102, 103}) {
    host.Send(TC{type}, members);
  }
  for (int type : {2, 3, 31, 57, 58, 59, 60, 61, 62, 63}) host.Send(CU{type}, members);
  host.Send(kP2PTestControl);
  EXPECT_THAT(host.Rest(), IsEmpty());
  EXPECT_FALSE(host.channel().Next(base::TimeDelta())) << "no report of counters";
  host.Leave();
  EXPECT_EQ(service.WaitForExitCode(), 0);
}

}  // namespace
}  // namespace transfer
