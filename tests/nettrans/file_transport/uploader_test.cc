// The uploader, as a host meets it.
#include <array>
#include <bit>
#include <future>
#include <set>
#include <thread>

#include "tests/nettrans/file_transport/transfer_objects.h"

namespace nettrans_testing {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using namespace zenmo_p2p;

// Sets the first byte and leaves the others zero, so hash.a[0] is enough to tell the files apart
// in a notification.
base::MD5Digest File(uint8_t number) { return {{number}}; }

// Turns each notification into a short string. The callback fills told_, last_ and threads_ on
// another thread without a lock, so a test reads them after a query was answered or after the
// uploader was released.
class Uploader : public TransferObjects {
 protected:
  void SetUp() override {
    TransferObjects::SetUp();
    // The uploader is captured as a bare pointer, because a counted reference inside its own
    // callback would keep it alive for good.
    uploader_->SetUploadNotifyCallback([this, uploader = uploader_.get()](const auto& info) {
      UploadTimeStat counters;
      uploader->GetTimeStat(&counters);
      told_.push_back(
          std::to_string(info.sessionID) + "/" + std::to_string(info.hash.a[0]) +
          (info.finished ? " failure " + std::to_string(counters.uploadFileFailedCount) : "") +
          (info.paused ? " paused" : ""));
      last_ = info;
      threads_.insert(std::this_thread::get_id());
    });
  }

  void Add(int64_t session, uint8_t file) {
    uploader_->AddTask(session, File(file), L"/missing.mp3", 1001, 0);
  }

  // The answer comes behind all notifications that are due.
  UploadFileInfo Query() {
    // The callback shares the promise, since get() can return here while set_value is still
    // finishing on the other thread.
    const auto answer = std::make_shared<std::promise<UploadFileInfo>>();
    uploader_->SetFileInfoCallback([answer](const auto& info) { answer->set_value(info); });
    uploader_->QueryUploadFileInfo(1LL << 40, kHash, 1001);
    return answer->get_future().get();
  }

  // The notifications since the last call: "session/file" and what became of it.
  std::vector<std::string> Told() {
    Query();
    return std::exchange(told_, {});
  }

  auto Counters() {
    UploadTimeStat counters;
    uploader_->GetTimeStat(&counters);
    // The cast compiles only while the struct is as large as eleven 32-bit numbers, so an added
    // counter shows up at build time.
    return std::bit_cast<std::array<int32_t, 11>>(counters);
  }

