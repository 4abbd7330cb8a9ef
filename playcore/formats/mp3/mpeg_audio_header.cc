/*
 * Works out rate, length and sample count of a frame from the bit fields of its header. BitRates
 * picks a table by version and layer, the header's index picks the entry, and FrameBytes combines
 * the results. The zeros in the tables stand at indexes that IsValid refuses, so it has to be
 * asked first: a sample rate of 0 would make FrameBytes divide by zero.
 */
#include "playcore/formats/mp3/mpeg_audio_header.h"

namespace playcore {
namespace {

// kbit/s, by the index in the header.
constexpr uint16_t kMpeg1Layer1[] = {0,   32,  64,  96,  128, 160, 192, 224,
                                     256, 288, 320, 352, 384, 416, 448, 0};
constexpr uint16_t kMpeg1Layer2[] = {0,   32,  48,  56,  64,  80,  96,  112,
                                     128, 160, 192, 224, 256, 320, 384, 0};
constexpr uint16_t kMpeg1Layer3[] = {0,   32,  40,  48,  56,  64,  80,  96,
                                     112, 128, 160, 192, 224, 256, 320, 0};
constexpr uint16_t kMpeg2Layer1[] = {0,   32,  48,  56,  64,  80,  96,  112,
                                     128, 144, 160, 176, 192, 224, 256, 0};
constexpr uint16_t kMpeg2Layers2And3[] = {0,  8,  16, 24,  32,  40,  48,  56,
                                          64, 80, 96, 112, 128, 144, 160, 0};

constexpr int kMpeg1Rates[] = {44100, 48000, 32000, 0};  // Hz; MPEG-2 halves them

const uint16_t* BitRates(int version, int layer) {
  if (version != MpegAudioHeader::kMpeg1) return layer == 1 ? kMpeg2Layer1 : kMpeg2Layers2And3;
  return layer == 1 ? kMpeg1Layer1 : layer == 2 ? kMpeg1Layer2 : kMpeg1Layer3;
}

}  // namespace

// Reads three bytes, which the caller has to provide. The first eleven bits must be set, and
// reserved values of version, layer, bit rate and sample rate are refused.
bool MpegAudioHeader::IsValid(const uint8_t* bytes) {
  const int bit_rate = bytes[2] >> 4;
  return bytes[0] == 0xFF && (bytes[1] & 0xE0) == 0xE0 && (bytes[1] >> 3 & 3) != kReserved &&
         (bytes[1] >> 1 & 3) != 0 && bit_rate != 0 && bit_rate != 15 && (bytes[2] >> 2 & 3) != 3;
}

int MpegAudioHeader::BitRateKbps() const { return BitRates(version(), layer())[raw[2] >> 4]; }

int MpegAudioHeader::SampleRate() const {
  const int rate = kMpeg1Rates[raw[2] >> 2 & 3];
  return version() == kMpeg1 ? rate : version() == kMpeg2 ? rate / 2 : rate / 4;
}

int MpegAudioHeader::SamplesPerFrame() const {
  if (layer() == 1) return 384;
  return layer() == 3 && version() != kMpeg1 ? 576 : 1152;
}

int MpegAudioHeader::FrameBytes() const {
  const int bits_per_second = BitRateKbps() * 1000;
  // Layer I counts in slots of four bytes.
  if (layer() == 1) return (12 * bits_per_second / SampleRate() + padded()) * 4;
  // Multiplies before it divides, to round only once: 144 * 128000 / 44100 gives 417, and a padded
  // frame has 418.
  return SamplesPerFrame() / 8 * bits_per_second / SampleRate() + padded();
}

// The mark stands behind the header and the side information of Layer III, as in 4 + 32 = 36 for
// MPEG-1 stereo.
int MpegAudioHeader::InfoTagOffset() const {
  if (version() == kMpeg1) return Channels() == 1 ? 21 : 36;
  return Channels() == 1 ? 13 : 21;
}

}  // namespace playcore
