// The temporary WAVE file of a recorded voice: 48,000 Hz, 16-bit stereo.
#pragma once

#include <memory>
#include <span>

#include "platform/base/files.h"
#include "platform/base/ref_counted.h"
#include "playcore/include/source_stream.h"

namespace playcore {

class AutoDeleteTempFile;

// It lies in the user's private folder, and is deleted when this object and its streams
// have gone. One thread uses it at a time. Failures leave their reason in errno.
class VoiceFile {
 public:
  static constexpr int kSampleRate = 48000;

  // Without samples, and with zeros in the place of its header. Null for a failure.
  static std::unique_ptr<VoiceFile> Create();

  // After a failure the file has the samples that it had before.
  bool Append(std::span<const int16_t> samples);
  // Drops all samples.
  bool Clear();
  // Completes the file: nothing is appended after it.
  bool WriteHeader();

  // Null when the file can't be read.
  scoped_refptr<ISourceStream> OpenStream() const;
  // In units of 100 ns.
  int64_t duration() const;

 private:
  VoiceFile(base::ScopedFD file, const base::FilePath& path);

  bool WriteAt(int64_t position, const void* data, size_t size);

  const base::ScopedFD file_;
  const std::shared_ptr<AutoDeleteTempFile> name_;
  uint32_t data_size_ = 0;
};

}  // namespace playcore
