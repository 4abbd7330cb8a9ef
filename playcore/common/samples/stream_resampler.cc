/*
 * Resamples a stream block by block with libsamplerate. SetRates comes first; then, for each
 * block, OutputCapacity tells how much room the output needs and Process does the work. Input that
 * the library hasn't consumed waits in unread_ for the next call. The counts of frames in and out
 * cover the stream since the last Reset().
 */
#include "playcore/common/samples/stream_resampler.h"

#include <samplerate.h>

#include <algorithm>
#include <cmath>

namespace playcore {

void StreamResampler::DeleteConverter::operator()(SRC_STATE* converter) const {
  src_delete(converter);
}

StreamResampler::StreamResampler(int channels)
    : converter_(channels > 0 ? src_new(SRC_SINC_MEDIUM_QUALITY, channels, nullptr) : nullptr),
      channels_(channels) {}

bool StreamResampler::SetRates(int input_rate, int output_rate) {
  // Returns before the Reset() below, so repeating the same rates doesn't interrupt the stream.
  if (input_rate == input_rate_ && output_rate == output_rate_) return true;
  if (input_rate <= 0 || output_rate <= 0) return false;
  input_rate_ = input_rate;
  output_rate_ = output_rate;
  Reset();
  return true;
}

void StreamResampler::Reset() {
  if (converter_) src_reset(converter_.get());
  unread_.clear();
  frames_in_ = frames_out_ = 0;
}

bool StreamResampler::IsReady() const {
  return converter_ && input_rate_ > 0 && src_is_valid_ratio(Ratio());
}

int StreamResampler::OutputCapacity(int input_frames) const {
  if (!IsReady()) return 0;
  // Counted over the whole stream, so output that is late gets its room later. At a ratio of 2,
  // with 100 frames in and 180 out so far, another 100 need 400 - 180 = 220.
  const double due = std::ceil((frames_in_ + input_frames) * Ratio()) - frames_out_;
  return static_cast<int>(std::clamp<double>(due, 1, INT32_MAX));
}

bool StreamResampler::Process(const float* in, int frames, float* out, int out_capacity,
                              int* out_frames) {
  if (!IsReady() || frames < 0) return false;
  unread_.insert(unread_.end(), in, in + int64_t{frames} * channels_);
  // end_of_input stays 0: more may follow, so the library can hold back the last frames.
  SRC_DATA data{};
  data.data_in = unread_.data();
  data.input_frames = static_cast<long>(unread_.size() / channels_);
  data.data_out = out;
  data.output_frames = out_capacity;
  data.src_ratio = Ratio();
  if (src_process(converter_.get(), &data) != 0) {
    // Drops the waiting input and the history, so the next block starts afresh.
    Reset();
    return false;
  }
  // With too little room in `out` some frames are not consumed; they stay in front of the next
  // block.
  unread_.erase(unread_.begin(), unread_.begin() + data.input_frames_used * channels_);
  // Counts all frames handed in, also those still waiting, so that OutputCapacity reckons with
  // them.
  frames_in_ += frames;
  frames_out_ += data.output_frames_gen;
  if (out_frames) *out_frames = static_cast<int>(data.output_frames_gen);
  return true;
}

bool StreamResampler::ProcessInt16(const int16_t* in, int frames, int16_t* out, int out_capacity,
                                   int* out_frames) {
  if (!IsReady() || frames < 0 || out_capacity < 0) return false;
  float* input = input_.Reserve(int64_t{frames} * channels_);
  float* output = output_.Reserve(int64_t{out_capacity} * channels_);
  // The library works on floats, so both directions go through scratch buffers. On failure `out`
  // is left untouched.
  src_short_to_float_array(in, input, frames * channels_);
  int generated = 0;
  if (!Process(input, frames, output, out_capacity, &generated)) return false;
  src_float_to_short_array(output, out, generated * channels_);
  if (out_frames) *out_frames = generated;
  return true;
}

}  // namespace playcore
