// Downloads and uploads over the real core, which has no tasks and uploads nothing.
#include "tests/peerhost/transfers/transfer_tests.h"

namespace transfer {
namespace {

using testing::HasSubstr;
using testing::IsEmpty;

class RealTransfers : public testing::Test {
 protected:
  const base::TimeTicks before_ = base::TimeTicks::Now();
  ServiceProcess service_{"", "nettrans.so"};
  TestHost host_{service_.OpenSession()};
};

TEST_F(RealTransfers, CountersComeOnConnectingAndEveryTwoSeconds) {
  host_.Rest();
  for (const base::TimeDelta limit : {base::TimeDelta(), kLimit}) {
    for (const auto& [type, counters] : {std::pair{85, 3}, {86, 8}, {87, 11}}) {
      const base::DictionaryValue report = ToJson(host_.channel().Next(limit).value().text);
      EXPECT_EQ(*report.Find("type"), type);
      EXPECT_EQ(std::ranges::count_if(report, [](const auto& one) { return one.second == 0; }),
                counters);
    }
  }
  EXPECT_GE(base::TimeTicks::Now() - before_, base::TimeDelta::FromSeconds(2));
}

TEST_F(RealTransfers, NoTaskIsFound) {
  for (int type : {38, 34, 92, 100, 101, 102, 103}) host_.Send(TC{type}, AboutTask(1));
  EXPECT_THAT(host_.Rest(), testing::ElementsAre(HasSubstr(R"("exists":false)"),
                                                 AllOf(HasSubstr(R"("channelTimes":[0,0,0])"),
                                                       Not(HasSubstr("sourcesUploadData"))),
                                                 HasSubstr(R"("info":[])")));
}

TEST_F(RealTransfers, DetailsGoOnUntilTheLastObserverLeaves) {
  host_.Send(TC::kObserveTaskDetail, AboutTask(1));
  const TransportDownDetail detail = host_.AwaitDetail();
  EXPECT_EQ(detail.hash, HashOfTask(1));
  EXPECT_FALSE(detail.found);

  host_.Send(TC::kObserveTaskDetail, AboutTask(1));
  host_.Send(TC::kUnobserveTaskDetail, AboutTask(1));
  EXPECT_THAT(host_.Rest(), testing::Contains("a task's detail")) << "at once";
  EXPECT_EQ(host_.AwaitDetail().hash, HashOfTask(1));

  // The details of a period come in the order of their hashes.
  for (int i = 0; i < 2; ++i) host_.Send(TC::kUnobserveTaskDetail, AboutTask(1));
  host_.Send(TC::kObserveTaskDetail, AboutTask(2));
  host_.Rest();
  for (int i = 0; i < 2; ++i) EXPECT_EQ(host_.AwaitDetail().hash, HashOfTask(2));
}

TEST_F(RealTransfers, AnUploadFailsAndIsCounted) {
  host_.Send(CU::kEnable);
  host_.Send(CU::kAddFile, AboutTask(1, R"({"sessionID":"6","userID":7,"path":"/a.mp3"})"));
  const TestHost::Answer notice = host_.Await(CU::kUploadNotify);
  EXPECT_THAT(notice.text, HasSubstr(R"("finished":true)"));
  EXPECT_EQ(notice.Integer("result"), -2147467263);
  const std::string next = std::to_string(std::stoi(notice.String("ipcSendId")) + 1);
  TestHost::Answer counters;
  do {
    counters = host_.Await(TC::kCloudUploadStat);
  } while (std::stoi(counters.String("ipcSendId")) < std::stoi(next));
  EXPECT_EQ(counters.String("ipcSendId"), next);
  EXPECT_EQ(counters.Integer("uploadFileFailedCount"), 1);
}

}  // namespace
}  // namespace transfer
