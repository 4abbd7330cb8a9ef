#include "common/pcm_conversion.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <type_traits>

namespace zenmo {
namespace {

// The sample formats. Each reads a sample as a signed number of its width and
// writes one.
struct Pcm8 {
  static constexpr int kBits = 8;
  static int32_t Read(const uint8_t* at) { return *at - 128; }
  static void Write(int32_t value, uint8_t* at) { *at = static_cast<uint8_t>(value + 128); }
};

struct Pcm16 {
  static constexpr int kBits = 16;
  static int32_t Read(const uint8_t* at) {
    int16_t value;
    memcpy(&value, at, sizeof(value));
    return value;
  }
  static void Write(int32_t value, uint8_t* at) {
    auto narrow = static_cast<int16_t>(value);
    memcpy(at, &narrow, sizeof(narrow));
  }
};

struct Pcm24 {
  static constexpr int kBits = 24;
  static int32_t Read(const uint8_t* at) { return ReadPcm24Sample(at); }
  static void Write(int32_t value, uint8_t* at) { WritePcm24Sample(value, at); }
};

struct Pcm32 {
  static constexpr int kBits = 32;
  static int32_t Read(const uint8_t* at) {
    int32_t value;
    memcpy(&value, at, sizeof(value));
    return value;
  }
  static void Write(int32_t value, uint8_t* at) { memcpy(at, &value, sizeof(value)); }
};

struct PcmFloat {
  static constexpr int kBits = 32;
};

// A float as 32-bit PCM. What isn't a number is silence.
int32_t FromFloat(const uint8_t* at) {
  float sample;
  memcpy(&sample, at, sizeof(sample));
  double scaled = sample * 0x1p31;
  if (std::isnan(scaled)) return 0;
  if (scaled >= INT32_MAX) return INT32_MAX;
  return static_cast<int32_t>(std::lrint(std::max(scaled, -0x1p31)));
}

template <class From, class To>
void ConvertSample(const uint8_t* in, uint8_t* out) {
  if constexpr (std::is_same_v<To, PcmFloat>) {
    constexpr float kFullScale = static_cast<float>(int64_t{1} << (From::kBits - 1));
    float sample = static_cast<float>(From::Read(in)) / kFullScale;
    memcpy(out, &sample, sizeof(sample));
  } else if constexpr (std::is_same_v<From, PcmFloat>) {
    int32_t value = FromFloat(in);
    // 24 bits are cut towards 0, the others towards the floor.
    To::Write(To::kBits == 24 ? value / 256 : value >> (32 - To::kBits), out);
  } else if constexpr (From::kBits < To::kBits) {
    To::Write(From::Read(in) * (1 << (To::kBits - From::kBits)), out);
  } else {
    To::Write(From::Read(in) / (1 << (From::kBits - To::kBits)), out);
  }
}

template <class From, class To>
void ConvertBlock(const uint8_t* in, int count, uint8_t* out) {
  if constexpr (std::is_same_v<From, To>) {
    memcpy(out, in, static_cast<size_t>(count) * (From::kBits / 8));
  } else {
    // Wider samples from the end: they may come to lie on their own source.
    constexpr bool kWidens = To::kBits > From::kBits;
    for (int i = 0; i < count; ++i) {
      const size_t at = kWidens ? count - 1 - i : i;
      ConvertSample<From, To>(in + at * (From::kBits / 8), out + at * (To::kBits / 8));
    }
  }
}

// Calls `use` with the format that the width and the flag stand for.
template <class Use>
void WithFormat(int bits, bool is_float, Use use) {
  switch (bits) {
    case 8: return use(Pcm8());
    case 16: return use(Pcm16());
    case 24: return use(Pcm24());
    default: return is_float ? use(PcmFloat()) : use(Pcm32());
  }
}

}  // namespace

bool IsSupportedSampleBits(int bits) { return bits == 8 || bits == 16 || bits == 24 || bits == 32; }

int ConvertPcmSamples(const void* source, int count, int source_bits, bool source_float,
                      void* destination, int destination_bits, bool destination_float) {
  if (!source || !destination || count < 0) return -1;
  if (!IsSupportedSampleBits(source_bits) || !IsSupportedSampleBits(destination_bits)) return -2;
  auto* in = static_cast<const uint8_t*>(source);
  auto* out = static_cast<uint8_t*>(destination);
  WithFormat(source_bits, source_float, [&](auto from) {
    WithFormat(destination_bits, destination_float,
               [&](auto to) { ConvertBlock<decltype(from), decltype(to)>(in, count, out); });
  });
  return count;
}

int ReadPcm24Sample(const uint8_t* sample) {
  return sample[0] | sample[1] << 8 | static_cast<int8_t>(sample[2]) * (1 << 16);
}

void WritePcm24Sample(int value, uint8_t* sample) {
  sample[0] = static_cast<uint8_t>(value);
  sample[1] = static_cast<uint8_t>(value >> 8);
  sample[2] = static_cast<uint8_t>(value >> 16);
}

void MixPcm24(const uint8_t* a, const uint8_t* b, uint8_t* out) {
  int64_t x = ReadPcm24Sample(a);
  int64_t y = ReadPcm24Sample(b);
  int64_t product = x * y >> 23;
  int64_t sum = x < 0 && y < 0 ? x + y + product : x + y - product;
  WritePcm24Sample(static_cast<int>(std::clamp<int64_t>(sum, -0x800000, 0x7FFFFF)), out);
}

}  // namespace zenmo
