// RIFF/WAVE files for tests, put together chunk by chunk.
#pragma once

#include <string>

#include "platform/graph/media_type.h"

namespace test {

template <class T>
std::string BytesOf(const T& value) {
  return std::string(reinterpret_cast<const char*>(&value), sizeof(value));
}

// The bytes as they are: without a pad byte behind an odd size.
inline std::string Chunk(const std::string& id, const std::string& data) {
  return id + BytesOf(static_cast<uint32_t>(data.size())) + data;
}

inline std::string Riff(const std::string& chunks) { return Chunk("RIFF", "WAVE" + chunks); }

inline WAVEFORMATEX WaveFormat(WORD tag, WORD channels, DWORD rate, WORD bits, WORD block_align) {
  return {tag, channels, rate, rate * block_align, block_align, bits, 0};
}

inline WAVEFORMATEX PcmFormat(WORD channels, DWORD rate, WORD bits) {
  return WaveFormat(WAVE_FORMAT_PCM, channels, rate, bits, channels * ((bits + 7) / 8));
}

}  // namespace test
