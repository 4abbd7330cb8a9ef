// The P2P object, as a host meets it.
#include <thread>

#include "common/unknown.h"
#include "tests/nettrans/file_transport/transfer_objects.h"

namespace nettrans_testing {
namespace {

using testing::Each;
using testing::IsEmpty;
using namespace zenmo_p2p;

using P2PObject = TransferObjects;

struct Observer : zenmo::Implements<IP2PObserver> {
  MOCK_METHOD(void, OnTaskEvent, (const std::shared_ptr<const TaskState>&), (override));
  MOCK_METHOD(void, OnLowModeChanged, (bool), (override));
  MOCK_METHOD(void, OnSleepChanged, (bool), (override));
};

TEST_F(P2PObject, TellsItsObserverOfChangesOnly) {
  // A strict mock fails on any call without an expectation, which is how a repeated or late notice
  // would show.
  const auto observer = zenmo::Make<testing::StrictMock<Observer>>();
  testing::InSequence in_order;
  EXPECT_CALL(*observer, OnLowModeChanged(true));
  EXPECT_CALL(*observer, OnLowModeChanged(false));
  // The observer takes itself off during the call, so the change back to false goes untold.
  EXPECT_CALL(*observer, OnSleepChanged(true)).WillOnce([&] { p2p_->SetObserver(nullptr); });
  p2p_->SetObserver(observer.get());
  // The second true changes nothing and is not reported; neither is the first false below, since
  // the object starts awake.
  for (bool low : {true, true, false}) p2p_->SetLowMode(low);
  for (bool sleep : {false, true, false}) p2p_->SetSleep(sleep);
}

TEST_F(P2PObject, IsNeverReadyAndHasNoTask) {
  // Everything a host can supply follows, and still this callback must not run.
  p2p_->SetReadyCallback([] { ADD_FAILURE(); });
  const TransferConfig config;
  p2p_->SetConfig(&config);
  p2p_->SetUserInfo(1001, "token", 1, "other token", true, true);
  p2p_->SetEnabled(true);
  p2p_->SetSessionActive(true);
  p2p_->OnLocalFileChecked(kHash, L"/song.mp3", 1000, 0);
  EXPECT_FALSE(p2p_->IsReady());

  const int32_t task = p2p_->FindTaskByHash(kHash);
  EXPECT_EQ(task, -1);
  // Values that the call wouldn't produce by chance: a lookup that fails has to leave both outs as
  // they were.
  int32_t flag = 77;
  bool enabled = true;
  EXPECT_FALSE(p2p_->GetTaskFlagA(task, &flag, &enabled));
  EXPECT_EQ(flag, 77);
  EXPECT_TRUE(enabled);
  EXPECT_EQ(p2p_->GetTaskPlayStat(nullptr, kHash, 0), -1);
}

TEST_F(P2PObject, OverwritesTheOutsOfItsStatistics) {
  // Filled with nines, so that a number left unwritten shows. No call starts at indexes 1 and 2,
  // so the one given numbers[0] has to write a run of numbers and not a single one.
  int32_t numbers[6] = {9, 9, 9, 9, 9, 9};
  p2p_->GetUploadTimes(nullptr, &numbers[0]);
  p2p_->GetUploadTimeStat(0, 60, &numbers[3], &numbers[4]);
  SpeedStat speed;
  speed.queryDownUrlFailedCount = 9;
  p2p_->GetSpeedStat(&speed);
  numbers[5] = speed.queryDownUrlFailedCount;
  EXPECT_THAT(numbers, Each(0));

  // Starts with one element to show that the call replaces the contents and doesn't append to
  // them.
  std::vector<PeerUploadRecord> peers(1);
  p2p_->GetSourcesUploadData(&peers);
  EXPECT_THAT(peers, IsEmpty());
  std::vector<CloudRequestInfo> requests(1);
  p2p_->TakeCloudRequestInfos(&requests);
  EXPECT_THAT(requests, IsEmpty());
}

TEST_F(P2PObject, CountsItsLifeTimeFromTheLastReset) {
  int32_t seconds = 0;
  // Polls until a whole second has been counted, for at least 30 seconds before it gives up. The
  // upper bound of 60 below would catch a count in another unit or from another starting point.
  for (int i = 0; i < 3000 && seconds == 0; ++i) {
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
    p2p_->GetUploadTimes(&seconds, nullptr);
  }
  EXPECT_THAT(seconds, testing::AllOf(testing::Ge(1), testing::Le(60)));

  // Taken before the reset, so this span is never shorter than the one that the object counts.
  const base::TimeTicks reset = base::TimeTicks::Now();
  p2p_->ResetUploadStat();
  p2p_->GetUploadTimes(&seconds, nullptr);
  EXPECT_LE(seconds, (base::TimeTicks::Now() - reset).InSeconds());
}

}  // namespace
}  // namespace nettrans_testing
