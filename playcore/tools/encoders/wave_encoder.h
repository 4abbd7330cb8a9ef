// Writes RIFF/WAVE files of integer PCM.
#pragma once

#include "platform/sound/wav_header.h"
#include "playcore/tools/encoders/encoder.h"

namespace playcore {

class WaveEncoder : public Encoder {
 public:
  bool Open(const base::FilePath& path, int setting) override { return OpenFile(path); }
  // The first call's format is that of the file. A file of more than 4 GB isn't
  // possible: what would make it one is refused, and the rest can be finished.
  int Write(const void* pcm, int frames, int sample_rate, int channels,
            int bits_per_sample) override;
  bool Finish() override;
  int SetTag(const std::wstring&, const std::wstring&) override { return 0; }

 private:
  bool WriteHeader();

  sound::WavHeader header_;
  bool started_ = false;
  uint32_t data_size_ = 0;
};

}  // namespace playcore
