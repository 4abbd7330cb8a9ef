// Decoded sound for another thread to pull.
#pragma once

#include <condition_variable>
#include <mutex>
#include <optional>
#include <span>
#include <vector>

#include "playcore/audio/collectors/pcm_collector.h"
#include "playcore/include/play_info.h"

namespace playcore {

// The streaming thread waits with each block until the reader has taken all of
// it, so the graph decodes no further ahead.
//
// Of more than two channels the reader gets the first two.
class AsyncPCMCollector : public BasePCMCollector {
 public:
  // On the reader's thread. Adds the count of bytes to `*got`: fewer than
  // `wanted` at the end of the stream, after Abort, and when the graph stops. A
  // seek in the meantime doesn't end it, it goes on with the new sound.
  HRESULT Read(void* destination, int wanted, int* got);

  // On the reader's thread: waits for the first sound, and tells when it began. That may be long
  // after a film's first picture. 0 when none comes.
  REFERENCE_TIME WaitForFirstStart();

  // Sets bits, channels and rate of what Read gives.
  HRESULT GetFormat(PlayInfo* out) const;

  // From any thread: sound is dropped and Read gives none, until ClearAbort.
  void Abort();
  void ClearAbort();

  HRESULT Pause() override;
  HRESULT Stop() override;

  HRESULT OnPCM(const void* data, int bytes) override;
  void OnStartTime(REFERENCE_TIME start) override;
  void OnEndOfStream() override;
  void OnBeginFlush() override;
  void OnEndFlush() override;

 private:
  // Moves what there is to where it is wanted.
  void Transfer();
  bool IsOpen() const { return !aborted_ && !stopped_; }
  template <class Change>
  void Signal(Change change);

  std::vector<uint8_t> two_channels_;

  std::mutex mutex_;
  std::condition_variable changed_;
  std::span<const uint8_t> block_;  // what the streaming thread waits with
  std::span<uint8_t> wanted_;       // where the reader waits for bytes
  std::optional<REFERENCE_TIME> first_start_;
  bool aborted_ = false;
  bool stopped_ = true;
  bool flushing_ = false;
  bool at_end_ = false;
};

}  // namespace playcore
