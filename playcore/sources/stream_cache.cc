#include "playcore/sources/stream_cache.h"

#include <algorithm>
#include <cstring>

namespace playcore {

HRESULT StreamCache::Read(void* buffer, uint32_t size, uint32_t* read) {
  if (!buffer || !read) return E_FAIL;
  *read = 0;
  auto* out = static_cast<uint8_t*>(buffer);
  int64_t buffered = std::min<int64_t>(fill_ - offset_, size);
  memcpy(out, buffer_.data() + offset_, buffered);
  int64_t done = buffered;
  if (done == size) {
    offset_ += done;
  } else if (size - done < kCapacity) {
    fill_ = offset_ = 0;
    int64_t filled = ReadSource(buffer_.data(), kCapacity, position_ + done);
    if (filled < 0) return E_FAIL;
    fill_ = filled;
    offset_ = std::min(fill_, size - done);
    memcpy(out + done, buffer_.data(), offset_);
    done += offset_;
  } else {
    fill_ = offset_ = 0;
    int64_t direct = ReadSource(out + done, size - done, position_ + done);
    if (direct < 0) return E_FAIL;
    done += direct;
  }
  position_ += done;
  *read = static_cast<uint32_t>(done);
  return done == size ? S_OK : E_FAIL;
}

int64_t StreamCache::ReadSource(void* buffer, int64_t size, int64_t position) {
  if (!source_in_place_ && RawSeek(position) != position) return -1;
  int64_t read = RawRead(buffer, size);
  source_in_place_ = read >= 0;
  return read;
}

HRESULT StreamCache::Seek(int64_t position) {
  int64_t window = position_ - offset_;
  if (position == position_) return S_OK;
  if (position >= window && position < window + fill_) {
    offset_ = position - window;
  } else {
    if (position < 0 || RawSeek(position) != position) {
      source_in_place_ = false;
      return E_FAIL;
    }
    source_in_place_ = true;
    fill_ = offset_ = 0;
  }
  position_ = position;
  return S_OK;
}

}  // namespace playcore
