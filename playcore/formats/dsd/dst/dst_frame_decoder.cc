/*
 * Decodes a frame that is either plain DSD or a header followed by arithmetic code. For the
 * latter, Reconstruct loads the filters and cuts the frame into runs in which no channel changes
 * its filter or probability table, and DecodeRun predicts and corrects the bits of a run. Errors
 * travel as DstError up to decode, which prints them and returns -1. init must come first, as it
 * sizes the buffers.
 */
#include "playcore/formats/dsd/dst/dst_frame_decoder.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "playcore/formats/dsd/dsd_bytes.h"

namespace playcore {

int DstFrameDecoder::init(int channels, int rate_factor) {
  if (channels < 1 || channels > kDstMaxChannels) return -1;
  channels_ = channels;
  // 44,100 / 75 = 588 samples at the base rate; a factor of 64 gives 64 * 588 / 8 = 4704 bytes.
  bytes_ = rate_factor * 588 / 8;
  predictors_.resize(2 * channels);
  past_.resize(channels * (DstPredictor::kPastBytes + bytes_));
  return 0;
}

int DstFrameDecoder::decode(const uint8_t* input, uint8_t* output, int length, int frame_number) {
  const std::span frame(input, length);
  try {
    DstBitReader bits(frame);
    if (!bits.ReadFlag()) {
      CopyPlain(bits, frame, output, frame_number);
      return 0;
    }
    header_.Read(bits, channels_, bytes_);
    // Code longer than the plain frame would be is refused.
    if (bits.bits_left() > 8u * bytes_ * channels_) throw DstError{};
    if (bits.ReadFlag()) {
      throw DstError{"ERROR: Illegal arithmetic code in frame " + std::to_string(frame_number) +
                     "!\n"};
    }
    DstArithmeticDecoder code(frame, bits.position());
    Reconstruct(code, output);
    // Up to 7 unread bits may pad the last byte. In a frame of 800 bits, position 793 passes and
    // 792 is an error.
    if (code.position() + 7 < frame.size() * 8) {
      throw DstError{"ERROR: Arithmetic decoding error!\n"};
    }
    return 0;
  } catch (const DstError& error) {
    std::fputs(error.message.c_str(), error.stream);
    return -1;
  }
}

void DstFrameDecoder::CopyPlain(DstBitReader& bits, std::span<const uint8_t> frame, uint8_t* output,
                                int frame_number) const {
  bits.Read(1);
  // With the flag and the bit skipped above, these six fill the first byte, so the sound begins at
  // byte 1.
  if (bits.Read(6) != 0) {
    throw DstError{"ERROR: Illegal stuffing pattern in frame " + std::to_string(frame_number) +
                   "!\n"};
  }
  const size_t size = bytes_ * channels_;
  if (frame.size() - 1 < size) throw DstError{};
  std::memcpy(output, frame.data() + 1, size);
}

void DstFrameDecoder::Reconstruct(DstArithmeticDecoder& code, uint8_t* output) {
  for (int i = 0; i < header_.filters.count; ++i) predictors_[i].Load(header_.filters.tables[i]);

  // The encoder spends one residual bit on nothing. Its probability is the first
  // filter's first weight, its 7 lowest bits in reverse.
  const int first = header_.filters.tables[0].entries[0];
  int probability = 1;
  // Lies within 1 to 128, as Decode demands: a weight of 3 gives 1 + 64 + 32 = 97.
  for (int bit = 0; bit < 7; ++bit) probability += (first >> bit & 1) << (6 - bit);
  code.Decode(probability);

  std::array<ChannelState, kDstMaxChannels> states;
  const int stride = DstPredictor::kPastBytes + bytes_;
  for (int c = 0; c < channels_; ++c) {
    const DstTableSet& filters = header_.filters;
    uint8_t* past = past_.data() + c * stride;
    // Every frame starts from silence, not from the frame before, so it can be decoded without its
    // neighbours.
    std::memset(past, kDsdSilence, DstPredictor::kPastBytes);
    states[c].next = past + DstPredictor::kPastBytes;
    states[c].half_until = header_.half_probability[c]
                               ? filters.tables[filters.channels[c].segments[0].table].length
                               : 0;
  }

  // A run ends at the nearest end of any channel's segments: with a filter up to byte 1000 and a
  // table up to 600, the runs are 0 to 600 and 600 to 1000.
  for (int begin = 0, end; begin < bytes_; begin = end) {
    end = bytes_;
    for (int c = 0; c < channels_; ++c) {
      const DstSegments::Segment& filter = header_.filters.channels[c].At(begin);
      const DstSegments::Segment& segment = header_.probabilities.channels[c].At(begin);
      const DstTable& table = header_.probabilities.tables[segment.table];
      states[c].predictor = &predictors_[filter.table];
      states[c].probabilities = table.entries.data();
      states[c].last_index = table.length - 1;
      end = std::min({end, filter.end, segment.end});
    }
    DecodeRun(code, states.data(), begin, end, output);
  }
}

void DstFrameDecoder::DecodeRun(DstArithmeticDecoder& shared_code, const ChannelState* states,
                                int begin, int end, uint8_t* output) {
  DstArithmeticDecoder code = shared_code;  // a copy, so that it stays in registers
  const int channels = channels_;
  output += begin * channels;
  for (int i = begin; i < end; ++i) {
    DstPredictor::Sums from_past[kDstMaxChannels];
    int started[kDstMaxChannels];  // a 1, then the bits of the byte under way
    for (int c = 0; c < channels; ++c) {
      // Needs the channel's earlier bytes in place, which is why each finished byte also goes to
      // `next`. The part of the sum that depends on the byte under way is added bit by bit below.
      from_past[c] = states[c].predictor->FromPast(states[c].next + i);
      started[c] = 1;
    }
    for (int bit = 0; bit < 8; ++bit) {
      // The code holds one bit of each channel in turn, so this order of the loops can't be
      // swapped.
      for (int c = 0; c < channels; ++c) {
        const ChannelState& state = states[c];
        const auto prediction =
            static_cast<int16_t>(from_past[c][bit] + state.predictor->FromStarted(started[c]));
        // The clearer the prediction, the later the entry: -100 looks up entry 12, or the last one
        // if the table is shorter.
        const int probability =
            8 * i + bit < state.half_until
                ? 128
                : state.probabilities[std::min(std::abs(prediction) >> 3, state.last_index)];
        const bool residual = code.Decode(probability);
        // A residual of 1 keeps the predicted bit, which is 1 from zero upwards and 0 below; a
        // residual of 0 flips it.
        started[c] = started[c] << 1 | ((prediction < 0) ^ residual);
      }
    }
    // The cast drops the leading 1, now in bit 8.
    for (int c = 0; c < channels; ++c) {
      *output++ = states[c].next[i] = static_cast<uint8_t>(started[c]);
    }
  }
  // The next run goes on from here, and decode checks the final position.
  shared_code = code;
}

}  // namespace playcore
