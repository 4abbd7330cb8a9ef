// The byte stream over a DSD source.
#pragma once

#include "playcore/formats/dsd/open_super_cd_media.h"
#include "playcore/include/super_cd_stream.h"
#include "playcore/sources/stream_cache.h"

namespace playcore {

// Tried for every file before any other stream, so it fails fast. Disc images
// go by their name: what ends in ISO or DAT opens whatever is in it, and any
// container may read it.
class SuperCDStream : public CachedStream<ISuperCDStream> {
 public:
  // For a stream that is a part of `outer`. `*result` becomes E_FAIL when the
  // path is no DSD source or can't be read; such a stream has no bytes. Tracks
  // count from 0.
  SuperCDStream(const base::FilePath& path, int32_t track, IUnknown* outer, HRESULT* result);

  int32_t GetTrackIndex() override { return track_; }
  SuperCDMediaKind GetMediaKind() override { return media_ ? media_->Kind() : kNoSuperCDMedia; }

 protected:
  int64_t RawRead(void* buffer, int64_t size) override;
  int64_t RawSeek(int64_t position) override;
  int64_t RawSize() override { return media_ ? media_->Size() : 0; }

 private:
  const int32_t track_;
  const std::unique_ptr<sacd_media_t> media_;
};

}  // namespace playcore
