/*
 * Writes a header, then the samples behind it as they come, and puts the sizes into the header at
 * the end. The first successful Write fixes the format; data_size_ counts the bytes since then.
 */
#include "playcore/tools/encoders/wave_encoder.h"

namespace playcore {
namespace {

// What the size fields of the file can say.
constexpr int64_t kLargestData = UINT32_MAX - 36;

}  // namespace

// Leaves the position right behind the header, where the first samples belong.
bool WaveEncoder::WriteHeader() {
  file_.seekp(0);
  file_.write(reinterpret_cast<const char*>(&header_), sizeof(header_));
  return file_.good();
}

int WaveEncoder::Write(const void* pcm, int frames, int sample_rate, int channels,
                       int bits_per_sample) {
  const int64_t bytes = int64_t{frames} * channels * (bits_per_sample / 8);
  // The limit is kept on the sum of all calls. At the largest, 4,294,967,259 bytes, riff_size
  // comes to exactly UINT32_MAX.
  if (!pcm || frames <= 0 || bytes <= 0 || bytes > kLargestData - data_size_) return 0;
  if (!started_) {
    header_.channels = static_cast<uint16_t>(channels);
    header_.sample_rate = sample_rate;
    // The leading factor makes the product unsigned. Stereo of 16 bits at 44,100 Hz gives 176,400.
    header_.bytes_per_second = uint32_t{1} * channels * bits_per_sample * sample_rate / 8;
    header_.block_align = static_cast<uint16_t>(bits_per_sample / 8 * channels);
    header_.bits = static_cast<uint16_t>(bits_per_sample);
    if (!WriteHeader()) return 0;
    started_ = true;
  }
  file_.write(static_cast<const char*>(pcm), bytes);
  if (!file_.good()) return 0;
  // Counted only after a good write, so the header never claims bytes that failed.
  data_size_ += static_cast<uint32_t>(bytes);
  return frames;
}

bool WaveEncoder::Finish() {
  if (!started_) return false;
  header_.data_size = data_size_;
  header_.riff_size = data_size_ + 36;
  // WriteHeader moves to the start of the file, hence the seek back to the end below.
  const bool complete = WriteHeader() && file_.flush().good();
  file_.seekp(0, std::ios::end);  // more may follow
  return complete;
}

}  // namespace playcore
