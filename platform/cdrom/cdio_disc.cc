#include "platform/cdrom/cdio_disc.h"

#include <cdio/cdio.h>
#include <cdio/logging.h>

#include <mutex>

namespace cdrom {
namespace {

// Left alone, libcdio prints its warnings and ends the process at an error. The level keeps
// it out of its logging code, which two threads may not enter at once.
class QuietLog {
 public:
  QuietLog() { cdio_loglevel_default = CDIO_LOG_ASSERT; }
  // The handler must not outlive our library.
  ~QuietLog() { cdio_log_set_handler(before_); }

 private:
  const cdio_log_handler_t before_ = cdio_log_set_handler([](cdio_log_level_t, const char*) {});
};

// Its table of drivers and its parser of cue sheets serve one thread at a time.
std::mutex opening;

}  // namespace

std::unique_ptr<CdioDisc> CdioDisc::Open(const base::FilePath& path, Source source) {
  static const QuietLog quiet;
  const std::lock_guard hold(opening);
  // Without a driver's name it takes nearly anything for a drive.
  CdIo_t* handle =
      cdio_open(path.AsUTF8().c_str(), source == kDevice ? DRIVER_LINUX : DRIVER_BINCUE);
  if (!handle) return nullptr;
  std::unique_ptr<CdioDisc> disc(new CdioDisc(handle));
  return disc->ReadTable() ? std::move(disc) : nullptr;
}

CdioDisc::~CdioDisc() { cdio_destroy(handle_); }

bool CdioDisc::ReadTable() {
  const int first = cdio_get_first_track_num(handle_);
  const int last = first + cdio_get_num_tracks(handle_) - 1;
  if (first < 1 || last < first || last > CDIO_CD_MAX_TRACKS) return false;
  for (int number = first; number <= last; ++number) {
    const lsn_t start = cdio_get_track_lsn(handle_, number);
    const lsn_t end =
        cdio_get_track_lsn(handle_, number < last ? number + 1 : int{CDIO_CDROM_LEADOUT_TRACK});
    if (start == CDIO_INVALID_LSN || end == CDIO_INVALID_LSN) return false;
    const bool is_audio = cdio_get_track_format(handle_, number) == TRACK_FORMAT_AUDIO;
    table_.push_back({number, is_audio, start, end});
  }
  return true;
}

bool CdioDisc::ReadAudio(int32_t first, int count, void* buffer) {
  // It reports success for a read across the end.
  if (first < 0 || count <= 0 || count > table_.back().end - first) return false;
  return cdio_read_audio_sectors(handle_, buffer, first, count) == DRIVER_OP_SUCCESS;
}

}  // namespace cdrom
