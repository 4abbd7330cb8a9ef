// The two forms of media type under which Vorbis reaches its decoder: with the
// three headers of the stream in the format block, and without.
#pragma once

#include "platform/graph/media_type.h"

namespace playcore {

inline constexpr GUID MEDIASUBTYPE_Vorbis = GUID::Parse("CDDCA2D5-6D75-4F98-840E-737BEDD5C63B");
inline constexpr GUID FORMAT_VorbisFormat = GUID::Parse("6BDDFA7E-9F22-46A9-AB5E-884EFF294D9F");
inline constexpr GUID MEDIASUBTYPE_VorbisHeaders =
    GUID::Parse("8D2FD10B-5841-4A6B-8905-588FEC1ADED9");
inline constexpr GUID FORMAT_VorbisHeaders = GUID::Parse("B36E107F-A938-4387-93C7-55E966757473");

#pragma pack(push, 1)

struct VorbisFormat {
  WORD channels;
  WORD reserved;
  DWORD sample_rate;
  LONG min_bit_rate;  // bits per second, -1 for unknown
  LONG bit_rate;
  LONG max_bit_rate;
  float quality;
};
static_assert(sizeof(VorbisFormat) == 24);

struct VorbisHeadersFormat {
  DWORD channels;
  DWORD sample_rate;
  DWORD bits_per_sample;
  DWORD bit_rate;
  DWORD header_size[3];  // the headers follow, back to back
};
static_assert(sizeof(VorbisHeadersFormat) == 28);

#pragma pack(pop)

}  // namespace playcore
