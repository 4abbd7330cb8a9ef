/*
 * Decides from a path's name, then from the drive, then from the file's first bytes what to open.
 * Names that match an image pattern skip both the drive and the look at the bytes; other paths are
 * tried as a disc first and as a DSF or DSDIFF file after that.
 */
#include "playcore/formats/dsd/open_super_cd_media.h"

#include <cstring>

#include "platform/base/strings.h"
#include "platform/cdrom/drive_paths.h"
#include "playcore/formats/dsd/disc/sacd_media_disc.h"
#include "playcore/formats/dsd/sacd_media_wrapper.h"
#include "playcore/formats/splitter/stream_reader.h"
#include "playcore/sources/file_stream.h"

namespace playcore {
namespace {

// Null also for a path that means a file on the disc, and then the drive stays asleep.
std::unique_ptr<sacd_media_t> OpenDisc(const base::FilePath& path) {
  const std::optional<cdrom::DrivePath> on_drive = cdrom::FindDrive(path);
  if (!on_drive) return nullptr;
  // A name without a dot, such as the empty one, stands for the whole disc.
  const bool means_disc = on_drive->name.find(L'.') == std::wstring::npos ||
                          base::MatchesPattern(on_drive->name, L"*MASTER1.TOC");
  return means_disc ? sacd_media_disc_t::Open(on_drive->root) : nullptr;
}

}  // namespace

SuperCDMediaKind KindOfDsdFile(ISourceStream* stream) {
  // A file shorter than these 12 bytes is refused, though 4 decide.
  char head[12];
  if (ReadExact(stream, head, sizeof(head)) != ReadResult::kComplete) return kNoSuperCDMedia;
  if (std::memcmp(head, "DSD ", 4) == 0) return kDsfMedia;
  if (std::memcmp(head, "FRM8", 4) == 0) return kDsdiffMedia;
  return kNoSuperCDMedia;
}

std::unique_ptr<sacd_media_t> OpenSuperCDMedia(const base::FilePath& path) {
  const bool is_image =
      base::MatchesPattern(path.value(), L"*iso") || base::MatchesPattern(path.value(), L"*dat");
  // When no disc opens, the path still gets its chance as a file.
  if (auto disc = is_image ? nullptr : OpenDisc(path)) return disc;

  scoped_refptr<FileStream> file = FileStream::Open(path);
  if (!file) return nullptr;
  const SuperCDMediaKind kind = is_image ? kSacdMedia : KindOfDsdFile(file.get());
  // KindOfDsdFile has moved the stream 12 bytes on, so it goes back to the start.
  if (kind == kNoSuperCDMedia || file->Seek(0) != S_OK) return nullptr;
  return std::make_unique<SACDMediaWrapper>(file, kind);
}

}  // namespace playcore
