// Writes RIFF/WAVE files of integer PCM.
#pragma once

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
#pragma pack(push, 1)
  struct Header {
    char riff[4] = {'R', 'I', 'F', 'F'};
    uint32_t riff_size = 0;
    char wave[4] = {'W', 'A', 'V', 'E'};
    char fmt[4] = {'f', 'm', 't', ' '};
    uint32_t format_size = 16;
    uint16_t tag = 1;
    uint16_t channels = 0;
    uint32_t sample_rate = 0;
    uint32_t byte_rate = 0;
    uint16_t block_align = 0;
    uint16_t bits_per_sample = 0;
    char data[4] = {'d', 'a', 't', 'a'};
    uint32_t data_size = 0;
  };
#pragma pack(pop)
  static_assert(sizeof(Header) == 44);

  bool WriteHeader();

  Header header_;
  bool started_ = false;
  uint32_t data_size_ = 0;
};

}  // namespace playcore
