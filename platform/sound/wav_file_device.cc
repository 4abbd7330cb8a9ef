/*
 * Writes what outputs play into WAV files, at the pace of the silent device beneath them. An
 * output takes its file at its first Play: the one with the plain name if that is free and has the
 * same format, or else a numbered one. Silence is only counted when it is reported, and written
 * once sound follows. The device and its outputs share the ownership of Files, so an output may
 * outlive the device.
 */
#include "platform/sound/wav_file_device.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <mutex>

#include "platform/base/files.h"
#include "platform/sound/silent_device.h"
#include "platform/sound/wav_header.h"

namespace sound {
namespace {

// Its header is right after every Append.
class WavFile {
 public:
  // Empties a file that is already there. A failed open shows at the first Append, where the seek
  // fails.
  WavFile(const base::FilePath& path, const PcmFormat& format)
      : format_(format),
        fd_(open(path.AsUTF8().c_str(), O_CREAT | O_TRUNC | O_WRONLY | O_CLOEXEC, 0644)) {}

  const PcmFormat& format() const { return format_; }

  HRESULT Append(const void* data, size_t bytes) {
    // size_ grows only after a complete write, so the next Append overwrites what a failed one has
    // left.
    const off_t end = static_cast<off_t>(sizeof(WavHeader) + size_);
    if (lseek(fd_.get(), end, SEEK_SET) != end || !base::WriteFully(fd_.get(), data, bytes)) {
      return E_FAIL;
    }
    size_ += bytes;
    // Sizes beyond what the header can tell stay at the largest one.
    constexpr uint64_t kLargest = UINT32_MAX;
    WavHeader header;
    // The first 8 bytes of the file don't count: 1000 bytes of samples give 1036.
    header.riff_size =
        static_cast<uint32_t>(std::min<uint64_t>(size_ + sizeof(header) - 8, kLargest));
    header.format_tag = format_.is_float ? WAVE_FORMAT_IEEE_FLOAT : WAVE_FORMAT_PCM;
    header.channels = static_cast<uint16_t>(format_.channels);
    header.sample_rate = format_.frame_rate();
    header.block_align = static_cast<uint16_t>(format_.frame_bytes());
    header.bytes_per_second = header.sample_rate * header.block_align;
    // Raises the 1 of one-bit sound to 8.
    header.bits = static_cast<uint16_t>(std::max(format_.bits, 8));
    header.data_size = static_cast<uint32_t>(std::min<uint64_t>(size_, kLargest));
    // Written after the samples, so that the header doesn't promise any that aren't there yet.
    return pwrite(fd_.get(), &header, sizeof(header), 0) == sizeof(header) ? S_OK : E_FAIL;
  }

 private:
  const PcmFormat format_;
  const base::ScopedFD fd_;
  uint64_t size_ = 0;
};

}  // namespace

struct WavFileDevice::Files {
  explicit Files(const base::FilePath& path) : path(path) {}

  // For an output that begins to sound.
  std::shared_ptr<WavFile> Take(const PcmFormat& format) {
    // Two outputs may begin at the same time. The lock keeps them from both finding the named file
    // free.
    std::lock_guard hold(mutex);
    // Made for the first output that sounds, and kept from then on with its format, so that later
    // outputs can append to it.
    if (!named) named = std::make_shared<WavFile>(path, format);
    // Ours is the only reference while nobody writes.
    if (named.use_count() == 1 && named->format() == format) return named;
    // The plain name counts as 1, so the first number is 2. A numbered file isn't kept here: it
    // belongs to one output and is closed with it.
    const std::wstring number = L"-" + std::to_wstring(++count);
    return std::make_shared<WavFile>(
        base::FilePath(path.RemoveExtension().value() + number + path.Extension()), format);
  }

  const base::FilePath path;
  std::mutex mutex;
  std::shared_ptr<WavFile> named;
  int count = 1;
};

namespace {

// A template because WavFileDevice::Files is private: only the device can name it, and passes it
// in as the argument.
template <class Files>
class WavFileOutput : public SilentOutput {
 public:
  WavFileOutput(const PcmFormat& format, std::shared_ptr<Files> files)
      : SilentOutput(format), files_(std::move(files)) {}

  HRESULT Play(const void* data, int frames) override {
    // Comes first, so that the frames count as played even when the file can't be written.
    SilentOutput::Play(data, frames);
    if (!file_) file_ = files_->Take(format_);
    while (silence_ > 0) {
      // At most a second at a time, which bounds the buffer for a long pause. Each piece is taken
      // off after it is written, so a failure leaves the rest for the next Play.
      const size_t count = std::min<size_t>(silence_, format_.frame_rate());
      const std::vector<BYTE> silence(count * format_.frame_bytes(), format_.silence());
      const HRESULT result = file_->Append(silence.data(), silence.size());
      if (FAILED(result)) return result;
      silence_ -= count;
    }
    return file_->Append(data, size_t{1} * frames * format_.frame_bytes());
  }

 private:
  // It is written when sound follows it.
  void OnSilence(int64_t frames) override {
    // Without a file no sound has come yet, and the silence is dropped. What is still counted when
    // the output goes is never written.
    if (file_) silence_ += frames;
  }

  const std::shared_ptr<Files> files_;
  std::shared_ptr<WavFile> file_;
  size_t silence_ = 0;
};

}  // namespace

WavFileDevice::WavFileDevice(const base::FilePath& path) : files_(std::make_shared<Files>(path)) {}
WavFileDevice::~WavFileDevice() = default;

std::unique_ptr<PcmOutput> WavFileDevice::Open(const PcmFormat& format, HRESULT* result) {
  *result = S_OK;
  return std::make_unique<WavFileOutput<Files>>(format, files_);
}

}  // namespace sound
