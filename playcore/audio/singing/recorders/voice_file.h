// The temporary WAVE file of a recorded voice: 48,000 Hz, 16-bit stereo.
#pragma once

#include <memory>
#include <span>

#include "platform/base/files.h"
#include "platform/base/ref_counted.h"
#include "playcore/include/source_stream.h"

namespace playcore {

// The file has no name, and goes with this object or with its stream. One thread uses it at a
// time. Failures leave their reason in errno.
class VoiceFile {
 public:
  static constexpr int kSampleRate = 48000;

  // Without samples, and with zeros in the place of its header. Null for a failure.
  static std::unique_ptr<VoiceFile> Create();

  // After a failure the file has the samples that it had before.
  bool Append(std::span<const int16_t> samples);
  // Of so many units of 100 ns.
  bool AppendSilence(int64_t duration);
  // Drops all samples.
  bool Clear();
  // Completes the file and hands it over, once. Null for a failure.
  scoped_refptr<ISourceStream> TakeStream();

  // In units of 100 ns. Stays as it is when the file has gone.
  int64_t duration() const;

 private:
  explicit VoiceFile(base::ScopedFD file) : file_(std::move(file)) {}

  bool WriteHeader();
  bool WriteAt(int64_t position, const void* data, size_t size);

  base::ScopedFD file_;
  uint32_t data_size_ = 0;
};

}  // namespace playcore
