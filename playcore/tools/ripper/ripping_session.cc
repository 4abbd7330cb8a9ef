/*
 * Reads an audio disc block by block and passes the samples to a sink. ReadDisc has to succeed
 * first, as it sets the drive, the table and the buffer that the other methods share. Rip then
 * works down through tracks, blocks and read attempts, and a failure that RipTracks reports ends
 * in OnError.
 */
#include "playcore/tools/ripper/ripping_session.h"

#include <algorithm>

#include "platform/cdrom/drive_paths.h"
#include "playcore/tools/ripper/disc_description.h"

namespace playcore {
namespace {

constexpr int kSectorsPerBlock = 13;
constexpr int kAttempts = 3;

}  // namespace

bool RippingSession::ReadDisc(const std::wstring& drive_root) {
  std::unique_ptr<cdrom::Drive> drive = cdrom::OpenDrive(cdrom::MakeDevicePath(drive_root));
  if (!drive) return false;
  const std::optional<cdrom::TableOfContents> table = drive->ReadTable();
  // A data track has no file.
  if (!table || cdrom::FilesOfRoot(*table).size() != table->size()) return false;
  // The members change only after the checks have passed, so a failed call leaves them as they
  // were.
  drive_ = std::move(drive);
  table_ = *table;
  block_.resize(kSectorsPerBlock * cdrom::kAudioSectorSize);
  return true;
}

void RippingSession::TellDiscInfo() {
  static constexpr CDDiscInfo kNoDisc{};
  // The temporary description lives until the end of this statement, so its pointers are valid
  // only during the call.
  drive_ ? sink_->OnDiscInfo(1, &DiscDescription(table_).info()) : sink_->OnDiscInfo(0, &kNoDisc);
}

void RippingSession::Rip(const base::CancellationFlag& cancel) {
  Totals totals;
  // A cancel before the first track or within a track ends in OnError; one that is seen between
  // tracks still ends in OnFinished.
  if (drive_ && !cancel.is_cancelled() && drive_->IsReady() && RipTracks(cancel, &totals)) {
    sink_->OnFinished(static_cast<uint32_t>(totals.attempted), static_cast<uint32_t>(totals.read));
  } else {
    sink_->OnError();
  }
}

void RippingSession::Close() {
  drive_.reset();
  sink_ = nullptr;
}

bool RippingSession::RipTracks(const base::CancellationFlag& cancel, Totals* totals) {
  for (const cdrom::Track& track : table_) {
    if (!sink_->BeginTrack(track.number) || !RipSectors(track, cancel, totals) ||
        !sink_->EndTrack()) {
      return false;
    }
    if (cancel.is_cancelled()) break;  // the tracks so far are whole
  }
  return true;
}

bool RippingSession::RipSectors(const cdrom::Track& track, const base::CancellationFlag& cancel,
                                Totals* totals) {
  if (track.sectors() <= 0) return false;
  for (int32_t first = track.start; first < track.end; first += kSectorsPerBlock) {
    if (cancel.is_cancelled()) return false;
    // The last block may be short: 30 sectors are read as 13, 13 and 4.
    const int count = std::min(kSectorsPerBlock, track.end - first);
    const cdrom::ReadResult result = ReadBlock(first, count);
    if (result == cdrom::ReadResult::kDeviceGone || result == cdrom::ReadResult::kDiscChanged) {
      return false;
    }
    const int size = count * cdrom::kAudioSectorSize;
    // A block that stays unreadable counts as attempted but not as read. The sink still gets a
    // call for it, with 0 bytes, and the rip goes on.
    const int read = result == cdrom::ReadResult::kDone ? size : 0;
    totals->attempted += size;
    totals->read += read;
    if (!sink_->OnData(block_.data(), read, kCdSampleRate, kCdChannels, kCdBitsPerSample, false)) {
      return false;
    }
  }
  return true;
}

// Only kUnreadable is worth another attempt, up to kAttempts in all; other results go back at
// once.
cdrom::ReadResult RippingSession::ReadBlock(int32_t first, int count) {
  for (int attempt = 1;; ++attempt) {
    const cdrom::ReadResult result = drive_->ReadAudio(first, count, block_.data());
    if (result != cdrom::ReadResult::kUnreadable || attempt == kAttempts) return result;
  }
}

}  // namespace playcore
