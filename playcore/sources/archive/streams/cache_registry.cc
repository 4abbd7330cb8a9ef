/*
 * Keeps unpacked entries in temporary files that several readers can share. Lookup finds or makes
 * a cache, and MakeRoom drops unheld ones until the disk has room, both under mutex_. Reads and
 * writes name their offsets, so threads share no file position.
 */
#include "playcore/sources/archive/streams/cache_registry.h"

#include <sys/stat.h>
#include <sys/statvfs.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>

#include "platform/base/at_exit.h"

namespace playcore {

bool Cache::Read(int64_t position, void* buffer, int64_t count) const {
  return base::ReadFullyAt(file_.get(), buffer, count, position) == count;
}

bool Cache::Write(int64_t position, const void* bytes, int64_t count) {
  // pwrite may take only part of the bytes, so the rest is offered again.
  for (int64_t done = 0; done < count;) {
    const ssize_t written =
        pwrite(file_.get(), static_cast<const char*>(bytes) + done, count - done, position + done);
    if (written < 0 && errno == EINTR) continue;
    if (written <= 0) return false;
    done += written;
  }
  return true;
}

bool Cache::CanGrowTo(int64_t size) const {
  struct stat file;
  struct statvfs disk;
  if (fstat(file_.get(), &file) != 0 || fstatvfs(file_.get(), &disk) != 0) return false;
  const bool tells_no_limit = disk.f_blocks == 0;
  // The comparison with st_size comes first, as a negative difference would turn into a huge
  // unsigned number.
  return tells_no_limit || size <= file.st_size ||
         static_cast<uint64_t>(size - file.st_size) <= disk.f_bavail * disk.f_frsize;
}

CacheRegistry* CacheRegistry::Get() { return base::LazyInstance<CacheRegistry>::Get(); }

std::shared_ptr<Cache> CacheRegistry::Lookup(const CacheKey& key, int64_t entry_size) {
  if (entry_size > kLargestEntry) return nullptr;
  const std::lock_guard lock(mutex_);
  const auto found = std::ranges::find(caches_, key, &Cache::key);
  if (found != caches_.end()) {
    // This copy raises the use count to 2, so MakeRoom can't drop the very cache that was found.
    const std::shared_ptr<Cache> cache = *found;
    return MakeRoom(*cache, entry_size) ? cache : nullptr;
  }
  base::ScopedFD file = base::CreateNamelessFile();
  if (!file.is_valid()) return nullptr;
  const auto cache = std::make_shared<Cache>(key, std::move(file));
  if (!MakeRoom(*cache, entry_size)) return nullptr;
  caches_.push_back(cache);
  // Drops the one made first, even if a reader holds it; that reader's pointer keeps the file
  // alive.
  if (caches_.size() > kCapacity) caches_.pop_front();
  return cache;
}

bool CacheRegistry::MakeRoom(const Cache& cache, int64_t size) {
  while (!cache.CanGrowTo(size)) {
    // A count of 1 means that only caches_ itself holds it.
    const auto unheld = std::ranges::find(caches_, 1, &std::shared_ptr<Cache>::use_count);
    if (unheld == caches_.end()) return false;
    caches_.erase(unheld);
  }
  return true;
}

}  // namespace playcore
