#include "playcore/engine/graph/create_media_source.h"

#include "platform/cdrom/drive_paths.h"
#include "playcore/formats/dsd/super_cd_stream.h"
#include "playcore/sources/cd/cd_stream.h"
#include "playcore/sources/file_stream.h"
#include "playcore/sources/network/real_time_stream_cache.h"
#include "playcore/sources/source_stream_wrapper.h"

namespace playcore {
namespace {

// What lies on a drive has no size here.
bool IsLargerThanATrackFile(const base::FilePath& path) {
  base::FileInfo info;
  return base::GetFileInfo(path, &info) && info.size > CDStream::kLargestTrackFile;
}

scoped_refptr<ISourceStream> OpenLocal(const base::FilePath& path) {
  HRESULT result = S_OK;
  scoped_refptr<ISourceStream> stream = zenmo::Make<SuperCDStream>(path, 0, nullptr, &result);
  if (SUCCEEDED(result)) return stream;
  if (IsLargerThanATrackFile(path)) return FileStream::Open(path);
  result = S_OK;
  stream = zenmo::Make<CDStream>(path, nullptr, &result);
  return SUCCEEDED(result) ? stream : nullptr;
}

// Nobody else reads it, so a stop needn't wait for a disk that doesn't answer.
class LocalStream : public SourceStreamWrapper {
 public:
  using SourceStreamWrapper::SourceStreamWrapper;
  void WaitForLastRead() override {}
};

}  // namespace

scoped_refptr<MediaSource> CreateMediaSourceFromPath(const std::wstring& path) {
  return MediaSource::Create([&path](IUnknown* outer) -> scoped_refptr<IUnknown> {
    const base::FilePath local(path);  // tidied up, which an address must not be
    if (base::PathExists(local) || cdrom::FindDrive(local)) {
      const scoped_refptr<ISourceStream> stream = OpenLocal(local);
      return stream ? (new LocalStream(stream.get(), outer))->own_unknown() : nullptr;
    }
    HRESULT result = S_OK;
    scoped_refptr<IUnknown> stream((new RealTimeStreamCache(path, outer, &result))->own_unknown());
    return SUCCEEDED(result) ? stream : nullptr;
  });
}

}  // namespace playcore
