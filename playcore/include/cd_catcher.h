// Rips an audio CD in the background: hands its table of contents and the PCM of its tracks
// to the host, which encodes or stores them.
#pragma once

#include <cstdint>

#include "platform/win32/unknown.h"

struct CDTrackInfo {
  int32_t trackNumber;
  int32_t reserved;  // 0
  int64_t duration;  // in units of 100 ns
};

struct CDDiscInfo {
  uint32_t discId;  // as CDDB counts it
  int32_t bitsPerSample;
  int32_t channels;
  int32_t sampleRate;
  int32_t bytesPerSecond;  // holds bits: 1,411,200
  bool reserved;           // false
  int32_t trackCount;
  int32_t totalSeconds;  // up to the lead-out, with the two seconds before the first sector
  // `trackCount` of each, valid during the call.
  const CDTrackInfo* tracks;
  const int64_t* trackStarts;  // in 1/75 second, with those two seconds
};

// Called on the ripper's thread. An answer of false ends the rip with OnError.
struct ICDCatchSink : IUnknown {
  // Once for each Open. `ok` is 0, and the record all zeros, for a disc that can't be read
  // or holds anything but audio tracks; the ripper is closed again by then.
  virtual void OnDiscInfo(int32_t ok, const CDDiscInfo* info) = 0;
  virtual bool BeginTrack(int32_t track_number) = 0;
  virtual bool EndTrack() = 0;
  // At most 30,576 bytes of 16-bit stereo at 44,100 Hz. A block that stays unreadable comes
  // with 0 bytes: the track gets shorter, and the rip goes on.
  virtual bool OnData(const void* pcm, int32_t bytes, int32_t sample_rate, int32_t channels,
                      int32_t bits_per_sample, bool is_float) = 0;
  // Each rip ends in exactly one of these two.
  virtual void OnError() = 0;
  virtual void OnFinished(uint32_t bytes_total, uint32_t bytes_read) = 0;

 protected:
  ~ICDCatchSink() = default;
};

// Any thread may call, also from inside the sink. All operations return at once, and their
// work is done in their order. The last release cancels, and waits for the ripper's thread.
struct ICDCatch : IUnknown {
  // `drive_root` as "D:\". False when it is no drive, the sink is null, or the ripper is open.
  virtual bool Open(const wchar_t* drive_root, ICDCatchSink* sink) = 0;
  // Rips all tracks; it may follow Open at once. False unless the ripper is open.
  virtual bool Run() = 0;
  // Cancels, and lets go of the drive and the sink.
  virtual void Close() = 0;
  // Reaches all rips asked for so far. One that is between two tracks ends in OnFinished,
  // any other in OnError.
  virtual void Cancel() = 0;

 protected:
  ~ICDCatch() = default;
};

// E_POINTER for a null `out`; otherwise 0 and a ripper WITHOUT a reference, unlike the other
// factories: the caller's first AddRef takes it, and the last Release destroys it.
extern "C" HRESULT CreateCDCatcher(ICDCatch** out);
