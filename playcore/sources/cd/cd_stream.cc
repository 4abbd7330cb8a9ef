/*
 * Presents an audio track as a WAVE file: a header made in memory, followed by the track's sectors
 * read from the drive. Open finds the drive and the track from the path and fixes the size. Read
 * then takes what BytesAtPosition has at hand, piece by piece, and that calls ReadBlock when the
 * position lies outside the block read last. Seek only stores the position, so the drive isn't
 * touched until bytes are asked for.
 */
#include "playcore/sources/cd/cd_stream.h"

#include <algorithm>
#include <cstring>

#include "platform/cdrom/drive_paths.h"

namespace playcore {
namespace {

constexpr int64_t kHeaderSize = sizeof(sound::WavHeader);
constexpr int64_t kSectorsPerBlock = 13;

sound::WavHeader HeaderFor(uint32_t data_size) {
  sound::WavHeader header;
  // The RIFF size leaves out the first 8 of the header's 44 bytes, hence 36 more than the data.
  header.riff_size = data_size + 36;
  header.channels = 2;
  header.sample_rate = 44100;
  // 44100 samples a second, each of 2 channels with 2 bytes, give 176400.
  header.bytes_per_second = 176400;
  header.block_align = 4;
  header.bits = 16;
  header.data_size = data_size;
  return header;
}

}  // namespace

CDStream::CDStream(const base::FilePath& path, IUnknown* outer, HRESULT* result)
    : ImplementsOn(outer) {
  if (SUCCEEDED(*result)) *result = Open(path) ? S_OK : E_FAIL;
}

bool CDStream::Open(const base::FilePath& path) {
  // The path only names the drive and the track; the contents of the .cda file aren't read here.
  if (!base::FilePath::CompareEqualIgnoreCase(path.Extension(), L".cda")) return false;
  const std::optional<cdrom::DrivePath> file = cdrom::FindDrive(path);
  if (!file) return false;
  drive_ = cdrom::OpenDrive(cdrom::MakeDevicePath(file->root));
  if (!drive_) return false;
  const std::optional<cdrom::TableOfContents> table = drive_->ReadTable();
  const cdrom::Track* track = table ? cdrom::FindTrackFile(*table, file->name) : nullptr;
  if (!track || track->sectors() <= 0) return false;

  track_ = *track;
  const int64_t data_size = int64_t{track_.sectors()} * cdrom::kAudioSectorSize;
  header_ = HeaderFor(static_cast<uint32_t>(data_size));
  // Set last, so that a stream whose opening has failed keeps size 0 and BytesAtPosition gives
  // nothing.
  size_ = kHeaderSize + data_size;
  return true;
}

HRESULT CDStream::GetSize(int64_t* size) {
  if (!size) return E_POINTER;
  *size = size_;
  return S_OK;
}

HRESULT CDStream::GetPosition(int64_t* position) {
  if (!position) return E_POINTER;
  *position = position_;
  return S_OK;
}

HRESULT CDStream::IsEOF(bool* eof) {
  if (!eof) return E_POINTER;
  *eof = position_ >= size_;
  return S_OK;
}

HRESULT CDStream::Seek(int64_t position) {
  position_ = position;
  return S_OK;
}

HRESULT CDStream::Read(void* buffer, uint32_t length, uint32_t* read) {
  if (!read) return E_POINTER;
  *read = 0;
  // The count and the position move with each piece, so both are right when a later piece fails.
  // Asking for 100 bytes when 10 are left gives those 10 and E_FAIL.
  while (*read < length) {
    const std::span<const uint8_t> bytes = BytesAtPosition();
    if (bytes.empty()) return E_FAIL;
    const auto count = static_cast<uint32_t>(std::min<size_t>(bytes.size(), length - *read));
    std::memcpy(static_cast<uint8_t*>(buffer) + *read, bytes.data(), count);
    *read += count;
    position_ += count;
  }
  return S_OK;
}

// The span points into the header or the block and holds until the next ReadBlock. It may be
// shorter than what the caller wants, as it ends with the header or the block.
std::span<const uint8_t> CDStream::BytesAtPosition() {
  if (position_ < 0 || position_ >= size_) return {};
  if (position_ < kHeaderSize) {
    return std::span(reinterpret_cast<const uint8_t*>(&header_), kHeaderSize).subspan(position_);
  }
  const bool is_in_block =
      position_ >= block_position_ && position_ < block_position_ + std::ssize(block_);
  if (!is_in_block && !ReadBlock()) return {};
  return std::span(block_).subspan(position_ - block_position_);
}

bool CDStream::ReadBlock() {
  // A block begins at the sector that holds the position, not at a multiple of 13. Position 44 +
  // 20 * 2352 + 5 gives sector 20, and the wanted byte is at 5 in the block. In a track of 562
  // sectors, a block from sector 560 has only 2.
  const auto sector = static_cast<int32_t>((position_ - kHeaderSize) / cdrom::kAudioSectorSize);
  const int count = std::min<int>(kSectorsPerBlock, track_.sectors() - sector);
  block_position_ = kHeaderSize + int64_t{sector} * cdrom::kAudioSectorSize;
  block_.resize(count * cdrom::kAudioSectorSize);
  if (drive_->ReadAudio(track_.start + sector, count, block_.data()) != cdrom::ReadResult::kDone) {
    // The block has its new size and position by now. Left in place, it would be taken for good
    // bytes by the next read there.
    block_.clear();
  }
  return !block_.empty();
}

}  // namespace playcore
