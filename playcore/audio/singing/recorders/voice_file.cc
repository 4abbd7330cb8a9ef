/*
 * Writes samples behind room kept for a header, and the header itself last, when the length is
 * known. data_size_ tells how much behind that room counts. Append and AppendSilence raise it only
 * after the file call has succeeded, so what a failed write leaves lies past the counted end.
 * TakeStream comes last, because it moves the descriptor away.
 */
#include "playcore/audio/singing/recorders/voice_file.h"

#include <unistd.h>

#include <cerrno>

#include "platform/graph/media_time.h"
#include "platform/sound/wav_header.h"
#include "playcore/audio/singing/recorders/stereo_block.h"
#include "playcore/sources/file_stream.h"

namespace playcore {
namespace {

constexpr uint32_t kHeaderSize = sizeof(sound::WavHeader);
constexpr uint32_t kBytesPerSecond = VoiceFile::kSampleRate * StereoBlock::kFrameBytes;
// Keeps header and data together within the 32 bits of a WAVE file's size fields. At 192,000 bytes
// a second that is a little over six hours.
constexpr uint32_t kLargestDataSize = UINT32_MAX - kHeaderSize;

}  // namespace

std::unique_ptr<VoiceFile> VoiceFile::Create() {
  base::ScopedFD file = base::CreateNamelessFile();
  if (!file.is_valid()) return nullptr;
  std::unique_ptr<VoiceFile> voice(new VoiceFile(std::move(file)));
  const char zeros[kHeaderSize] = {};
  return voice->WriteAt(0, zeros, kHeaderSize) ? std::move(voice) : nullptr;
}

bool VoiceFile::Append(std::span<const int16_t> samples) {
  if (samples.size_bytes() > kLargestDataSize - data_size_) {
    errno = EFBIG;
    return false;
  }
  if (!WriteAt(kHeaderSize + data_size_, samples.data(), samples.size_bytes())) return false;
  data_size_ += samples.size_bytes();
  return true;
}

// As a hole, which takes no room on the disk.
bool VoiceFile::AppendSilence(int64_t duration) {
  // Rounds down to whole frames before counting bytes, or the next samples would start in the
  // middle of a frame: 1,000 units are 4.8 frames, so 4 frames or 16 bytes.
  const int64_t bytes = duration * kSampleRate / kUnitsPerSecond * StereoBlock::kFrameBytes;
  if (bytes > kLargestDataSize - data_size_) {
    errno = EFBIG;
    return false;
  }
  if (ftruncate(file_.get(), kHeaderSize + data_size_ + bytes) != 0) return false;
  data_size_ += bytes;
  return true;
}

bool VoiceFile::Clear() {
  if (ftruncate(file_.get(), kHeaderSize) != 0) return false;
  data_size_ = 0;
  return true;
}

bool VoiceFile::WriteHeader() {
  // The RIFF size leaves out the first 8 bytes of the file, its tag and this size itself.
  const sound::WavHeader header{.riff_size = data_size_ + kHeaderSize - 8,
                                .channels = StereoBlock::kChannels,
                                .sample_rate = kSampleRate,
                                .bytes_per_second = kBytesPerSecond,
                                .block_align = StereoBlock::kFrameBytes,
                                .bits = StereoBlock::kBits,
                                .data_size = data_size_};
  // A failed write may have left part of its block.
  return ftruncate(file_.get(), kHeaderSize + data_size_) == 0 && WriteAt(0, &header, kHeaderSize);
}

scoped_refptr<ISourceStream> VoiceFile::TakeStream() {
  return WriteHeader() ? zenmo::Make<FileStream>(std::move(file_)) : nullptr;
}

int64_t VoiceFile::duration() const { return data_size_ * kUnitsPerSecond / kBytesPerSecond; }

bool VoiceFile::WriteAt(int64_t position, const void* data, size_t size) {
  return lseek(file_.get(), position, SEEK_SET) == position &&
         base::WriteFully(file_.get(), data, size);
}

}  // namespace playcore
