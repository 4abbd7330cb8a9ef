/*
 * Wraps libvorbis for a single stream. Decode hands packets to AddHeader until three headers are
 * in; the third sets up state_ and block_. Later packets leave their sound in state_, where
 * available counts it and Read takes it out as integers. Read needs has_headers() to be true.
 */
#include "playcore/formats/vorbis/vorbis_decoder.h"

#include <algorithm>

namespace playcore {
namespace {

constexpr long kHighestRate = 768'000;

// Where the speakers' channels stand in a stream with so many of them: the centre
// between left and right, and the bass at the end.
constexpr uint8_t kOrders[][8] = {{},
                                  {0},
                                  {0, 1},
                                  {0, 2, 1},
                                  {0, 1, 2, 3},
                                  {0, 2, 1, 3, 4},
                                  {0, 2, 1, 5, 3, 4},
                                  {0, 2, 1, 6, 5, 3, 4},
                                  {0, 2, 1, 7, 5, 6, 3, 4}};

// Full scale 1.0 gives 32,767, and louder sound such as 1.5 is held there, as a cast out of range
// is undefined.
int16_t ToInteger(float sample) {
  return static_cast<int16_t>(std::max(-32768.f, std::min(32767.f, sample * 32767)));
}

}  // namespace

VorbisDecoder::VorbisDecoder() {
  vorbis_info_init(&info_);
  vorbis_comment_init(&comment_);
}

VorbisDecoder::~VorbisDecoder() {
  // Block and state exist only after the third header; info_ goes last because the state refers to
  // it.
  if (has_headers()) {
    vorbis_block_clear(&block_);
    vorbis_dsp_clear(&state_);
  }
  vorbis_comment_clear(&comment_);
  vorbis_info_clear(&info_);
}

bool VorbisDecoder::Decode(std::span<const uint8_t> data) {
  ogg_packet packet{};
  packet.packet = const_cast<uint8_t*>(data.data());
  packet.bytes = static_cast<long>(data.size());
  packet.b_o_s = packets_ == 0;
  packet.packetno = packets_++;
  if (!has_headers()) return AddHeader(&packet);
  return vorbis_synthesis(&block_, &packet) == 0 && vorbis_synthesis_blockin(&state_, &block_) == 0;
}

bool VorbisDecoder::AddHeader(ogg_packet* packet) {
  if (vorbis_synthesis_headerin(&info_, &comment_, packet) != 0) return false;
  // With at most 255 channels in Vorbis, a second of 16-bit sound stays at 391,680,000 bytes or
  // less, which fits 32 bits.
  if (info_.rate > kHighestRate) return false;
  if (headers_ == kHeaders - 1) {
    if (vorbis_synthesis_init(&state_, &info_) != 0) return false;
    vorbis_block_init(&state_, &block_);
  }
  ++headers_;
  return true;
}

void VorbisDecoder::Restart() {
  if (has_headers()) vorbis_synthesis_restart(&state_);
}

int VorbisDecoder::available() {
  return has_headers() ? vorbis_synthesis_pcmout(&state_, nullptr) : 0;
}

int VorbisDecoder::Read(int16_t* out, int frames) {
  float** sound = nullptr;
  frames = std::min(frames, vorbis_synthesis_pcmout(&state_, &sound));
  const bool has_order = channels() < static_cast<int>(std::size(kOrders));
  const uint8_t* order = has_order ? kOrders[channels()] : nullptr;
  for (int frame = 0; frame < frames; ++frame) {
    // With six channels output 3, the bass, comes from stream channel 5; above eight the stream's
    // order is kept.
    for (int i = 0; i < channels(); ++i) *out++ = ToInteger(sound[order ? order[i] : i][frame]);
  }
  vorbis_synthesis_read(&state_, frames);
  return frames;
}

}  // namespace playcore
