/*
 * Mixes a recorded voice into blocks of music in the voice's own format. Open reads the header and
 * sets the format from which all later sizes follow, so it has to succeed first. SeekTo then turns
 * a song position into two numbers: the bytes of music still to pass before the voice begins, and
 * the place in the stream from which to read. MixInto uses up the first and moves the second on,
 * block by block, so voice and music stay in step without another seek.
 */
#include "playcore/audio/mixing/mix_voice_reader.h"

#include <algorithm>
#include <cstring>
#include <mutex>

#include "common/pcm_conversion.h"
#include "platform/graph/media_time.h"
#include "platform/sound/wav_header.h"
#include "playcore/common/samples/pcm_blocks.h"
#include "playcore/common/samples/sample_mixers.h"
#include "playcore/common/samples/sample_volume.h"

namespace playcore {
namespace {

// Four bytes behind the header: the first frame of a recording is never heard.
constexpr int kFirstSampleOffset = 48;

// The music is converted to the voice's format, so a header mustn't ask for more than
// any device records.
constexpr uint32_t kHighestRate = 768'000;
constexpr int kMostChannels = 32;
// A year. Sizes that follow from it fit 64 bits.
constexpr int64_t kFurthest = int64_t{365} * 24 * 3600 * kUnitsPerSecond;

// A song that plays or fades out and a job may read the same stream.
std::mutex stream_lock;

// Answers how many bytes came.
size_t ReadAt(ISourceStream* stream, int64_t position, uint8_t* buffer, size_t size) {
  // Seek and Read share the stream's one position, so both happen under the lock; otherwise
  // another reader could move it in between.
  std::lock_guard hold(stream_lock);
  bool at_end = false;
  if (FAILED(stream->Seek(position)) || (SUCCEEDED(stream->IsEOF(&at_end)) && at_end)) return 0;
  size_t done = 0;
  while (done < size) {
    uint32_t count = 0;
    const HRESULT result = stream->Read(buffer + done, static_cast<uint32_t>(size - done), &count);
    // The count is held to what was asked for, so done can't pass size and the subtraction above
    // can't wrap.
    done += std::min<size_t>(count, size - done);
    if (FAILED(result) || count == 0) break;
  }
  return done;
}

bool IsUsable(const sound::WavHeader& header) {
  // A header as it is constructed already has the expected tags, so it serves as the pattern.
  const sound::WavHeader plain;
  return std::ranges::equal(header.riff, plain.riff) &&
         std::ranges::equal(header.wave, plain.wave) && std::ranges::equal(header.fmt, plain.fmt) &&
         header.format_tag == plain.format_tag && zenmo::IsSupportedSampleBits(header.bits) &&
         header.channels > 0 && header.channels <= kMostChannels && header.sample_rate > 0 &&
         header.sample_rate <= kHighestRate;
}

template <class Sample>
void MixEach(uint8_t* music, const uint8_t* voice, int count, Sample (*mix)(Sample, Sample)) {
  // The count is of samples over all channels, not frames. memcpy is used because the byte buffers
  // needn't be aligned for Sample.
  for (; count > 0; --count, music += sizeof(Sample), voice += sizeof(Sample)) {
    Sample a, b;
    std::memcpy(&a, music, sizeof(a));
    std::memcpy(&b, voice, sizeof(b));
    a = mix(a, b);
    std::memcpy(music, &a, sizeof(a));
  }
}

// The voice may be changed.
void MixSamples(uint8_t* music, uint8_t* voice, int count, int bits) {
  switch (bits) {
    case 8: return MixEach(music, voice, count, &MixU8Samples);
    case 16: return MixEach(music, voice, count, &MixS16Samples);
    case 24:
      for (int at = 0; at < 3 * count; at += 3) zenmo::MixPcm24(music + at, voice + at, music + at);
      return;
    // Only 32-bit integers get here, as IsUsable refuses other widths. Both sides become floats in
    // place, and only the music is turned back.
    default:
      zenmo::ConvertPcmSamples(music, count, 32, false, music, 32, true);
      zenmo::ConvertPcmSamples(voice, count, 32, false, voice, 32, true);
      MixEach(music, voice, count, &MixFloatSamples);
      zenmo::ConvertPcmSamples(music, count, 32, true, music, 32, false);
  }
}

}  // namespace

// stream_ is set last, so after a failure the reader still counts as closed and Open can be tried
// again.
bool MixVoiceReader::Open() {
  if (stream_) return true;
  scoped_refptr<ISourceStream> stream;
  if (!mix_stream_->GetVoiceStream(stream.Receive()) || !stream) return false;
  uint8_t bytes[kFirstSampleOffset];
  if (ReadAt(stream.get(), 0, bytes, sizeof(bytes)) != sizeof(bytes)) return false;
  sound::WavHeader header;
  std::memcpy(&header, bytes, sizeof(header));
  if (!IsUsable(header)) return false;
  format_ = {static_cast<int>(header.sample_rate), header.bits / 8, header.channels};
  stream_ = std::move(stream);
  return true;
}

void MixVoiceReader::SeekTo(int64_t song_position) {
  // With each side clamped to a year, the difference is at most two and can be negated without
  // overflow.
  const int64_t voice_position = std::clamp(song_position, -kFurthest, kFurthest) -
                                 std::clamp(mix_stream_->GetVoiceStart(), -kFurthest, kFurthest);
  // At most one of the two values moves. For 48,000 Hz, 16-bit stereo and a voice that starts at 2
  // s, a seek to 1.5 s gives 96,000 bytes to pass and offset 48; a seek to 3 s gives 0 bytes and
  // offset 192,048.
  bytes_before_voice_ = FramesIn(-voice_position) * format_.frame_bytes();
  position_ = ByteOffsetFor(voice_position);
}

int64_t MixVoiceReader::FramesIn(int64_t time) const {
  if (time <= 0) return 0;
  // Whole seconds and the remainder are multiplied apart, since a long time multiplied at once
  // would overflow. At 44,100 Hz stereo, 1,250 units are 11 samples, rounded up to 12, which makes
  // 6 frames.
  const int64_t per_second = int64_t{format_.sample_rate} * format_.channels;
  const int64_t samples =
      time / kUnitsPerSecond * per_second + time % kUnitsPerSecond * per_second / kUnitsPerSecond;
  return static_cast<int64_t>(RoundUpToMultiple(samples, format_.channels)) / format_.channels;
}

int64_t MixVoiceReader::ByteOffsetFor(int64_t voice_position) const {
  return kFirstSampleOffset + FramesIn(voice_position) * format_.frame_bytes();
}

void MixVoiceReader::MixInto(std::span<uint8_t> music) {
  const int width = format_.bytes_per_sample;
  // The music's volume covers the whole block, also the part before the voice.
  ApplyVolumePercent(music.data(), static_cast<int>(music.size() / width),
                     mix_stream_->GetMusicVolume(), format_.bits());

  const int64_t skipped = std::min<int64_t>(bytes_before_voice_, music.size());
  bytes_before_voice_ -= skipped;
  music = music.subspan(skipped);
  if (music.empty()) return;

  uint8_t* voice = voice_.Reserve(music.size());
  const int count = static_cast<int>(ReadAt(stream_.get(), position_, voice, music.size()) / width);
  // Moves on by the full block even when fewer bytes came, so a short or failed read doesn't shift
  // the voice against the music.
  position_ += music.size();
  ApplyVolumePercent(voice, count, mix_stream_->GetVoiceVolume(), format_.bits());
  MixSamples(music.data(), voice, count, format_.bits());
}

}  // namespace playcore
