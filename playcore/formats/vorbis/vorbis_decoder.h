// Turns the packets of a Vorbis stream into 16-bit PCM.
#pragma once

#include <vorbis/codec.h>

#include <cstdint>
#include <span>

namespace playcore {

class VorbisDecoder {
 public:
  VorbisDecoder();
  VorbisDecoder(const VorbisDecoder&) = delete;
  VorbisDecoder& operator=(const VorbisDecoder&) = delete;
  ~VorbisDecoder();

  // The first three packets are headers; after the first one channels and rate are
  // known. False for a packet that can't be decoded.
  bool Decode(std::span<const uint8_t> packet);
  bool has_headers() const { return headers_ == kHeaders; }
  // What follows comes from another place of the stream: its first packet gives no
  // sound, as it does at the beginning.
  void Restart();

  int channels() const { return info_.channels; }
  int rate() const { return static_cast<int>(info_.rate); }  // Hz

  // How many frames are decoded and wait to be read.
  int available();
  // Up to `frames` of them, and the count of those. The channels come in the order of
  // an extensible wave format.
  int Read(int16_t* out, int frames);

 private:
  static constexpr int kHeaders = 3;

  bool AddHeader(ogg_packet* packet);

  int64_t packets_ = 0;
  int headers_ = 0;
  vorbis_info info_;
  vorbis_comment comment_;
  vorbis_dsp_state state_{};
  vorbis_block block_{};
};

}  // namespace playcore
