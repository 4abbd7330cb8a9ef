/*
 * Writes a frame as one string of bits: the segments, the table each one uses, the tables, then
 * arithmetic code that tells for each sound bit whether its filter guessed right. FitDstLayout
 * derives filters and error odds from the frame itself, while the EncodeDst that takes a layout
 * writes what that layout says. Header and arithmetic code go into the same BitWriter, so the
 * order of the calls is the order in the frame.
 */
#include "playcore/formats/dsd/testing/dst_encoder.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <numeric>
#include <utility>

namespace playcore {
namespace {

class BitWriter {
 public:
  void Write(int value, int count) {
    while (count-- > 0) bits.push_back(value >> count & 1);
  }
  std::vector<uint8_t> Pack() const {
    std::vector<uint8_t> bytes((bits.size() + 7) / 8);
    for (size_t i = 0; i < bits.size(); ++i) bytes[i / 8] |= bits[i] << (7 - i % 8);
    return bytes;
  }

  // One bit to an element until Pack, so that a carry can still change bits already written.
  std::vector<uint8_t> bits;
};

// The mirror of the arithmetic decoder: `low` and `range` are 12 bits wide.
class ArithmeticEncoder {
 public:
  explicit ArithmeticEncoder(std::vector<uint8_t>& bits) : bits_(bits) {}

  // Splits the range in two, the upper part for false. `probability` is the chance of false in
  // 256ths: at 128 the first range of 4095 gives 1920 to false and 2175 to true. It must be at
  // least 1, or false would be left without a range.
  void Encode(bool residual, int probability) {
    const int zero_range = probability * (range_ >> 8 | (range_ >> 7 & 1));
    if (residual) {
      range_ -= zero_range;
    } else {
      low_ += range_ - zero_range;
      range_ = zero_range;
      // Each step narrows an interval that began below 4096, so the carry finds a zero among the
      // bits this encoder wrote: 0, 1, 1 becomes 1, 0, 0.
      if (low_ >> 12) {  // carry
        size_t i = bits_.size();
        while (bits_[--i]) bits_[i] = 0;
        bits_[i] = 1;
        low_ &= 4095;
      }
    }
    for (; range_ < 2048; range_ <<= 1) Shift();
  }
  void Finish() {
    for (int i = 0; i < 12; ++i) Shift();
  }

 private:
  void Shift() {
    bits_.push_back(low_ >> 11);
    low_ = low_ << 1 & 4095;
  }

