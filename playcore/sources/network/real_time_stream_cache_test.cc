#include "playcore/sources/network/real_time_stream_cache.h"

#include <gtest/gtest.h>

#include <future>
#include <thread>

#include "platform/base/encodings.h"
#include "platform/base/waitable_event.h"
#include "playcore/sources/network/testing/short_limits.h"
#include "tests/support/bytes.h"
#include "tests/support/nameless_files.h"
#include "tests/support/servers/ftp_server.h"
#include "tests/support/servers/scripted_server.h"

namespace playcore {
namespace {

using namespace test;

constexpr int kFile = 10'000;
const std::string kSong = RandomBytes(35'000);

class Cache : public testing::Test {
 protected:
  ~Cache() override {
    rest_.Signal();
    cache_ = nullptr;
  }

  void Open(const std::string& url) {
    HRESULT result = S_OK;
    cache_ = zenmo::Make<RealTimeStreamCache>(base::UTF8ToWide(url), nullptr, &result);
    ASSERT_EQ(result, S_OK);
  }
  // The server sends `first` bytes of the song, and after rest_ those up to `last`.
  void Serve(int told, int first, int last) {
    server_.emplace([=, this](const HttpRequest&, TcpConnection& client) {
      client.Send("HTTP/1.0 200 OK\r\nContent-Length: " + std::to_string(told) + "\r\n\r\n" +
                  kSong.substr(0, first));
      if (last > first) rest_.Wait();
      client.Send(kSong.substr(first, last - first));
      return ScriptedServer::kClose;
    });
    Open(server_->Url());
  }

  std::string Read(uint32_t size) {
    std::string bytes(size, 0);
    uint32_t count = 0;
    const HRESULT result = cache_->Read(bytes.data(), size, &count);
    EXPECT_EQ(result, count == size ? S_OK : E_FAIL);
    return bytes.substr(0, count);
  }
  int64_t Size() {
    int64_t size = 0;
    cache_->GetSize(&size);
    return size;
  }
  int64_t Arrived() {
    int64_t bytes = 0;
    cache_->GetBufferedAhead(0, &bytes);
    return bytes;
  }
  void WaitForBytes(int64_t count) {
    while (Arrived() < count) std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
  bool IsEof() {
    bool eof = false;
    cache_->IsEOF(&eof);
    return eof;
  }

  const ShortLimits limits_{kFile};
  base::WaitableEvent rest_{true, false};
  std::optional<ScriptedServer> server_;
  scoped_refptr<RealTimeStreamCache> cache_;
};

TEST_F(Cache, EndsAsTheServerDoes) {
  const struct {
    const char* what;
    int told, sent;
    int64_t size;
    bool missed;
  } cases[] = {
      {"whole", 35'000, 35'000, 35'000, false},
      {"whole, and ending with a file", 20'000, 20'000, 20'000, false},
      {"without a length", 0, 35'000, INT64_MAX, false},
      {"cut", 35'000, 15'000, 35'000, true},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    Serve(c.told, c.sent, c.sent);
    EXPECT_EQ(Read(c.sent), kSong.substr(0, c.sent));
    EXPECT_FALSE(cache_->HasLastReadFailed());
    int64_t ahead = -1;
    EXPECT_EQ(cache_->GetBufferedTotal(&ahead), S_OK);
    EXPECT_EQ(ahead, 0);
    EXPECT_EQ(Read(1), "");
    EXPECT_TRUE(IsEof());
    EXPECT_EQ(Size(), c.size);
    EXPECT_EQ(cache_->HasLastReadFailed(), c.missed);
    EXPECT_EQ(cache_->Seek(c.sent + 1), E_FAIL);
  }
}

TEST_F(Cache, TellsOfAConnectionThatFailsInAStreamWithoutALength) {
  server_.emplace([this](const HttpRequest&, TcpConnection& client) {
    client.Send("HTTP/1.0 200 OK\r\n\r\n" + kSong.substr(0, 1000));
    rest_.Wait();
    client.ResetOnClose();
    return ScriptedServer::kClose;
  });
  Open(server_->Url());
  EXPECT_EQ(Read(1000), kSong.substr(0, 1000));
  rest_.Signal();
  EXPECT_EQ(Read(1), "");
  EXPECT_TRUE(cache_->HasLastReadFailed());
}

TEST_F(Cache, TakesASeekAheadAndWaitsThere) {
  Serve(15'000, 1000, 15'000);
  WaitForBytes(1000);
  EXPECT_EQ(cache_->Seek(15'001), E_FAIL);
  EXPECT_EQ(cache_->Seek(12'000), S_OK);
  EXPECT_FALSE(IsEof());
  auto read = std::async(std::launch::async, [&] { return Read(100); });
  rest_.Signal();
  EXPECT_EQ(read.get(), kSong.substr(12'000, 100));
}

TEST_F(Cache, KeepsTheReadersFileAndTheNext) {
  const int before = CountNamelessFiles();
  Serve(35'000, 35'000, 35'000);
  EXPECT_EQ(Read(10), kSong.substr(0, 10));
  WaitForBytes(2 * kFile);
  EXPECT_EQ(cache_->Seek(2 * kFile + 1), E_FAIL);
  EXPECT_TRUE(cache_->HasLastReadFailed());

  // A scan comes back, and doesn't wait for a third file.
  EXPECT_EQ(cache_->SetFlag(FALSE), S_OK);
  EXPECT_EQ(Read(30'000), kSong.substr(10, 2 * kFile - 10));
  EXPECT_EQ(cache_->Seek(5), S_OK);
  cache_->SetFlag(TRUE);
  EXPECT_EQ(Arrived(), 2 * kFile);
  EXPECT_EQ(CountNamelessFiles(), before + 2);

  EXPECT_EQ(Read(kFile), kSong.substr(5, kFile));
  EXPECT_FALSE(cache_->HasLastReadFailed());
  EXPECT_EQ(cache_->Seek(kFile - 1), E_FAIL);
  EXPECT_TRUE(cache_->HasLastReadFailed());
  EXPECT_EQ(Read(30'000), kSong.substr(kFile + 5));
  EXPECT_EQ(CountNamelessFiles(), before + 1);
}

TEST_F(Cache, TellsOfADiskThatGivesNoFurtherFile) {
  Serve(0, 100, 35'000);
  WaitForBytes(100);
  const char* folder = getenv("TMPDIR");
  const std::string before = folder ? folder : "/tmp";
  setenv("TMPDIR", "/no/such/folder", 1);
  rest_.Signal();
  EXPECT_EQ(Read(35'000), kSong.substr(0, kFile));
  EXPECT_TRUE(cache_->HasLastReadFailed());
  HRESULT result = S_OK;
  zenmo::Make<RealTimeStreamCache>(L"", nullptr, &result);
  EXPECT_EQ(result, E_FAIL);
  setenv("TMPDIR", before.c_str(), 1);
}

TEST_F(Cache, TellsOfADiskThatHasLostTheSong) {
  Serve(5000, 5000, 5000);
  WaitForBytes(5000);
  for (const auto& file : NamelessFiles()) std::filesystem::resize_file(file, 1000);
  EXPECT_EQ(Read(1000), kSong.substr(0, 1000));
  EXPECT_EQ(Read(1000), "");
  EXPECT_TRUE(cache_->HasLastReadFailed());
}

TEST_F(Cache, ComesBackFromAnAbortButNotFromBeingCutOff) {
  Serve(35'000, 1000, 35'000);
  WaitForBytes(1000);
  auto read = std::async(std::launch::async, [&] { return Read(2000); });
  cache_->Abort();
  EXPECT_LE(read.get().size(), 1000u);
  cache_->Seek(0);
  cache_->ClearAbort();
  EXPECT_EQ(Read(10), kSong.substr(0, 10));
  cache_->CutOff();
  cache_->ClearAbort();
  EXPECT_EQ(Read(10), "");
}

TEST_F(Cache, HasNoSizeBeforeTheFirstByte) {
  Serve(35'000, 0, 35'000);
  server_->WaitForRequests(1);
  EXPECT_EQ(Size(), INT64_MAX);
  EXPECT_EQ(Read(0), "");
}

TEST_F(Cache, SaysQuitWhenItIsReleasedInMidSong) {
  FtpServer server;
  server.Put("a.mp3", RandomBytes(20'000'000));
  Open(server.Url("/a.mp3"));
  EXPECT_EQ(Read(10), kSong.substr(0, 10));
  cache_ = nullptr;
  EXPECT_EQ(server.WaitForSessions(1).back(), "QUIT");
}

}  // namespace
}  // namespace playcore
