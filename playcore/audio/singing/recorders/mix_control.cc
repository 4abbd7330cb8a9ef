#include "playcore/audio/singing/recorders/mix_control.h"

#include <algorithm>
#include <utility>

#include "platform/graph/media_time.h"
#include "playcore/common/samples/sample_mixers.h"
#include "playcore/common/samples/sample_volume.h"
#include "playcore/include/encoder_wrapper.h"

namespace playcore {
namespace {

constexpr int kBitRate = 96;  // kilobits per second
// Sound is mixed and encoded in pieces of 10 ms, which are the steps of the fade.
constexpr int kPieceSamples = 441 * StereoBlock::kChannels;
constexpr int kPieceBytes = kPieceSamples * sizeof(int16_t);
// Renderers queue about a second: a longer lead is measured from another place.
constexpr int64_t kLongestLead = 2 * kUnitsPerSecond;

scoped_refptr<Encoder> OpenEncoder(const base::FilePath& path) {
  errno = 0;
  return CreateEncoderForFormat(path, kM4aFile, kBitRate);
}

// When the ring is full, `make_room(bytes)` takes so many of the oldest out.
template <class MakeRoom>
void Append(std::span<const int16_t> samples, zenmo::RingBuffer* ring, MakeRoom make_room) {
  while (!samples.empty()) {
    const auto piece = samples.first(std::min<size_t>(samples.size(), kPieceSamples));
    const int bytes = static_cast<int>(piece.size_bytes());
    if (bytes > ring->Free()) make_room(bytes - ring->Free());
    ring->Write(piece.data(), bytes);
    samples = samples.subspan(piece.size());
  }
}

}  // namespace

std::shared_ptr<MixControl> MixControl::Create(const std::wstring& path, base::Closure on_failure) {
  const base::FilePath file(path);
  scoped_refptr<Encoder> encoder = OpenEncoder(file);
  if (!encoder) return nullptr;
  encoder->SetTag(L"FROM", L"ZenmoK歌");
  std::shared_ptr<MixControl> mixer(new MixControl(file, encoder, std::move(on_failure)));
  return mixer->thread_.IsOpen() ? mixer : nullptr;
}

MixControl::MixControl(base::FilePath path, scoped_refptr<Encoder> encoder,
                       base::Closure on_failure)
    : IMixControl(std::move(on_failure)), path_(std::move(path)), encoder_(std::move(encoder)) {}

int MixControl::RecordData(const void* samples, int frames, int bytes_per_sample, int channels,
                           int sample_rate, int64_t) {
  const auto block = StereoBlock::Copy(samples, frames, bytes_per_sample, channels, sample_rate);
  if (!block || !thread_.IsOpen()) return -1;
  if (!active()) return 0;
  return thread_.Post("MixControl::RecordData", [this, block] { AddVoice(*block); }) ? 0 : -1;
}

int MixControl::Receive(const void* pcm, int frames, int bytes_per_sample, int channels,
                        int sample_rate, int64_t offset) {
  if (!active()) return frames;
  const auto block = StereoBlock::Copy(pcm, frames, bytes_per_sample, channels, sample_rate);
  if (block) {
    thread_.Post("MixControl::Receive", [this, block, offset] { AddMusic(*block, offset); });
  }
  return frames;
}

void MixControl::NewStream(int64_t) {
  thread_.Post("MixControl::NewStream", [this] { StartSegment(); });
}

void MixControl::Stop() {
  thread_.Close("MixControl::Stop", [this] { Finish(); });
}

// ---- On "Audio Mixer"

void MixControl::AddVoice(const StereoBlock& block) {
  const std::span<const int16_t> samples = voice_resampler_.Convert(block);
  Mix();
  Append(samples, &voice_, [this](int bytes) { EncodeVoiceAlone(bytes); });
  Mix();
}

void MixControl::AddMusic(const StereoBlock& block, int64_t lead) {
  const auto drop_oldest = [this](int bytes) {
    int16_t dropped[kPieceSamples];
    music_.Read(dropped, bytes);
  };
  if (std::exchange(awaits_music_, false) && lead <= kLongestLead) {
    const int64_t frames = lead * kSampleRate / kUnitsPerSecond;
    Append(std::vector<int16_t>(frames * StereoBlock::kChannels), &music_, drop_oldest);
  }
  Append(music_resampler_.Convert(block), &music_, drop_oldest);
}

void MixControl::StartSegment() {
  if (error()) return;
  awaits_music_ = false;
  voice_.Reset();
  music_.Reset();
  voice_resampler_.Reset();
  music_resampler_.Reset();
  scoped_refptr<Encoder> encoder = OpenEncoder(path_);
  if (!encoder) return Fail();
  encoder_ = std::move(encoder);
}

void MixControl::Finish() {
  Mix();
  EncodeVoiceAlone(voice_.Used());
  // Also after a failure: what has been written may still become a whole file.
  errno = 0;
  if (!encoder_->Finish()) Fail();
  encoder_ = nullptr;
}

void MixControl::Mix() {
  int16_t voice[kPieceSamples], music[kPieceSamples];
  while (const int bytes = std::min({voice_.Used(), music_.Used(), kPieceBytes})) {
    voice_.Read(voice, bytes);
    music_.Read(music, bytes);
    const int count = bytes / sizeof(int16_t);
    ApplyVolumePercent(music, count, music_volume_, StereoBlock::kBits);
    std::transform(voice, voice + count, music, voice, &MixS16Samples);
    Encode(voice, bytes);
  }
}

void MixControl::EncodeVoiceAlone(int bytes) {
  int16_t voice[kPieceSamples];
  for (; bytes > 0; bytes -= kPieceBytes) {
    Encode(voice, voice_.Read(voice, std::min(bytes, kPieceBytes)));
  }
}

void MixControl::Encode(int16_t* samples, int bytes) {
  if (error()) return;
  const int frames = bytes / StereoBlock::kFrameBytes;
  ApplyVolumePercent(samples, frames * StereoBlock::kChannels,
                     fade_.NextPercent(frames, kSampleRate), StereoBlock::kBits);
  errno = 0;
  const int accepted =
      encoder_->Write(samples, frames, kSampleRate, StereoBlock::kChannels, StereoBlock::kBits);
  if (accepted != frames) Fail();
}

}  // namespace playcore
