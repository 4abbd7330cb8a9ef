// What servers get once the host has left: the handler in this process, over the real core.
#include <gmock/gmock.h>
#include <sys/stat.h>
#include <unistd.h>

#include <set>

#include "common/data_folder.h"
#include "common/little_endian.h"
#include "nettrans/testing/command_server.h"
#include "nettrans/testing/servers_file.h"
#include "peerhost/include/service_names.h"
#include "peerhost/service/transfer_handler.h"
#include "peerhost/testing/song_database.h"
#include "peerhost/testing/test_host.h"
#include "platform/base/files.h"
#include "platform/base/numbers.h"
#include "tests/peerhost/sharing/recorded_log.h"
#include "tests/support/servers/reserved_port.h"

namespace transfer {
namespace {

using base::TimeDelta;
using nettrans_testing::Bytes;
using nettrans_testing::CommandServer;
using testing::HasSubstr;
using testing::Not;

constexpr int kServiceOfCommand46 = 18;
constexpr TimeDelta kBrief = TimeDelta::FromMilliseconds(20);

// The answer repeats the batch id from bytes 8 to 11 and adds a single 32-bit value, 1, however
// many songs the batch holds. The request must have at least 12 bytes.
Bytes Acknowledge(const CommandServer::Request& request) {
  const Bytes& batch = request.payload;
  return {0x88, 0, batch[8], batch[9], batch[10], batch[11], 1, 0, 0, 0};
}

// The id lies in bytes 8 to 11, lowest byte first, so 01 04 00 00 is 1025.
int32_t BatchId(const CommandServer::Request& request) {
  return zenmo::ReadLittleEndian<int32_t>(&request.payload[8]);
}

// Visit brings up the handler with a real core and lets one host come and go. The songs in
// database_ are then announced to the CommandServers that the test wrote into the servers file,
// and the tests judge the requests that arrive there together with the lines in log_. Songs,
// servers and waits have to be set up before Visit, since the handler gets a copy of none of them
// later.
class Announcing : public testing::Test {
 protected:
  // Some tests stop the handler themselves to freeze the log, so Stop runs a second time here.
  ~Announcing() override { handler_->Stop(); }

  // A host starts the core as user 1001, and leaves.
  void Visit(const nettrans_testing::ServerGroup& servers) {
    // A failed ASSERT leaves Visit but not the test that called it, which then goes on and fails
    // at its own waits.
    ASSERT_TRUE(handler_->LoadNetworkCore());
    handler_->set_sharing_waits(waits_);
    handler_->Start();
    TestHost host(ConnectToService(kLimit));
    nettrans_testing::WriteServersFile(
        GetDataFolder(), nettrans_testing::OneService(kServiceOfCommand46, {servers}));
    host.Send(CC::kInitialise,
              R"({"userID":1001,"port":)" + std::to_string(test::ReservedPort().number()) + "}");
    // Only the first core of a process tells that its lists are there.
    for (const base::TimeTicks end = base::TimeTicks::Now() + kLimit;; usleep(2000)) {
      ASSERT_LT(base::TimeTicks::Now(), end);
      host.Send(TC::kServerInfos, R"({"serialID":"5","commandID":46})");
      // A reply that names a port shows that the server list has been loaded. Until then the
      // question is repeated every 2 ms, up to kLimit. The host leaves when it goes out of scope
      // at the end of Visit.
      if (host.Await(CC::kReply).text.find("port") != std::string::npos) break;
    }
  }

  // Opening the database gives its owner the permission to write.
  void ForbidWriting() { chmod(database_.path().AsUTF8().c_str(), 0400); }
  // ForbidWriting has to come first, or the permission is there already and the loop ends at once.
  // A failing stat ends it too, but there is no time limit.
  void AwaitOpening() {
    struct stat status;
    while (stat(database_.path().AsUTF8().c_str(), &status) == 0 && !(status.st_mode & S_IWUSR))
      usleep(2000);
  }

