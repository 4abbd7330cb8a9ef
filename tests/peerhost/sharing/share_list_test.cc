// Which rows are shared and announced, over a network object that only records.
#include <gmock/gmock.h>
#include <utime.h>

#include <future>

#include "peerhost/share_list/net_share_list.h"
#include "peerhost/testing/scripted_nettrans/silent_network.h"
#include "peerhost/testing/song_database.h"
#include "platform/base/files.h"
#include "platform/base/numbers.h"
#include "platform/base/thread.h"
#include "tests/peerhost/sharing/recorded_log.h"

namespace transfer {
namespace {

using testing::ElementsAre;

constexpr base::TimeDelta kPeriod = base::TimeDelta::FromMilliseconds(20);

struct Network : zenmo_network::SilentNetwork {
  int32_t GetServerCount(int32_t) override { return 1; }
  NetworkError SendCommandWithSerial(int32_t, int32_t, const void* data, int32_t length, uint64_t,
                                     int32_t, int32_t) override {
    const auto* const bytes = static_cast<const uint8_t*>(data);
    for (int at = 18; at < length; at += 25 + bytes[at + 24]) {
      announced.push_back(std::stoi(base::HexEncode(bytes + at, 16)));
    }
    LOG(INFO) << "sent";
    return NetworkError::kOk;
  }
  void AddReplyObserver(int32_t, zenmo_network::ReplyObserverFn fn, void* context) override {
    observer = [=] {
      fn(context, 136, 0, NetworkError::kOk, reinterpret_cast<const uint8_t*>("ab"), 2);
    };
    ++observers;
  }
  void RemoveReplyObserver(int32_t, zenmo_network::ReplyObserverFn, void*) override { --observers; }

  std::vector<int> announced;  // the ids, read from the hashes
  std::function<void()> observer;
  int observers = 0;
};

class ShareList : public testing::Test {
 protected:
  ShareList() {
    thread_.Start();
    Run([this] {
      list_.emplace(SharingWaits{.between_checks = kPeriod}).updater().Start(network_);
    });
  }
  ~ShareList() override { End(); }

  void End() {
    Run([this] { list_.reset(); });
  }

  // On the list's loop, behind all that is due there before the delay has passed.
  void Run(const base::Closure& task, base::TimeDelta delay = {}) {
    const auto done = std::make_shared<std::promise<void>>();
    thread_.task_runner()->PostDelayedTask(
        FROM_HERE, [&task, done] { task(), done->set_value(); }, delay);
    done->get_future().wait();
  }

  RecordedLog log_;
  const SongDatabase database_;
  const scoped_refptr<Network> network_ = zenmo::Make<Network>();
  std::optional<NetShareList> list_;
  base::Thread thread_{"listener"};
};

TEST_F(ShareList, AnnouncesOnlySongsThatAreDueAndUnchangedAndEachOnce) {
  const std::string changed = database_.MakeSong("changed.mp3");
  const std::string deleted = database_.MakeSong("deleted.mp3");
  database_.AddSongs(-5, 20, database_.MakeSong("song.mp3"));
  database_.Run(R"(
      UPDATE ShareFileItems SET LastWriteTime=0 WHERE id=2;
      UPDATE ShareFileItems SET FileSize=0 WHERE id=3;
      UPDATE ShareFileItems SET IsUpdatedMD5=0 WHERE id=4;
      UPDATE ShareFileItems SET FileName='song.mp3' WHERE id=5;
      UPDATE ShareFileItems SET MD5=substr(MD5, 3) WHERE id=6;
      UPDATE ShareFileItems SET MD5=NULL WHERE id=7;
      UPDATE ShareFileItems SET FileHashUpdateTime=strftime('%s','now')-11*3600 WHERE id=8;
      UPDATE ShareFileItems SET FileHashUpdateTime=strftime('%s','now')-12*3600 WHERE id=9;
      UPDATE ShareFileItems SET FileHashUpdateTime=9223372036854775807 WHERE id=10;
      UPDATE ShareFileItems SET FileHashUpdateTime=-9223372036854775807, BitRate=2147483647 WHERE id=11;
      UPDATE ShareFileItems SET FileName=replace(FileName, '/', '\') WHERE id=12)");
  database_.Change(13, "FileName='" + changed + "'");
  database_.Change(14, "FileName='" + deleted + "'");

  std::vector<int> listed;
  Run([&] {
    list_->set_on_loaded([&](const std::vector<ShareFile>& files) {
      for (const ShareFile& file : files) listed.push_back(file.id);
      utime(changed.c_str(), nullptr);
      unlink(deleted.c_str());
    });
    list_->OpenDatabase();
    list_->OpenDatabase();
  });
  log_.Await("sent");
  for (const char* name : {"changed.mp3", "deleted.mp3"}) database_.MakeSong(name);  // too late
  Run([] {}, kPeriod * 3);
  End();
  EXPECT_THAT(listed, ElementsAre(1, 8, 9, 10, 11, 12, 13, 14));
  EXPECT_THAT(network_->announced, ElementsAre(1, 9, 11, 12));
  EXPECT_EQ(RecordedLog::Count(log_.text(), "HashUpdater HashUpdater::Flush"), 1);
}

TEST_F(ShareList, DropsRowsThatWerePostedBeforeAReset) {
  database_.AddSongs(1, 1, database_.MakeSong("song.mp3"));
  int loads = 0;
  Run([&] {
    list_->set_on_loaded([&](const auto&) { ++loads; });
    list_->OpenDatabase();
    std::this_thread::sleep_for(std::chrono::milliseconds(200));  // either order must hold
    list_->Reset();
  });
  Run([] {}, kPeriod * 3);
  End();
  EXPECT_EQ(loads, 0);
  EXPECT_THAT(network_->announced, ElementsAre());
}

TEST_F(ShareList, MayGoWhileTheCoreIsAboutToAnswer) {
  EXPECT_EQ(network_->observers, 2);
  End();
  EXPECT_EQ(network_->observers, 0);
  network_->observer();
  EXPECT_EQ(log_.text(), "");
}

}  // namespace
}  // namespace transfer
