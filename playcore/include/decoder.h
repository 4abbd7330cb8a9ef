// The decoder object: PCM out of any file that the player plays, without a
// sound device.
#pragma once

#include "platform/win32/unknown.h"

struct PlayInfo;

// One thread uses a decoder at a time. Positions are in units of 100 ns, and count from the first
// sound, also in a film whose sound begins late.
//
// The samples are those of the file: its rate and width, and at most two
// channels, the first two. GetPlayInfo tells which.
struct IDecoderEx : IUnknown {
  // Takes a path or an address, and drops what was open. False when the file can't be decoded; then
  // nothing is open.
  virtual bool Open(const wchar_t* path) = 0;
  virtual bool Seek(int64_t position) = 0;
  // Of the next byte that Read gives; -1 when nothing is open.
  virtual int64_t GetPosition() = 0;
  // Waits until the buffer is full or the sound has ended, and answers the
  // count of bytes: 0 at the end, -1 when nothing is open. A song that ends because
  // its download broke off gives -1 in place of the last, short count.
  virtual int32_t Read(void* buffer, int32_t size) = 0;
  // Leaves `info` alone when nothing is open.
  virtual void GetPlayInfo(PlayInfo* info) = 0;

 protected:
  ~IDecoderEx() = default;
};

// Export 2 of the player core. E_POINTER for a null `out`; otherwise 0 and a
// decoder with one reference.
extern "C" HRESULT CreateDecoderEx(IDecoderEx** out);
