#include "playcore/formats/dsd/open_super_cd_media.h"

#include <cstring>

#include "platform/base/strings.h"
#include "playcore/formats/dsd/sacd_media_wrapper.h"
#include "playcore/sources/file_stream.h"

namespace playcore {

SuperCDMediaKind KindOfDsdFile(ISourceStream* stream) {
  char head[12];
  uint32_t read = 0;
  stream->Read(head, sizeof(head), &read);
  if (read == sizeof(head) && std::memcmp(head, "DSD ", 4) == 0) return kDsfMedia;
  if (read == sizeof(head) && std::memcmp(head, "FRM8", 4) == 0) return kDsdiffMedia;
  return kNoSuperCDMedia;
}

std::unique_ptr<sacd_media_t> OpenSuperCDMedia(const base::FilePath& path) {
  scoped_refptr<FileStream> file = FileStream::Open(path);
  if (!file) return nullptr;
  const bool is_image =
      base::MatchesPattern(path.value(), L"*iso") || base::MatchesPattern(path.value(), L"*dat");
  const SuperCDMediaKind kind = is_image ? kSacdMedia : KindOfDsdFile(file.get());
  if (kind == kNoSuperCDMedia || file->Seek(0) != S_OK) return nullptr;
  return std::make_unique<SACDMediaWrapper>(file, kind);
}

}  // namespace playcore