  // Declared first and so destroyed last, which lets it record until the handler is gone.
  RecordedLog log_;
  const SongDatabase database_;
  const std::string song_ = database_.MakeSong("歌手 - Title.mp3");
  // Visit hands these to the handler, so a test has to change them before it calls Visit.
  SharingWaits waits_{kBrief, kBrief, TimeDelta::FromMinutes(5), TimeDelta::FromMilliseconds(50)};
  const scoped_refptr<TransferHandler> handler_ = TransferHandler::Create();
};

TEST_F(Announcing, ASongGoesToTheServerOfItsHashUntilThatAnswers) {
  database_.AddSongs(1, 1, song_);
  // The bytes 0 to 15 add up to 120, and 120 % 7 is 1, so the song belongs to the server in slot 1
  // of seven.
  database_.Change(1, "MD5='000102030405060708090A0B0C0D0E0F'");
  CommandServer others;
  CommandServer second(&Acknowledge);
  nettrans_testing::ServerGroup seven(7, others.item());
  seven[1] = second.item();
  // Long enough for the answer to be in before the check for unanswered batches runs.
  waits_.between_resends = TimeDelta::FromSeconds(1);
  Visit(seven);

  const Bytes request = second.WaitForRequests(1)[0].payload;
  // 18 bytes come before the songs and each song takes 41 here: 16 of hash, 4 of size, 2 and 2, 1
  // for the length of the name, and 16 of name.
  ASSERT_EQ(request.size(), 59u);
  // Bytes 2 to 5 hold the user, E9 03 00 00 for 1001, and bytes 8 to 11 the batch id 1025.
  EXPECT_EQ(base::HexEncode(&request[0], 12), "8800E9030000521C01040000");
  // The time counts from midnight of 1 January 2000 at UTC+8, which is eight hours before
  // 946'684'800.
  EXPECT_NEAR(zenmo::ReadLittleEndian<uint32_t>(&request[12]), time(nullptr) - 946'656'000, 60);
  // After the count of 1 and the hash come the size 0x400000, the number 215, the bit rate 320 and
  // the name's length 16. The name is in GBK, where the two Chinese characters take four bytes.
  EXPECT_EQ(base::HexEncode(&request[16], 43),
            "0001000102030405060708090A0B0C0D0E0F00004000D700400110B8E8CAD6" +
                base::HexEncode(" - Title.mp3", 12));

  // From the answer on, the log may show the check for unanswered batches but no further sending.
  const size_t answered = log_.Await("OnHashUpdaterCallback: 1025").find("OnHashUpdaterCallback");
  log_.Await("UpdateTimeoutDiscover");
  handler_->Stop();
  EXPECT_THAT(log_.text().substr(answered), Not(HasSubstr("Update: ")));
  EXPECT_TRUE(others.WaitForRequests(0).empty());
}

TEST_F(Announcing, ABatchWithoutAnAnswerComesOnceMore) {
  database_.AddSongs(1, 1, song_);
  CommandServer silent;
  waits_.between_resends = TimeDelta::FromMilliseconds(500);
  // With no time allowed for an answer, the first check already finds the batch overdue.
  waits_.for_answer = {};
  Visit({silent.item()});
  silent.WaitForRequests(2);
  // The first discovery leads to the second sending, the second one gives the batch up.
  log_.Await("UpdateTimeoutDiscover", 2);
  handler_->Stop();
  EXPECT_EQ(RecordedLog::Count(log_.text(), "Update: 1025 Count: 1"), 2);
  // Asked again after Stop, when a third request would have shown up. Both sendings carry the same
  // id.
  const auto requests = silent.WaitForRequests(2);
  ASSERT_EQ(requests.size(), 2u);
  EXPECT_EQ(BatchId(requests[1]), 1025);
}

TEST_F(Announcing, SixteenSongsMakeTwoBatches) {
  database_.AddSongs(1, 16, song_);
  CommandServer server(&Acknowledge);
  Visit({server.item()});
  // Keyed by batch id, so it does not matter which request arrives first. Byte 17 is the count of
  // songs, and a batch is full at 15.
  std::map<int32_t, int> counts;
  for (const auto& request : server.WaitForRequests(2))
    counts[BatchId(request)] = request.payload[17];
  EXPECT_EQ(counts, (std::map<int32_t, int>{{1025, 15}, {1026, 1}}));
}

TEST_F(Announcing, AThousandSongsArriveOnceEach) {
  database_.AddSongs(1, 1000, song_);
  CommandServer server(&Acknowledge);
  Visit({server.item()});
  // 66 full batches carry 990 songs and the 67th the last 10.
  log_.Await("OnHashUpdaterCallback", 67);
  const auto requests = server.WaitForRequests(67);
  std::multiset<std::string> hashes;
  for (const auto& request : requests) {
    // The songs start at byte 18 and are 41 bytes apart, which holds because they share one file
    // name of 16 bytes.
    for (size_t at = 18; at < request.payload.size(); at += 41) {
      hashes.insert(base::HexEncode(&request.payload[at], 16));
    }
  }
  EXPECT_EQ(requests.size(), 67u);
  EXPECT_EQ(hashes.size(), 1000u);
  // The multiset above would hide a song that was sent twice in place of another, the set shows
  // it.
  EXPECT_EQ(std::set(hashes.begin(), hashes.end()).size(), 1000u);
}

TEST_F(Announcing, WaitsWhileTheNextHostStaysAndAWholePeriodAfterIt) {
  database_.AddSongs(1, 1, song_);
  // The returning permission is the sign that the handler has begun with the database after the
  // first host left.
  ForbidWriting();
  CommandServer server(&Acknowledge);
  waits_.between_checks = TimeDelta::FromSeconds(5);
  Visit({server.item()});
  AwaitOpening();
  usleep(500'000);  // either before or after the rows have arrived

  TestHost host(ConnectToService(kLimit));
  host.Send(CC::kGreeting);
  host.Await(CC::kNetworkStatus);
  for (int i = 0; i < 4; ++i) host.Await(TC::kMVStat);  // six seconds
  EXPECT_TRUE(server.WaitForRequests(0).empty());

  // Taken before Leave, so the period cannot have begun any earlier. Had the time with the second
  // host counted, the request would come sooner than five seconds.
  const base::TimeTicks left = base::TimeTicks::Now();
  host.Leave();
  EXPECT_GE(server.WaitForRequests(1)[0].arrived - left, waits_.between_checks);
  handler_->Stop();
  EXPECT_EQ(RecordedLog::Count(log_.text(), "HashUpdater::Update: "), 1);
}

TEST_F(Announcing, GoesOnAfterASessionThatNobodyOpened) {
  database_.AddSongs(1, 1, song_);
  CommandServer server(&Acknowledge);
  // Has to be set before Visit starts the handler. The session asked for below is not opened, so
  // it has to run out before sharing can go on.
  handler_->set_unopened_session_limit(TimeDelta::FromSeconds(3));
  Visit({server.item()});
  server.WaitForRequests(1);

  const auto listen = HostChannel::Connect(ListenChannelName(getpid()));
  ASSERT_TRUE(listen);
  listen->Send(IPC::kListenConnect);
  // The same song comes in a new batch, and the ids go on from 1025 instead of starting over.
  EXPECT_EQ(BatchId(server.WaitForRequests(2)[1]), 1026);
}

TEST_F(Announcing, TheNextHostIsServedAfterADatabaseThatCannotBeRead) {
  base::ReplaceFile(database_.path(), std::string(8192, 'x'));
  CommandServer server;
  Visit({server.item()});
  // 26 is SQLite's code for a file that is not a database.
  log_.Await("SQLite error {code: 26");
  TestHost host(ConnectToService(kLimit));
  host.Send(CC::kInitialise);
  EXPECT_NO_THROW(host.Await(CC::kNetworkStatus)) << "it hears how the running core stands";
}

}  // namespace
}  // namespace transfer
