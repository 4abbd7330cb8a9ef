// Decodes Direct Stream Transfer, the lossless compression of one-bit audio:
// one frame, 1/75 second of all channels, at a time. After ISO/IEC 14496-3.
//
// One thread uses a decoder. It is large, and allocates nothing after init.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "playcore/formats/dsd/dst/dst_arithmetic_decoder.h"
#include "playcore/formats/dsd/dst/dst_frame_header.h"
#include "playcore/formats/dsd/dst/dst_predictor.h"

namespace playcore {

class DstFrameDecoder {
 public:
  // For a DSD rate of `rate_factor` x 44,100 Hz. Returns 0, or -1 for other
  // than 1 to 6 channels.
  int init(int channels, int rate_factor);

  // Writes the frame, one byte of each channel in turn, and returns 0. A
  // damaged frame gives -1 and a line on the standard error stream; the output
  // keeps what had been decoded by then.
  int decode(const uint8_t* input, uint8_t* output, int length, int frame_number);

 private:
  // One channel in a part of the frame where its filter and its table hold.
  struct ChannelState {
    const DstPredictor* predictor;
    const int16_t* probabilities;  // by how clear the prediction is
    int last_index;
    int half_until;  // up to this bit, the probability is one half
    uint8_t* next;   // in the channel's bytes, behind those that are known
  };

  void CopyPlain(DstBitReader& bits, std::span<const uint8_t> frame, uint8_t* output,
                 int frame_number) const;
  void Reconstruct(DstArithmeticDecoder& code, uint8_t* output);
  void DecodeRun(DstArithmeticDecoder& code, const ChannelState* states, int begin, int end,
                 uint8_t* output);

  int channels_ = 0;
  int bytes_ = 0;  // of each channel in a frame
  DstFrameHeader header_;
  std::vector<DstPredictor> predictors_;
  std::vector<uint8_t> past_;  // of each channel, one behind the other
};

}  // namespace playcore
