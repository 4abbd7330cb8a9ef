/*
 * Passes the raw reads and seeks of the cache on to the opened medium; without one the constructor
 * reports E_FAIL and both calls return -1.
 */
#include "playcore/formats/dsd/super_cd_stream.h"

namespace playcore {

SuperCDStream::SuperCDStream(const base::FilePath& path, int32_t track, IUnknown* outer,
                             HRESULT* result)
    : CachedStream(outer), track_(track), media_(OpenSuperCDMedia(path)) {
  *result = media_ ? S_OK : E_FAIL;
}

int64_t SuperCDStream::RawRead(void* buffer, int64_t size) {
  return media_ ? media_->Read(buffer, size) : -1;
}

int64_t SuperCDStream::RawSeek(int64_t position) {
  return media_ && media_->Seek(position) ? position : -1;
}

}  // namespace playcore
