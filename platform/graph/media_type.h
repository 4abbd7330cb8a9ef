// What flows through a connection: the kind of data and its format.
#pragma once

#include <vector>

#include "platform/graph/format_blocks.h"

// The subtype that stands for a wave format tag or a four-character code.
constexpr GUID SubtypeOfTag(uint32_t tag) {
  return {tag, 0x0000, 0x0010, {0x80, 0x00, 0x00, 0xAA, 0x00, 0x38, 0x9B, 0x71}};
}

inline constexpr GUID MEDIATYPE_Audio = GUID::Parse("73647561-0000-0010-8000-00AA00389B71");
inline constexpr GUID MEDIATYPE_Video = GUID::Parse("73646976-0000-0010-8000-00AA00389B71");
inline constexpr GUID MEDIATYPE_Midi = GUID::Parse("7364696D-0000-0010-8000-00AA00389B71");
inline constexpr GUID MEDIATYPE_Stream = GUID::Parse("E436EB83-524F-11CE-9F53-0020AF0BA770");

inline constexpr GUID MEDIASUBTYPE_PCM = SubtypeOfTag(WAVE_FORMAT_PCM);
inline constexpr GUID MEDIASUBTYPE_IEEE_FLOAT = SubtypeOfTag(WAVE_FORMAT_IEEE_FLOAT);
inline constexpr GUID MEDIASUBTYPE_MPEG1AudioPayload = SubtypeOfTag(0x50);
// The sub-formats of a WAVEFORMATEXTENSIBLE.
inline constexpr GUID KSDATAFORMAT_SUBTYPE_PCM = MEDIASUBTYPE_PCM;
inline constexpr GUID KSDATAFORMAT_SUBTYPE_IEEE_FLOAT = MEDIASUBTYPE_IEEE_FLOAT;

inline constexpr GUID FORMAT_WaveFormatEx = GUID::Parse("05589F81-C356-11CE-BF01-00AA0055595A");
inline constexpr GUID FORMAT_VideoInfo = GUID::Parse("05589F80-C356-11CE-BF01-00AA0055595A");
inline constexpr GUID FORMAT_VideoInfo2 = GUID::Parse("F72A76A0-EB0A-11D0-ACE4-0000C0CC16BA");
inline constexpr GUID FORMAT_MPEG2Video = GUID::Parse("E06D80E3-DB46-11CF-B4D1-00805F6CBBEA");

// A value: copies are deep. GUID_NULL in a type that is asked for means any.
//
//   MediaType type;
//   type.major_type = MEDIATYPE_Audio;
//   type.subtype = MEDIASUBTYPE_PCM;
//   type.format_type = FORMAT_WaveFormatEx;
//   WAVEFORMATEX* wave = type.AllocateFormat<WAVEFORMATEX>();
struct MediaType {
  GUID major_type{};
  GUID subtype{};
  GUID format_type{};
  // Bytes of one sample; 0 when they vary.
  ULONG sample_size = 1;
  bool temporal_compression = false;
  // The format block. Resizing it keeps what it holds.
  std::vector<BYTE> format;

  // The block as a structure, or null when it is shorter than that.
  template <class T>
  T* Format() {
    return format.size() >= sizeof(T) ? reinterpret_cast<T*>(format.data()) : nullptr;
  }
  template <class T>
  const T* Format() const {
    return const_cast<MediaType*>(this)->Format<T>();
  }
  // A block that holds just this structure; what was there at its beginning
  // stays, new bytes are 0.
  template <class T>
  T* AllocateFormat() {
    format.resize(sizeof(T));
    return Format<T>();
  }
  // The wave format with all bytes that its cbSize announces; null when the
  // type is no such format or the block is too short.
  const WAVEFORMATEX* WaveFormat() const;

  // Whether this type is what `wanted` asks for.
  bool Matches(const MediaType& wanted) const;
  // Neither sample size nor compression count.
  friend bool operator==(const MediaType& a, const MediaType& b) {
    return a.major_type == b.major_type && a.subtype == b.subtype &&
           a.format_type == b.format_type && a.format == b.format;
  }
};
