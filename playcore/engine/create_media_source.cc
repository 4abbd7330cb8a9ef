/*
 * Builds a source filter over a path, tried first as SuperCDStream and then as FileStream.
 */
#include "playcore/engine/create_media_source.h"

#include "playcore/formats/dsd/super_cd_stream.h"
#include "playcore/sources/file_stream.h"

namespace playcore {

scoped_refptr<MediaSource> CreateMediaSourceFromPath(const base::FilePath& path) {
  return MediaSource::Create([&path](IUnknown* outer) {
    HRESULT result = S_OK;
    scoped_refptr<IUnknown> stream((new SuperCDStream(path, 0, outer, &result))->own_unknown());
    // This overwrites result, so the lambda gives null only when both have failed.
    if (FAILED(result)) stream = (new FileStream(path, outer, &result))->own_unknown();
    return SUCCEEDED(result) ? stream : nullptr;
  });
}

}  // namespace playcore
