// The player library that soundgrade knows. Ours is a thin one over the `playcore.so` in
// its folder. Release its objects before unloading it.
#pragma once

#include "playcore/include/audio_information_extracter.h"

// A caller's text, for a callee to read or replace during one call.
struct IPassString : IUnknown {
  virtual const wchar_t* Get() = 0;
  virtual void Set(const wchar_t* text) = 0;

 protected:
  ~IPassString() = default;
};

struct IMediaInfoProbe : IUnknown {
  // The slots of a player, which do nothing here.
  virtual void Reserved3() {}
  virtual void Reserved4() {}
  virtual void Reserved5() {}
  virtual void Reserved6() {}
  virtual void Reserved7() {}
  virtual void Reserved8() {}
  virtual void Reserved9() {}
  virtual void Reserved10() {}
  virtual void Reserved11() {}
  virtual void Reserved12() {}
  virtual void Reserved13() {}
  virtual void Reserved14() {}
  virtual void Reserved15() {}
  virtual void Reserved16() {}
  virtual void Reserved17() {}
  virtual void Reserved18() {}
  virtual void Reserved19() {}

  // Of a whole file in memory; false when it isn't recognised. Any of the targets may be
  // null. The duration is in units of 100 ns, the bit rate in bits a second.
  virtual bool GetMemoryMediaInfo(const void* data, int64_t size, int64_t* duration, int* bit_rate,
                                  IPassString* format_name, int* track_count, int* sample_rate,
                                  int* channels, int* bits_per_sample) = 0;

 protected:
  ~IMediaInfoProbe() = default;
};

// Exports 3 and 7. Each gives an object with one reference; E_POINTER for a null `out`, and
// E_FAIL without the player core. `window` is ignored.
extern "C" HRESULT CreateMediaInfoProbe(IMediaInfoProbe** out, void* window);
extern "C" HRESULT CreateInformationExtracter(IAudioInformationExtracter** out);
