/*
 * Checks the waiting stream over a simulated ten-byte download, of which arrived_ says how much is
 * there. Tests raise arrived_ and let the read's polling find the new bytes. BeginRead uses the
 * listener to learn that a read on another thread has begun to wait.
 */
#include "playcore/sources/network/legacy_p2p_stream.h"

#include <gtest/gtest.h>

#include <future>

#include "playcore/sources/network/testing/host_download.h"

namespace playcore {
namespace {

class Listener : public zenmo::Unknown, public IAsyncCallback {
 public:
  HRESULT QueryInterface(REFIID iid, void** out) override { return OuterQueryInterface(iid, out); }
  ULONG AddRef() override { return OuterAddRef(); }
  ULONG Release() override { return OuterRelease(); }
  HRESULT Invoke(int) override {
    ++calls;
    called.Signal();
    return S_OK;
  }

  std::atomic<int> calls{0};
  base::WaitableEvent called{true, false};
};

class PeerStream : public testing::Test {
 protected:
  using Outcome = std::pair<HRESULT, std::string>;

  Outcome Read(uint32_t size) {
    std::string bytes(size, 0);
    uint32_t count = 0;
    const HRESULT result = stream_->Read(bytes.data(), size, &count);
    return {result, bytes.substr(0, count)};
  }
  // Returns when the read waits.
  std::future<Outcome> BeginRead(uint32_t size) {
    stream_->SetListener(listener_.get());
    auto read = std::async(std::launch::async, [=, this] { return Read(size); });
    // The stream calls its listener only when the host gave too little and the song isn't at its
    // end, so from here on the read is under way.
    listener_->called.Wait();
    return read;
  }

  std::atomic<int64_t> arrived_{3};
  const scoped_refptr<Listener> listener_ = zenmo::Make<Listener>();
  const scoped_refptr<test::HostDownload> host_ =
      zenmo::Make<test::HostDownload>("0123456789", [this] { return arrived_.load(); });
  const scoped_refptr<LegacyP2PStream> stream_ = zenmo::Make<LegacyP2PStream>(host_.get(), nullptr);
};

TEST_F(PeerStream, WaitsForItsBytesAndTellsTheListenerOnce) {
  auto read = BeginRead(6);
  while (host_->reads < 3) std::this_thread::sleep_for(std::chrono::milliseconds(5));
  arrived_ = 10;
  EXPECT_EQ(read.get(), Outcome(S_OK, "012345"));
  EXPECT_EQ(listener_->calls, 1);
  int64_t ahead = 0;
  stream_->GetBufferedTotal(&ahead);
  EXPECT_EQ(ahead, 4);
  // Here begin comes to 10 - 4 - 6 = 0, with no gap before it, so the host's own IsEOF ends the
  // read.
  EXPECT_EQ(Read(6), Outcome(S_FALSE, "6789"));
}

TEST_F(PeerStream, EndsAReadAtTheSongsEndWhileItsMiddleIsMissing) {
  host_->end_from = 8;
  stream_->SetListener(listener_.get());
  stream_->Seek(8);
  EXPECT_EQ(Read(6), Outcome(S_FALSE, "89"));
  // consumed_ is 2 by now, so begin is still 8 and the end is found again.
  EXPECT_EQ(Read(1), Outcome(S_FALSE, ""));
  EXPECT_EQ(listener_->calls, 0);
}

TEST_F(PeerStream, WaitsAtTheEndOfASizeThatGrows) {
  struct Growing : test::HostDownload {
    using HostDownload::HostDownload;
    int64_t GetSize() override { return HostDownload::GetDownloadedEnd(); }
    int64_t GetDownloadedEnd() override { return 0; }  // lags behind
  };
  const std::pair<int, int> cases[] = {{3, 0}, {2, 1}};  // the first size, and what is read from
  for (const auto& [first_size, from] : cases) {
    arrived_ = first_size;
    const auto listener = zenmo::Make<Listener>();
    // All ten bytes arrive once the listener was told, so a read that waits completes, while one
    // that took 3 for the end would return S_FALSE.
    const auto host = zenmo::Make<Growing>(
        "0123456789", [&] { return listener->calls > 0 ? 10 : arrived_.load(); });
    const auto stream = zenmo::Make<LegacyP2PStream>(host.get(), nullptr);
    char bytes[6];
    uint32_t count = 0;
    stream->Read(bytes, 1, &count);
    stream->SetListener(listener.get());
    arrived_ = 3;
    // In the first case the read gets 3 bytes from 0 and stands at the size of 3, but its begin, 3
    // - 3 - 0 = 0, isn't beyond the downloaded end of 0, so it waits.
    stream->Seek(from);
    EXPECT_EQ(stream->Read(bytes, 6, &count), S_OK);
  }
}

TEST_F(PeerStream, CountsWhatCameBeforeAFailure) {
  host_->fails_from = 3;
  EXPECT_EQ(Read(6), Outcome(E_FAIL, "012"));
}

TEST_F(PeerStream, ComesBackFromAnAbortButNotFromBeingCutOff) {
  auto read = BeginRead(6);
  stream_->Abort();
  EXPECT_EQ(read.get(), Outcome(S_FALSE, "012"));
  arrived_ = 10;
  EXPECT_EQ(Read(1), Outcome(S_FALSE, ""));
  stream_->ClearAbort();
  EXPECT_EQ(Read(1), Outcome(S_OK, "3"));

  stream_->CutOff();
  stream_->ClearAbort();
  EXPECT_EQ(Read(1), Outcome(S_FALSE, ""));
  EXPECT_EQ(stream_->Seek(0), E_ABORT);
  // 3 bytes and then 1 were read; the refused Seek moved nothing.
  EXPECT_EQ(host_->GetPosition(), 4);
}

TEST_F(PeerStream, AsksForAnotherPartWhenASeekLeavesOrEntersWhatHasArrived) {
  // 3 bytes have arrived, and the position carries over from step to step. Moving to where it
  // stands already does nothing, 11 is beyond the size of 10, and the last step would request 8 if
  // its flag were set.
  const struct {
    int64_t target;
    BOOL flag;
    HRESULT result;
    const char* moves;
  } steps[] = {
      {0, TRUE, S_OK, ""},
      {3, TRUE, S_OK, "seek 3 "},
      {11, TRUE, E_FAIL, ""},
      {10, TRUE, S_OK, "request 10 seek 10 "},
      {1, TRUE, S_OK, "request 1 seek 1 "},
      {8, FALSE, S_OK, "seek 8 "},
  };
  for (const auto& step : steps) {
    stream_->SetFlag(step.flag);
    EXPECT_EQ(stream_->Seek(step.target), step.result);
    EXPECT_EQ(host_->TakeMoves(), step.moves);
  }
}

}  // namespace
}  // namespace playcore
