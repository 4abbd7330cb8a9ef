// The block of PCM that passes from one receiver to the next.
#pragma once

#include <memory>

#include "common/unknown.h"
#include "playcore/include/audio_information_extracter.h"

namespace playcore {

class AudioSample : public zenmo::Implements<IAudioSample> {
 public:
  // Null where Allocate would do nothing: also when the bytes don't fit an int.
  static scoped_refptr<AudioSample> Create(int bits, int channels, int sample_rate, int64_t frames);

  void Allocate(int bits, int channels, int sample_rate, int frames) override;
  void SetFrameCount(int frames) override;
  int GetBitsPerSample() override { return bits_; }
  int GetChannels() override { return channels_; }
  int GetSampleRate() override { return sample_rate_; }
  int GetFrameCount() override { return frames_; }
  void* GetData() override { return data_.get(); }

 private:
  int bits_ = 0;
  int channels_ = 0;
  int sample_rate_ = 0;
  int frames_ = 0;
  std::unique_ptr<uint8_t[]> data_;
};

// Of a block of 16 bits, as all are that receivers get.
inline int16_t* SamplesOf(IAudioSample* block) { return static_cast<int16_t*>(block->GetData()); }

}  // namespace playcore
