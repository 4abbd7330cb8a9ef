// The format blocks of media types: byte layouts that files and decoders share.
#pragma once

#include "platform/win32/guid.h"
#include "platform/win32/rect.h"
#include "platform/win32/types.h"

#pragma pack(push, 1)

// Packed to 18 bytes; with normal alignment it would take 20, and the extension that follows would
// be read from the wrong place.
struct WAVEFORMATEX {
  WORD wFormatTag;
  WORD nChannels;
  DWORD nSamplesPerSec;
  DWORD nAvgBytesPerSec;
  WORD nBlockAlign;
  WORD wBitsPerSample;
  WORD cbSize;  // bytes that follow this structure
};
static_assert(sizeof(WAVEFORMATEX) == 18);

inline constexpr WORD WAVE_FORMAT_PCM = 1;
inline constexpr WORD WAVE_FORMAT_IEEE_FLOAT = 3;
inline constexpr WORD WAVE_FORMAT_EXTENSIBLE = 0xFFFE;

// The extension is 2 + 4 + 16 = 22 bytes, which cbSize of a full block has to cover.
struct WAVEFORMATEXTENSIBLE {
  WAVEFORMATEX Format;
  WORD wValidBitsPerSample;
  DWORD dwChannelMask;
  GUID SubFormat;
};
static_assert(sizeof(WAVEFORMATEXTENSIBLE) == 40);

struct MPEG1WAVEFORMAT {
  WAVEFORMATEX wfx;
  WORD fwHeadLayer;  // 1, 2 and 4 for Layer I, II and III
  DWORD dwHeadBitrate;
  WORD fwHeadMode;
  WORD fwHeadModeExt;
  WORD wHeadEmphasis;
  WORD fwHeadFlags;
  DWORD dwPTSLow;
  DWORD dwPTSHigh;
};
static_assert(sizeof(MPEG1WAVEFORMAT) == 40);

struct BITMAPINFOHEADER {
  DWORD biSize;
  LONG biWidth;
  LONG biHeight;
  WORD biPlanes;
  WORD biBitCount;
  DWORD biCompression;
  DWORD biSizeImage;
  LONG biXPelsPerMeter;
  LONG biYPelsPerMeter;
  DWORD biClrUsed;
  DWORD biClrImportant;
};
static_assert(sizeof(BITMAPINFOHEADER) == 40);

struct VIDEOINFOHEADER {
  RECT rcSource;
  RECT rcTarget;
  DWORD dwBitRate;
  DWORD dwBitErrorRate;
  LONGLONG AvgTimePerFrame;
  BITMAPINFOHEADER bmiHeader;
};
static_assert(sizeof(VIDEOINFOHEADER) == 88);

// The six DWORDs before it put bmiHeader at byte 72 instead of 48 as in VIDEOINFOHEADER, so look
// at the format type before casting a block.
struct VIDEOINFOHEADER2 {
  RECT rcSource;
  RECT rcTarget;
  DWORD dwBitRate;
  DWORD dwBitErrorRate;
  LONGLONG AvgTimePerFrame;
  DWORD dwInterlaceFlags;
  DWORD dwCopyProtectFlags;
  DWORD dwPictAspectRatioX;
  DWORD dwPictAspectRatioY;
  DWORD dwControlFlags;
  DWORD dwReserved2;
  BITMAPINFOHEADER bmiHeader;
};
static_assert(sizeof(VIDEOINFOHEADER2) == 112);

struct MPEG2VIDEOINFO {
  VIDEOINFOHEADER2 hdr;
  DWORD dwStartTimeCode;
  DWORD cbSequenceHeader;
  DWORD dwProfile;
  DWORD dwLevel;
  DWORD dwFlags;
  // The header begins at byte 132, so a block needs 132 + cbSequenceHeader bytes. sizeof already
  // counts the first 4 of them, and MediaType::Format returns null for a block under 136 bytes.
  DWORD dwSequenceHeader[1];  // cbSequenceHeader bytes
};
static_assert(sizeof(MPEG2VIDEOINFO) == 136);

#pragma pack(pop)
