// What every splitter's output pin answers alike about its sound. It is compiled into the
// player core's splitters and into those of a codec library.
#pragma once

#include <optional>
#include <string_view>

#include "platform/graph/format_blocks.h"
#include "playcore/include/get_audio_info.h"

// A pin supplies ConnectedFormat and GetFormatName. Any thread may ask.
class BaseAudioInfo : public IGetAudioInfo {
 public:
  HRESULT GetBitRate(int32_t* bits_per_second) override {
    return Give(bits_per_second, [](const WAVEFORMATEX& wave) { return wave.nAvgBytesPerSec * 8; });
  }
  HRESULT GetChannels(int16_t* channels) override {
    return Give(channels, [](const WAVEFORMATEX& wave) { return wave.nChannels; });
  }
  HRESULT GetFormatTag(int16_t* tag) override {
    return Give(tag, [](const WAVEFORMATEX& wave) { return wave.wFormatTag; });
  }
  HRESULT GetSampleRate(int32_t* rate) override {
    return Give(rate, [](const WAVEFORMATEX& wave) { return wave.nSamplesPerSec; });
  }
  HRESULT GetBitsPerSample(int16_t* bits) override {
    return Give(bits, [](const WAVEFORMATEX& wave) { return wave.wBitsPerSample; });
  }

 protected:
  ~BaseAudioInfo() = default;

  // Nothing unless the pin is connected with a wave format.
  virtual std::optional<WAVEFORMATEX> ConnectedFormat() = 0;

  // For GetFormatName.
  static HRESULT GiveName(std::string_view name, char* buffer, int32_t size) {
    if (!buffer || size <= 1) return E_POINTER;
    buffer[name.copy(buffer, size - 1)] = 0;
    return S_OK;
  }

 private:
  template <class Out, class Field>
  HRESULT Give(Out* out, Field field) {
    if (!out) return E_POINTER;
    const std::optional<WAVEFORMATEX> wave = ConnectedFormat();
    if (!wave) return E_FAIL;
    *out = static_cast<Out>(field(*wave));
    return S_OK;
  }
};
