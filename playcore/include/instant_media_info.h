// What a byte stream holds, without playing it.
#pragma once

#include "playcore/include/source_stream.h"

// Hears the short name of the codec: "mp3", "wav", or an empty one.
struct ICodecNameSink : IUnknown {
  virtual void Reserved3(const wchar_t*) = 0;
  virtual void OnCodecName(const wchar_t* name) = 0;

 protected:
  ~ICodecNameSink() = default;
};

extern "C" {
// False when no reader knows the stream. On the caller's thread; every pointer
// but the first may be null. The duration is in units of 100 ns, INT64_MAX when
// it can't be known; the bit rate in bits per second; the data's place in bytes.
bool GetInstantMediaInfo(ISourceStream* stream, int64_t* duration, int* bit_rate,
                         ICodecNameSink* codec_name, int* track_count, int* sample_rate,
                         int* channels, int* bits_per_sample, int* data_offset, int* data_size);
}