  std::vector<std::string> told_;
  UploadNotifyInfo last_;
  std::set<std::thread::id> threads_;
};

// Adding a file that is still queued changes nothing: file 1 stays paused, and file 2 fails once
// although it was added twice.
TEST_F(Uploader, FailsEachTaskOnceItMayRun) {
  Add(5, 1);
  Add(5, 2);
  uploader_->PauseTask(5, File(1));
  Add(5, 1);  // stays paused
  Add(5, 2);
  EXPECT_THAT(Told(), IsEmpty());

  EXPECT_TRUE(uploader_->Enable());
  EXPECT_THAT(Told(), ElementsAre("5/2 failure 1"));
  EXPECT_EQ(last_.userID, 1001);
  // This is 0x80004001, E_NOTIMPL, as a signed number.
  EXPECT_EQ(last_.result, -2147467263);
  EXPECT_STREQ(last_.error, L"Uploading is not supported");
  // The combined value is zero only if each of the four is zero.
  EXPECT_EQ(last_.fileSize | last_.sentSize | last_.speed | last_.estimatedTime, 0);

  uploader_->ResumeSession(5);
  EXPECT_THAT(Told(), ElementsAre("5/1 failure 2"));
  // Nothing of session 5 is left to resume, so the next notification comes from the new task
  // alone.
  uploader_->ResumeSession(5);
  Add(5, 2);  // has left the queue, and is new again
  EXPECT_THAT(Told(), ElementsAre("5/2 failure 3"));
  EXPECT_THAT(threads_, ElementsAre(testing::Ne(std::this_thread::get_id())));
}

// Pausing a session holds the tasks it has at that moment: 5/0, 5/255 and 5/3 wait, but 5/2, added
// afterwards, runs. The removed 5/3 is never told of, and resuming a task of the unknown session 7
// does nothing. The others fail in the order in which they were added.
TEST_F(Uploader, PausesTheTasksThatASessionHas) {
  for (int64_t session : {6, 5, 4}) Add(session, 0);
  Add(5, 255);
  Add(5, 3);
  uploader_->PauseSession(5);
  Add(5, 2);
  uploader_->RemoveTask(5, File(3));
  uploader_->ResumeTask(7, File(0));
  uploader_->Enable();
  EXPECT_THAT(Told(), ElementsAre("6/0 failure 1", "4/0 failure 2", "5/2 failure 3"));
  uploader_->ResumeTask(5, File(255));
  uploader_->ResumeSession(4);
  EXPECT_THAT(Told(), ElementsAre("5/255 failure 4"));
  uploader_->ResumeSession(5);
  EXPECT_THAT(Told(), ElementsAre("5/0 failure 5"));
}

// Cancelling tells of each waiting task as paused, whether it was paused before or not, and
// forgets it, so neither Enable nor ResumeSession brings one back.
TEST_F(Uploader, CancelsWhatWaitsAndSwitchesOff) {
  for (uint8_t file : {3, 1, 2}) Add(5, file);
  uploader_->PauseTask(5, File(1));
  uploader_->CancelAll();
  EXPECT_THAT(Told(), ElementsAre("5/3 paused", "5/1 paused", "5/2 paused"));
  EXPECT_EQ(last_.result, 0);
  EXPECT_STREQ(last_.error, L"");
  uploader_->Enable();
  uploader_->ResumeSession(5);
  EXPECT_THAT(Told(), IsEmpty());

  // Cancelling also undoes the Enable above: the task added next waits until the uploader is
  // enabled again.
  uploader_->CancelAll();
  Add(5, 4);
  EXPECT_THAT(Told(), IsEmpty());
  uploader_->Enable();
  EXPECT_THAT(Told(), ElementsAre("5/4 failure 1"));
}

TEST_F(Uploader, AnswersAQueryWhileItIsOffAndCountsTheFailures) {
  const UploadFileInfo info = Query();
  EXPECT_EQ(info.serialID, 1LL << 40);
  EXPECT_EQ(info.userID, 1001);
  EXPECT_EQ(info.hash, kHash);
  EXPECT_EQ(info.result, E_NOTIMPL);
  EXPECT_EQ(info.error, L"Uploading is not supported");
  EXPECT_EQ(info.htmlCode + info.flashURL, "");

  uploader_->SetUploadNotifyCallback(nullptr);
  uploader_->Enable();
  Add(5, 1);
  EXPECT_THAT(Told(), IsEmpty());
  // The 1 matches the one task, counted although no callback was set. Each 2 matches the two
  // queries so far, the one at the top and the one inside Told().
  EXPECT_THAT(Counters(), ElementsAre(0, 1, 0, 0, 0, 0, 2, 2, 0, 0, 0));
  uploader_->ResetTimeStat();
  EXPECT_THAT(Counters(), testing::Each(0));
}

TEST_F(Uploader, TellsAllThatIsDueBeforeItsLastReleaseReturns) {
  uploader_->Enable();
  {
    std::vector<std::jthread> hosts;
    for (int64_t session : {1, 2, 3, 4}) {
      hosts.emplace_back([this, session] {
        for (uint8_t file = 0; file < 250; ++file) Add(session, file);
      });
    }
  }
  // The inner block has joined the four threads, so all 4 * 250 = 1000 tasks are added by now. No
  // query is needed before reading told_, because the release itself has to wait for the
  // notifications.
  uploader_ = nullptr;
  EXPECT_EQ(told_.size(), 1000u);
  EXPECT_EQ(threads_.size(), 1u);
}

// Each notification adds its task again, so the queue never runs dry by itself, and the release
// has to return all the same.
TEST_F(Uploader, EndsWhileACallbackKeepsRetrying) {
  const auto tries = std::make_shared<std::atomic<int>>();
  uploader_->SetUploadNotifyCallback([tries, uploader = uploader_.get()](const auto& info) {
    uploader->AddTask(info.sessionID, info.hash, L"/missing.mp3", info.userID, 0);
    ++*tries;
  });
  uploader_->Enable();
  Add(5, 1);
  while (*tries < 10) std::this_thread::yield();
  uploader_ = nullptr;
  // A count of 1 shows that the callback, which held the other reference, has been destroyed.
  EXPECT_EQ(tries.use_count(), 1);
}

}  // namespace
}  // namespace nettrans_testing
