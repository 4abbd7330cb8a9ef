// A song that the host is still downloading: what OpenP2PStream plays.
#pragma once

#include "platform/win32/unknown.h"

// The host implements it, and no call waits for data. The player calls from its own
// threads while the download runs on the host's; it reads and seeks on one at a time.
// Once it has told "stopped" it reads and seeks no more.
struct ILegacyP2PStream : IUnknown {
  // The bytes copied, by which the position moves: 0 when none are there yet, negative
  // for a failure.
  virtual int32_t Read(uint8_t* buffer, int32_t size) = 0;
  virtual void Reserved4() = 0;
  virtual void Reserved5() = 0;
  // The download has ended, and all of it was read.
  virtual bool IsEOF() = 0;
  virtual int64_t GetPosition() = 0;
  // Also to a place that hasn't arrived.
  virtual void Seek(int64_t position) = 0;
  virtual void Reserved9() = 0;
  // Of the whole song.
  virtual int64_t GetSize() = 0;
  // The end of what has arrived without a gap from the beginning on.
  virtual int64_t GetDownloadedEnd() = 0;
  virtual void Reserved12() = 0;
  virtual void Reserved13() = 0;
  // Asks the downloader to fetch from there first.
  virtual void RequestPosition(int64_t position) = 0;
  virtual int64_t GetDownloadedTotal() = 0;
  // How many bytes have arrived from a position on that lies behind the first gap.
  virtual int64_t GetBufferedFrom(int64_t position) = 0;
  // As Read, through the host's buffered path.
  virtual int32_t ReadBuffered(uint8_t* buffer, int32_t size) = 0;

 protected:
  ~ILegacyP2PStream() = default;
};
