/*
 * Cuts the sound of a RIFF/WAVE file into packets of a fixed size and times them by their place in
 * the data. Open reads the format, from which SetPacket derives bytes and samples per packet, and
 * then finds the data; the format has to come first, since FindChunk only goes forward. ReadPacket
 * and Seek rely on these numbers, and the position of the stream itself is the only record of how
 * far reading has come.
 */
#include "playcore/formats/wave/wave_container.h"

#include <algorithm>
#include <cctype>
#include <cstring>

#include "platform/graph/media_time.h"
#include "playcore/formats/splitter/audio_track.h"
#include "playcore/formats/splitter/stream_reader.h"

namespace playcore {
namespace {

constexpr uint32_t kLargestFormat = sizeof(WAVEFORMATEX) + 0xFFFF;
// More than 50 ms of any sound.
constexpr int64_t kLargestPacket = 16 << 20;

enum : WORD { kALaw = 6, kMuLaw = 7, kMsAdpcm = 2, kImaAdpcm = 17, kGsm = 49 };

bool IsChunkId(const uint8_t* id) {
  return std::isgraph(id[0]) && std::all_of(id + 1, id + 4, [](int c) { return std::isprint(c); });
}

}  // namespace

WaveContainer::WaveContainer(ISourceStream* stream) : MediaContainer(stream) {}

WaveContainer::~WaveContainer() = default;

bool WaveContainer::Open() {
  uint8_t riff[12];
  if (FAILED(stream->Seek(0)) ||
      ReadExact(stream.get(), riff, sizeof(riff)) != ReadResult::kComplete ||
      std::memcmp(riff, "RIFF", 4) != 0 || std::memcmp(riff + 8, "WAVE", 4) != 0) {
    return false;
  }
  if (!ReadFormat() || !FindData()) return false;
  track_->BuildMediaType();
  const int64_t time = TimeAt(data_size_);
  duration = time == INT64_MAX ? time : time / kUnitsPerSecond * kUnitsPerSecond;
  return true;
}

bool WaveContainer::FindChunk(const char* id, uint32_t* size) {
  int64_t position = PositionOf(stream.get());
  // True at the start too: the chunk read before this call may have had an odd size.
  bool maybe_padded = true;
  uint8_t header[8];
  while (position >= 0 && SUCCEEDED(stream->Seek(position)) &&
         ReadExact(stream.get(), header, sizeof(header)) == ReadResult::kComplete) {
    // Chunks of an odd size have a byte behind them, but not in every file.
    if (maybe_padded && !IsChunkId(header)) {
      // When an odd chunk ends at 47, the next header is tried at 47 and, if no id stands there,
      // at 48. Only one byte is skipped; after that an unreadable id is passed over like any other
      // chunk.
      maybe_padded = false;
      ++position;
      continue;
    }
    std::memcpy(size, header + 4, sizeof(*size));
    // Compared before the size is looked at, so that a data chunk of size 0 is found; FindData
    // works out its length.
    if (std::memcmp(header, id, 4) == 0) return true;
    if (*size == 0) return false;
    position += sizeof(header) + *size;
    maybe_padded = *size % 2 == 1;
  }
  return false;
}

bool WaveContainer::ReadFormat() {
  uint32_t size;
  if (!FindChunk("fmt ", &size) || size < 16 || size > kLargestFormat) return false;
  // A format of 16 bytes lacks cbSize; the zeros of the vector stand in for it.
  std::vector<uint8_t> format(std::max<size_t>(size, sizeof(WAVEFORMATEX)));
  if (ReadExact(stream.get(), format.data(), size) != ReadResult::kComplete) return false;
  WAVEFORMATEX wave;
  std::memcpy(&wave, format.data(), sizeof(wave));
  if (wave.wFormatTag == WAVE_FORMAT_PCM) {
    // PCM has no extra bytes, so whatever stands in this field is ignored; it could fail the check
    // below.
    wave.cbSize = 0;
    // Samples of 12 or 20 bits stand at the top of whole bytes, and play as those.
    if (wave.wBitsPerSample > 8) wave.wBitsPerSample = (wave.wBitsPerSample + 7) / 8 * 8;
  }
  if (wave.cbSize > 0 && size < sizeof(wave) + wave.cbSize) return false;

  track_ = new AudioTrack(1);
  track_->format_tag = wave.wFormatTag;
  track_->channels = wave.nChannels;
  track_->sample_rate = wave.nSamplesPerSec;
  track_->average_bytes_per_second = wave.nAvgBytesPerSec;
  track_->block_align = wave.nBlockAlign;
  track_->bits_per_sample = wave.wBitsPerSample;
  track_->SetCodecPrivate(format.data() + sizeof(wave), wave.cbSize);
  bitRate = static_cast<int32_t>(wave.nAvgBytesPerSec * 8);
  return SetPacket(wave, format);
}

bool WaveContainer::SetPacket(const WAVEFORMATEX& wave, const std::vector<uint8_t>& format) {
  if (wave.nChannels == 0 || wave.nSamplesPerSec == 0 || wave.nBlockAlign == 0) return false;
  sample_rate_ = wave.nSamplesPerSec;
  packet_bytes_ = wave.nBlockAlign;
  frame_bytes_ = wave.nBlockAlign;
  switch (wave.wFormatTag) {
    case kMsAdpcm:
      // Each channel's 7-byte header holds two samples, and each byte after it two more: 256 bytes
      // of mono give 249 * 2 + 2 = 500.
      samples_per_packet_ = (wave.nBlockAlign - 7 * wave.nChannels) * 2 / wave.nChannels + 2;
      break;
    case kImaAdpcm:
      // Here the 4-byte header holds one sample: 256 bytes of mono give 252 * 2 + 1 = 505.
      samples_per_packet_ = (wave.nBlockAlign - 4 * wave.nChannels) * 2 / wave.nChannels + 1;
      break;
    case kGsm: {
      WORD samples;
      if (format.size() < sizeof(wave) + sizeof(samples)) return false;
      std::memcpy(&samples, format.data() + sizeof(wave), sizeof(samples));
      samples_per_packet_ = samples;
      break;
    }
    case WAVE_FORMAT_EXTENSIBLE: {
      WAVEFORMATEXTENSIBLE extensible;
      if (format.size() < sizeof(extensible)) return false;
      std::memcpy(&extensible, format.data(), sizeof(extensible));
      track_->subtype = extensible.SubFormat;
      if (extensible.SubFormat != KSDATAFORMAT_SUBTYPE_PCM &&
          extensible.SubFormat != KSDATAFORMAT_SUBTYPE_IEEE_FLOAT) {
        return false;
      }
      [[fallthrough]];
    }
    case WAVE_FORMAT_PCM:
    case WAVE_FORMAT_IEEE_FLOAT:
    case kALaw:
    case kMuLaw: {
      if (wave.wBitsPerSample < 8) return false;
      // The processing takes all wider samples for floats: these are left to the codec library.
      if (wave.wBitsPerSample > 32 &&
          (wave.wFormatTag == WAVE_FORMAT_PCM || track_->subtype == KSDATAFORMAT_SUBTYPE_PCM)) {
        return false;
      }
      // For 16-bit stereo at 44.1 kHz this makes 2,205 samples and 8,820 bytes. Rates below 20 Hz
      // still get one sample, and the bytes are rounded up to whole frames so that each packet
      // begins on one.
      samples_per_packet_ = std::max<int64_t>(sample_rate_ / 20, 1);
      const int64_t bytes = samples_per_packet_ * wave.nChannels * ((wave.wBitsPerSample + 7) / 8);
      packet_bytes_ = (bytes + frame_bytes_ - 1) / frame_bytes_ * frame_bytes_;
      break;
    }
    default: return false;
  }
  return samples_per_packet_ > 0 && packet_bytes_ <= kLargestPacket;
}

bool WaveContainer::FindData() {
  uint32_t size;
  if (!FindChunk("data", &size)) return false;
  data_start_ = PositionOf(stream.get());
  const int64_t stream_size = SizeOf(stream.get());
  if (data_start_ < 0 || (size == 0 && stream_size < 0)) return false;
  // A program that writes into a pipe can't go back and enter the size: it
  // leaves 0 there, or the largest number.
  data_size_ = size;
  // A file of 1,000,044 bytes with its data at 44 gives 1,000,000 for either number. A file that
  // was cut off is shortened the same way; if the stream's size is unknown, the header's number
  // stays.
  if (stream_size >= 0 && (size == 0 || size > stream_size - data_start_)) {
    data_size_ = std::max<int64_t>(stream_size - data_start_, 0);
  }
  return true;
}

bool WaveContainer::GetTracks(std::vector<scoped_refptr<Track>>& tracks) {
  if (!track_) return false;
  tracks.push_back(track_);
  return true;
}

int64_t WaveContainer::TimeAt(int64_t data_position) const {
  // 8,820 bytes are 2,205 samples and then 500,000 units, or 50 ms. Times follow from the place in
  // the file, so errors don't add up over the packets.
  const int64_t samples = Scale(data_position, samples_per_packet_, packet_bytes_);
  return Scale(samples, kUnitsPerSecond, sample_rate_);
}

bool WaveContainer::ReadPacket(PacketList& packets) {
  const int64_t at = PositionOf(stream.get());
  if (at < 0) return false;
  const int64_t position = at - data_start_;
  // Ends with the data, so that chunks behind it aren't taken for sound. Once less than a frame is
  // left, nothing is added and the result is still true.
  const int64_t size = WholeFrames(std::min(packet_bytes_, data_size_ - position));
  if (position < 0 || size <= 0) return true;

  auto packet_of = [&](const void* data, int64_t length) {
    return scoped_refptr<MediaPacket>(new MediaPacket(1, data, static_cast<int32_t>(length),
                                                      TimeAt(position), TimeAt(position + length),
                                                      true, false, true));
  };
  scoped_refptr<MediaPacket> packet = packet_of(nullptr, size);
  uint32_t count;
  const ReadResult result =
      ReadExact(stream.get(), packet->data.TakeWritable(), static_cast<uint32_t>(size), &count);
  if (result != ReadResult::kComplete) {
    // A stream that goes on after all goes on with a whole frame.
    const int64_t whole = WholeFrames(count);
    // With frames of 4 bytes, 1,001 bytes read keep 1,000, and the stream goes back to just behind
    // those. Without a whole frame it goes back to where it was, and only the end of the stream
    // counts as success.
    if (FAILED(stream->Seek(at + whole)) || whole == 0) return result == ReadResult::kEnd;
    packet = packet_of(packet->data.data(), whole);
  }
  packets.push_back(std::move(packet));
  return true;
}

int64_t WaveContainer::WholeFrames(int64_t size) const { return size - size % frame_bytes_; }

bool WaveContainer::Seek(int64_t target, int64_t* actual) {
  const int64_t seconds = std::max<int64_t>(target, 0) / kUnitsPerSecond;
  // Second 3 at 44.1 kHz is packet 3 * 44,100 / 2,205 = 60, at byte 529,200 of 16-bit stereo data.
  // A target past the end is held at the last packet boundary within the data.
  const int64_t packet =
      std::min(Scale(seconds, sample_rate_, samples_per_packet_), data_size_ / packet_bytes_);
  if (actual) *actual = target;
  return SUCCEEDED(stream->Seek(data_start_ + packet * packet_bytes_));
}

}  // namespace playcore
