/*
 * Unpacks one RAR entry on a background thread into a Cache, from which the reader takes bytes at
 * any position once they are there. OpenArc finds the entry and its cache, and starts Unpack
 * unless the cache is complete. mutex_ guards extracted_, awaited_ and extracting_, while changed_
 * wakes the reader when its bytes have come and the thread when somebody waits.
 */
#include "playcore/sources/archive/streams/archive_rar_file_reader.h"

#include <chrono>

#include "common/unknown.h"
#include "playcore/common/structured_exception.h"
#include "playcore/sources/archive/streams/archive_data_reader.h"

namespace playcore {
namespace {

// After each piece that nobody waits for: playing needs the processor more.
constexpr std::chrono::milliseconds kPause(100);

class AbortDelegateImpl : public zenmo::Implements<IAnalyzeComplexFileAbortDelegate> {
 public:
  explicit AbortDelegateImpl(const std::atomic<bool>* stop) : stop_(*stop) {}
  bool ShouldAbort() override { return stop_; }

 private:
  const std::atomic<bool>& stop_;
};

}  // namespace

ArchiveRarFileReader::~ArchiveRarFileReader() {
  {
    // Though stop_ is atomic, it is set under the lock: otherwise the thread could check it, miss
    // the notification and sleep out its pause.
    const std::lock_guard lock(mutex_);
    stop_ = true;
  }
  changed_.notify_all();
  thread_.Stop();
}

bool ArchiveRarFileReader::OpenArc(const base::FilePath& path, int64_t entry_position) {
  const auto abort = zenmo::Make<AbortDelegateImpl>(&stop_);
  base::FileInfo file;
  if (!base::GetFileInfo(path, &file) ||
      rar_.OpenReader(std::make_unique<ArchiveDataReader>(path, abort.get())) ||
      rar_.SeekEntry(entry_position + 1) || rar_.Stat()) {
    return false;
  }
  cache_ = CacheRegistry::Get()->Lookup(
      {path, file.size, file.last_modified, entry_position, rar_.crc()}, rar_.size());
  if (!cache_) return false;
  SetEntry({.name = rar_.name(),
            .wide_name = rar_.wide_name(),
            .size = rar_.size(),
            .dos_time = rar_.dos_time(),
            .is_seekable = true});

  // No thread is needed; with extracted_ at the full size, WaitFor returns at once.
  if (cache_->is_complete()) {
    extracted_ = size();
    return true;
  }
  // Set before the task is posted, so that a read which comes before the thread runs waits instead
  // of failing.
  extracting_ = true;
  return thread_.Start() && thread_.task_runner()->PostTask(FROM_HERE, [this] {
    RunTranslated([this] { Unpack(); });
    const std::lock_guard lock(mutex_);
    extracting_ = false;
    changed_.notify_all();
  });
}

void ArchiveRarFileReader::SetAborted(bool aborted) {
  const std::lock_guard lock(mutex_);
  fex_t::SetAborted(aborted);
  changed_.notify_all();
}

ExtractError ArchiveRarFileReader::FormatRead(void* buffer, int32_t count) {
  if (ExtractError error = WaitFor(entry_position() + count)) return error;
  return cache_->Read(entry_position(), buffer, count) ? nullptr : "extract error.";
}

ExtractError ArchiveRarFileReader::WaitFor(int64_t count) {
  std::unique_lock lock(mutex_);
  if (extracted_ >= count) return nullptr;
  awaited_ = count;
  changed_.notify_all();
  changed_.wait(lock, [&] { return extracted_ >= count || !extracting_ || is_aborted(); });
  awaited_ = 0;
  // Bytes that are there win over an abort or an ended unpacking.
  if (extracted_ >= count) return nullptr;
  return extracting_ ? kUserAborted : kCorruptFile;
}

void ArchiveRarFileReader::Unpack() {
  std::vector<char> piece(unpack::kPieceSize);
  // Starts at 0 even if the cache holds part of the entry from an earlier reader, since only a
  // complete cache is taken over.
  for (int64_t position = 0; position < rar_.size() && !stop_;) {
    int32_t count = unpack::kPieceSize;
    if (rar_.ReadAvail(piece.data(), &count) || !cache_->Write(position, piece.data(), count))
      break;
    position += count;
    if (position == rar_.size()) cache_->MarkComplete();
    PublishAndPause(position);
  }
  rar_.Close();  // its dictionary may hold 64 MB
}

void ArchiveRarFileReader::PublishAndPause(int64_t extracted) {
  std::unique_lock lock(mutex_);
  extracted_ = extracted;
  if (awaited_ > 0 && extracted_ >= awaited_) changed_.notify_all();
  // While the reader waits, the condition holds from the start, so the next piece follows without
  // a pause.
  changed_.wait_for(lock, kPause, [this] { return awaited_ > 0 || stop_; });
}

}  // namespace playcore
