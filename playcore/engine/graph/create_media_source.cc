#include "playcore/engine/graph/create_media_source.h"

#include "platform/cdrom/drive_paths.h"
#include "playcore/formats/dsd/super_cd_stream.h"
#include "playcore/sources/cd/cd_stream.h"
#include "playcore/sources/file_stream.h"
#include "playcore/sources/network/real_time_stream_cache.h"

namespace playcore {
namespace {

// What lies on a drive has no size here.
bool IsLargerThanATrackFile(const base::FilePath& path) {
  base::FileInfo info;
  return base::GetFileInfo(path, &info) && info.size > CDStream::kLargestTrackFile;
}

scoped_refptr<IUnknown> OpenLocal(const base::FilePath& path, IUnknown* outer) {
  HRESULT result = S_OK;
  scoped_refptr<IUnknown> stream((new SuperCDStream(path, 0, outer, &result))->own_unknown());
  if (SUCCEEDED(result)) return stream;
  result = S_OK;
  stream = IsLargerThanATrackFile(path) ? (new FileStream(path, outer, &result))->own_unknown()
                                        : (new CDStream(path, outer, &result))->own_unknown();
  return SUCCEEDED(result) ? stream : nullptr;
}

scoped_refptr<IUnknown> OpenRemote(const std::wstring& url, IUnknown* outer) {
  HRESULT result = S_OK;
  scoped_refptr<IUnknown> stream((new RealTimeStreamCache(url, outer, &result))->own_unknown());
  return SUCCEEDED(result) ? stream : nullptr;
}

}  // namespace

scoped_refptr<MediaSource> CreateMediaSourceFromPath(const std::wstring& path) {
  return MediaSource::Create([&path](IUnknown* outer) {
    const base::FilePath local(path);  // tidied up, which an address must not be
    const bool is_local = base::PathExists(local) || cdrom::FindDrive(local);
    return is_local ? OpenLocal(local, outer) : OpenRemote(path, outer);
  });
}

}  // namespace playcore
