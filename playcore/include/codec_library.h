// What the player core asks of the codec library beside it, "codecs": splitters,
// decoders and encoders by class id, and what a stream holds.
//
// The library exports DllGetClassObject and DllCanUnloadNow, and may export the
// other two. It may offer any of the class ids of the player core's tables.
#pragma once

#include "platform/graph/format_blocks.h"
#include "playcore/include/source_stream.h"

class PlayerSettings;

extern "C" {
using DllGetClassObjectFunction = HRESULT(REFCLSID clsid, REFIID iid, void** out);
// S_OK when no object of the library is alive.
using DllCanUnloadNowFunction = HRESULT();

// "QueryMediaInfo". False when the library doesn't know the stream. With `strict`
// the data must begin in its format. Every pointer but the first may be null; the
// duration is in units of 100 ns, the bit rate in bits per second, the data's
// place in bytes.
using QueryMediaInfoFunction = bool(ISourceStream* stream, bool strict, int64_t* duration,
                                    int* bit_rate, GUID* subtype, int* track_count,
                                    int* sample_rate, int* channels, int* bits_per_sample,
                                    int* data_offset, int* data_size);
// "zenmo_SetPlayerConfigDelegate", called each time that a filter is made. A splitter that
// answers IBufferingControl finds its durations there: see base_buffering_control.h.
using SetPlayerConfigFunction = void(PlayerSettings* settings);
}

// ---- Encoders

// The file that an encoder writes. Called on the thread that calls the encoder.
struct IEncoderCallback : IUnknown {
  // 0 for all `length` bytes, otherwise -1.
  virtual int Read(void* buffer, int length) = 0;
  virtual int Write(const void* buffer, int length) = 0;
  // Origin 0 is the beginning, 1 the position, 2 the end. Always 0.
  virtual int Seek(int64_t offset, int origin, int64_t* new_position) = 0;

 protected:
  ~IEncoderCallback() = default;
};

// An encoder class's own settings come first, then Init, Write any number of
// times, and Finish; tags at any time. Released without Finish it writes nothing
// more, since another one may have the file by then.
struct ICodecEncoder : IUnknown {
  static constexpr IID kIid = GUID::Parse("05E71BEF-302A-4E5B-887A-1A03FA390EC1");

  // Interleaved integer PCM of this format follows. A null callback for an encoder
  // that has a path. Negative for a failure; it may be tried again.
  virtual int Init(IEncoderCallback* callback, const WAVEFORMATEX* format) = 0;
  // 0 for success, and so does Finish, which fails when anything before it has.
  virtual int Write(const void* pcm, int bytes) = 0;
  virtual int Finish() = 0;
  // Positive when the tag will be in the file.
  virtual int SetTitle(const wchar_t* value) = 0;
  virtual int SetArtist(const wchar_t* value) = 0;
  virtual int SetAlbum(const wchar_t* value) = 0;
  virtual int SetTag(const wchar_t* key, const wchar_t* value) = 0;

 protected:
  ~ICodecEncoder() = default;
};

// The settings: a negative answer is a failure.
struct IApeEncoderSettings : IUnknown {
  static constexpr IID kIid = GUID::Parse("CA2966F6-54AC-4485-A63F-E17C291B7DE6");
  virtual int SetCompressionLevel(int level) = 0;  // 1000 to 5000

 protected:
  ~IApeEncoderSettings() = default;
};

struct IFlacEncoderSettings : IUnknown {
  static constexpr IID kIid = GUID::Parse("77C39FAE-9EED-4030-8EFB-ACF29153A388");
  virtual int Reserved3(int) = 0;
  virtual int SetCompressionLevel(int level) = 0;  // 0 to 8

 protected:
  ~IFlacEncoderSettings() = default;
};

struct IM4aEncoderSettings : IUnknown {
  static constexpr IID kIid = GUID::Parse("9EF12450-400E-4B50-8241-59977084A54F");
  virtual int SetBitRate(int kilobits_per_second) = 0;
  // Fails for a file that can't be written, and changes none before Init.
  virtual int SetPath(const wchar_t* path) = 0;

 protected:
  ~IM4aEncoderSettings() = default;
};

struct IMp3EncoderSettings : IUnknown {
  static constexpr IID kIid = GUID::Parse("1D3F6DBD-1240-4FA3-BE50-3CF7206229D8");
  virtual int SetBitRate(int kilobits_per_second) = 0;

 protected:
  ~IMp3EncoderSettings() = default;
};

inline constexpr CLSID CLSID_ApeEncoder = GUID::Parse("D08E4924-9293-40C8-A592-8CD443FA673B");
inline constexpr CLSID CLSID_FlacEncoder = GUID::Parse("78AB4B7D-0ED7-4100-B8B9-054E92A043F4");
inline constexpr CLSID CLSID_M4aEncoder = GUID::Parse("01D79856-875F-4E4D-A160-A5F9095BB94A");
inline constexpr CLSID CLSID_Mp3Encoder = GUID::Parse("9AB17DD0-C99A-4E6A-9907-C46E3CE80A5B");
