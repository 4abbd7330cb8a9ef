// What a splitter's output pin tells about the sound that it carries.
#pragma once

#include "platform/win32/unknown.h"

// E_POINTER for a null pointer. The first five answer E_FAIL unless the pin is
// connected with a WAVEFORMATEX.
struct IGetAudioInfo : IUnknown {
  static constexpr IID kIid = GUID::Parse("CC9DB70E-D824-4BB1-8914-2E21EEE3AC90");

  virtual HRESULT GetBitRate(int32_t* bits_per_second) = 0;
  virtual HRESULT GetChannels(int16_t* channels) = 0;
  virtual HRESULT GetFormatTag(int16_t* tag) = 0;
  virtual HRESULT GetSampleRate(int32_t* rate) = 0;
  virtual HRESULT GetBitsPerSample(int16_t* bits) = 0;
  // The short name that the host shows, such as "MP3": cut to `size` - 1 bytes
  // and terminated.
  virtual HRESULT GetFormatName(char* buffer, int32_t size) = 0;

 protected:
  ~IGetAudioInfo() = default;
};
