// A host's download of a song, whose bytes arrive as a test says.
#pragma once

#include <algorithm>
#include <atomic>
#include <functional>
#include <mutex>
#include <string>
#include <utility>

#include "common/unknown.h"
#include "playcore/include/legacy_p2p_stream.h"

namespace test {

// Plays a song held in memory as if it were still downloading. Read, IsEOF and the queries about
// downloaded bytes ask `arrived_`, by way of ArrivedEnd and ArrivedFrom, how far the download has
// come, and Read copies no more than that. Seek and RequestPosition leave notes under the mutex,
// which TakeMoves hands out and clears. The counters and limits are atomics, so a test can look at
// them or change them while another thread reads.
class HostDownload : public zenmo::Unknown, public ILegacyP2PStream {
 public:
  // `arrived` tells how many bytes are there by now.
  HostDownload(std::string song, std::function<int64_t()> arrived)
      : song_(std::move(song)), arrived_(std::move(arrived)) {}

  // The seeks and requests since the last call: "request 5 seek 5 ".
  std::string TakeMoves() {
    std::lock_guard hold(mutex_);
    return std::exchange(moves_, "");
  }

  std::atomic<int> reads{0};
  std::atomic<int> buffered_reads{0};          // of these
  std::atomic<int64_t> fails_from{INT64_MAX};  // a position
  std::atomic<int64_t> end_from{INT64_MAX};    // the song's end has arrived from here on

  HRESULT QueryInterface(REFIID iid, void** out) override { return OuterQueryInterface(iid, out); }
  ULONG AddRef() override { return OuterAddRef(); }
  ULONG Release() override { return OuterRelease(); }

  int32_t Read(uint8_t* buffer, int32_t size) override {
    ++reads;
    // Only the position where a read begins is checked: with fails_from at 100, a read of 20 bytes
    // at 90 may succeed, and the next one, at 110, fails.
    if (position_ >= fails_from) return -7;
    const int64_t count = std::min<int64_t>(ArrivedFrom(position_), size);
    std::copy_n(song_.data() + position_, count, buffer);
    position_ += count;
    return static_cast<int32_t>(count);
  }
  int32_t ReadBuffered(uint8_t* buffer, int32_t size) override {
    ++buffered_reads;
    return Read(buffer, size);
  }
  bool IsEOF() override {
    // Both are needed because a seek can go past what has arrived: with 60 of 100 bytes there,
    // position 100 isn't the end yet.
    return position_ >= std::ssize(song_) && ArrivedEnd() >= std::ssize(song_);
  }
  int64_t GetPosition() override { return position_; }
  void Seek(int64_t position) override { Note("seek ", position_ = position); }
  int64_t GetSize() override { return std::ssize(song_); }
  int64_t GetDownloadedEnd() override { return ArrivedEnd(); }
  void RequestPosition(int64_t position) override { Note("request ", position); }
  int64_t GetDownloadedTotal() override { return GetDownloadedEnd(); }
  int64_t GetBufferedFrom(int64_t position) override { return ArrivedFrom(position); }
  void Reserved4() override {}
  void Reserved5() override {}
  void Reserved9() override {}
  void Reserved12() override {}
  void Reserved13() override {}

 private:
  int64_t ArrivedEnd() {
    const int64_t arrived = arrived_();
    // With 100 bytes and end_from at 80, 79 arrived bytes count as 79, but 80 count as all 100.
    return arrived < end_from ? std::min(arrived, std::ssize(song_)) : std::ssize(song_);
  }
  int64_t ArrivedFrom(int64_t position) {
    // Behind end_from the bytes are there whatever has arrived before them. With 100 bytes,
    // end_from at 80 and 10 arrived, position 85 has 15 bytes, and position 20 has 0 instead of
    // -10.
    const int64_t end = position < end_from ? ArrivedEnd() : std::ssize(song_);
    return std::max<int64_t>(end - position, 0);
  }
  void Note(const char* what, int64_t position) {
    std::lock_guard hold(mutex_);
    moves_ += what + std::to_string(position) + " ";
  }

  const std::string song_;
  const std::function<int64_t()> arrived_;
  std::atomic<int64_t> position_{0};
  std::mutex mutex_;
  std::string moves_;
};

}  // namespace test
