/*
 * Plays a 16-bit WAVE file as if it were being captured. Opening walks the file's chunks once to
 * find the range of its samples, and each read then takes the next piece of that range by
 * position, so the input itself keeps track of how far it is. The silent input beneath sets the
 * pace and clears the buffer, which leaves silence wherever the file has nothing more to give.
 */
#include "platform/sound/capture/file_microphone.h"

#include <fcntl.h>

#include <cerrno>
#include <cstring>
#include <optional>

#include "platform/base/files.h"
#include "platform/graph/format_blocks.h"
#include "platform/sound/capture/silent_microphone.h"

namespace sound {
namespace {

// Where the samples of a file are, and of which kind.
struct Samples {
  int sample_rate;
  int channels;
  int64_t begin;
  int64_t end;  // as the file claims
};

bool IsSupported(const WAVEFORMATEX& format) {
  return (format.wFormatTag == WAVE_FORMAT_PCM || format.wFormatTag == WAVE_FORMAT_EXTENSIBLE) &&
         format.wBitsPerSample == 16 && (format.nChannels == 1 || format.nChannels == 2) &&
         format.nSamplesPerSec >= 8000 && format.nSamplesPerSec <= 48000;
}

std::optional<Samples> FindSamples(int file) {
  constexpr size_t kFormatSize = 16;
  char riff[12];
  if (base::ReadFullyAt(file, riff, sizeof(riff), 0) != sizeof(riff) ||
      memcmp(riff, "RIFF", 4) != 0 || memcmp(riff + 8, "WAVE", 4) != 0) {
    return std::nullopt;
  }
  // Zeroed, so that IsSupported refuses a data chunk that comes before a usable fmt chunk.
  WAVEFORMATEX format{};
  struct {
    char id[4];
    uint32_t size;
  } chunk;
  int64_t position = sizeof(riff);
  while (base::ReadFullyAt(file, &chunk, sizeof(chunk), position) == sizeof(chunk)) {
    position += sizeof(chunk);
    if (memcmp(chunk.id, "fmt ", 4) == 0 && chunk.size >= kFormatSize) {
      base::ReadFullyAt(file, &format, kFormatSize, position);
    } else if (memcmp(chunk.id, "data", 4) == 0 && IsSupported(format)) {
      return Samples{static_cast<int>(format.nSamplesPerSec), format.nChannels, position,
                     position + chunk.size};
    }
    // Chunks are padded to even sizes: one of 5 bytes moves the position by 6. The sum is made in
    // 64 bits because a size may come near 4 GiB.
    position += int64_t{chunk.size} + chunk.size % 2;
  }
  return std::nullopt;
}

class FileInput : public SilentInput {
 public:
  FileInput(base::ScopedFD file, const Samples& samples)
      : SilentInput(samples.sample_rate), file_(std::move(file)), unread_(samples) {}

  int Read(int16_t* samples, int frames) override {
    SilentInput::Read(samples, frames);
    const int64_t bytes =
        std::min<int64_t>(frames * unread_.channels * sizeof(int16_t), unread_.end - unread_.begin);
    // A file shorter than its header claims fills only part of the buffer, and the zeros written
    // above remain behind that part.
    if (base::ReadFullyAt(file_.get(), samples, bytes, unread_.begin) < 0) return -1;
    unread_.begin += bytes;
    if (unread_.channels == 1) {
      // Mono samples fill the first half of the buffer and are spread from the back: 1, 2, 3
      // becomes 1, 1, 2, 2, 3, 3. Going forwards, the first step would overwrite the second sample
      // before it is read.
      for (int i = frames - 1; i >= 0; --i) samples[2 * i] = samples[2 * i + 1] = samples[i];
    }
    return frames;
  }

 private:
  const base::ScopedFD file_;
  Samples unread_;
};

}  // namespace

std::unique_ptr<PcmInput> FileMicrophone::Open(int* error) {
  // Without the flag a named pipe would wait for its writer.
  base::ScopedFD file(open(path_.AsUTF8().c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC));
  *error = file.is_valid() ? EINVAL : errno;
  const std::optional<Samples> samples = file.is_valid() ? FindSamples(file.get()) : std::nullopt;
  if (!samples) return nullptr;
  return std::make_unique<FileInput>(std::move(file), *samples);
}

}  // namespace sound
