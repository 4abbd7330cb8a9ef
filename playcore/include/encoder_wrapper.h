// Writes audio files for a host.
//
//   scoped_refptr<IEncoderWrapper> encoder;  // platform/base/ref_counted.h
//   CreateEncoderWrapper(encoder.Receive());
//   encoder->Open(L"song.flac", kFlacFile, 0);
//   encoder->Write(pcm, frames, 44100, 2, 16);      any number of times
//   encoder->Finish();
#pragma once

#include "platform/win32/unknown.h"

// By these numbers recordings name their format, too.
enum AudioFileFormat {
  kWaveFile = 1,
  kMp3File = 0x55,
  kM4aFile = 0x77,
  kApeFile = 0xAE,
  kFlacFile = 0xFA,
};

// One thread at a time uses an encoder. All answer 0 for success, and all but Open
// E_POINTER while there is no file.
struct IEncoderWrapper : IUnknown {
  // Replaces the file before, which is complete only after Finish. `bit_rate` is
  // that of MP3 and M4A, in kilobits per second. E_INVALIDARG without a path; E_FAIL
  // when the file can't be written or there is no encoder for the format.
  virtual HRESULT Open(const wchar_t* path, int format, int bit_rate) = 0;
  // Interleaved integer samples. The first call settles the format of the file.
  virtual HRESULT Write(const void* pcm, int frames, int sample_rate, int channels,
                        int bits_per_sample) = 0;
  // E_FAIL when anything has gone wrong: the file isn't complete then.
  virtual HRESULT Finish() = 0;
  // Best before the first Write. E_FAIL when the file will not have the tag; a WAVE
  // file has none.
  virtual HRESULT SetTag(const wchar_t* key, const wchar_t* value) = 0;

 protected:
  ~IEncoderWrapper() = default;
};

// E_POINTER for a null `out`; otherwise 0 and a wrapper with one reference.
extern "C" HRESULT CreateEncoderWrapper(IEncoderWrapper** out);
