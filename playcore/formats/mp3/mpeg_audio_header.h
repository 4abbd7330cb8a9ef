// The four bytes in front of every frame of MPEG audio, Layer I to III.
#pragma once

#include <cstdint>

namespace playcore {

struct MpegAudioHeader {
  enum Version { kMpeg25 = 0, kReserved = 1, kMpeg2 = 2, kMpeg1 = 3 };

  uint8_t raw[4] = {};

  // The other operations want a valid header. Frames of free bit rate don't
  // count as valid.
  static bool IsValid(const uint8_t* bytes);

  int version() const { return raw[1] >> 3 & 3; }
  int layer() const { return 4 - (raw[1] >> 1 & 3); }  // 1 to 3
  bool has_crc() const { return !(raw[1] & 1); }
  bool padded() const { return raw[2] >> 1 & 1; }
  bool private_bit() const { return raw[2] & 1; }
  int channel_mode() const { return raw[3] >> 6; }
  int mode_extension() const { return raw[3] >> 4 & 3; }
  bool copyright() const { return raw[3] >> 3 & 1; }
  bool original() const { return raw[3] >> 2 & 1; }
  int emphasis() const { return raw[3] & 3; }

  int Channels() const { return channel_mode() == 3 ? 1 : 2; }
  int BitRateKbps() const;
  int SampleRate() const;  // Hz
  int SamplesPerFrame() const;
  int FrameBytes() const;  // with the header

  // Where the information frame that some encoders write first keeps its mark.
  int InfoTagOffset() const;
};

}  // namespace playcore
