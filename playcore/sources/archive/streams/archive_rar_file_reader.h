// Makes a packed entry of a RAR archive seekable.
#pragma once

#include <atomic>
#include <condition_variable>
#include <mutex>

#include "platform/base/thread.h"
#include "playcore/engine/thread_owner_guard.h"
#include "playcore/sources/archive/extractors/rar_extractor.h"
#include "playcore/sources/archive/streams/cache_registry.h"

namespace playcore {

// An extractor of that one entry. Its thread unpacks into a cache, slowly unless somebody waits.
// Reads and seeks wait for their bytes, and fail with " corrupt file" when the unpacking has ended
// before them. The last piece comes only when the CRC was right.
class ArchiveRarFileReader : public fex_t {
 public:
  ~ArchiveRarFileReader() override;

  // Once. The position is what Rar_Extractor::FormatTell has said. False without such an entry,
  // or without a cache for it.
  bool OpenArc(const base::FilePath& path, int64_t entry_position);

  int64_t FormatTell() const override { return cache_->key().entry_position; }
  void SetAborted(bool aborted) override;

 private:
  ExtractError FormatOpen() override { return kUsageBug; }
  ExtractError FormatRewind() override { return kUsageBug; }
  ExtractError FormatRead(void* buffer, int32_t count) override;
  ExtractError FormatSeekInEntry(int64_t position) override { return WaitFor(position); }

  // Until so many bytes are in the cache.
  ExtractError WaitFor(int64_t count);
  // On the thread.
  void Unpack();
  void PublishAndPause(int64_t extracted);

  const ThreadOwnerGuard guard_;
  std::atomic<bool> stop_{false};
  Rar_Extractor rar_;  // the thread's, once that runs
  std::shared_ptr<Cache> cache_;

  std::mutex mutex_;
  std::condition_variable changed_;
  int64_t extracted_ = 0;
  int64_t awaited_ = 0;  // by the reader; 0 while it doesn't wait
  bool extracting_ = false;

  base::Thread thread_{"rar_extract_thread"};
};

}  // namespace playcore
