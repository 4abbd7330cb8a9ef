// Converts any file that the player plays to AAC of 96 kbit/s in an M4A file, in the
// background. Of a surround file it takes the first two channels.
#pragma once

#include "dsp/include/external_dsp_set.h"

// Called on the converter's thread. Each conversion ends in one of the first two; its
// files are closed by then.
struct IM4aConvertSink : IUnknown {
  virtual void OnFailed() = 0;
  virtual void OnFinished() = 0;
  // From 0 to 1, for every 4,096 frames; always 0 for a source of unknown duration.
  virtual void OnProgress(float fraction) = 0;

 protected:
  ~IM4aConvertSink() = default;
};

// Any thread may call, also from inside the sink. Both operations return at once, with
// true. The last release waits for the conversion: cancel first for a quick end.
//
// A conversion that is stopped before it has begun fails and touches no file. So does one
// whose source can't be decoded, or is the destination.
struct IM4aConvert : IUnknown {
  // The newest conversion wins: one that still runs fails, and leaves an unfinished file.
  // `effects` and `sink` may be null. Only sources of 16 bits pass the effects. No player and no
  // other converter may use the same effects meanwhile: the sounds would mix.
  virtual bool Convert(const wchar_t* source, const wchar_t* destination, IExternalDSPSet* effects,
                       IM4aConvertSink* sink) = 0;
  // A running conversion finishes its file with the sound so far, and tells OnFinished.
  virtual bool Cancel() = 0;

 protected:
  ~IM4aConvert() = default;
};

// E_POINTER for a null `out`; otherwise 0 and a converter with one reference.
extern "C" HRESULT CreateM4aConvert(IM4aConvert** out);
