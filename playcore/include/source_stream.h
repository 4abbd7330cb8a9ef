// The byte stream that every medium is read from: files, archive members,
// discs, networks, and what a host hands in.
//
// A song that a host is still downloading belongs in OpenP2PStream. Through a
// stream of this kind WAVE, FLAC, WMA and Matroska play while they arrive, and so
// do M4A and MP4 with the index in front; MP3, AAC, Ogg, APE and others play only
// once their end has arrived.
#pragma once

#include "platform/win32/unknown.h"

// A negative result is a failure, any other one a success. One thread at a
// time reads and seeks; Abort and ClearAbort come from any thread, also while
// a Read waits.
struct ISourceStream : IUnknown {
  static constexpr IID kIid = GUID::Parse("440F7DBE-8B77-4254-8CA2-730452B30CDB");

  // A Read that waits for data returns at once, and later ones deliver none
  // until ClearAbort.
  virtual HRESULT Abort() = 0;
  virtual HRESULT ClearAbort() = 0;

  // E_POINTER without a place for the answer.
  virtual HRESULT GetSize(int64_t* size) = 0;
  virtual HRESULT GetPosition(int64_t* position) = 0;
  virtual HRESULT IsEOF(bool* eof) = 0;

  // Delivers up to `length` bytes and moves the position by `*read`. A stream
  // may leave `*read` alone when it fails, and may call a read that meets the
  // end a failure while it delivers and counts the bytes before it: set the
  // count to 0 before each call, and go by the count.
  virtual HRESULT Read(void* buffer, uint32_t length, uint32_t* read) = 0;
  // To an absolute position.
  virtual HRESULT Seek(int64_t position) = 0;

 protected:
  ~ISourceStream() = default;
};

// Hears once that a read has to wait for data.
struct IAsyncCallback : IUnknown {
  virtual HRESULT Invoke(int ignored) = 0;

 protected:
  ~IAsyncCallback() = default;
};

// What a stream that is still arriving answers to besides ISourceStream.
struct ISourceStreamBuffering : IUnknown {
  static constexpr IID kIid = GUID::Parse("21C1A8A1-2E5F-42FF-98AB-D3C20C6E5720");

  // How many bytes have arrived without a gap from `position` on.
  virtual HRESULT GetBufferedAhead(int64_t position, int64_t* bytes) = 0;
  // Keeps the listener until it has been called once. E_NOTIMPL when the
  // stream never calls.
  virtual HRESULT SetListener(IAsyncCallback* listener) = 0;
  virtual HRESULT GetBufferedTotal(int64_t* bytes) = 0;
  // ISourceStream::Read for a reader that scans ahead. It waits as that does.
  virtual HRESULT ReadBuffered(void* buffer, uint32_t length, uint32_t* read) = 0;
  virtual HRESULT Reserved7() = 0;
  virtual HRESULT Reserved8() = 0;
  // False while a reader scans ahead: seeks then don't ask the sender for
  // another part of the stream, and nothing is dropped that lies behind.
  virtual HRESULT SetFlag(BOOL request_on_seek) = 0;

 protected:
  ~ISourceStreamBuffering() = default;
};