  std::vector<uint8_t>& bits_;
  int low_ = 0;
  int range_ = 4095;
};

int Width(int number) {
  int width = 0;
  for (; number > 0; number >>= 1) ++width;
  return width;
}

using Segments = std::vector<std::vector<DstLayout::Segment>>;

// The lengths that a frame tells: all but each channel's last.
std::vector<std::vector<int>> ToldLengths(const Segments& segments) {
  std::vector<std::vector<int>> lengths;
  for (const auto& channel : segments) {
    lengths.emplace_back();
    for (size_t i = 0; i + 1 < channel.size(); ++i) lengths.back().push_back(channel[i].bytes);
  }
  return lengths;
}

// Compares each item with the one before it, so one item alone passes. The list must not be empty.
template <class T>
bool AllSame(const std::vector<T>& items) {
  return std::equal(items.begin() + 1, items.end(), items.begin());
}

// Lengths are told in units of their common divisor. With 4704 bytes, a shortest of 128 and
// lengths 1000 and 1500, the room is 4576: the unit 500 takes 13 bits, then 2 takes 4 bits and,
// with a room of 3576 left, 3 takes 3 bits. A 0 goes before each length and a 1 ends the channel.
void WriteSegmentation(BitWriter& bits, const std::vector<std::vector<int>>& lengths, int bytes,
                       int shortest) {
  int resolution = 0;
  for (const auto& channel : lengths) {
    for (int length : channel) resolution = std::gcd(resolution, length);
  }
  const bool same = AllSame(lengths);
  bool told = false;
  bits.Write(same, 1);
  for (const auto& channel : std::span(lengths).first(same ? 1 : lengths.size())) {
    int room = bytes - shortest;
    for (int length : channel) {
      bits.Write(0, 1);
      if (!std::exchange(told, true)) bits.Write(resolution, Width(room));
      bits.Write(length / resolution, Width(room / resolution));
      room -= length;
    }
    bits.Write(1, 1);
  }
}

std::vector<std::vector<int>> Mapping(const Segments& segments) {
  std::vector<std::vector<int>> mapping;
  for (const auto& channel : segments) {
    mapping.emplace_back();
    for (const auto& segment : channel) mapping.back().push_back(segment.table);
  }
  return mapping;
}

// The first table number isn't written, so it must be 0. Later ones get just enough bits for
// `known`, the number a new table would have: 0, 1, 1 take no bit, one bit and two bits.
void WriteMapping(BitWriter& bits, const std::vector<std::vector<int>>& mapping) {
  const bool same = AllSame(mapping);
  bits.Write(same, 1);
  int known = 0;
  for (const auto& channel : std::span(mapping).first(same ? 1 : mapping.size())) {
    for (int table : channel) {
      if (known > 0) bits.Write(table, Width(known));
      known = std::max(known, table + 1);
    }
  }
}

// With parameter 4, -37 becomes two zeros, a 1, the low bits 0101 and the sign 1. A value of 0
// gets no sign.
void WriteRice(BitWriter& bits, int value, int parameter) {
  const int size = std::abs(value);
  bits.Write(0, size >> parameter);
  bits.Write(1, 1);
  bits.Write(size & ((1 << parameter) - 1), parameter);
  if (value != 0) bits.Write(value < 0, 1);
}

void WriteTable(BitWriter& bits, const std::vector<int>& table, int method, bool is_filter) {
  static const std::vector<int> kPredictors[2][3] = {{{-8}, {-16, 8}, {-24, 24, -8}},
                                                     {{-8}, {-16, 8}, {-9, -5, 6}}};
  auto write_plain = [&](int entry) {
    is_filter ? bits.Write(entry & 511, 9) : bits.Write(entry - 1, 7);
  };
  const int length = static_cast<int>(table.size());
  bits.Write(length - 1, is_filter ? 7 : 6);
  if (!is_filter && length == 1) return;
  bits.Write(method >= 0, 1);
  if (method < 0) {
    for (int entry : table) write_plain(entry);
    return;
  }
  constexpr int kParameter = 4;
  const std::vector<int>& predictor = kPredictors[is_filter][method];
  const int plain = static_cast<int>(predictor.size());
  bits.Write(method, 2);
  for (int i = 0; i < plain; ++i) write_plain(table[i]);
  bits.Write(kParameter, 3);
  for (int i = plain; i < length; ++i) {
    int sum = 4;
    for (int k = 0; k < plain; ++k) sum += predictor[k] * table[i - 1 - k];
    // Stores what the prediction misses. With the predictor -8, 13 after 10 gives a sum of -76,
    // floored to -10, and so a 3. Integer division would round towards zero and give 4.
    WriteRice(bits, table[i] + static_cast<int>(std::floor(sum / 8.0)), kParameter);
  }
}

// One channel's bits, as +1 and -1, behind the 128 that every frame begins
// with.
std::vector<int> Signs(std::span<const uint8_t> frame, int channels, int channel) {
  std::vector<int> signs;
  for (int i = 0; i < 128; ++i) signs.push_back(i % 2 ? -1 : 1);
  for (size_t i = channel; i < frame.size(); i += channels) {
    for (int bit = 7; bit >= 0; --bit) signs.push_back(frame[i] >> bit & 1 ? 1 : -1);
  }
  return signs;
}

// filter[0] weighs the newest sign. As many signs as the filter is long must lie before `next`;
// the 128 leading ones provide them at the first bit, up to order 128.
int Predict(const std::vector<int>& filter, const int* next) {
  int sum = 0;
  for (size_t i = 0; i < filter.size(); ++i) sum += filter[i] * next[-1 - static_cast<int>(i)];
  return sum;
}

// The weights that predict a sound best (Levinson and Durbin's way).
std::vector<int> FitFilter(const std::vector<int>& signs, int order) {
  std::vector<double> correlation(order + 1);
  for (int lag = 0; lag <= order; ++lag) {
    for (size_t i = lag; i < signs.size(); ++i) correlation[lag] += signs[i] * signs[i - lag];
  }
  // Lifts lag 0 a little, so that `error`, the divisor below, stays above zero even for a
  // perfectly regular signal.
  correlation[0] = correlation[0] * 1.0001 + 1;
  std::vector<double> weights;
  double error = correlation[0];
  for (int n = 0; n < order; ++n) {
    double reflection = correlation[n + 1];
    for (int i = 0; i < n; ++i) reflection -= weights[i] * correlation[n - i];
    reflection /= error;
    std::vector<double> next = weights;
    for (int i = 0; i < n; ++i) next[i] -= reflection * weights[n - 1 - i];
    next.push_back(reflection);
    weights = std::move(next);
    error *= 1 - reflection * reflection;
  }
  // Scales the largest weight to 255, which fits the 9 bits of a filter entry. The floor of 0.5
  // keeps weak filters small: a largest weight of 0.25 becomes 127.
  double largest = 0.5;
  for (double weight : weights) largest = std::max(largest, std::abs(weight));
  std::vector<int> filter;
  for (double weight : weights) filter.push_back(static_cast<int>(weight / largest * 255));
  return filter;
}

// How often the filter errs, by how clear its prediction is.
std::vector<int> FitProbabilities(const std::vector<int>& signs, const std::vector<int>& filter) {
  int errors[64] = {}, all[64] = {};
  for (size_t i = 128; i < signs.size(); ++i) {
    int prediction = Predict(filter, &signs[i]);
    int clearness = std::min(std::abs(prediction) >> 3, 63);
    ++all[clearness];
    errors[clearness] += (prediction < 0) != (signs[i] < 0);
  }
  std::vector<int> probabilities;
  for (int i = 0; i < 64; ++i) {
    // The added 1 and 2 give a class without samples 128, even odds; 3 errors among 98 give 256 *
    // 4 / 100 = 10. The lower bound leaves errors a range in the encoder.
    probabilities.push_back(std::clamp(256 * (errors[i] + 1) / (all[i] + 2), 1, 128));
  }
  return probabilities;
}

// The last segment's length never matters, so 0 will do there. With segments of 100, 50 and the
// rest, byte 100 is the first of the second segment.
const std::vector<int>& TableAt(const DstLayout::Tables& tables, int channel, int byte) {
  const auto& segments = tables.segments[channel];
  size_t i = 0;
  for (int end = segments[0].bytes; i + 1 < segments.size() && end <= byte;) {
    end += segments[++i].bytes;
  }
  return tables.tables[segments[i].table];
}

}  // namespace

DstLayout FitDstLayout(std::span<const uint8_t> frame, int channels, int order) {
  DstLayout layout;
  for (int c = 0; c < channels; ++c) {
    std::vector<int> signs = Signs(frame, channels, c);
    layout.filters.segments.push_back({{0, c}});
    layout.filters.tables.push_back(FitFilter(signs, order));
    layout.probabilities.segments.push_back({{0, c}});
    layout.probabilities.tables.push_back(FitProbabilities(signs, layout.filters.tables[c]));
  }
  return layout;
}

std::vector<uint8_t> EncodeDst(std::span<const uint8_t> frame, int channels,
                               const DstLayout& layout) {
  const int bytes = static_cast<int>(frame.size()) / channels;
  BitWriter bits;
  bits.Write(1, 1);

  const auto filter_lengths = ToldLengths(layout.filters.segments);
  const auto probability_lengths = ToldLengths(layout.probabilities.segments);
  bits.Write(filter_lengths == probability_lengths, 1);
  WriteSegmentation(bits, filter_lengths, bytes, 128);
  if (filter_lengths != probability_lengths) WriteSegmentation(bits, probability_lengths, bytes, 4);

  const auto filter_mapping = Mapping(layout.filters.segments);
  const auto probability_mapping = Mapping(layout.probabilities.segments);
  bits.Write(filter_mapping == probability_mapping, 1);
  WriteMapping(bits, filter_mapping);
  if (filter_mapping != probability_mapping) WriteMapping(bits, probability_mapping);

  for (int c = 0; c < channels; ++c) bits.Write(layout.half_probability, 1);
  for (const auto& filter : layout.filters.tables) {
    WriteTable(bits, filter, layout.filters.method, true);
  }
  for (const auto& probabilities : layout.probabilities.tables) {
    WriteTable(bits, probabilities, layout.probabilities.method, false);
  }

  bits.Write(0, 1);
  ArithmeticEncoder code(bits.bits);
  // Mirrors the low seven bits of the first weight and adds 1, which gives 1 to 128: a weight of 3
  // gives 64 + 32 + 1 = 97. This one symbol precedes those of the sound.
  int first_probability = 1;
  for (int bit = 0; bit < 7; ++bit) {
    first_probability += (layout.filters.tables[0][0] >> bit & 1) << (6 - bit);
  }
  code.Encode(true, first_probability);

  std::vector<std::vector<int>> signs;
  for (int c = 0; c < channels; ++c) signs.push_back(Signs(frame, channels, c));
  for (int i = 0; i < 8 * bytes; ++i) {
    for (int c = 0; c < channels; ++c) {
      const int* next = &signs[c][128 + i];
      const int prediction = Predict(TableAt(layout.filters, c, i / 8), next);
      const std::vector<int>& probabilities = TableAt(layout.probabilities, c, i / 8);
      const size_t clearness =
          std::min<size_t>(std::abs(prediction) >> 3, probabilities.size() - 1);
      const int first_order = static_cast<int>(TableAt(layout.filters, c, 0).size());
      // At the start of a frame the filter still sees some of the 128 made-up signs, so even odds
      // can replace the table there.
      const bool half = layout.half_probability && i < first_order;
      code.Encode((prediction < 0) == (*next < 0), half ? 128 : probabilities[clearness]);
    }
  }
  code.Finish();
  return bits.Pack();
}

// The leading byte stays 0, so the frame begins with a 0 bit where EncodeDst writes a 1.
std::vector<uint8_t> WrapPlainDst(std::span<const uint8_t> frame) {
  std::vector<uint8_t> wrapped(1 + frame.size());
  std::copy(frame.begin(), frame.end(), wrapped.begin() + 1);
  return wrapped;
}

std::vector<std::vector<uint8_t>> EncodeDst(const DsdSound& sound) {
  std::vector<std::vector<uint8_t>> frames;
  const size_t size = sound.frame_size();
  for (size_t i = 0; i + size <= sound.bytes.size(); i += size) {
    std::span frame = std::span(sound.bytes).subspan(i, size);
    frames.push_back(EncodeDst(frame, sound.channels, FitDstLayout(frame, sound.channels)));
  }
  return frames;
}

}  // namespace playcore
